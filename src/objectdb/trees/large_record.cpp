/*
 * Keeps the numbered values of a record as items of a tree, with their count beside it. Lookups
 * and changes go through a key made from the index. Whatever adds or takes items also corrects
 * count_ and marks the record modified, because its own body holds just the count and the id of
 * the tree's root.
 */
#include "objectdb/trees/large_record.h"

#include "foundation/values/named_table.h"

namespace {

HRecordValueItem MakeKey(uint32_t index) {
  HRecordValueItem item;
  // Numbers from 2^31 up turn negative: 4294967295 becomes -1 and so sorts before 0. ListValues
  // casts back.
  item.key = static_cast<int32_t>(index);
  return item;
}

}  // namespace

HValue HBTreeRecord::GetProperty(const char* name) {
  return name && IsSameName(name, "Count") ? HValue(count_) : HRecord::GetProperty(name);
}

void HBTreeRecord::SetProperty(const char* name, const HValue& value) {
  // These names are accepted and dropped; other names go to HRecord.
  constexpr Named<bool> kWalkSettings[] = {
      {"Reverse", true}, {"CanIterate", true}, {"CanDeactivate", true}};
  if (!FindNamed(kWalkSettings, name)) HRecord::SetProperty(name, value);
}

bool HBTreeRecord::SetValueAt(uint32_t index, const HValue& value) {
  if (value.GetType() == HValue::kObject) return false;
  HRecordValueItem item = MakeKey(index);
  item.value = value;
  // Replacing a value leaves the count alone, so only a new number goes on to the lines below.
  if (ChangeItem(item, [&](HRecordValueItem& present) { present.value = value; })) return true;
  ++count_;
  SetModified();
  InsertItem(item);
  return true;
}

bool HBTreeRecord::RemoveValueAt(uint32_t index) {
  if (!TakeItem(MakeKey(index), 0)) return false;
  --count_;
  SetModified();
  return true;
}

void HBTreeRecord::RemoveAllValues() {
  TakeAllItems();
  count_ = 0;
  SetModified();
}

HValue HBTreeRecord::GetValueAt(uint32_t index) {
  const std::optional<HRecordValueItem> item = FindItem(MakeKey(index), 0);
  return item ? item->value : HValue();
}

bool HBTreeRecord::HasValueAt(uint32_t index) { return FindItem(MakeKey(index), 0).has_value(); }

std::vector<HValueItem> HBTreeRecord::ListValues() {
  std::vector<HValueItem> values;
  HBTreeCursor<HRecordValueItem> cursor(*this);
  for (cursor.SeekStart(false); cursor.Get(); cursor.Move(false)) {
    values.push_back({static_cast<uint32_t>(cursor.Get()->key), cursor.Get()->value});
  }
  return values;
}

bool HBTreeRecord::Remove() {
  // The items go first, while the record can still lead to its tree.
  TakeAllItems();
  return HRecord::Remove();
}

void HBTreeRecord::ReadBody(HDatabaseBuffer& buffer) {
  // The order must match WriteBody.
  count_ = buffer.ReadLong();
  root_oid_ = buffer.ReadDWord();
}

void HBTreeRecord::WriteBody(HDatabaseBuffer& buffer) const {
  buffer.WriteLong(count_);
  buffer.WriteDWord(root_oid_);
}
