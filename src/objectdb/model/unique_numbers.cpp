/*
 * Keeps distinct numbers in memory, alone or with a value each. The array searches its numbers one
 * by one, while the map pairs a hash table for lookup with order_ for the walk. The map is its own
 * iterator, so it has a single position_, and GetIterator restarts any walk in progress.
 */
#include "objectdb/model/unique_numbers.h"

#include <algorithm>
#include <functional>

#include "foundation/values/named_table.h"

HView HUniqueDWordArray::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kVector) return static_cast<HVector*>(this);
  return HObject::GetInterface(kind);
}

bool HUniqueDWordArray::Add(uint32_t number) {
  if (Contains(number)) return false;
  numbers_.push_back(number);
  return true;
}

bool HUniqueDWordArray::Contains(uint32_t number) const {
  return std::ranges::find(numbers_, number) != numbers_.end();
}

void HUniqueDWordArray::Sort(bool descending) {
  if (descending) {
    std::ranges::sort(numbers_, std::greater());
  } else {
    std::ranges::sort(numbers_);
  }
}

HValue HUniqueDWordArray::GetAt(int32_t index) const {
  return index >= 0 && index < GetCount() ? HValue(numbers_[static_cast<size_t>(index)]) : HValue();
}

HView HUniqueDWordMap::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return HObject::GetInterface(kind);
}

HValue HUniqueDWordMap::GetProperty(const char* name) {
  if (!name || position_ == 0 || position_ > order_.size()) return HValue();
  // Each number in order_ is also a key of values_, since Add and RemoveAll change both; at()
  // therefore finds it.
  const uint32_t number = order_[position_ - 1];
  if (IsSameName(name, "Key")) return number;
  return IsSameName(name, "Value") ? values_.at(number) : HValue();
}

bool HUniqueDWordMap::Add(uint32_t number, const HValue& value) {
  if (!values_.emplace(number, value).second) return false;
  order_.push_back(number);
  return true;
}

void HUniqueDWordMap::RemoveAll() {
  values_.clear();
  order_.clear();
  position_ = 0;
}

HIterator* HUniqueDWordMap::GetIterator() {
  position_ = 0;
  return this;
}

// With 3 entries, the third Next brings position_ to 3: GetProperty reads order_[2] and the walk
// ends.
bool HUniqueDWordMap::HasNext() { return position_ < order_.size(); }

HObject* HUniqueDWordMap::Next() {
  ++position_;
  return this;
}
