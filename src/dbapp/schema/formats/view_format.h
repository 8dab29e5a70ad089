// How a column of a view looks. A format is a plain object with the children "Cell", "Font",
// "Style", "FieldName", "Thumbnail" and "Conditions"; whatever is absent looks as by default.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HObject;
class HTarget;
class HValue;

// The format of a field lies in the view's map "Formats". That of a record's own information is the
// view's child "Format" and that name; "Creator" means "Creater".
HTarget& GetOrCreateFieldFormat(HObject& view, uint32_t field);
HTarget& GetOrCreateInfoFormat(HObject& view, const HString& name);
// By a field's id or such a name; kErrorInternal for any other key.
HTarget& GetFormatOf(HObject& view, const HValue& key);

namespace dbapp {

inline constexpr char kFormatsKey[] = "Formats";

// The same without making one; null for any other key too.
HTarget* FindFormatOf(HObject& view, const HValue& key);
void RemoveFormatOfField(HObject& view, uint32_t field);

// How a width or a height is stored: as a text, and not at all unless it is positive.
HValue ToLength(int32_t pixels);
// Each of the two parts that the source has.
void CopyFontAndStyle(HObject& target, HObject& source);

}  // namespace dbapp

// Write one entry into a part of the format, which is made when it is needed; without a part's
// name, into the format itself. The default, or the empty text, removes the entry. True when it
// was written.
bool SetFormatNumber(HObject& format, const char* part, const char* key, int32_t value,
                     int32_t standard = 0);
bool SetFormatText(HObject& format, const char* part, const char* key, const HString& text);

struct CellFormat {
  int32_t width = 0;
  HString background = {};
  HString align = {};
  HString vertical_align = {};
  int32_t no_wrap = 0;
  int32_t chop = 0;
};
struct FontFormat {
  int32_t size = 0;
  HString color = {};
};
struct StyleFormat {
  int32_t bold = 0;
  int32_t italic = 0;
  int32_t underline = 0;
};
// The head of the column.
struct FieldNameFormat {
  HString background = {};
  uint32_t size = 0;
  HString color = {};
  bool no_wrap = false;
};
struct ThumbnailFormat {
  uint32_t is_on = 0;
  int32_t width = 0;
  int32_t height = 0;
};

// These three remove their part when all of it is as by default.
void SetCellFormat(HObject& format, const CellFormat& cell);
void SetFontFormat(HObject& format, const FontFormat& font);
void SetStyleFormat(HObject& format, const StyleFormat& style);
// These two always leave theirs.
void SetFieldNameFormat(HObject& format, const FieldNameFormat& name);
void SetThumbnailFormat(HObject& format, const ThumbnailFormat& thumbnail);

// Gives the target every part that the source has, and its own three properties.
void CopyViewFormat(HObject& target, HObject& source);
