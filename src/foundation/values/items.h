#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <utility>

#include "foundation/text/string.h"
#include "foundation/values/archive.h"
#include "foundation/values/lists.h"
#include "foundation/values/named_table.h"
#include "foundation/values/value.h"

// A list of items that stay where they are in memory until they are removed.
template <typename T>
class HItems : public HList<T, 165> {
 public:
  // Appends an empty item and answers it.
  T* NewItem() { return &this->AddTail(T())->element; }
};

// Items that can be stored: T reads and writes itself.
template <typename T>
class HPersistItems : public HItems<T> {
 public:
  // Appends the stored items. When reading fails, those read before stay.
  void Read(HArchive& archive) {
    constexpr int32_t kSmallestItem = 4;
    for (int32_t count = archive.ReadCount(kSmallestItem); count > 0; --count) {
      this->NewItem()->Read(archive);
    }
  }
  void Write(HArchive& archive) const {
    archive.WriteLong(this->GetCount());
    for (const T& item : *this) item.Write(archive);
  }
};

// A value under a number.
struct HValueItem {
  uint32_t index = 0;
  HValue value;

  void Read(HArchive& archive) {
    index = archive.ReadDWord();
    value.Read(archive);
  }
  void Write(HArchive& archive) const {
    archive.WriteDWord(index);
    value.Write(archive);
  }
};

// Items that are found by their member `name`, without regard to the case of ASCII letters.
template <typename T>
class HNamedItems : public HPersistItems<T> {
 public:
  using Position = typename HPersistItems<T>::Position;

  // The first item of that name, and its position if asked for; null without one.
  T* Find(std::string_view name, Position* position = nullptr) const {
    for (Position node = this->GetHeadPosition(); node; node = node->next) {
      if (!IsSameName(node->element.name.View(), name)) continue;
      if (position) *position = node;
      return &node->element;
    }
    return nullptr;
  }
  // Appends a new item of that name, also when there is one already.
  T* Add(const HString& name) {
    T* item = this->NewItem();
    item->name = name;
    return item;
  }
  T* FindOrAdd(const HString& name) {
    T* item = Find(name.View());
    return item ? item : Add(name);
  }
  // The value of the first item of that name; empty without one.
  HValue GetValue(std::string_view name) const {
    const T* item = Find(name);
    return item ? item->value : HValue();
  }
};

// Named items that can be kept in the order of their names, where a name is found by halving.
//
// Only Add keeps the order. Once an item has come in by any other way, the list is an ordinary one
// for good: Add appends, and names are looked for from the head.
template <typename T>
class HNamedSortItems : public HNamedItems<T> {
  using Base = HNamedItems<T>;

 public:
  using Position = typename Base::Position;

  // Off at the start; switch it on while the list is empty.
  void SetSorted(bool sorted) { sorted_ = sorted; }

  // In order, the new item stands behind those of the same name.
  T* Add(const HString& name) {
    if (!IsInOrder()) {
      T* const item = NewItem();
      item->name = name;
      return item;
    }
    T item;
    item.name = name;
    const auto next = std::upper_bound(
        this->begin(), this->end(), name,
        [](const HString& key, const T& other) { return key.CompareNoCase(other.name) < 0; });
    return &(next == this->end() ? Base::AddTail(std::move(item))
                                 : Base::InsertBefore(next.GetPosition(), std::move(item)))
                ->element;
  }
  T* Find(std::string_view name, Position* position = nullptr) const {
    return IsInOrder() ? FindSorted(HString(name), position) : Base::Find(name, position);
  }
  T* FindOrAdd(const HString& name) {
    T* const item = Find(name.View());
    return item ? item : Add(name);
  }
  HValue GetValue(std::string_view name) const {
    const T* const item = Find(name);
    return item ? item->value : HValue();
  }

  T* NewItem() { return Unordered().NewItem(); }
  Position AddHead(T item) { return Unordered().AddHead(std::move(item)); }
  Position AddTail(T item) { return Unordered().AddTail(std::move(item)); }
  Position InsertBefore(Position position, T item) {
    return Unordered().InsertBefore(position, std::move(item));
  }
  Position InsertAfter(Position position, T item) {
    return Unordered().InsertAfter(position, std::move(item));
  }
  void Read(HArchive& archive) { Unordered().Read(archive); }

 private:
  bool IsInOrder() const { return sorted_ && ordered_; }
  Base& Unordered() {
    ordered_ = false;
    return *this;
  }
  T* FindSorted(const HString& name, Position* position) const {
    const auto found = std::lower_bound(
        this->begin(), this->end(), name,
        [](const T& other, const HString& key) { return other.name.CompareNoCase(key) < 0; });
    if (found == this->end() || found->name.CompareNoCase(name) != 0) return nullptr;
    if (position) *position = found.GetPosition();
    return &*found;
  }

  bool sorted_ = false;
  bool ordered_ = true;
};
