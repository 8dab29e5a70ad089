#include "apps/messages/stored.h"

#include "objectdb/model/relation.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/number_maps.h"
#include "server/children.h"
#include "server/named_objects.h"
#include "system/general_system.h"

HVector& GetItemsChild(HObject& object, const char* name) { return GetChildValues(object, name); }

namespace messages {

bool IsAdministrator() { return GetCurrentGeneralSystem().GetLoginAdministrator() != nullptr; }

bool BelongsToGroup(HObject& user, uint32_t group_id) {
  HCollection* groups = FindRelationList(user, "Groups");
  return groups && groups->ContainsOID(group_id);
}

std::vector<uint32_t> IdsOf(HObject& object, const char* list) {
  return ListIds(object.GetObject(list));
}

bool ListHolds(HObject& object, const char* list, const HValue& value) {
  const HVector* values = AsVector(object.GetObject(list));
  return values && values->Contains(value);
}

void AddToList(HObject& object, const char* list, const HValue& value) {
  if (!ListHolds(object, list, value)) GetItemsChild(object, list).Add(value);
}

void RemoveFromList(HObject& object, const char* list, const HValue& value) {
  if (ListHolds(object, list, value)) GetItemsChild(object, list).Remove(value);
}

void SetList(HObject& object, const char* list, const std::vector<uint32_t>& ids) {
  HVector& values = GetItemsChild(object, list);
  values.RemoveAll();
  for (const uint32_t id : ids) values.Add(id);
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

HTarget& GetMapEntry(HObject& owner, const char* map, uint32_t key) {
  if (HTarget* entry = FindMapEntry(owner, map, key)) return *entry;
  HObject* entries = GetOrCreateObject(&owner, map, HInterfaceKind::kMap, HDWordMap::kClassName);
  HTarget* entry = AsTarget(NewObjectLike(HTarget::kClassName, entries));
  if (!AsMap(entries)->Add(key, entry)) throw HServerException(kErrorInternal);
  return *entry;
}

HTarget* FindMapEntry(HObject& owner, const char* map, uint32_t key) {
  HMap* entries = AsMap(owner.GetObject(map));
  return entries ? AsTarget(entries->Seek(key)) : nullptr;
}

HTarget* FindRelated(HObject& object, const char* relation) {
  HTarget* target = AsTarget(&object);
  return target ? AsTarget(target->GetRelation(relation)) : nullptr;
}

HCollection& GetRelationList(HObject& owner, const char* name, int32_t kind, const char* peer) {
  GetOrCreateRelation(&owner, name, kind, peer, HRelationList::kClassName);
  if (HCollection* list = FindRelationList(owner, name)) return *list;
  throw HServerException(kErrorObjectMissing);
}

HTimeStampMap& TimeIndex::Get(HObject& owner) const {
  GetOrCreateRelation(&owner, name, kKeyed, peer, class_name);
  if (HTimeStampMap* index = Find(owner)) return *index;
  throw HServerException(kErrorInternal);
}

HTimeStampMap* TimeIndex::Find(HObject& owner) const {
  HTarget* target = AsTarget(&owner);
  return target ? dynamic_cast<HTimeStampMap*>(target->GetRelation(name)) : nullptr;
}

void TimeIndex::File(HObject& owner, HTarget& object, const HValue& time) const {
  Unfile(object);
  if (!Get(owner).Add(time, &object)) throw HServerException(kErrorInternal);
}

void Unload(HObject* object) {
  if (HPersist* stored = AsPersist(object)) stored->Unload();
}

}  // namespace messages
