/*
 * Keeps both sides of a relation between stored objects in agreement. A target holds named
 * relation items, each with the name and kind under which the other side refers back. One-to-one
 * and member links point straight at the peer, while the list and map kinds point at a relation
 * object that the target owns and binds to itself. A change to such a list or map reaches the peer
 * through OnLink, OnUnlink and OnKeyChange; a change that starts at the peer edits the list or map
 * with these calls silenced, so that it does not come back.
 */
#include "objectdb/model/relation.h"

#include <memory>
#include <utility>

#include "foundation/values/archive.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/map.h"
#include "objectdb/model/target.h"

namespace {

// Lets one side change the list or map of the other without being told about it in return.
class Silence {
 public:
  // While the part is inactive, OnLink, OnUnlink and OnKeyChange of a bound relation answer true
  // and touch nothing. The destructor switches it on again on every way out of the scope.
  explicit Silence(HRelation& part) : part_(part) { part_.SetActive(false); }
  ~Silence() { part_.SetActive(true); }

 private:
  HRelation& part_;
};

}  // namespace

// The fields carry no marks of their own, so the order must stay the same as in Write: name, id,
// peer name, kind, key.
void HRelationItem::Read(HArchive& archive) {
  archive.ReadString(name);
  HCollectionItem::Read(archive);
  archive.ReadString(peer_name);
  kind = archive.ReadLong();
  key.Read(archive);
}

void HRelationItem::Write(HArchive& archive) const {
  archive.WriteString(name);
  HCollectionItem::Write(archive);
  archive.WriteString(peer_name);
  archive.WriteLong(kind);
  key.Write(archive);
}

bool HTarget::CreateRelation(const char* name, HObject* peer, const char* peer_name, int32_t kind) {
  HPersist* neighbour = AsNeighbour(peer);
  // The other side refers back by id, so this object must have one already. A relation object
  // cannot itself be the owner of a relation.
  if (GetOID() == 0 || QueryRelationPart(this) || !neighbour) return false;
  if (!IsFreeName(name) || children_.Contains(name) || !peer_name || !*peer_name) return false;
  // The first two kinds link to an existing target, the other three take a new relation object.
  // kMemberOfMap cannot be asked for here; such an item arises when the peer is put into a keyed
  // relation.
  switch (kind) {
    case kOneToOne:
    case kMemberOfList:
      return CreateDirectRelation(name, neighbour, peer_name, kind);
    case kOneToMany:
    case kManyToMany:
    case kKeyed:
      return CreateRelationObject(name, neighbour, peer_name, kind);
    default:
      return false;
  }
}

bool HTarget::CreateDirectRelation(const char* name, HPersist* peer, const char* peer_name,
                                   int32_t kind) {
  HTarget* target = AsTarget(peer);
  if (!target || target->GetOID() == 0 || QueryRelationPart(peer)) return false;
  if (const auto* present = relations_.Find(name)) {
    // A present relation is replaced only by one of the same kind, and is unlinked on both sides
    // before the new link is made.
    if ((*present)->kind != kind) return false;
    RemoveRelation(name);
  }
  // The peer goes first because it may refuse; this side records the link only when the reverse
  // one stands.
  if (!LinkReverse(target, name, peer_name, kind)) return false;
  PutRelation(name, target, peer_name, kind, HValue());
  return true;
}

// For kOneToOne the peer gets an item of its own that names this object. For kMemberOfList it must
// already have a kOneToMany list under peer_name, to which this object is added.
bool HTarget::LinkReverse(HTarget* peer, const char* name, const char* peer_name, int32_t kind) {
  return kind == kOneToOne ? peer->AddRelationItem(peer_name, this, name, kOneToOne)
                           : peer->AddToRelationList(peer_name, this, kOneToMany);
}

bool HTarget::CreateRelationObject(const char* name, HPersist* relation, const char* peer_name,
                                   int32_t kind) {
  HRelation* part = QueryRelationPart(relation);
  const bool has_members =
      kind == kKeyed ? AsMap(relation) != nullptr : AsCollection(relation) != nullptr;
  // Only a relation object without an id is accepted, and it must offer a map for kKeyed or a
  // collection for the other kinds.
  if (relation->GetOID() != 0 || !part || !has_members || relations_.Contains(name)) return false;
  // The item goes in while the relation object still has id 0, because Bind takes its names and
  // kind from it. The real id is copied in after MakePersistent has assigned it; if either step
  // fails, the item is taken out again.
  PutRelation(name, relation, peer_name, kind, HValue());
  if (!part->Bind(this, **relations_.Find(name)) || !relation->MakePersistent()) {
    relations_.Remove(name);
    return false;
  }
  (*relations_.Find(name))->SetOID(relation->GetOID());
  return true;
}

HObject* HTarget::GetRelation(const char* name) {
  const auto* item = relations_.Find(name ? name : "");
  return item ? ResolveRelation(**item) : nullptr;
}

// Answers null for a relation of another kind. When the result is not null, a requested item has
// been filled in, which the callers below rely on.
HObject* HTarget::GetRelationOfKind(const char* name, int32_t kind, HRelationItem** item) {
  const auto* found = relations_.Find(name ? name : "");
  if (!found || (*found)->kind != kind) return nullptr;
  if (item) *item = found->get();
  return ResolveRelation(**found);
}

bool HTarget::RemoveRelation(const char* name) {
  auto* found = relations_.Find(name ? name : "");
  if (!found) return false;
  // Taken out first, for the other side may be this object too.
  const std::unique_ptr<HRelationItem> item = std::move(*found);
  relations_.Remove(name);
  SetModified();
  UnlinkRelation(*item);
  return true;
}

// An owned relation object is bound to this target whenever it is reached, so that it knows its
// owner after being loaded. Bind changes nothing when an owner is set already, which is why its
// answer is ignored.
HPersist* HTarget::ResolveRelation(HRelationItem& item) {
  HPersist* object = item.Resolve(GetDatabase());
  if (!object || !item.OwnsObject()) return object;
  HRelation* part = QueryRelationPart(object);
  if (!part) return nullptr;
  part->Bind(this, item);
  return object;
}

void HTarget::UnlinkRelation(HRelationItem& item) {
  HPersist* object = ResolveRelation(item);
  if (!object) return;
  // An owned list or map is removed as a whole; a direct link only loses its entry on the other
  // side.
  if (item.OwnsObject()) {
    object->Remove();
    return;
  }
  HTarget* peer = AsTarget(object);
  if (!peer) return;
  // Each kind is undone through its counterpart: a kMemberOfList item leaves the peer's kOneToMany
  // list, and a kMemberOfMap item leaves the peer's map under the key it has kept.
  switch (item.kind) {
    case kOneToOne:
      peer->RemoveBackReference(item.peer_name, this, item.name, kOneToOne);
      break;
    case kMemberOfList:
      peer->RemoveFromRelationList(item.peer_name, this, item.name, kOneToMany);
      break;
    case kMemberOfMap:
      peer->RemoveFromRelationMap(item.peer_name, this, item.name, item.key);
      break;
  }
}

void HTarget::PutRelation(const char* name, HPersist* object, const char* peer_name, int32_t kind,
                          const HValue& key) {
  auto item = std::make_unique<HRelationItem>();
  item->SetObject(object);
  item->name = name;
  item->peer_name = peer_name;
  item->kind = kind;
  item->key = key;
  // An item already under this name is replaced without being unlinked, so callers make sure
  // beforehand that the name is free.
  relations_.FindOrAdd(name) = std::move(item);
  SetModified();
}

bool HTarget::AddRelationItem(const char* name, HTarget* target, const char* peer_name,
                              int32_t kind, const HValue& key) {
  // A name in use is refused rather than replaced, so a peer already linked under this name keeps
  // its link and the new one fails.
  if (!IsFreeName(name) || children_.Contains(name) || relations_.Contains(name)) return false;
  PutRelation(name, target, peer_name, kind, key);
  return true;
}

bool HTarget::AddToRelationList(const char* name, HTarget* target, int32_t kind) {
  HObject* list = GetRelationOfKind(name, kind);
  HRelation* part = QueryRelationPart(list);
  HCollection* members = AsCollection(list);
  if (!part || !members) return false;
  // The caller looks after the other side itself, so the list must not link back to the target.
  const Silence silence(*part);
  return members->Add(target);
}

HRelationItem* HTarget::FindBackReference(const char* name, HTarget* target, const char* peer_name,
                                          int32_t kind) {
  const auto* found = relations_.Find(name);
  if (!found) return nullptr;
  HRelationItem& item = **found;
  // Kind and peer name must both match, so that a relation which merely shares the name is left
  // alone.
  if (item.kind != kind || !IsSameName(item.peer_name, peer_name)) return nullptr;
  // A reference to an object that does not exist any more may go as well.
  if (item.GetOID() != target->GetOID() && item.Resolve(GetDatabase())) return nullptr;
  return &item;
}

bool HTarget::RemoveBackReference(const char* name, HTarget* target, const char* peer_name,
                                  int32_t kind) {
  if (!FindBackReference(name, target, peer_name, kind)) return false;
  relations_.Remove(name);
  SetModified();
  return true;
}

bool HTarget::RemoveFromRelationList(const char* name, HTarget* target, const char* peer_name,
                                     int32_t kind) {
  HRelationItem* item = nullptr;
  HObject* list = GetRelationOfKind(name, kind, &item);
  HRelation* part = QueryRelationPart(list);
  HCollection* members = AsCollection(list);
  // The item may be read here, since a list that was found means GetRelationOfKind has set it.
  if (!part || !members || !IsSameName(item->peer_name, peer_name)) return false;
  const Silence silence(*part);
  return members->Remove(target);
}

bool HTarget::RemoveFromRelationMap(const char* name, HTarget* target, const char* peer_name,
                                    const HValue& key) {
  HRelationItem* item = nullptr;
  HObject* relation = GetRelationOfKind(name, kKeyed, &item);
  HRelation* part = QueryRelationPart(relation);
  HMap* members = AsMap(relation);
  if (!part || !members || !IsSameName(item->peer_name, peer_name)) return false;
  const Silence silence(*part);
  // The key finds the place in the map and the id tells which member is meant.
  return members->Remove(key, target->GetOID());
}

// Keeps the key in the member's item equal to its key in the map; RemoveFromRelationMap is later
// given this key to find the entry.
bool HTarget::UpdateBackReferenceKey(const char* name, HTarget* target, const char* peer_name,
                                     const HValue& key) {
  HRelationItem* item = FindBackReference(name, target, peer_name, kMemberOfMap);
  if (!item) return false;
  item->key = key;
  SetModified();
  return true;
}

HTarget* HRelation::GetOwner() const { return static_cast<HTarget*>(owner_.Get()); }

bool HRelation::Bind(HTarget* owner, const HRelationItem& item) {
  // The first owner stays for as long as it is there; a second Bind, even by the same owner,
  // changes nothing and answers false.
  if (GetOwner()) return false;
  owner_.Set(owner);
  name_ = item.name;
  peer_name_ = item.peer_name;
  kind_ = item.kind;
  return true;
}

bool HRelation::OnLink(HObject* peer, const HValue& key) {
  HTarget* owner = GetOwner();
  // The peer needs an id, for the owner's side refers to it by that id. This is checked even while
  // the relation is silenced.
  if (!owner || !peer || peer->GetOID() == 0) return false;
  if (!active_) return true;
  HTarget* target = AsTarget(peer);
  if (!target) return false;
  // With a kOneToMany list named "Tasks" and the peer name "Project", a linked peer gets an item
  // "Project" of kind kMemberOfList that points to the owner and names "Tasks". For kManyToMany
  // the owner joins the peer's own list instead.
  switch (kind_) {
    case kOneToMany:
      return target->AddRelationItem(peer_name_, owner, name_, kMemberOfList);
    case kManyToMany:
      return target->AddToRelationList(peer_name_, owner, kManyToMany);
    case kKeyed:
      return target->AddRelationItem(peer_name_, owner, name_, kMemberOfMap, key);
    default:
      return false;
  }
}

bool HRelation::OnUnlink(HObject* peer) {
  HTarget* owner = GetOwner();
  HTarget* target = AsTarget(peer);
  if (!owner || !target) return false;
  if (!active_) return true;
  // Mirrors OnLink kind by kind, so a kind added there needs its counterpart here.
  switch (kind_) {
    case kOneToMany:
      return target->RemoveBackReference(peer_name_, owner, name_, kMemberOfList);
    case kManyToMany:
      return target->RemoveFromRelationList(peer_name_, owner, name_, kManyToMany);
    case kKeyed:
      return target->RemoveBackReference(peer_name_, owner, name_, kMemberOfMap);
    default:
      return false;
  }
}

bool HRelation::OnKeyChange(HObject* peer, const HValue& new_key) {
  HTarget* owner = GetOwner();
  HTarget* target = AsTarget(peer);
  if (!owner || !target) return false;
  if (!active_) return true;
  // Only keyed relations have a key to follow; the peer's item stays in place and just its key is
  // changed.
  return kind_ == kKeyed && target->UpdateBackReferenceKey(peer_name_, owner, name_, new_key);
}
