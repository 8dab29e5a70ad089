#include "apps/notify/storage.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/relation.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"
#include "server/named_objects.h"
#include "system/personal_logic.h"

namespace notify {
namespace {

HContainerList& RequireList(HObject* object) {
  auto* list = dynamic_cast<HContainerList*>(object);
  if (!list) throw HServerException(kErrorObjectMissing);
  return *list;
}

HObject& OpenMapRelation(HObject& owner, const char* name, const char* peer_name,
                         const char* class_name) {
  HObject* relation = GetOrCreateRelation(&owner, name, kKeyed, peer_name, class_name);
  if (!AsMap(relation)) throw HServerException(kErrorObjectMissing);
  return *relation;
}

std::vector<HObject*> Walk(HContainerList& list, HWalkOrder order, size_t limit) {
  std::vector<HObject*> members;
  const std::span<HCollectionItem> items = list.GetItems();
  for (size_t i = 0; i < items.size() && members.size() < limit; ++i) {
    HCollectionItem& item = items[order == HWalkOrder::kOldestFirst ? i : items.size() - 1 - i];
    if (HObject* member = item.Resolve(list.GetDatabase())) members.push_back(member);
  }
  return members;
}

template <class Item>
std::vector<HObject*> Walk(HBTreeMap<Item>& map, HWalkOrder order, size_t limit) {
  std::vector<HObject*> members;
  for (HMapWalk walk(&map, order); members.size() < limit;) {
    HObject* member = walk.Next();
    if (!member) break;
    members.push_back(member);
  }
  return members;
}

std::vector<HObject*> Walk(HObject* container, HWalkOrder order, size_t limit) {
  if (auto* list = dynamic_cast<HContainerList*>(container)) return Walk(*list, order, limit);
  if (auto* map = dynamic_cast<HTimeStampMap*>(container)) return Walk(*map, order, limit);
  if (auto* map = dynamic_cast<HStringMap*>(container)) return Walk(*map, order, limit);
  if (auto* map = dynamic_cast<HDWordMap*>(container)) return Walk(*map, order, limit);
  return {};
}

}  // namespace

HObject* FindPersonal(std::initializer_list<const char*> path) {
  HObject* object = &HPersonalLogic::GetPersonalRoot();
  for (const char* name : path) object = object ? object->GetObject(name) : nullptr;
  return object;
}

HTarget& OpenObject(HObject& parent, const char* name) {
  return *AsTarget(GetOrCreateObject(&parent, name, HInterfaceKind::kTarget, HTarget::kClassName));
}

HContainerList& OpenList(HObject& parent, const char* name) {
  return RequireList(GetOrCreateObject(&parent, name, kAnyView, HContainerList::kClassName));
}

HObject& OpenMap(HObject& parent, const char* name, const char* class_name) {
  return *GetOrCreateObject(&parent, name, HInterfaceKind::kMap, class_name);
}

HContainerList& OpenListRelation(HObject& owner, const char* name, const char* peer_name) {
  return RequireList(
      GetOrCreateRelation(&owner, name, kOneToMany, peer_name, HRelationList::kClassName));
}

HObject& OpenTextRelation(HObject& owner, const char* name, const char* peer_name) {
  return OpenMapRelation(owner, name, peer_name, HUniqueStringRelation::kClassName);
}

HObject& OpenTimeRelation(HObject& owner, const char* name, const char* peer_name) {
  return OpenMapRelation(owner, name, peer_name, HTimeStampRelation::kClassName);
}

HTarget* FindInMap(HObject* map, const HValue& key) {
  HMap* entries = AsMap(map);
  return entries ? AsTarget(entries->Seek(key)) : nullptr;
}

HTarget* AddToMap(HObject& map, const HValue& key) {
  HPersist* object = NewObjectLike(HTarget::kClassName, &map);
  return AsMap(&map)->Add(key, object) ? AsTarget(object) : nullptr;
}

bool MoveToList(HObject& object, HCollection& from, HCollection& to) {
  return from.Detach(&object) && to.AddLink(&object);
}

std::vector<HObject*> ListMembers(HObject* container, size_t limit) {
  return Walk(container, HWalkOrder::kOldestFirst, limit);
}

std::vector<HObject*> ListMembersBackward(HObject* container, size_t limit) {
  return Walk(container, HWalkOrder::kNewestFirst, limit);
}

}  // namespace notify
