/*
 * Compiles the tree templates for 32-bit keys in one place and gives the set its calls by object.
 * The set files a member with its id as both key and object id, so the calls by object first turn
 * the object into its id and then work by key.
 */
#include "objectdb/trees/number_maps.h"

template class HBTreeMap<HDWordItem>;
template class HBTreeCollection<HDWordItem>;

HDWordMap::HDWordMap(HDatabase* database) : HBTreeMap(database), collection_(*this) {}

bool HMultiDWordMap::RemoveByKey(const HValue&) { throw HToolsException(1); }

HView HTreeSet::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HPersist::GetInterface(kind);
}

uint32_t HTreeSet::GetMemberOID(HObject* object) const {
  const HPersist* member = AsNeighbour(object);
  return member ? member->GetOID() : 0;
}

bool HTreeSet::Add(HObject* object) {
  HPersist* member = AsMember(object);
  // AcceptNew comes last because in a relation it links the object: a duplicate must be turned
  // away before that.
  if (!member || Contains(object) || !AcceptNew(member, HValue())) return false;
  AddItem(MakeItem(member->GetOID(), member->GetOID()));
  return true;
}

bool HTreeSet::AddLink(HObject* object) { return AddLink(GetMemberOID(object), object); }

bool HTreeSet::Remove(HObject* object) {
  const uint32_t oid = GetMemberOID(object);
  return oid != 0 && RemoveByOID(oid);
}

bool HTreeSet::Detach(HObject* object) { return Detach(GetMemberOID(object), object); }

bool HTreeSet::Contains(HObject* object) {
  const uint32_t oid = GetMemberOID(object);
  return oid != 0 && ContainsOID(oid);
}

// The set is its own iterator, so a second call restarts the walk in progress.
HIterator* HTreeSet::GetIterator() {
  walk_.SeekStart(IsReverse());
  return this;
}

// Moves past entries whose objects cannot be loaded, so Next may rely on the entry it finds.
bool HTreeSet::HasNext() {
  while (walk_.Get() && !LoadWalked()) walk_.Move(IsReverse());
  return walk_.Get() != nullptr;
}

HObject* HTreeSet::Next() {
  if (!HasNext()) throw HToolsException(1);
  HObject* object = GetItemObject(*walk_.Get());
  walk_.Move(IsReverse());
  return object;
}
