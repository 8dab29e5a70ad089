/*
 * Implements a stored object whose properties, owned children and relations share one space of
 * names. A write checks its name against the other sorts, and a refused one leaves the object
 * unmarked. Storing, removing and unloading pass down to the children; unloading also takes the
 * lists and maps that relations own, but no mere peers. ReadBody and WriteBody go through
 * properties, children and relations in the same order, and have to change together.
 */
#include "objectdb/model/target.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "foundation/values/named_table.h"
#include "objectdb/model/relation.h"
#include "objectdb/stores/serialisation_buffer.h"

namespace {

// The least that one stored member of each sort takes, with empty names in their older form.
constexpr int32_t kSmallestChild = 8;
// Name, id, peer's name, kind and key, at 4 bytes each.
constexpr int32_t kSmallestRelation = 20;

// A string_view must not be made from a null pointer, so null counts as the empty name.
std::string_view ToView(const char* name) { return name ? name : ""; }

}  // namespace

HTarget::HTarget(HDatabase* database) : HPersist(database) {}
// Defined here because deleting the relation items needs their full type, which target.h only
// declares.
HTarget::~HTarget() = default;

HView HTarget::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kTarget ? HView(this) : HPersist::GetInterface(kind);
}

HValue HTarget::GetProperty(const char* name) { return properties_.Get(ToView(name)); }

void HTarget::SetProperty(const char* name, const HValue& value) {
  if (value.IsEmpty()) {
    RemoveProperty(name);
  } else {
    PutProperty(name, value);
  }
}

void HTarget::PutProperty(const char* name, const HValue& value) {
  // The type is tested first, as AcceptPropertyName marks the object modified when it agrees.
  if (value.GetType() == HValue::kObject || !AcceptPropertyName(name)) return;
  properties_.Set(name, value);
}

bool HTarget::AcceptPropertyName(const char* name) {
  const std::string_view text = ToView(name);
  if (text.empty()) return false;
  // A name already used by a property needs no look at the other two tables.
  if (!properties_.Contains(text) && (children_.Contains(text) || relations_.Contains(text))) {
    return false;
  }
  SetModified();
  return true;
}

void HTarget::RemoveProperty(const char* name) {
  if (properties_.Remove(ToView(name))) SetModified();
}

void HTarget::RemoveAllProperties() {
  if (properties_.IsEmpty()) return;
  properties_.Clear();
  SetModified();
}

bool HTarget::CopyPropertiesTo(HObject* other) {
  if (!other) return false;
  // Writing to itself would change the table during the walk.
  if (other == this) return true;
  // SetProperty reports nothing, so the answer is true even if the other object refuses some
  // names.
  for (const auto& property : GetProperties()) other->SetProperty(property.name, property.value);
  return true;
}

bool HTarget::IsFreeName(const char* name) const {
  // The first test also keeps null away from Contains, which takes a string_view.
  return IsAllowedMemberName(name) && !properties_.Contains(name);
}

bool HTarget::IsPartOf(HPersist& object) const {
  const HTarget* parent = AsTarget(&object);
  // Searches downwards from the object through children in memory. If A holds B, B cannot take A
  // as a child, which would close a ring of owners.
  return parent == this ||
         (parent && std::ranges::any_of(parent->children_, [this](const auto& child) {
            return child.value.GetLoaded() && IsPartOf(*child.value.GetLoaded());
          }));
}

HPersist* HTarget::ResolveChild(const char* name) {
  HObjectItem* item = children_.Find(ToView(name));
  return item ? item->Resolve(GetDatabase()) : nullptr;
}

HObject* HTarget::GetObject(const char* name) { return ResolveChild(name); }

bool HTarget::SetObject(const char* name, HObject* object) {
  HPersist* child = AsNeighbour(object);
  if (!IsFreeName(name) || relations_.Contains(name)) return false;
  if (!child || child->GetOID() != 0 || QueryRelationPart(child) || IsPartOf(*child)) return false;
  // Done before the previous child is removed, so that a failure leaves that one in place.
  if (GetOID() != 0 && !child->MakePersistent()) return false;
  if (HPersist* previous = ResolveChild(name)) previous->Remove();
  children_.FindOrAdd(name).SetObject(child);
  SetModified();
  return true;
}

bool HTarget::RemoveObject(const char* name) {
  // Looked up while the entry still exists; afterwards the name leads nowhere.
  HPersist* child = ResolveChild(name);
  if (!children_.Remove(ToView(name))) return false;
  SetModified();
  if (child) child->Remove();
  return true;
}

void HTarget::RemoveAllObjects() {
  if (children_.IsEmpty()) return;
  SetModified();
  // The table is emptied before the first child goes, so calls made during a removal find no
  // children here.
  for (auto& child : std::exchange(children_, {})) {
    if (HPersist* object = child.value.Resolve(GetDatabase())) object->Remove();
  }
}

HObject* HTarget::DetachObject(const char* name) {
  HPersist* child = ResolveChild(name);
  if (children_.Remove(ToView(name))) SetModified();
  return child;
}

bool HTarget::MakePersistent() {
  if (!HPersist::MakePersistent()) return false;
  for (auto& child : children_) {
    HPersist* object = child.value.GetLoaded();
    // SetObject leaves a child new while its parent has no id. Such children are stored now, and
    // their entries take over the id.
    if (child.value.GetOID() != 0 || !object) continue;
    object->MakePersistent();
    child.value.SetOID(object->GetOID());
  }
  return true;
}

bool HTarget::Remove() {
  if (GetOID() == 0) return false;
  RemoveAllObjects();
  while (!relations_.IsEmpty()) {
    // Copied because the entry that holds the name goes away. RemoveRelation, overrides included,
    // has to drop the entry, or this loop does not end.
    const HString name = relations_.begin()->name;
    RemoveRelation(name);
  }
  return HPersist::Remove();
}

bool HTarget::IsUpToDate() const {
  return HPersist::IsUpToDate() && std::ranges::all_of(children_, [](const auto& child) {
           // A child that is not in memory counts as up to date.
           const HPersist* object = child.value.GetLoaded();
           return !object || object->IsUpToDate();
         });
}

bool HTarget::CanUnload() {
  const auto child_can = [](const auto& child) { return child.value.CanUnload(); };
  const auto relation_can = [](const auto& relation) {
    return !relation.value->OwnsObject() || relation.value->CanUnload();
  };
  return HPersist::CanUnload() && std::ranges::all_of(children_, child_can) &&
         std::ranges::all_of(relations_, relation_can);
}

// The lists and maps of relations hold on to their owner.
int32_t HTarget::CountOwnReferences() const {
  // An object with a loaded kOneToMany list and a kMemberOfList reference counts 1.
  return static_cast<int32_t>(std::ranges::count_if(relations_, [](const auto& relation) {
    return relation.value->OwnsObject() && relation.value->GetLoaded();
  }));
}

bool HTarget::Unload() {
  // Everything is asked before anything is unloaded, so a refusal leaves the whole object as it
  // was.
  if (!CanUnload()) return false;
  for (auto& child : children_) child.value.Unload();
  for (auto& relation : relations_) {
    if (relation.value->OwnsObject()) relation.value->Unload();
  }
  return HPersist::Unload();
}

void HTarget::ReadBody(HDatabaseBuffer& buffer) {
  // What a constructor has set is meant for new objects.
  properties_.Clear();
  children_.Clear();
  properties_.Read(buffer);
  int32_t count = buffer.ReadCount(kSmallestChild);
  children_.Reserve(count);
  for (; count > 0; --count) children_.FindOrAdd(buffer.ReadName()).Read(buffer);
  count = buffer.ReadCount(kSmallestRelation);
  relations_.Reserve(count);
  for (; count > 0; --count) {
    auto item = std::make_unique<HRelationItem>();
    item->Read(buffer);
    // std::move is only a cast: the item keeps its pointer until the assignment, so its name can
    // still be read here.
    relations_.FindOrAdd(item->name) = std::move(item);
  }
}

void HTarget::WriteBody(HDatabaseBuffer& buffer) const {
  properties_.Write(buffer);
  buffer.WriteLong(children_.GetCount());
  for (const auto& child : children_) {
    buffer.WriteString(child.name);
    child.value.Write(buffer);
  }
  buffer.WriteLong(relations_.GetCount());
  for (const auto& relation : relations_) relation.value->Write(buffer);
}

// Properties are not held to this: AcceptPropertyName refuses only empty names and those taken by
// children or relations.
bool IsAllowedMemberName(const char* name) {
  const std::string_view text = ToView(name);
  return !text.empty() && !IsSameName(text, "Properties") && !IsSameName(text, "Objects") &&
         !IsSameName(text, "Relations");
}
