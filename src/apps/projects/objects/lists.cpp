/*
 * Gives the project lists their order, and lets a page walk objects by their ids. Tasks and values
 * find their place when they are added; nothing is sorted again afterwards.
 */
#include "apps/projects/objects/lists.h"

#include <algorithm>

#include "apps/projects/store.h"
#include "objectdb/stores/database.h"
#include "server/arguments.h"
#include "server/stored.h"

using namespace projects;

namespace {

bool IsPlannedLater(HObject& task, HObject& other) {
  const int order = task.GetProperty(kFirstDay).Compare(other.GetProperty(kFirstDay));
  // The last day decides only between equal first days.
  return (order ? order : task.GetProperty(kLastDay).Compare(other.GetProperty(kLastDay))) > 0;
}

}  // namespace

HValue HProjectList::CallMethod(const char* name, const HArgs& arguments) {
  if (!name || !IsSameName(name, "ChangeOrderAll") || arguments.IsEmpty()) return HValue();
  // Each id goes to the head in turn: 3, 5, 8 end up as 8, 5, 3.
  for (const uint32_t id : ListFormIds(HCGIArgs::GetInstance(), arguments[0].GetString())) {
    MoveToHead(id);
  }
  return HValue();
}

bool HProjectTaskRelation::Add(HObject* task) {
  if (!task) return false;
  const std::span<HCollectionItem> items = GetItems();
  // Stops at the first later task, so equal ones keep the order of adding. Items that do not
  // resolve are passed over; without a later task, the new one goes to the end.
  const auto later = std::ranges::find_if(items, [&](HCollectionItem& item) {
    HObject* other = item.Resolve(GetDatabase());
    return other && IsPlannedLater(*other, *task);
  });
  return InsertAt(static_cast<int32_t>(later - items.begin()), task);
}

bool HProjectValues::Add(const HValue& value) {
  // Adding 7 to 9, 7, 4 stops at place 2 and gives 9, 7, 7, 4.
  int32_t place = 0;
  while (place < GetCount() && GetAt(place).Compare(value) >= 0) ++place;
  return place < GetCount() ? InsertAt(place, value) : HValues::Add(value);
}

HView HProjectNotifiedCollection::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return nullptr;
}

bool HProjectNotifiedCollection::Add(HObject* object) {
  const HPersist* stored = AsPersist(object);
  if (!stored || stored->GetOID() == 0) return false;
  // One store serves all ids, so objects of different stores must not be mixed.
  store_ = stored->GetDatabase();
  ids_.push_back(stored->GetOID());
  return true;
}

bool HProjectNotifiedCollection::ContainsOID(uint32_t oid) { return HasId(ids_, oid); }

// The collection is its own iterator: a second call restarts a walk that is still going on.
HIterator* HProjectNotifiedCollection::GetIterator() {
  position_ = 0;
  return this;
}

bool HProjectNotifiedCollection::HasNext() {
  while (position_ < ids_.size() && !store_->GetObject(ids_[position_])) ++position_;
  return position_ < ids_.size();
}

HObject* HProjectNotifiedCollection::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return store_->GetObject(ids_[position_++]);
}
