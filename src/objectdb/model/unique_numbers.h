#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/values/vector.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/object.h"

// Distinct numbers in memory, in the order in which they came.
class HUniqueDWordArray final : public HObject, public HVector {
 public:
  HView GetInterface(HInterfaceKind kind) override;

  // False for a number that is there already.
  bool Add(uint32_t number);
  bool Contains(uint32_t number) const;
  void Sort(bool descending);

  int32_t GetCount() const override { return static_cast<int32_t>(numbers_.size()); }
  void RemoveAll() override { numbers_.clear(); }
  HValue GetAt(int32_t index) const override;

 private:
  std::vector<uint32_t> numbers_;
};

// Values under distinct numbers in memory. Its walk answers the map itself each time: the
// properties "Key" and "Value" then tell the entry, in the order in which they came.
class HUniqueDWordMap final : public HObject, public HCollection, public HIterator {
 public:
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;

  // False for a number that is there already.
  bool Add(uint32_t number, const HValue& value);

  bool ContainsOID(uint32_t number) override { return values_.contains(number); }
  void RemoveAll() override;
  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

 private:
  std::unordered_map<uint32_t, HValue> values_;
  std::vector<uint32_t> order_;
  // The place of the present entry in that order, plus 1; 0 before the first.
  size_t position_ = 0;
};
