#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/items.h"
#include "objectdb/model/target.h"

// An object that holds values under numbers beside its named properties, in the order in which the
// numbers came.
class HRecord : public HTarget {
 public:
  static constexpr char kClassName[] = "Record";

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  virtual int32_t GetValueCount();
  virtual bool IsEmpty();
  // Nothing as a value removes the number's value. Object references are refused.
  virtual bool SetValueAt(uint32_t index, const HValue& value);
  virtual bool RemoveValueAt(uint32_t index);
  virtual void RemoveAllValues();
  virtual HValue GetValueAt(uint32_t index);
  virtual bool HasValueAt(uint32_t index);
  // All values with their numbers, in the order in which the numbers came. Large records, which
  // read theirs one by one, answer none.
  const std::vector<HValueItem>& GetValues() const { return values_; }

  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 private:
  std::vector<HValueItem>::iterator Find(uint32_t index);

  std::vector<HValueItem> values_;
};
