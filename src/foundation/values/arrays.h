#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/exception.h"
#include "foundation/text/string.h"
#include "foundation/values/value.h"

// A growable array. New places hold an empty element: null, 0, "" or an empty value. A negative
// size or index throws HInvalidArgumentException, and so does reading outside the array.
template <typename T, int32_t kFaultLine>
class HArray {
 public:
  using value_type = T;
  using const_iterator = typename std::vector<T>::const_iterator;

  int32_t GetCount() const { return static_cast<int32_t>(elements_.size()); }
  bool IsEmpty() const { return elements_.empty(); }

  void SetSize(int32_t size) {
    Require(size >= 0);
    elements_.resize(static_cast<size_t>(size));
  }
  void RemoveAll() { elements_.clear(); }

  const T& GetAt(int32_t index) const {
    Require(index >= 0 && index < GetCount());
    return elements_[static_cast<size_t>(index)];
  }
  const T& operator[](int32_t index) const { return GetAt(index); }
  T& operator[](int32_t index) { return const_cast<T&>(GetAt(index)); }

  // Appends and answers the new index.
  int32_t Add(T element) {
    elements_.push_back(std::move(element));
    return GetCount() - 1;
  }
  // Stores at an index, growing the array to reach it.
  void SetAtGrow(int32_t index, T element) {
    Require(index >= 0);
    if (index >= GetCount()) SetSize(index + 1);
    elements_[static_cast<size_t>(index)] = std::move(element);
  }

  // Inserts `count` copies before the index. Beyond the end, empty elements fill the gap first.
  void InsertAt(int32_t index, const T& element, int32_t count = 1) {
    Require(index >= 0);
    if (count <= 0) return;
    const T copy = element;  // it may be one of our own
    if (index > GetCount()) SetSize(index);
    elements_.insert(elements_.begin() + index, static_cast<size_t>(count), copy);
  }
  // Inserts all elements of another array; inserting an array into itself does nothing.
  void InsertAt(int32_t index, const HArray& other) {
    Require(index >= 0);
    if (&other == this || other.IsEmpty()) return;
    if (index > GetCount()) SetSize(index);
    elements_.insert(elements_.begin() + index, other.begin(), other.end());
  }

  // Removes up to `count` elements; nothing when the index lies beyond the end.
  void RemoveAt(int32_t index, int32_t count = 1) {
    if (index >= GetCount() || count <= 0) return;
    Require(index >= 0);
    const auto first = elements_.begin() + index;
    elements_.erase(first, first + std::min(count, GetCount() - index));
  }

  // Gives back memory that the present elements don't need.
  void FreeExtra() { elements_.shrink_to_fit(); }

  auto begin() { return elements_.begin(); }
  auto end() { return elements_.end(); }
  auto begin() const { return elements_.begin(); }
  auto end() const { return elements_.end(); }

 private:
  static void Require(bool condition) {
    if (!condition) throw HInvalidArgumentException(kContainerSource, kFaultLine);
  }

  std::vector<T> elements_;
};

// Pointers to what others own.
class HPtrArray : public HArray<void*, 561> {};

class HDWordArray : public HArray<uint32_t, 564> {
 public:
  // Appends every part that is a whole number: decimal, 0x… hexadecimal or 0… octal. Other parts
  // are skipped. Answers how many were appended, as the splitters below do.
  int32_t AddNumbers(std::string_view text, char separator);
};

class HStringArray : public HArray<HString, 600> {
 public:
  using HArray::InsertAt;
  using HArray::SetAtGrow;
  // A text of that length, or up to its end.
  void SetAtGrow(int32_t index, const char* text, int length = -1);
  void InsertAt(int32_t index, const char* text, int32_t count = 1);

  // Appends every part that is not empty.
  int32_t AddSplit(std::string_view text, char separator);
};

class HValueArray : public HArray<HValue, 658> {
 public:
  // Appends what every part that is not empty stands for (HValue::Parse).
  int32_t AddParsed(std::string_view text, char separator);
};
