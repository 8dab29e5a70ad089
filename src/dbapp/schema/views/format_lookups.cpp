/*
 * Leads from ids to the conditional formats of a view's columns and rows and of a form view's
 * fields and items. Each function by ids gets the library root, finds the view or form view under
 * it, and lets that object find or make the formats. The plain lookups open the root with kAsOpen
 * and make no formats, while those that create take the root in its default mode.
 */
#include "dbapp/schema/views/format_lookups.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/views/view.h"

using namespace dbapp;

namespace {

HTarget& ReadRoot(uint32_t library) { return GetLibraryRoot(library, LibraryMode::kAsOpen); }

// No default view stands in for id 0 here.
HDBView& GetView(HTarget& root, uint32_t view) {
  // Require turns a view that is not found into kErrorObjectMissing, so callers can use the
  // reference at once.
  return Require(FindMember<HDBView>(GetLibraryViewsOf(root), view));
}

}  // namespace

HDBConditionFormats& GetOrCreateViewFieldConditionFormats(HDBView& view, HDBField& field) {
  // Conditions lie inside the format of the column, so a column without a format gets one first.
  return GetOrCreateConditionFormats(view.GetOrCreateFieldFormat(field));
}

HDBConditionFormats* GetViewFieldConditionFormats(uint32_t library, uint32_t view, uint32_t field) {
  // View and field are both sought under this one root, so a field id of another library's field
  // is not accepted by mistake for one found elsewhere.
  HTarget& root = ReadRoot(library);
  return GetView(root, view).GetFieldFormatConditions(GetField(root, field));
}

HDBConditionFormats& GetOrCreateViewFieldConditionFormatsById(uint32_t library, uint32_t view,
                                                              uint32_t field) {
  HTarget& root = GetLibraryRoot(library);
  return GetOrCreateViewFieldConditionFormats(GetView(root, view), GetField(root, field));
}

HDBConditionFormats& GetOrCreateViewInfoConditionFormats(HDBView& view,
                                                         HDBRecordInfo::Code column) {
  // A code that is no column throws kErrorCannotMakeObject here, whereas
  // GetViewInfoConditionFormats answers null for it.
  return GetOrCreateConditionFormats(view.GetOrCreateRecordInfoFormat(column));
}

HDBConditionFormats* GetViewInfoConditionFormats(uint32_t library, uint32_t view,
                                                 HDBRecordInfo::Code column) {
  return GetView(ReadRoot(library), view).GetRecordInfoFormatConditions(column);
}

HDBConditionFormats& GetOrCreateViewInfoConditionFormatsById(uint32_t library, uint32_t view,
                                                             HDBRecordInfo::Code column) {
  return GetOrCreateViewInfoConditionFormats(GetView(GetLibraryRoot(library), view), column);
}

HDBConditionFormats* GetFormViewFieldConditionFormats(uint32_t library, uint32_t form_view,
                                                      uint32_t field) {
  HTarget& root = ReadRoot(library);
  return GetLibraryFormView(root, form_view).GetFieldConditions(GetField(root, field));
}

HDBConditionFormats& GetOrCreateFormViewFieldConditionFormatsById(uint32_t library,
                                                                  uint32_t form_view,
                                                                  uint32_t field) {
  HTarget& root = GetLibraryRoot(library);
  // Only the conditions are created; the form view and the field must exist already.
  return GetLibraryFormView(root, form_view).GetOrCreateFieldConditions(GetField(root, field));
}

HDBConditionFormats* GetFormViewItemConditionFormats(uint32_t library, uint32_t form_view,
                                                     HDBRecordInfo::Code item) {
  return GetLibraryFormView(ReadRoot(library), form_view).GetBuiltinConditions(item);
}

HDBConditionFormats& GetOrCreateFormViewItemConditionFormatsById(uint32_t library,
                                                                 uint32_t form_view,
                                                                 HDBRecordInfo::Code item) {
  return GetLibraryFormView(GetLibraryRoot(library), form_view).GetOrCreateBuiltinConditions(item);
}

HDBRowConditionFormats& GetViewRowConditionFormatsById(uint32_t library, uint32_t view) {
  // Only the list of row formats can be made here; the view itself must exist.
  return GetOrCreateRowConditionFormats(GetView(GetLibraryRoot(library), view));
}

HDBRowConditionFormats* GetViewRowConditionFormats(uint32_t library, uint32_t id) {
  // FindMember is used without Require, so nothing is thrown. A caller cannot tell an unknown view
  // from one without row formats by the null.
  auto* view = FindMember<HDBView>(GetLibraryViews(library), id);
  return view ? view->GetRowConditionFormats() : nullptr;
}
