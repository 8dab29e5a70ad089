#include "objectdb/model/container_list.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "objectdb/stores/serialisation_buffer.h"

namespace {

bool IsReverseName(const char* name) { return name && IsSameName(name, "Reverse"); }

}  // namespace

HView HContainerList::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this))
                                             : HPersist::GetInterface(kind);
}

HValue HContainerList::GetProperty(const char* name) {
  return IsReverseName(name) ? HValue(reverse_) : HPersist::GetProperty(name);
}

void HContainerList::SetProperty(const char* name, const HValue& value) {
  if (IsReverseName(name)) reverse_ = value.GetLong() != 0;
}

std::span<HCollectionItem> HContainerList::GetItems() { return items_; }

int32_t HContainerList::Find(uint32_t oid) const {
  // Whoever has asked for a member often asks again.
  if (last_found_ < items_.size() && items_[last_found_].GetOID() == oid) {
    return static_cast<int32_t>(last_found_);
  }
  const auto found = std::ranges::find(items_, oid, &HCollectionItem::GetOID);
  if (found == items_.end()) return -1;
  last_found_ = static_cast<size_t>(found - items_.begin());
  return static_cast<int32_t>(last_found_);
}

int32_t HContainerList::FindNear(uint32_t oid, int32_t place) const {
  for (const int32_t near : {place, place - 1, place + 1}) {
    const auto index = static_cast<size_t>(near);
    if (index < items_.size() && items_[index].GetOID() == oid) return near;
  }
  return Find(oid);
}

bool HContainerList::AcceptObject(HPersist* object) { return object->MakePersistent(); }
bool HContainerList::OnRemoveItem(HPersist* object) {
  if (object) object->Remove();
  return true;
}

bool HContainerList::AddHead(HObject* object) { return InsertAt(0, object); }
bool HContainerList::AddTail(HObject* object) { return InsertAt(GetCount(), object); }

bool HContainerList::InsertAt(int32_t index, HObject* object) {
  HPersist* member = AsNeighbour(object);
  if (GetOID() == 0 || !member) return false;
  if (member->GetOID() != 0 && Find(member->GetOID()) >= 0) return false;
  if (!AcceptObject(member)) return false;
  Enter(index, member);
  return true;
}

bool HContainerList::AddLink(HObject* object) {
  HPersist* member = AsNeighbour(object);
  if (GetOID() == 0 || !member || member->GetOID() == 0 || Find(member->GetOID()) >= 0) {
    return false;
  }
  Enter(GetCount(), member);
  return true;
}

void HContainerList::Enter(int32_t index, HPersist* member) {
  items_.emplace(items_.begin() + index, member);
  SetModified();
}

void HContainerList::Erase(int32_t index) {
  items_.erase(items_.begin() + index);
  SetModified();
}

bool HContainerList::RemoveByOID(uint32_t oid) {
  const int32_t index = Find(oid);
  if (index < 0) return false;
  if (!OnRemoveItem(items_[static_cast<size_t>(index)].Resolve(GetDatabase()))) return false;
  // What removing the object set off may have changed this list.
  if (const int32_t now = Find(oid); now >= 0) Erase(now);
  return true;
}

bool HContainerList::Remove(HObject* object) {
  const HPersist* member = AsNeighbour(object);
  return member && member->GetOID() != 0 && RemoveByOID(member->GetOID());
}

bool HContainerList::RemoveHead() {
  return !items_.empty() && RemoveByOID(items_.front().GetOID());
}
bool HContainerList::RemoveTail() { return !items_.empty() && RemoveByOID(items_.back().GetOID()); }

void HContainerList::RemoveAll() {
  SetModified();
  for (HCollectionItem& item : std::exchange(items_, {})) {
    OnRemoveItem(item.Resolve(GetDatabase()));
  }
}

bool HContainerList::Detach(HObject* object) {
  const HPersist* member = AsNeighbour(object);
  const int32_t index = member && member->GetOID() != 0 ? Find(member->GetOID()) : -1;
  if (index < 0) return false;
  Erase(index);
  return true;
}

bool HContainerList::ContainsOID(uint32_t oid) { return Find(oid) >= 0; }

bool HContainerList::Contains(HObject* object) {
  const HPersist* member = AsNeighbour(object);
  return member && member->GetOID() != 0 && ContainsOID(member->GetOID());
}

HObject* HContainerList::GetByOID(uint32_t oid) {
  const int32_t index = Find(oid);
  return index >= 0 ? items_[static_cast<size_t>(index)].Resolve(GetDatabase()) : nullptr;
}
HObject* HContainerList::GetHead() {
  return items_.empty() ? nullptr : items_.front().Resolve(GetDatabase());
}
HObject* HContainerList::GetTail() {
  return items_.empty() ? nullptr : items_.back().Resolve(GetDatabase());
}

std::vector<uint32_t> HContainerList::GetOIDs() const {
  std::vector<uint32_t> oids;
  oids.reserve(items_.size());
  for (const HCollectionItem& item : items_) oids.push_back(item.GetOID());
  return oids;
}

bool HContainerList::SetOrder(const std::vector<uint32_t>& oids) {
  if (oids.empty()) return false;
  std::unordered_map<uint32_t, size_t> ranks;
  for (size_t i = 0; i < oids.size(); ++i) ranks[oids[i]] = i + 1;
  std::ranges::stable_sort(items_, {}, [&ranks](const HCollectionItem& item) {
    const auto rank = ranks.find(item.GetOID());
    return rank != ranks.end() ? rank->second : 0;
  });
  SetModified();
  return true;
}

bool HContainerList::MoveUp(uint32_t oid) {
  const int32_t index = Find(oid);
  return Move(index, index - 1);
}
bool HContainerList::MoveDown(uint32_t oid) {
  const int32_t index = Find(oid);
  return Move(index, index + 1);
}
bool HContainerList::MoveToHead(uint32_t oid) { return Move(Find(oid), 0); }
bool HContainerList::MoveToTail(uint32_t oid) { return Move(Find(oid), GetCount() - 1); }

bool HContainerList::Move(int32_t from, int32_t to) {
  if (from < 0 || to < 0 || to >= GetCount() || from == to) return false;
  const auto begin = items_.begin();
  if (from < to) {
    std::rotate(begin + from, begin + from + 1, begin + to + 1);
  } else {
    std::rotate(begin + to, begin + from, begin + from + 1);
  }
  SetModified();
  return true;
}

HIterator* HContainerList::GetIterator() {
  cursor_.Start(*this);
  return this;
}

HIterator* HContainerList::StartWalk(const std::vector<uint32_t>& oids) {
  cursor_.Start(*this, oids);
  return this;
}

bool HContainerList::HasNext() { return cursor_.Peek(*this) != nullptr; }

HObject* HContainerList::Next() {
  HObject* object = cursor_.Peek(*this);
  if (!object) throw HInvalidArgumentException();
  cursor_.Pass();
  return object;
}

bool HContainerList::Remove() {
  if (GetOID() == 0) return false;
  RemoveAll();
  return HPersist::Remove();
}

void HContainerList::ReadBody(HDatabaseBuffer& buffer) {
  constexpr int32_t kSmallestItem = 4;
  items_.resize(static_cast<size_t>(buffer.ReadCount(kSmallestItem)));
  for (HCollectionItem& item : items_) item.Read(buffer);
}

void HContainerList::WriteBody(HDatabaseBuffer& buffer) const {
  buffer.WriteLong(static_cast<int32_t>(items_.size()));
  for (const HCollectionItem& item : items_) item.Write(buffer);
}

void HListCursor::Start(const HContainerList& list) {
  steps_.clear();
  for (const HCollectionItem& item : list.items_) {
    steps_.push_back({item.GetOID(), static_cast<int32_t>(steps_.size())});
  }
  if (list.IsReverse()) std::ranges::reverse(steps_);
  next_ = 0;
  drift_ = 0;
}

void HListCursor::Start(const HContainerList& list, const std::vector<uint32_t>& oids) {
  std::unordered_map<uint32_t, int32_t> places;
  for (const HCollectionItem& item : list.items_) {
    places.emplace(item.GetOID(), static_cast<int32_t>(places.size()));
  }
  steps_.clear();
  for (const uint32_t oid : oids) steps_.push_back({oid, places[oid]});
  next_ = 0;
  drift_ = 0;
}

HObject* HListCursor::Peek(HContainerList& list) {
  for (; next_ < steps_.size(); ++next_) {
    const auto [oid, old_place] = steps_[next_];
    const int32_t place = list.FindNear(oid, old_place + drift_);
    if (place < 0) continue;
    drift_ = place - old_place;
    HCollectionItem& item = list.items_[static_cast<size_t>(place)];
    if (HObject* object = item.Resolve(list.GetDatabase())) return object;
  }
  return nullptr;
}

HListWalk::HListWalk(HCollection* collection) {
  if (auto* list = dynamic_cast<HContainerList*>(collection)) {
    list_.Set(list);
    cursor_.Start(*list);
  } else if (collection) {
    iterator_ = collection->GetIterator();
  }
}

HObject* HListWalk::Next() {
  if (iterator_) return iterator_->HasNext() ? iterator_->Next() : nullptr;
  auto* list = static_cast<HContainerList*>(list_.Get());
  HObject* object = list ? cursor_.Peek(*list) : nullptr;
  cursor_.Pass();
  return object;
}
