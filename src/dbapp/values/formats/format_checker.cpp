#include "dbapp/values/formats/format_checker.h"

#include "dbapp/schema/errors.h"
#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/library.h"
#include "dbapp/schema/text/keywords.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr FieldTypes kChopped{kString, kText, kRelation};
constexpr FieldTypes kNeverWrapped{kNumber, kBoolean, kDate, kTime, kDateTime, kImage, kCalc};
constexpr FieldTypes kPictures{kBoolean, kImage};
constexpr FieldTypes kLinks{kURL, kFile};
constexpr FieldTypes kFilesAndImages{kFile, kImage};
constexpr FieldTypes kRichTexts{kText, kRelation};

HDBFieldType GetTypeOfInfo(const HString& name) {
  switch (HDBRecordInfo::GetInfoCode(name)) {
    case HDBRecordInfo::kCreationTime:
    case HDBRecordInfo::kChangeTime:
      return kDateTime;
    case HDBRecordInfo::kNumber:
      return kNumber;
    default:
      return kString;
  }
}

HDBFieldType GetTypeOfField(uint32_t library, const HValue& key) {
  if (key.GetType() != HValue::kLong) throw HServerException(kErrorInternal);
  HTarget& root = GetLibraryRoot(library, LibraryMode::kAsOpen);
  const HDBFieldType type = GetField(root, key.GetDWord()).GetTypeCode();
  if (type == kUnknown) throw HQXException(kErrorUnknownFieldType);
  return type;
}

}  // namespace

void HDBViewFormatFieldChecker::Check(uint32_t library, const HValue& key) {
  const bool is_info = key.GetType() == HValue::kString;
  const HDBFieldType type = is_info ? GetTypeOfInfo(key.GetString()) : GetTypeOfField(library, key);
  const bool has_letters = !kPictures.Has(type);
  const bool has_plain_letters = has_letters && !kLinks.Has(type);
  applicable_ = {.chop = kChopped.Has(type),
                 .wrap = !kNeverWrapped.Has(type),
                 .font_size = has_letters,
                 .font_color = has_plain_letters,
                 .bold = has_letters,
                 .italic = has_letters,
                 .underline = has_plain_letters,
                 .date_format = is_info && type == kDateTime,
                 .file_or_image = kFilesAndImages.Has(type),
                 .rich_text = kRichTexts.Has(type)};
}
