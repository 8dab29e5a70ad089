/*
 * Small helpers over lists, records and relations of stored objects. The reading ones answer empty
 * or false for a missing member, and the removing ones leave it missing. TimeIndex keeps an object
 * under a time stamp in a relation of its owner.
 */
#include "apps/messages/stored.h"

#include "objectdb/model/relation.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/general_system.h"

namespace messages {

bool IsAdministrator() { return GetCurrentGeneralSystem().GetLoginAdministrator() != nullptr; }

bool BelongsToGroup(HObject& user, uint32_t group_id) {
  HCollection* groups = FindRelated<HCollection>(&user, "Groups");
  return groups && groups->ContainsOID(group_id);
}

bool ListHolds(HObject& object, const char* list, const HValue& value) {
  const HVector* values = AsVector(object.GetObject(list));
  return values && values->Contains(value);
}

void RemoveFromList(HObject& object, const char* list, const HValue& value) {
  // Looks first, because GetOrCreateValues would make a list just to remove nothing from it.
  if (ListHolds(object, list, value)) GetOrCreateValues(object, list).Remove(value);
}

HRecord& GetRecord(HObject& object, const char* name, const char* class_name) {
  return *AsRecord(GetOrCreateObject(&object, name, HInterfaceKind::kRecord, class_name));
}

HValue RecordValue(HObject& object, const char* record, uint32_t index) {
  HRecord* values = AsRecord(object.GetObject(record));
  return values ? values->GetValueAt(index) : HValue();
}

void RemoveFromRecord(HObject& object, const char* record, uint32_t index) {
  if (HRecord* values = AsRecord(object.GetObject(record))) values->RemoveValueAt(index);
}

// Creates the relation if needed, then fetches it through Find for its type. It throws when the
// owner is no target or the relation is not a time stamp map.
HTimeStampMap& TimeIndex::Get(HObject& owner) const {
  GetOrCreateRelation(&owner, name, kKeyed, peer, class_name);
  if (HTimeStampMap* index = Find(owner)) return *index;
  throw HServerException(kErrorInternal);
}

HTimeStampMap* TimeIndex::Find(HObject& owner) const {
  HTarget* target = AsTarget(&owner);
  return target ? dynamic_cast<HTimeStampMap*>(target->GetRelation(name)) : nullptr;
}

// Removing the old place first keeps an object from standing under two times. If the new place is
// refused, the object stays unfiled.
void TimeIndex::File(HObject& owner, HTarget& object, const HValue& time) const {
  Unfile(object);
  if (!Get(owner).Add(time, &object)) throw HServerException(kErrorInternal);
}

void Unload(HObject* object) {
  if (HPersist* stored = AsPersist(object)) stored->Unload();
}

}  // namespace messages
