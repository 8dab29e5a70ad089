#include "dbapp/schema/forms/form_view_changes.h"

#include <algorithm>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/forms/form_view.h"

using namespace dbapp;

namespace {

// Does the change unless the id is 0.
template <class Change>
void ChangeFormView(uint32_t library, uint32_t id, Change change) {
  HTarget& root = StampLibraryRoot(library);
  if (id != 0) change(root, GetLibraryFormView(root, id));
}

std::vector<HDBField*> ListRequiredFields(HTarget& root) {
  std::vector<HDBField*> fields = ListFields(root);
  std::erase_if(fields, [](HDBField* field) { return !field->IsNecessary(); });
  return fields;
}

void SetBuiltinFlags(HDBFormView& view, std::span<const HString> names, const HValue& flag) {
  for (const char* item : HDBFormView::kBuiltinItems) {
    const auto is_item = [item](const HString& name) { return IsSameName(name, item); };
    if (std::ranges::any_of(names, is_item)) view.SetProperty(item, flag);
  }
}

void RemoveItem(HDBFormView& view, uint32_t id) {
  view.GetFieldIDs().Remove(id);
  view.GetApposeFieldIDs().Remove(id);
}

void RemoveDividersBut(HDBDividers& dividers, std::span<const HValue> kept) {
  for (const uint32_t id : dividers.GetOIDs()) {
    if (std::ranges::count(kept, id, &HValue::GetDWord) == 0) dividers.RemoveByOID(id);
  }
}

}  // namespace

uint32_t CreateFormView(uint32_t library, const HString& name) {
  HTarget& root = StampLibraryRoot(library);
  HDBFormViews& views = GetOrCreateFormViewsOf(root);
  CheckPartName(views, name, kErrorFormViewNameTaken);
  HDBFormView& view = views.AddFormView();
  view.SetName(name);
  for (const char* item : HDBFormView::kBuiltinItems) SetFlag(view, item, true);
  HValues& items = view.GetFieldIDs();
  for (const HDBField* field : ListRequiredFields(root)) items.Add(field->GetOID());
  view.GetApposeFieldIDs();
  return view.GetOID();
}

uint32_t DuplicateLibraryFormView(HTarget& root, HDBFormView& source) {
  HDBFormViews& views = GetOrCreateFormViewsOf(root);
  HDBFormView& copy = views.AddFormView();
  source.Duplicate(copy, views);
  SetDBTimeStamp(root);
  return copy.GetOID();
}

uint32_t DuplicateFormViewById(uint32_t library, uint32_t form_view) {
  HTarget& root = StampLibraryRoot(library);
  return form_view != 0 ? DuplicateLibraryFormView(root, GetLibraryFormView(root, form_view)) : 0;
}

void RenameFormView(uint32_t library, uint32_t form_view, const HString& name) {
  ChangeFormView(library, form_view, [&](HTarget& root, HDBFormView& view) {
    if (view.GetName() != name) view.Rename(name, GetOrCreateFormViewsOf(root));
  });
}

void DeleteFormView(uint32_t library, uint32_t form_view) {
  HTarget& root = StampLibraryRoot(library);
  if (form_view == 0) return;
  Require(GetFormViewsOf(root)).RemoveByOID(form_view);
  if (root.GetProperty(kDefaultFormViewKey).GetDWord() == form_view) {
    root.RemoveProperty(kDefaultFormViewKey);
  }
}

void ShowFormViewInfoItems(uint32_t library, uint32_t form_view, std::span<const HString> names) {
  ChangeFormView(library, form_view,
                 [&](HTarget&, HDBFormView& view) { SetBuiltinFlags(view, names, 1); });
}

void HideFormViewInfoItems(uint32_t library, uint32_t form_view, std::span<const HString> names) {
  ChangeFormView(library, form_view,
                 [&](HTarget&, HDBFormView& view) { SetBuiltinFlags(view, names, HValue()); });
}

void AddFormViewFields(uint32_t library, uint32_t form_view, std::span<const uint32_t> fields) {
  ChangeFormView(library, form_view, [&](HTarget& root, HDBFormView& view) {
    for (const uint32_t id : fields) {
      HDBField& field = GetField(root, id);
      if (view.HasField(field)) continue;
      view.GetFieldIDs().Add(id);
      if (view.GetLayout() != 0) KeepLabelUnwrapped(view.GetOrCreateFieldFormat(field));
    }
  });
}

void RemoveFormViewFields(uint32_t library, uint32_t form_view, std::span<const uint32_t> fields) {
  ChangeFormView(library, form_view, [&](HTarget& root, HDBFormView& view) {
    for (const uint32_t id : fields) {
      HDBField* field = FindLibraryField(root, id);
      if (!field) continue;
      if (field->IsNecessary()) throw HQXException(kErrorRequiredFieldLeftOut);
      RemoveItem(view, id);
    }
  });
}

void SetFormViewItems(uint32_t library, uint32_t form_view, std::span<const HValue> items) {
  ChangeFormView(library, form_view, [&](HTarget& root, HDBFormView& view) {
    HValues& ids = view.GetFieldIDs();
    ids.RemoveAll();
    RemoveDividersBut(view.GetDividers(), items);
    for (const HValue& item : items) {
      if (item.View() == "d") {
        ids.Add(view.GetDividers().AddDivider().GetOID());
      } else if (item != HValue(0)) {
        ids.Add(item);
      }
    }
    for (HDBField* field : ListRequiredFields(root)) {
      if (!view.HasField(*field)) throw HQXException(kErrorRequiredFieldLeftOut);
    }
  });
}

void SetFormViewAppose(uint32_t library, uint32_t form_view, std::span<const uint32_t> fields) {
  ChangeFormView(library, form_view, [&](HTarget& root, HDBFormView& view) {
    const HValues& items = view.GetFieldIDs();
    HValues& apposed = view.GetApposeFieldIDs();
    apposed.RemoveAll();
    for (const uint32_t id : fields) {
      const int32_t place = items.Find(id);
      const bool follows_field =
          place > 0 && FindLibraryField(root, items.GetAt(place - 1).GetDWord());
      if (follows_field && FindLibraryField(root, id)) AddOnce(apposed, id);
    }
  });
}

void MoveFormViewFieldsToEnd(uint32_t library, uint32_t form_view,
                             std::span<const uint32_t> fields) {
  ChangeFormView(library, form_view, [&](HTarget&, HDBFormView& view) {
    for (const uint32_t id : fields) MoveValueToTail(view.GetFieldIDs(), id);
  });
}

void AddFieldToAllFormViews(HTarget& root, uint32_t field, FormViewsJoined joined) {
  if (joined == FormViewsJoined::kNone) return;
  for (auto* view : ListMembers<HDBFormView>(GetFormViewsOf(root))) {
    AddOnce(view->GetFieldIDs(), field);
  }
}

void AddFieldToAllFormViewsById(uint32_t library, uint32_t field, FormViewsJoined joined) {
  AddFieldToAllFormViews(StampLibraryRoot(library), field, joined);
}

void RemoveFieldFromAllFormViews(uint32_t library, uint32_t field) {
  for (auto* view : ListMembers<HDBFormView>(GetFormViewsOf(StampLibraryRoot(library)))) {
    RemoveItem(*view, field);
  }
}
