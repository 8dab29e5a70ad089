/*
 * Stores the look of a library: colours, pattern and background in the "Design" child of its root,
 * and the icon both at its entry and at its root. Both setters hand their picture to
 * ReplacePicture, which registers the file change with the request's file transaction and notes
 * name and version on the holders. Numbers out of range are replaced or ignored, while a malformed
 * colour is an error.
 */
#include "dbapp/schema/unreached/appearance.h"

#include <algorithm>

#include "dbapp/core/design_part.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/properties.h"
#include "server/uploads.h"
#include "system/data_system.h"

using namespace dbapp;

namespace {

constexpr int32_t kErrorThumbnailStays = 3;

// The key of its file's name is also what it is called in the library's folder.
struct Picture {
  const char* name_key;
  const char* version_key;
};
constexpr Picture kBackground{"BackGroundImage", "BackGroundImageVersion"};
constexpr Picture kIcon{"IconFile", "IconFileVersion"};

// The choices that are numbers from 1 on, and what any other number means.
constexpr struct {
  const char* key;
  int32_t last;
  int32_t otherwise;
} kChoices[] = {
    {"BackGroundPosition", 4, 1},
    {"BackGroundRepeat", 2, 2},
    {"BorderType", 2, 1},
    {"BorderStrength", 2, 1},
};

// Without an upload the picture is removed.
void ReplacePicture(uint32_t library, const Picture& picture, HFileItem* upload,
                    std::initializer_list<HObject*> holders) {
  const HString path = GetLibraryFileDirectory(library) + "/" + picture.name_key;
  HFileTransaction& files = GetCurrentSystem().GetFileTransaction();
  if (upload) {
    RequireDBImageFileName(upload->GetFileName());
    RequireDBImageFile(upload->file.GetTempPath());
    files.AddNew(&upload->file, path);
  } else {
    files.AddRemove(path);
  }
  for (HObject* holder : holders) {
    holder->SetProperty(picture.name_key, upload ? HValue(upload->GetFileName()) : HValue());
    holder->SetProperty(picture.version_key, upload ? GetRequestStamp() : HValue());
  }
}

HValue ReadColor(const HString& digits) {
  // Empty text means no colour and gives an empty value, not an error.
  if (digits.IsEmpty()) return {};
  if (!IsHexColor(digits)) throw HServerException(kErrorBadValue);
  return HString("#") + digits;
}

}  // namespace

void SetLibraryDesign(uint32_t library, const HProperties& arguments, const HMultiPart& uploads) {
  constexpr char kDesignType[] = "DesignType";
  constexpr char kPattern[] = "PatternType";
  constexpr char kColor[] = "BackGroundColor";
  constexpr int32_t kLastPattern = 4;

  auto& design = GetOrCreateChild<HTarget>(StampLibraryRoot(library), "Design");
  design.SetProperty(kDesignType, arguments.GetValue(kDesignType));
  const int32_t pattern = arguments.GetValue(kPattern).GetLong();
  // A pattern outside 0 to 4 leaves the stored one in place, unlike the choices below, which fall
  // back to a fixed number.
  if (pattern >= 0 && pattern <= kLastPattern) design.SetPropertyLong(kPattern, pattern);

  HFileItem* upload = uploads.Find(kBackground.name_key);
  // An upload wins over "BGDelete", and with neither of them the picture stays as it is.
  if (upload || arguments.GetValue("BGDelete").GetLong() != 0) {
    ReplacePicture(library, kBackground, upload, {&design});
  }
  design.SetProperty(kColor, ReadColor(arguments.GetValue(kColor).GetString()));
  for (const auto& [key, last, otherwise] : kChoices) {
    const int32_t choice = arguments.GetValue(key).GetLong();
    // For "BackGroundPosition" 4 is kept, while 0 and 5 both become 1; for "BackGroundRepeat" they
    // become 2.
    design.SetPropertyLong(key, choice >= 1 && choice <= last ? choice : otherwise);
  }
}

void SetLibraryIcon(uint32_t library, const LibraryIcon& icon) {
  const std::initializer_list<HObject*> holders = {&GetLibrary(library), &GetLibraryRoot(library)};
  for (HObject* holder : holders) {
    holder->SetPropertyString("IconType", icon.type);
    holder->SetPropertyString("IconOption", icon.option);
  }
  // Type and option are saved by now, so they can be changed without touching the icon's file.
  if (!icon.upload && !icon.remove_file) return;
  ReplacePicture(library, kIcon, icon.upload, holders);
  const HString thumbnail = HString::Formatted("DB/%lu/%s", library, kIcon.name_key);
  // The thumbnail was made from the old file, so it has to go whether the icon is replaced or
  // removed.
  if (!GetDBDataSystem().RemoveThumbnail(thumbnail, /*retry=*/true)) {
    throw HToolsException(kErrorThumbnailStays);
  }
}

bool IsHexColor(std::string_view text) {
  return (text.size() == 3 || text.size() == 6) &&
         std::ranges::all_of(text, [](char digit) { return HexDigitValue(digit) >= 0; });
}
