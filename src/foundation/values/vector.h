#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <vector>

#include "foundation/values/value.h"

// Walks a vector once.
class HVectorIterator {
 public:
  virtual ~HVectorIterator() = default;
  virtual bool HasNext() { return false; }
  // The next value. What there is to answer after the last one is the vector's choice.
  virtual HValue Next() { return HValue(); }
};

// Values by index, as page scripts see them. A class overrides what it can do; the rest does
// nothing and answers 0, false, -1 or an empty value.
class HVector {
 public:
  virtual ~HVector() = default;

  virtual int32_t GetCount() const { return 0; }
  virtual bool IsEmpty() const { return GetCount() == 0; }

  // These answer whether the vector did it.
  virtual bool InsertAt(int32_t /*index*/, const HValue& /*value*/) { return false; }
  virtual bool Add(const HValue& /*value*/) { return false; }
  virtual bool SetAt(int32_t /*index*/, const HValue& /*value*/) { return false; }
  virtual bool RemoveAt(int32_t /*index*/) { return false; }
  virtual void Remove(const HValue& /*value*/) {}
  virtual void RemoveAll() {}

  virtual bool Contains(const HValue& /*value*/) const { return false; }
  // The index of the first equal value, or -1.
  virtual int32_t Find(const HValue& /*value*/) const { return -1; }
  // The value at an index; empty outside the vector.
  virtual HValue GetAt(int32_t /*index*/) const { return HValue(); }
  virtual HValue Item(int32_t index) const { return GetAt(index); }

  // A walk of its own from the first value on, so that walks can be nested. This one meets the
  // values that GetAt tells now, but for those that are removed on the way, and throws
  // HInvalidArgumentException when asked beyond the last. The vector must outlive it.
  virtual std::unique_ptr<HVectorIterator> GetIterator() const;
};

// The arguments of a call from a page script.
class HArgs : public HVector {
 public:
  HArgs() = default;
  HArgs(std::initializer_list<HValue> values);

  int32_t GetCount() const override { return static_cast<int32_t>(values_.size()); }
  bool Add(const HValue& value) override {
    AddValue(value);
    return true;
  }
  void AddValue(HValue value);
  void RemoveAll() override;
  bool Contains(const HValue& value) const override;
  HValue GetAt(int32_t index) const override { return (*this)[index]; }

  // The argument in place, for reading; an empty value outside the arguments.
  const HValue& operator[](int32_t index) const {
    return index >= 0 && index < GetCount() ? values_[static_cast<size_t>(index)] : kEmptyValue;
  }

 private:
  std::vector<HValue> values_;
};
