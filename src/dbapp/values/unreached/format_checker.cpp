/*
 * Finds the type of a column and derives from its traits which format settings apply to it. A text
 * key is taken as a word of HDBRecordInfo and needs no library, while a numeric key is looked up
 * as a field. The constructor runs the check, so the settings are filled in as soon as the object
 * exists.
 */
#include "dbapp/values/unreached/format_checker.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/keywords.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

HDBFieldType GetTypeOfInfo(const HString& name) {
  switch (HDBRecordInfo::GetInfoCode(name)) {
    case HDBRecordInfo::kCreationTime:
    case HDBRecordInfo::kChangeTime:
      return kDateTime;
    case HDBRecordInfo::kNumber:
      return kNumber;
    // A word that is not known lands here too and counts as a text column, without an error.
    default:
      return kString;
  }
}

HDBFieldType GetTypeOfField(uint32_t library, const HValue& key) {
  // Texts were sorted out by Check, so anything but a number is an error here.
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
  const auto has = [type](FieldTrait trait) { return HasTrait(type, trait); };
  // Several settings share a trait: size, bold and italic go with the font, underline with the
  // color. For the creation time date_format is true, but for a DateTime field it is false
  // although the type is the same.
  applicable_ = {.chop = has(FieldTrait::kMayBeCut),
                 .wrap = has(FieldTrait::kMayWrap),
                 .font_size = has(FieldTrait::kHasFont),
                 .font_color = has(FieldTrait::kHasColor),
                 .bold = has(FieldTrait::kHasFont),
                 .italic = has(FieldTrait::kHasFont),
                 .underline = has(FieldTrait::kHasColor),
                 .date_format = is_info && type == kDateTime,
                 .file_or_image = has(FieldTrait::kHasImageSize),
                 .rich_text = has(FieldTrait::kHasMarkup)};
}
