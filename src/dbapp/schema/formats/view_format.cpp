/*
 * Writes, finds and copies the look of a view's columns, stored sparsely so that a default takes
 * up no entry. The setters for cell, font and style pass each value through SetEntry, which writes
 * or removes it and reports which, and then drop a part where nothing was written. Copying reads a
 * source part into the matching settings struct and hands it to the same setter, so copies follow
 * the same storage rules. Formats are reached by field id through a map, or by the name of a
 * record's own information through a child of the view.
 */
#include "dbapp/schema/formats/view_format.h"

#include <algorithm>

#include "dbapp/core/text/keywords.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "objectdb/trees/number_maps.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kCell[] = "Cell";
constexpr char kFont[] = "Font";
constexpr char kStyle[] = "Style";
constexpr char kFieldName[] = "FieldName";
constexpr char kThumbnail[] = "Thumbnail";

// The empty value removes the entry.
bool SetEntry(HObject& format, const char* part, const char* key, const HValue& value) {
  // The part is made only on this branch, when there is a value to put into it. Without a part's
  // name the entry goes into the format itself.
  if (!value.IsEmpty()) {
    (part ? GetOrCreateChild<HTarget>(format, part) : format).SetProperty(key, value);
  } else if (HObject* holder = part ? format.GetObject(part) : &format) {
    // The part is looked up and not made, so clearing an entry of an absent part changes nothing.
    holder->RemoveProperty(key);
  }
  return !value.IsEmpty();
}

// The braced list at the call is evaluated before this body runs, so all entries are already
// written or removed when the count is taken. With a width of 120 and the rest default, one result
// is true and the part stays. With none true, the whole part goes, along with anything else stored
// in it.
void RemoveUnlessWritten(HObject& format, const char* part, std::initializer_list<bool> written) {
  if (std::ranges::count(written, true) == 0) format.RemoveObject(part);
}

// For example, "MTime" gives "FormatMTime", while a name with the creator's code gives
// "FormatCreater". HDBFormView builds its own keys and uses "FormatCreator", so the two are not
// interchangeable.
HString GetInfoFormatKey(const HString& name) {
  const bool is_creator = HDBRecordInfo::GetInfoCode(name) == HDBRecordInfo::kCreator;
  return HString("Format") + (is_creator ? HString("Creater") : name);
}

// Reads the entries of one part.
struct Entries {
  HObject* part;

  // Test this before using the readers below, as they follow the pointer unchecked.
  explicit operator bool() const { return part; }
  int32_t Number(const char* key) const { return part->GetProperty(key).GetLong(); }
  uint32_t Unsigned(const char* key) const { return part->GetProperty(key).GetDWord(); }
  HString Text(const char* key) const { return part->GetProperty(key).GetString(); }
};

}  // namespace

HTarget& GetOrCreateFieldFormat(HObject& view, uint32_t field) {
  return GetOrCreateEntry<HTarget>(GetOrCreateChild<HDWordMap>(view, kFormatsKey), field);
}

HTarget& GetOrCreateInfoFormat(HObject& view, const HString& name) {
  return GetOrCreateChild<HTarget>(view, GetInfoFormatKey(name).GetText());
}

// Only a kLong counts as a field id and only a kString as a name. FindFormatOf sorts keys the same
// way but answers null where this throws.
HTarget& GetFormatOf(HObject& view, const HValue& key) {
  if (key.GetType() == HValue::kLong) return GetOrCreateFieldFormat(view, key.GetDWord());
  if (key.GetType() == HValue::kString) return GetOrCreateInfoFormat(view, key.GetString());
  throw HServerException(kErrorInternal);
}

bool SetFormatNumber(HObject& format, const char* part, const char* key, int32_t value,
                     int32_t standard) {
  // A value equal to the standard becomes the empty value, which makes SetEntry remove the entry.
  // With the standard 0, a size of 3 is written and a size of 0 removed.
  return SetEntry(format, part, key, value != standard ? HValue(value) : HValue());
}

bool SetFormatText(HObject& format, const char* part, const char* key, const HString& text) {
  return SetEntry(format, part, key, text);
}

void SetCellFormat(HObject& format, const CellFormat& cell) {
  RemoveUnlessWritten(format, kCell,
                      {SetFormatNumber(format, kCell, "Width", cell.width),
                       SetFormatText(format, kCell, "BgColor", cell.background),
                       SetFormatText(format, kCell, "Align", cell.align),
                       SetFormatText(format, kCell, "VAlign", cell.vertical_align),
                       SetFormatNumber(format, kCell, "NoWrap", cell.no_wrap),
                       SetFormatNumber(format, kCell, "Chop", cell.chop)});
}

void SetFontFormat(HObject& format, const FontFormat& font) {
  RemoveUnlessWritten(format, kFont,
                      {SetFormatNumber(format, kFont, "Size", font.size),
                       SetFormatText(format, kFont, "Color", font.color)});
}

void SetStyleFormat(HObject& format, const StyleFormat& style) {
  RemoveUnlessWritten(format, kStyle,
                      {SetFormatNumber(format, kStyle, "Bold", style.bold),
                       SetFormatNumber(format, kStyle, "Italic", style.italic),
                       SetFormatNumber(format, kStyle, "Underline", style.underline)});
}

// The entries are set directly on the part and not through SetEntry, so the part remains even when
// all settings are default.
void SetFieldNameFormat(HObject& format, const FieldNameFormat& name) {
  HTarget& part = GetOrCreateChild<HTarget>(format, kFieldName);
  part.SetPropertyString("BgColor", name.background);
  part.SetPropertyDWord("Size", name.size);
  part.SetPropertyString("Color", name.color);
  SetFlag(part, "NoWrap", name.no_wrap);
}

void SetThumbnailFormat(HObject& format, const ThumbnailFormat& thumbnail) {
  HTarget& part = GetOrCreateChild<HTarget>(format, kThumbnail);
  part.SetPropertyDWord("Thumbnail", thumbnail.is_on);
  part.SetProperty("Width", ToLength(thumbnail.width));
  part.SetProperty("Height", ToLength(thumbnail.height));
}

// A part missing from the source is skipped and the target keeps its own. For a part that is
// present, the setter goes over all its entries, so those at their default disappear from the
// target.
void CopyViewFormat(HObject& target, HObject& source) {
  if (const Entries cell{source.GetObject(kCell)}) {
    SetCellFormat(target, {cell.Number("Width"), cell.Text("BgColor"), cell.Text("Align"),
                           cell.Text("VAlign"), cell.Number("NoWrap"), cell.Number("Chop")});
  }
  CopyFontAndStyle(target, source);
  if (const Entries name{source.GetObject(kFieldName)}) {
    SetFieldNameFormat(target, {name.Text("BgColor"), name.Unsigned("Size"), name.Text("Color"),
                                name.Number("NoWrap") != 0});
  }
  if (const Entries thumbnail{source.GetObject(kThumbnail)}) {
    SetThumbnailFormat(target, {thumbnail.Unsigned("Thumbnail"), thumbnail.Number("Width"),
                                thumbnail.Number("Height")});
  }
  // Unlike the parts, these three are carried over without asking whether the source has them, so
  // they replace the target's in any case.
  target.SetProperty("EnableRichText", source.GetProperty("EnableRichText"));
  target.SetPropertyString("Type", source.GetProperty("Type").GetString());
  target.SetPropertyLong("Inline", source.GetProperty("Inline").GetLong());
  CopyConditionFormats(target, source);
}

// Row rules use this as well, since they keep the same two children.
void dbapp::CopyFontAndStyle(HObject& target, HObject& source) {
  if (const Entries font{source.GetObject(kFont)}) {
    SetFontFormat(target, {font.Number("Size"), font.Text("Color")});
  }
  if (const Entries style{source.GetObject(kStyle)}) {
    SetStyleFormat(target,
                   {style.Number("Bold"), style.Number("Italic"), style.Number("Underline")});
  }
}

HTarget* dbapp::FindFormatOf(HObject& view, const HValue& key) {
  if (key.GetType() == HValue::kString) {
    return FindChild<HTarget>(view, GetInfoFormatKey(key.GetString()).GetText());
  }
  // A key that is neither text nor kLong ends with a null map here, and so with a null answer.
  HMap* formats = key.GetType() == HValue::kLong ? AsMap(view.GetObject(kFormatsKey)) : nullptr;
  return formats ? AsTarget(formats->Seek(key)) : nullptr;
}

void dbapp::RemoveFormatOfField(HObject& view, uint32_t field) {
  // Without the map there is nothing to remove, and none is made.
  if (HMap* formats = AsMap(view.GetObject(kFormatsKey))) formats->RemoveByKey(field);
}

HValue dbapp::ToLength(int32_t pixels) {
  // 120 becomes the text "120"; 0 and -5 both become the empty value.
  return pixels > 0 ? HValue(HValue(pixels).GetString()) : HValue();
}
