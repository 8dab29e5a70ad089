#include "dbapp/schema/fields/field_iterator.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/schema/forms/form_view.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

bool IsChosen(HDBField& field, FieldChoice choice) {
  return choice == FieldChoice::kAll || IsPartReadable(field);
}

}  // namespace

HDBViewFieldIterator::HDBViewFieldIterator(HTarget& root, HObject* dividers,
                                           std::vector<uint32_t> ids)
    : root_(&root), dividers_(dividers), ids_(std::move(ids)) {}

HView HDBViewFieldIterator::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HObject::GetInterface(kind);
}

HIterator* HDBViewFieldIterator::GetIterator() {
  position_ = 0;
  return this;
}

HObject* HDBViewFieldIterator::Next() {
  if (!HasNext()) throw HServerException(kErrorObjectMissing);
  const uint32_t id = ids_[position_++];
  if (HDBField* field = FindLibraryField(Require(AsTarget(root_.Get())), id)) return field;
  return FindMember<HObject>(dividers_.Get(), id);
}

HDBViewFieldIterator& NewViewFieldIterator(HTarget& root, uint32_t form_view, FieldChoice choice) {
  if (form_view == 0) form_view = root.GetProperty("FVID").GetDWord();
  if (form_view == 0) return NewAllFieldIterator(root, choice);

  HDBFormView& view = GetLibraryFormView(root, form_view);
  HObject* dividers = view.GetObject("Dividers");
  std::vector<uint32_t> ids = ListIds(view.GetObject(kFieldIdsKey));
  std::erase_if(ids, [&](uint32_t id) {
    HDBField* field = FindLibraryField(root, id);
    return field ? !IsChosen(*field, choice) : !FindMember<HObject>(dividers, id);
  });
  return HDBObjectCreator::Make<HDBViewFieldIterator>(root, dividers, std::move(ids));
}

HDBViewFieldIterator& NewAllFieldIterator(HTarget& root, FieldChoice choice) {
  std::vector<uint32_t> ids;
  for (HDBField* field : ListFields(root)) {
    if (IsChosen(*field, choice)) ids.push_back(field->GetOID());
  }
  return HDBObjectCreator::Make<HDBViewFieldIterator>(root, nullptr, std::move(ids));
}
