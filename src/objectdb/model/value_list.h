#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/vector.h"
#include "objectdb/model/persist.h"

// A stored list of values. An empty text is a value; nothing and object references are refused.
class HValues : public HPersist, public HVector {
 public:
  static constexpr char kClassName[] = "Items";

  using HPersist::HPersist;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  int32_t GetCount() const override { return static_cast<int32_t>(values_.size()); }
  bool IsEmpty() const override { return values_.empty(); }
  bool InsertAt(int32_t index, const HValue& value) override;
  bool Add(const HValue& value) override;
  bool SetAt(int32_t index, const HValue& value) override;
  bool RemoveAt(int32_t index) override;
  // Removes every value that is equal.
  void Remove(const HValue& value) override;
  void RemoveAll() override;
  bool Contains(const HValue& value) const override;
  int32_t Find(const HValue& value) const override;
  HValue GetAt(int32_t index) const override;

  using HPersist::Remove;
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 private:
  std::vector<HValue> values_;
};
