/*
 * Writes and copies the style of a form item as properties of a plain object. The value's cell
 * lies on the object itself, the label and the help text on two children that are made on first
 * use. SetCellStyle and CopyCellStyle go through the same set of keys, so a key added to one
 * belongs in the other as well.
 */
#include "dbapp/schema/unreached/cell_style.h"

#include "dbapp/core/design_part.h"
#include "dbapp/schema/formats/view_format.h"

using namespace dbapp;

namespace {

constexpr char kAlign[] = "Align";
constexpr char kVerticalAlign[] = "VAlign";
constexpr char kNoWrap[] = "NoWrap";
constexpr char kSize[] = "Size";
constexpr char kColor[] = "Color";
constexpr char kBackground[] = "BgColor";
constexpr char kBold[] = "Bold";
constexpr char kItalic[] = "Italic";
constexpr char kUnderline[] = "Underline";
constexpr char kThumbnail[] = "Thumbnail";
constexpr char kWidth[] = "Width";
constexpr char kHeight[] = "Height";
constexpr char kDateTimeType[] = "DateTimeType";

void SetCell(HObject& style, const CellStyle::Cell& cell) {
  style.SetPropertyString(kAlign, cell.align);
  style.SetPropertyString(kVerticalAlign, cell.vertical_align);
  SetFlag(style, kNoWrap, cell.no_wrap);
  style.SetPropertyDWord(kSize, cell.size);
  style.SetPropertyString(kColor, cell.color);
  style.SetPropertyString(kBackground, cell.background);
}

void CopyCell(HObject& target, HObject& source) {
  // These are the keys that SetCell writes; one left out here would be lost when a style is
  // copied.
  CopyProperties(target, source, {kAlign, kVerticalAlign, kNoWrap, kSize, kColor, kBackground});
}

}  // namespace

HTarget& GetFieldNameStyle(HObject& style) { return GetOrCreateChild<HTarget>(style, "FieldName"); }

HTarget& GetCommentStyle(HObject& style) { return GetOrCreateChild<HTarget>(style, "Comment"); }

void SetCellStyle(HObject& style, const CellStyle& settings) {
  SetCell(GetFieldNameStyle(style), settings.label);
  SetCell(style, settings.value);
  SetFlag(style, kBold, settings.bold);
  SetFlag(style, kItalic, settings.italic);
  SetFlag(style, kUnderline, settings.underline);
  // Without image settings the three properties are not touched, so a caller that knows nothing of
  // images does not reset them.
  if (settings.image) {
    SetFlag(style, kThumbnail, settings.image->thumbnail);
    style.SetProperty(kWidth, ToLength(settings.image->width));
    style.SetProperty(kHeight, ToLength(settings.image->height));
  }
  if (settings.date_time_type) style.SetPropertyString(kDateTimeType, *settings.date_time_type);

  HTarget& comment = GetCommentStyle(style);
  comment.SetPropertyString(kVerticalAlign, settings.comment.vertical_align);
  comment.SetPropertyDWord(kSize, settings.comment.size);
  comment.SetPropertyString(kColor, settings.comment.color);
}

void CopyCellStyle(HObject& target, HObject& source) {
  CopyCell(target, source);
  CopyProperties(target, source,
                 {kBold, kItalic, kUnderline, kThumbnail, kWidth, kHeight, kDateTimeType});
  // Fetching a child makes it when it is missing, so copying can add empty children to the source
  // as well.
  CopyCell(GetFieldNameStyle(target), GetFieldNameStyle(source));
  CopyProperties(GetCommentStyle(target), GetCommentStyle(source), {kVerticalAlign, kSize, kColor});
}

// SetCellStyle writes the label's flag from its settings, so this has to be called after it to
// last.
void dbapp::KeepLabelUnwrapped(HObject& style) { SetFlag(GetFieldNameStyle(style), kNoWrap, true); }
