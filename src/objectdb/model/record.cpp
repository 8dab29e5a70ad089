/*
 * Keeps numbered values in a plain vector, searched from the front, and stores them behind the
 * target's own body. Each number occurs at most once when values come through SetValueAt, which
 * looks for an entry before it appends one. Changes mark the record modified, so that the next
 * commit writes it.
 */
#include "objectdb/model/record.h"

#include <algorithm>

#include "objectdb/stores/serialisation_buffer.h"

HView HRecord::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kRecord ? HView(this) : HTarget::GetInterface(kind);
}

std::vector<HValueItem>::iterator HRecord::Find(uint32_t index) {
  return std::ranges::find(values_, index, &HValueItem::index);
}

int32_t HRecord::GetValueCount() { return static_cast<int32_t>(values_.size()); }
bool HRecord::IsEmpty() { return GetValueCount() == 0; }

bool HRecord::SetValueAt(uint32_t index, const HValue& value) {
  if (value.GetType() == HValue::kObject) return false;
  // Setting nothing on a number that has no value therefore answers false.
  if (value.GetType() == HValue::kNone) return RemoveValueAt(index);
  if (const auto entry = Find(index); entry != values_.end()) {
    // A replaced value keeps its place: after 5 and 2, setting 5 again leaves the order 5, 2,
    // whereas removing and setting it gives 2, 5.
    entry->value = value;
  } else {
    values_.push_back({index, value});
  }
  SetModified();
  return true;
}

bool HRecord::RemoveValueAt(uint32_t index) {
  const auto entry = Find(index);
  if (entry == values_.end()) return false;
  values_.erase(entry);
  SetModified();
  return true;
}

void HRecord::RemoveAllValues() {
  values_.clear();
  SetModified();
}

HValue HRecord::GetValueAt(uint32_t index) {
  const auto entry = Find(index);
  return entry != values_.end() ? entry->value : HValue();
}

bool HRecord::HasValueAt(uint32_t index) { return Find(index) != values_.end(); }

void HRecord::ReadBody(HDatabaseBuffer& buffer) {
  // The target's part comes first, then the count, then the items, just as WriteBody lays them
  // down.
  HTarget::ReadBody(buffer);
  constexpr int32_t kSmallestValue = 8;
  values_.resize(static_cast<size_t>(buffer.ReadCount(kSmallestValue)));
  for (HValueItem& item : values_) item.Read(buffer);
}

void HRecord::WriteBody(HDatabaseBuffer& buffer) const {
  HTarget::WriteBody(buffer);
  buffer.WriteLong(static_cast<int32_t>(values_.size()));
  for (const HValueItem& item : values_) item.Write(buffer);
}
