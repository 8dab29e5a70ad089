#include "apps/notify/storage.h"

#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"
#include "system/personal_logic.h"

namespace notify {
namespace {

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

bool MoveToList(HObject& object, HCollection& from, HCollection& to) {
  return from.Detach(&object) && to.AddLink(&object);
}

std::vector<HObject*> ListEntries(HObject* container, size_t limit) {
  return Walk(container, HWalkOrder::kOldestFirst, limit);
}

std::vector<HObject*> ListEntriesBackward(HObject* container, size_t limit) {
  return Walk(container, HWalkOrder::kNewestFirst, limit);
}

}  // namespace notify
