#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/archive.h"
#include "foundation/lists.h"
#include "foundation/named_table.h"
#include "foundation/string.h"
#include "foundation/value.h"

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
