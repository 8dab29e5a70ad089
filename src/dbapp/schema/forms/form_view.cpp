/*
 * Keeps the layouts of a record's page: their fields, dividers, item styles and conditional
 * formats. Styles of fields lie in a map by field id, those of built-in items in children named
 * after the item, and both kinds go through SetCellStyle and CopyCellStyle. The Get methods for
 * formats and conditions answer null where the GetOrCreate ones make the object. A copy takes the
 * id lists first, then swaps in the ids of its own dividers, and brings the styles last.
 */
#include "dbapp/schema/forms/form_view.h"

#include <algorithm>

#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/formats/view_format.h"
#include "objectdb/trees/number_maps.h"

using namespace dbapp;

namespace {

constexpr char kFormViews[] = "FormViews";
constexpr char kDividerType[] = "DividerType";
constexpr char kMemo[] = "Memo";
constexpr char kMemoHtml[] = "MemoHtml";

// Of an item's style.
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

// Empty for what is no built-in item.
HString GetBuiltinFormatKey(HDBRecordInfo::Code item) {
  // The check also guards the array index below, which relies on kBuiltinItems following the order
  // of the codes. kNumber gives index 0 and so "FormatRNumber".
  if (item < HDBRecordInfo::kNumber || item > HDBRecordInfo::kModifier) return {};
  return HString("Format") + HDBFormView::kBuiltinItems[item - HDBRecordInfo::kNumber];
}

void SetCell(HObject& style, const CellStyle::Cell& cell) {
  style.SetPropertyString(kAlign, cell.align);
  style.SetPropertyString(kVerticalAlign, cell.vertical_align);
  SetFlag(style, kNoWrap, cell.no_wrap);
  style.SetPropertyDWord(kSize, cell.size);
  style.SetPropertyString(kColor, cell.color);
  style.SetPropertyString(kBackground, cell.background);
}

void CopyCell(HObject& target, HObject& source) {
  CopyProperties(target, source, {kAlign, kVerticalAlign, kNoWrap, kSize, kColor, kBackground});
}

// The rules are copied apart because CopyCellStyle leaves them out. They come over only where the
// source has a list of them.
void CopyStyleAndRules(HObject& target, HObject& source) {
  CopyCellStyle(target, source);
  CopyConditionFormats(target, source);
}

}  // namespace

HTarget& GetFieldNameStyle(HObject& style) { return GetOrCreateChild<HTarget>(style, "FieldName"); }

HTarget& GetCommentStyle(HObject& style) { return GetOrCreateChild<HTarget>(style, "Comment"); }

void SetCellStyle(HObject& style, const CellStyle& settings) {
  SetCell(GetFieldNameStyle(style), settings.label);
  // The value's cell is written on the style object itself, while the label's cell above uses the
  // same keys in the child "FieldName".
  SetCell(style, settings.value);
  SetFlag(style, kBold, settings.bold);
  SetFlag(style, kItalic, settings.italic);
  SetFlag(style, kUnderline, settings.underline);
  // A caller that leaves out the image or the date type keeps what is stored, whereas all other
  // settings are overwritten, defaults included.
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
  // Both children are made where they are missing, on the source too, so copying can add empty
  // ones to it.
  CopyCell(GetFieldNameStyle(target), GetFieldNameStyle(source));
  CopyProperties(GetCommentStyle(target), GetCommentStyle(source), {kVerticalAlign, kSize, kColor});
}

void dbapp::KeepLabelUnwrapped(HObject& style) { SetFlag(GetFieldNameStyle(style), kNoWrap, true); }

void SetDividerFields(HObject& divider, uint32_t type, const HString& memo,
                      const HString& memo_html) {
  divider.SetPropertyDWord(kDividerType, type);
  // A line has no text. Memo entries that the divider already holds are left alone.
  if (type == 0) return;
  divider.SetPropertyString(kMemo, memo);
  divider.SetProperty(kMemoHtml, memo_html);
}

bool HDBFormView::IsAccessDenied() { return !IsPartFullyPermitted(*this); }

bool HDBFormView::HasField(HDBField& field) {
  // The list is read through GetObject and not GetFieldIDs, which would make it merely to answer
  // the question.
  return std::ranges::count(ListIds(GetObject(kFieldIdsKey)), field.GetOID()) > 0;
}

void HDBFormView::Rename(const HString& name, HDBFormViews& views) {
  // A refused name throws here, before anything is stored, so the old name stays. Its own id goes
  // along because only another member's name counts as taken.
  CheckPartName(views, name, kErrorFormViewNameTaken, GetOID());
  SetName(name);
}

void HDBFormView::SetLayout(uint32_t layout) {
  // The number is stored only when the layout changes between plain and not plain. From 0 to 2
  // stores 2, from 2 to 3 keeps 2, and from 2 to 0 stores 0.
  if ((GetLayout() == 0) != (layout == 0)) SetPropertyDWord(kLayout, layout);
  if (layout == 0) return;
  // This runs for any layout but the plain one, even if the number was not stored, and makes a
  // format for each field that has none yet.
  for (HDBField* field : ListFields(GetOwnRoot()))
    KeepLabelUnwrapped(GetOrCreateFieldFormat(*field));
}

HDWordMap& HDBFormView::GetFormats() { return GetOrCreateChild<HDWordMap>(*this, kFormatsKey); }

HTarget* HDBFormView::GetBuiltinFormat(HDBRecordInfo::Code item) {
  const HString key = GetBuiltinFormatKey(item);
  return key.IsEmpty() ? nullptr : FindChild<HTarget>(*this, key);
}

HTarget& HDBFormView::GetOrCreateBuiltinFormat(HDBRecordInfo::Code item) {
  const HString key = GetBuiltinFormatKey(item);
  // A code outside the built-in range has no key to store under. The lookup answers null for it
  // and the removal does nothing.
  if (key.IsEmpty()) throw HServerException(kErrorCannotMakeObject);
  return GetOrCreateChild<HTarget>(*this, key);
}

void HDBFormView::RemoveBuiltinFormat(HDBRecordInfo::Code item) {
  if (const HString key = GetBuiltinFormatKey(item); !key.IsEmpty()) RemoveObject(key);
}

void HDBFormView::SetBuiltinStyle(HDBRecordInfo::Code item, const CellStyle& style) {
  SetCellStyle(GetOrCreateBuiltinFormat(item), style);
}

HDBConditionFormats* HDBFormView::GetBuiltinConditions(HDBRecordInfo::Code item) {
  return FindConditionFormats(GetBuiltinFormat(item));
}

HDBConditionFormats& HDBFormView::GetOrCreateBuiltinConditions(HDBRecordInfo::Code item) {
  return GetOrCreateConditionFormats(GetOrCreateBuiltinFormat(item));
}

HTarget* HDBFormView::GetFieldFormat(HDBField& field) {
  return FindFormatOf(*this, field.GetOID());
}

HTarget& HDBFormView::GetOrCreateFieldFormat(HDBField& field) {
  // The leading :: picks the function that takes a view and an id; without it the name would find
  // this member.
  return ::GetOrCreateFieldFormat(*this, field.GetOID());
}

void HDBFormView::RemoveFieldFormat(HDBField& field) { RemoveFormatOfField(*this, field.GetOID()); }

void HDBFormView::SetFieldStyle(HDBField& field, const CellStyle& style) {
  SetCellStyle(GetOrCreateFieldFormat(field), style);
}

HDBConditionFormats* HDBFormView::GetFieldConditions(HDBField& field) {
  return FindConditionFormats(GetFieldFormat(field));
}

HDBConditionFormats& HDBFormView::GetOrCreateFieldConditions(HDBField& field) {
  return GetOrCreateConditionFormats(GetOrCreateFieldFormat(field));
}

void HDBFormView::CopyBuiltinFormat(HDBFormView& target, HDBRecordInfo::Code item) {
  if (HTarget* style = GetBuiltinFormat(item)) {
    CopyStyleAndRules(target.GetOrCreateBuiltinFormat(item), *style);
  } else {
    // Having no style is copied too: the target loses its own, so the item looks the same in both.
    target.RemoveBuiltinFormat(item);
  }
}

void HDBFormView::CopyFieldFormat(HDBFormView& target, HDBField& field) {
  if (HTarget* style = GetFieldFormat(field)) {
    CopyStyleAndRules(target.GetOrCreateFieldFormat(field), *style);
  } else {
    target.RemoveFieldFormat(field);
  }
}

void HDBFormView::CopyFormats(HDBFormView& target) {
  for (const char* item : kBuiltinItems)
    CopyBuiltinFormat(target, HDBRecordInfo::GetInfoCode(item));
  for (const uint32_t id : ListIds(&GetFieldIDs())) {
    // The list holds dividers as well as fields. An id for which the library has no field is
    // passed over.
    if (HDBField* field = FindLibraryField(GetOwnRoot(), id)) CopyFieldFormat(target, *field);
  }
}

// The order matters. The field ids must be in place before CopyDividers, which looks for the old
// divider ids in the target's list. SetLayout may mark labels as unwrapped, so CopyFormats comes
// after it and lets the source's styles decide for the fields it lists.
void HDBFormView::CopyTo(HDBFormView& target) {
  target.SetName(GetName());
  for (const char* item : kBuiltinItems) CopyProperties(target, *this, {item});
  target.SetLayout(GetLayout());
  ReplaceValues(target.GetFieldIDs(), ListValues(&GetFieldIDs()));
  ReplaceValues(target.GetApposeFieldIDs(), ListValues(&GetApposeFieldIDs()));
  CopyDividers(target);
  CopyAccessList(target, *this);
  CopyFormats(target);
}

void HDBFormView::Duplicate(HDBFormView& target, HDBFormViews& views) {
  CopyTo(target);
  // CopyTo has just given the target the source's name, so the unique one must be set afterwards.
  target.SetName(MakeUniqueName(*this, views));
}

// Expects the target's field ids to be a fresh copy of this form view's, still with the old
// divider ids. Dividers that the target already has are not removed.
void HDBFormView::CopyDividers(HDBFormView& target) {
  HValues& items = target.GetFieldIDs();
  for (HTarget* divider : GetDividers().ListParts()) {
    HTarget& copy = target.GetDividers().AddDivider();
    SetDividerFields(copy, divider->GetProperty(kDividerType).GetDWord(),
                     divider->GetProperty(kMemo).GetString(),
                     divider->GetProperty(kMemoHtml).GetString());
    // The copy has an id of its own, which takes the old one's place in the order. If divider 9 is
    // copied as 12, the list 5, 9, 7 becomes 5, 12, 7. A divider that is not in the list is still
    // copied, but gets no place.
    if (const int32_t place = items.Find(divider->GetOID()); place >= 0) {
      items.SetAt(place, copy.GetOID());
    }
  }
}

// Makes nothing: a root without form views gives null, which suits mere questions. Callers about
// to add one use GetOrCreateFormViewsOf.
HDBFormViews* GetFormViewsOf(HTarget& root) { return FindChild<HDBFormViews>(root, kFormViews); }

HDBFormViews* GetLibraryFormViews(uint32_t library) {
  return GetFormViewsOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBFormViews& GetOrCreateFormViewsOf(HTarget& root) {
  return GetOrCreateChild<HDBFormViews>(root, kFormViews);
}

HDBFormViews& GetOrCreateLibraryFormViews(uint32_t library) {
  return GetOrCreateFormViewsOf(GetLibraryRoot(library));
}

HDBFormView& GetLibraryFormView(HTarget& root, uint32_t form_view) {
  return Require(FindMember<HDBFormView>(GetFormViewsOf(root), form_view));
}

bool IsFormViewUsable(uint32_t library, uint32_t id, OnMissingPart on_missing) {
  auto* form_view = FindMember<HDBFormView>(GetLibraryFormViews(library), id);
  // IsPresent has to come first, as the access check follows the pointer.
  return IsPresent(form_view, on_missing) && !form_view->IsAccessDenied();
}
