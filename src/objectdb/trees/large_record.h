#pragma once

#include "objectdb/model/collection.h"
#include "objectdb/model/record.h"
#include "objectdb/trees/btree.h"

// A record of any size: its values lie in a tree, so that a change writes only the few beside it.
// Numbers are ordered as signed ones.
//
// Values are reached by their numbers only: as an iterator the record has nothing to hand out.
//
// Nothing else is stored of it. Properties and children that are set on it are gone after the next
// load.
class HBTreeRecord : public HRecord, public HIterator, protected HBTree<HRecordValueItem> {
 public:
  static constexpr char kClassName[] = "LargeRecord";

  using HRecord::HRecord;
  const char* GetClassName() const override { return kClassName; }
  // "Count" is the number of values. "Reverse", "CanIterate" and "CanDeactivate" may be set as on
  // maps, though nobody can walk a record.
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  int32_t GetValueCount() override { return count_; }
  bool IsEmpty() override { return count_ == 0; }
  // Nothing is a value too; object references are refused.
  bool SetValueAt(uint32_t index, const HValue& value) override;
  bool RemoveValueAt(uint32_t index) override;
  void RemoveAllValues() override;
  HValue GetValueAt(uint32_t index) override;
  bool HasValueAt(uint32_t index) override;
  // All values in the order of their numbers. It loads the whole tree.
  std::vector<HValueItem> ListValues();

  bool Remove() override;
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 protected:
  HPersist& GetOwner() override { return *this; }
  const char* GetNodeClass() const override { return HBTreeRecordNode::kClassName; }
  int CompareItems(const HRecordValueItem& a, const HRecordValueItem& b) const override {
    return a.Compare(b);
  }
};
