// What the viewers share: the pieces of their markup, and what they ask of the page.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "foundation/values/value.h"

namespace dbapp::markup {

struct Attribute {
  std::string_view name;
  std::string_view value;
};
// "<name" and its attributes, for a tag that gets more of them; and the whole start tag.
void BeginStartTag(std::string_view name, std::initializer_list<Attribute> attributes);
void WriteStartTag(std::string_view name, std::initializer_list<Attribute> attributes = {});
// A whole element around a text, which is escaped.
void WriteElement(std::string_view name, std::initializer_list<Attribute> attributes,
                  std::string_view text);

// What stands for an empty value, and for a calculation without a result.
void WriteBlank();
void WriteCalcError();
// The name of a file or a link. References in it live, and apostrophes are escaped.
void WriteName(std::string_view name);

// The text as it may stand between the quotes of a script's string.
HString QuoteForScript(HString text);
// The address of one of the system's images, below the page's "IMG_PATH".
HString GetIconAddress(const char* file_name);

uint32_t GetRecordNumber(HObject& record);
// Whether the page is printed or becomes a spreadsheet, where links and buttons are of no use.
bool IsForPrint();
// Whether the page has loaded the script that shows images in a lightbox.
bool HasLightbox();
// A switch of the installation's "Config".
bool IsSystemSwitchOn(const char* key);

// How large images are shown; 0 leaves a side open.
struct ThumbnailSize {
  int32_t width = 0;
  int32_t height = 0;

  // What the column's format says, which may be null; else the field's size, if it has both sides.
  static ThumbnailSize Of(HObject& field, HObject* format);
};

}  // namespace dbapp::markup
