/*
 * Keeps a stored list of values that may repeat, in a vector whose order is also the order on
 * disk. Each change that takes effect marks the object modified, while refused ones return false
 * and leave it alone. InsertAt and SetAt share one test of what can be stored.
 */
#include "objectdb/model/value_list.h"

#include <algorithm>

#include "objectdb/stores/serialisation_buffer.h"

namespace {

// Only the type counts, so a text passes even when it is empty.
bool IsStorable(const HValue& value) {
  return value.GetType() != HValue::kNone && value.GetType() != HValue::kObject;
}

}  // namespace

HView HValues::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kVector ? HView(static_cast<HVector*>(this))
                                         : HPersist::GetInterface(kind);
}

bool HValues::InsertAt(int32_t index, const HValue& value) {
  if (!IsStorable(value)) return false;
  const bool is_inside = index >= 0 && index < GetCount();
  // An index outside the list appends. With 3 values, 1 inserts before the second, while 3 and -1
  // both add at the end; SetAt refuses those two.
  values_.insert(is_inside ? values_.begin() + index : values_.end(), value);
  SetModified();
  return true;
}

bool HValues::Add(const HValue& value) { return InsertAt(-1, value); }

bool HValues::SetAt(int32_t index, const HValue& value) {
  if (!IsStorable(value) || index < 0 || index >= GetCount()) return false;
  values_[static_cast<size_t>(index)] = value;
  SetModified();
  return true;
}

bool HValues::RemoveAt(int32_t index) {
  if (index < 0 || index >= GetCount()) return false;
  values_.erase(values_.begin() + index);
  SetModified();
  return true;
}

void HValues::Remove(const HValue& value) {
  const HValue wanted = value;  // it may be one of those that go
  if (std::erase(values_, wanted) > 0) SetModified();
}

void HValues::RemoveAll() {
  values_.clear();
  SetModified();
}

bool HValues::Contains(const HValue& value) const { return Find(value) >= 0; }

int32_t HValues::Find(const HValue& value) const {
  const auto found = std::ranges::find(values_, value);
  return found != values_.end() ? static_cast<int32_t>(found - values_.begin()) : -1;
}

HValue HValues::GetAt(int32_t index) const {
  return index >= 0 && index < GetCount() ? values_[static_cast<size_t>(index)] : HValue();
}

void HValues::ReadBody(HDatabaseBuffer& buffer) {
  constexpr int32_t kSmallestValue = 4;
  // Values from before need no clearing, because each remaining slot is read anew.
  values_.resize(static_cast<size_t>(buffer.ReadCount(kSmallestValue)));
  for (HValue& value : values_) value.Read(buffer);
}

void HValues::WriteBody(HDatabaseBuffer& buffer) const {
  buffer.WriteLong(GetCount());
  for (const HValue& value : values_) value.Write(buffer);
}
