/*
 * Decides whether a visitor may use a view, finds and makes the formats of its columns, and copies
 * views. A denial can come from the view's access list or from the part its kind depends on: a
 * form view, a date field or a category field. OnMissingPart is handed down through these tests
 * and settles whether a missing part raises an error or just means no. Formats are found by the
 * same field id or column name that stands in the column lists, and copying relies on that.
 */
#include "dbapp/schema/views/view.h"

#include "dbapp/core/access/access_settings.h"
#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/forms/form_view.h"

using namespace dbapp;

namespace {

// Null for what is no column.
const char* GetColumnName(HDBRecordInfo::Code column) {
  // The order must follow the codes from kNumber to kModifier, since the code minus kNumber is the
  // index: kNumber gives 0 and "RNumber". The names are also the keys under which formats are
  // stored, so a changed spelling would lose existing formats.
  constexpr const char* kNames[] = {"RNumber", "CTime", "Creater", "MTime", "Modifier"};
  const bool is_column = column >= HDBRecordInfo::kNumber && column <= HDBRecordInfo::kModifier;
  return is_column ? kNames[column - HDBRecordInfo::kNumber] : nullptr;
}

// Reading this property can throw, as GetUsableFormViewID does for a form view that is denied. Its
// 0 for the view's own layout becomes an empty value.
HValue TellFormView(HDBView& view) {
  const uint32_t id = view.GetUsableFormViewID();
  return id != 0 ? HValue(id) : HValue();
}

constexpr Named<HValue (*)(HDBView&)> kProperties[] = {
    {"EnableAccess", [](HDBView& view) { return TrueOrEmpty(!view.IsDenied()); }},
    {"UseFVID", TellFormView},
};

}  // namespace

HValue HDBView::GetProperty(const char* name) {
  if (const auto* get = FindNamed(kProperties, name)) return (*get)(*this);
  return HTarget::GetProperty(name);
}

bool HDBView::IsDenied(OnMissingPart on_missing) {
  // The access list comes first, so a visitor who is kept out gets a plain denial, and no error
  // about a missing part.
  if (!IsPartFullyPermitted(*this)) return true;
  switch (GetKind()) {
    case Kind::kForm:
      return !IsFormUsable(on_missing);
    case Kind::kCalendar:
      return !IsDateReadable(on_missing);
    case Kind::kCategory:
      return !IsCategoryReadable(on_missing);
    default:
      return false;
  }
}

// A missing form view raises its own error inside IsFormUsable; one that exists but is closed to
// the visitor gives kErrorFormViewDenied. The answer 0 means that the view uses its own layout.
uint32_t HDBView::GetUsableFormViewID() {
  if (!IsFormUsable(OnMissingPart::kRaise)) throw HQXException(kErrorFormViewDenied);
  return UsesOwnLayout() ? 0 : ReadId(kFormView);
}

bool HDBView::UsesOwnLayout() {
  const HString form_view = ReadText(kFormView);
  return form_view.IsEmpty() || IsSameName(form_view, "all");
}

bool HDBView::IsFormUsable(OnMissingPart on_missing) {
  if (UsesOwnLayout()) return CanUseFieldLayouts(GetOwnRoot());
  auto* form_view = FindMember<HDBFormView>(GetFormViewsOf(GetOwnRoot()), ReadId(kFormView));
  // IsPresent has to stand first, because it keeps a null form view from being used on the right.
  return IsPresent(form_view, on_missing) && !form_view->IsAccessDenied();
}

bool HDBView::IsDateReadable(OnMissingPart on_missing) {
  // The copy of a calendar without a date has the field 0.
  const HValue date = GetDateFID();
  // Text names a built-in column, which has no field whose rights could be checked.
  if (date.GetType() == HValue::kString || date.GetDWord() == 0) return true;
  HDBField* field = FindLibraryField(GetOwnRoot(), date.GetDWord());
  return IsPresent(field, on_missing) && IsReadPermitted(*field);
}

bool HDBView::IsCategoryReadable(OnMissingPart on_missing) {
  const HValue category = GetCategoryFID();
  // Empty text does not count as text here, so it ends as a missing category and not as one that
  // cannot be sorted.
  const bool is_text = category.GetType() == HValue::kString && !category.IsEmpty();
  HDBField* field = is_text ? nullptr : FindLibraryField(GetOwnRoot(), category.GetDWord());
  // A sortable field that the visitor may not read is answered with false even under kRaise; the
  // errors below are for categories that cannot work for anybody.
  if (field && IsSortableFieldType(*field)) return IsReadPermitted(*field);
  if (on_missing == OnMissingPart::kAnswerNo) return false;
  // A column name or a field of an unsortable type gives kErrorCategoryNotSortable. If the
  // category is id 12 and field 12 is gone, it is kErrorCategoryMissing.
  throw HQXException(field || is_text ? kErrorCategoryNotSortable : kErrorCategoryMissing);
}

// The date field is taken out of the ordinary columns and out of the title. Columns filled in
// afterwards are not checked against it, so the date has to be set after them.
void HDBView::SetDateFID(uint32_t field) {
  SetPropertyDWord(kDateField, field);
  GetFieldColumns().Remove(field);
  if (GetTitleFID() == field) SetTitleFID(0);
}

void HDBView::SetDateColumnName(const HString& name) {
  SetPropertyString(kDateField, name);
  GetInfoColumns().Remove(name);
}

void HDBView::SetStartMonth(const HString& text) {
  SetPropertyString(kStartMonth, text);
  // A start position belongs to the month setting it was stored with, so whoever needs one must
  // write it after this call.
  RemoveProperty(kStartPos);
}

void HDBView::SetCategoryFID(uint32_t field) {
  SetPropertyDWord(kCategoryField, field);
  GetFieldColumns().Remove(field);
}

HTarget* HDBView::GetRecordInfoFormat(HDBRecordInfo::Code column) {
  const char* name = GetColumnName(column);
  return name ? FindFormatOf(*this, name) : nullptr;
}

HTarget& HDBView::GetOrCreateRecordInfoFormat(HDBRecordInfo::Code column) {
  const char* name = GetColumnName(column);
  // There is no name to store a format under, so this throws where GetRecordInfoFormat answers
  // null.
  if (!name) throw HServerException(kErrorCannotMakeObject);
  return GetOrCreateRecordInfoFormatByName(name);
}

HTarget& HDBView::GetOrCreateRecordInfoFormatByName(const HString& name) {
  return GetOrCreateInfoFormat(*this, name);
}

HDBConditionFormats* HDBView::GetRecordInfoFormatConditions(HDBRecordInfo::Code column) {
  return FindConditionFormats(GetRecordInfoFormat(column));
}

HTarget* HDBView::FindFieldFormat(HDBField& field) { return FindFormatOf(*this, field.GetOID()); }

HTarget& HDBView::GetOrCreateFieldFormat(HDBField& field) {
  // The leading colons reach the free function, which the member of the same name hides.
  return ::GetOrCreateFieldFormat(*this, field.GetOID());
}

HDBConditionFormats* HDBView::GetFieldFormatConditions(HDBField& field) {
  return FindConditionFormats(FindFieldFormat(field));
}

HDBRowConditionFormats* HDBView::GetRowConditionFormats() {
  return FindChild<HDBRowConditionFormats>(*this, kRowFormatsKey);
}

// Columns and row formats are added to those the target has, so only a target without any becomes
// a true copy. The name is copied as well; CopyAs replaces it.
void HDBView::CopyTo(HDBView& target) {
  CopyProperties(target, *this, {kPartName, kType, "Count", kFormView, "ViewIcon", "InlineEdit"});
  for (const char* key : {kInfoColumns, kFieldIdsKey}) {
    HValues& columns = target.GetValueList(key);
    for (const HValue& column : ListValues(&GetValueList(key))) {
      columns.Add(column);
      // The value just added is also the key of the column's format, a name in one list and a
      // field id in the other.
      CopyFormatTo(target, column);
    }
  }
  for (auto* format : ListMembers<HDBRowConditionFormat>(GetRowConditionFormats())) {
    format->CopyTo(GetOrCreateRowConditionFormats(target).AddNew());
  }
  // This and the category come after the columns, because their setters remove the chosen field
  // from the target's columns.
  if (GetKind() == Kind::kCalendar) CopyCalendarTo(target);
  if (GetKind() == Kind::kCategory && GetCategoryFID().GetType() != HValue::kString) {
    target.SetCategoryFID(ReadId(kCategoryField));
    // The category field is not among the ordinary columns, so the loop above has not brought its
    // format along.
    CopyFormatTo(target, GetCategoryFID());
  }
  CopyAccessList(target, *this);
}

void HDBView::CopyAs(HDBView& target, HDBViews& views) {
  CopyTo(target);
  // This must follow CopyTo, which has just given the target the name of the source.
  target.SetPropertyString(kPartName, MakeUniqueName(*this, views));
}

void HDBView::CopyFormatTo(HDBView& target, const HValue& column) {
  if (HTarget* format = FindFormatOf(*this, column)) {
    CopyViewFormat(GetFormatOf(target, column), *format);
  }
}

void HDBView::CopyCalendarTo(HDBView& target) {
  target.SetDateUnit(GetDateUnit());
  // The title goes in before the date, so that SetDateFID can still clear a title that is the same
  // field.
  target.SetTitleFID(GetTitleFID());
  target.SetTitleFID2(GetTitleFID2());
  target.SetDefaultCalendar(GetDefaultCalendar());
  const HValue date = GetDateFID();
  // The date is copied in the form it has, name or id, because IsDateReadable tells a built-in
  // column from a field by the type.
  if (date.GetType() == HValue::kString) {
    target.SetDateColumnName(date.GetString());
  } else {
    target.SetDateFID(date.GetDWord());
  }
  CopyFormatTo(target, date);
  target.SetStartMonth(GetStartMonth());
  // SetStartMonth has just removed the start position from the target, so it is copied only now,
  // and only for "pos", the setting that uses it.
  if (IsSameName(GetStartMonth(), "pos")) CopyProperties(target, *this, {kStartPos});
}

HDBViews* GetLibraryViewsOf(HTarget& root) { return FindChild<HDBViews>(root, kViewsKey); }

HDBViews* GetLibraryViews(uint32_t library) {
  return GetLibraryViewsOf(GetLibraryRoot(library, LibraryMode::kAsOpen));
}

HDBView& GetLibraryView(HTarget& root, uint32_t view) {
  // Id 0 stands for the default view whose id the root holds. If that leads to no view either,
  // Require throws.
  if (view == 0) view = root.GetProperty(kDefaultViewKey).GetDWord();
  return Require(FindMember<HDBView>(root.GetObject(kViewsKey), view));
}

bool IsViewUsable(uint32_t library, uint32_t id, OnMissingPart on_missing) {
  auto* view = FindMember<HDBView>(GetLibraryViews(library), id);
  // The same choice covers the view itself and the parts it depends on, so with kAnswerNo a
  // missing view and a missing date field both give false.
  return IsPresent(view, on_missing) && !view->IsDenied(on_missing);
}
