// The formats of a view's columns, from the values of a form:
//
//   the cell        Width, BgColor, Align, VAlign, Wrap, Chop, EnableRichText
//   its letters     Size, Color, Bold, Italic, Underline
//   the head        FieldNameBgColor, FieldNameSize, FieldNameColor, FieldNameWrap
//   with FormatThumbnail   Thumbnail, ThumbWidth, ThumbHeight
//   with FormatType        Type, the format of a time
//   with FormatFile        Inline
//
// An absent value restores the default. Both operations stamp the library, and raise
// kErrorObjectMissing for an unknown view.
#pragma once

#include <cstdint>

class HProperties;
class HValue;

// Writes all of it for one column, named by a field's id or a word of HDBRecordInfo.
void SetViewFormat(uint32_t library, uint32_t view, const HValue& key, const HProperties& values);

// Writes the same values for each column that "FIDS" names, as far as they apply to it
// (HDBViewFormatFieldChecker, whose errors it raises). "Inline" stays as it is.
void SetViewFormatsFromRequest(uint32_t library, uint32_t view, const HProperties& request);
