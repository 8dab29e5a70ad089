#include "dbapp/schema/views/view_changes.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/views/view.h"

using namespace dbapp;

namespace {

HDBViews& GetOrCreateViews(HTarget& root) { return GetOrCreateChild<HDBViews>(root, kViewsKey); }

// The list in which such a column stands, or null.
HValues* GetColumnsFor(HDBView& view, const HValue& column) {
  if (column.GetType() == HValue::kLong) return &view.GetFieldColumns();
  return column.GetType() == HValue::kString ? &view.GetInfoColumns() : nullptr;
}

}  // namespace

uint32_t CreateLibraryView(uint32_t library, const HString& name) {
  HDBViews& views = GetOrCreateViews(StampLibraryRoot(library));
  CheckPartName(views, name, kErrorViewNameTaken);
  HDBView& view = views.AddNew();
  view.SetPropertyString(kPartName, name);
  view.SetPropertyLong("ViewIcon", 1);
  return view.GetOID();
}

uint32_t CopyLibraryView(HTarget& root, HObject& view) {
  auto* source = dynamic_cast<HDBView*>(&view);
  if (!source) throw HServerException(kErrorInternal);
  HDBViews& views = GetOrCreateViews(root);
  HDBView& copy = views.AddNew();
  source->CopyAs(copy, views);
  SetDBTimeStamp(root);
  return copy.GetOID();
}

uint32_t CopyLibraryViewById(uint32_t library, uint32_t view) {
  if (view == 0) return 0;
  HTarget& root = GetLibraryRoot(library);
  return CopyLibraryView(root, GetLibraryView(root, view));
}

void RenameLibraryView(uint32_t library, uint32_t id, const HString& name) {
  HTarget& root = StampLibraryRoot(library);
  HDBView& view = GetLibraryView(root, id);
  CheckPartName(GetOrCreateViews(root), name, kErrorViewNameTaken, view.GetOID());
  view.SetPropertyString(kPartName, name);
}

void DeleteLibraryView(uint32_t library, uint32_t view) {
  HTarget& root = StampLibraryRoot(library);
  Require(GetLibraryViewsOf(root)).RemoveByOID(view);
  if (root.GetProperty(kDefaultViewKey).GetDWord() == view) root.RemoveProperty(kDefaultViewKey);
}

void SetAllViewInlineEdit(uint32_t library, int32_t value) {
  GetOrCreateChild<HDBView>(StampLibraryRoot(library), kAllViewKey)
      .SetPropertyLong("InlineEdit", value);
}

void AddViewColumn(HTarget& root, HDBView& view, const HValue& column) {
  if (column.IsEmpty()) return;
  SetDBTimeStamp(root);
  if (HValues* columns = GetColumnsFor(view, column)) AddOnce(*columns, column);
}

void AddViewColumnById(uint32_t library, uint32_t view, const HValue& column) {
  HTarget& root = GetLibraryRoot(library);
  AddViewColumn(root, GetLibraryView(root, view), column);
}

void RemoveViewColumn(HTarget& root, HDBView& view, const HValue& column) {
  SetDBTimeStamp(root);
  if (HValues* columns = GetColumnsFor(view, column)) columns->Remove(column);
}

void RemoveViewColumnById(uint32_t library, uint32_t view, const HValue& column) {
  HTarget& root = GetLibraryRoot(library);
  RemoveViewColumn(root, GetLibraryView(root, view), column);
}

void MoveViewColumnToEnd(uint32_t library, uint32_t view, uint32_t field) {
  MoveValueToTail(GetLibraryView(StampLibraryRoot(library), view).GetFieldColumns(), field);
}

void RemoveFieldFromViews(uint32_t library, uint32_t field) {
  for (HObject* view : ListMembers<HObject>(GetLibraryRoot(library).GetObject(kViewsKey))) {
    if (HVector* columns = AsVector(view->GetObject(kFieldIdsKey))) columns->Remove(field);
    RemoveFormatOfField(*view, field);
  }
}

bool SetObjectFormatText(HObject& format, const char* key, const HString& text) {
  return SetFormatText(format, nullptr, key, text);
}
