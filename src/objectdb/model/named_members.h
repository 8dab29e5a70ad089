#pragma once

#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/memory_pool.h"
#include "foundation/text/string.h"
#include "foundation/values/named_table.h"

// A text equal to that name. Names come again and again, and those that are equal share one buffer.
HString ShareName(std::string_view name, uint32_t hash);

// Members of an object by name, in the order in which they came. The case of ASCII letters is
// ignored; a name keeps the spelling with which it was entered first.
template <class T>
class HNamedMembers {
 public:
  struct Member {
    uint32_t hash;
    HString name;
    T value;
  };

  // The member's value, or null. Valid until a member is added or removed.
  T* Find(std::string_view name) {
    if (members_.empty()) return nullptr;
    const auto at = Locate(name, Hash(name));
    return at == members_.end() ? nullptr : &at->value;
  }
  const T* Find(std::string_view name) const {
    return const_cast<HNamedMembers*>(this)->Find(name);
  }
  bool Contains(std::string_view name) const { return Find(name) != nullptr; }

  // The member's value; a new member at the end when there is none of that name.
  T& FindOrAdd(std::string_view name) {
    const uint32_t hash = Hash(name);
    const auto at = Locate(name, hash);
    if (at != members_.end()) return at->value;
    return members_.emplace_back(hash, ShareName(name, hash), T()).value;
  }

  bool Remove(std::string_view name) {
    const auto at = Locate(name, Hash(name));
    if (at == members_.end()) return false;
    members_.erase(at);
    return true;
  }
  void Clear() { members_.clear(); }
  void Reserve(int32_t count) { members_.reserve(static_cast<size_t>(count)); }

  bool IsEmpty() const { return members_.empty(); }
  int32_t GetCount() const { return static_cast<int32_t>(members_.size()); }
  auto begin() { return members_.begin(); }
  auto end() { return members_.end(); }
  auto begin() const { return members_.begin(); }
  auto end() const { return members_.end(); }

 private:
  static uint32_t Hash(std::string_view name) {
    uint32_t hash = 2166136261u;
    for (const char c : name) hash = (hash ^ (static_cast<unsigned char>(c) | 0x20u)) * 16777619u;
    return hash;
  }
  auto Locate(std::string_view name, uint32_t hash) {
    auto at = members_.begin();
    while (at != members_.end() && !(at->hash == hash && IsSameName(at->name.View(), name))) ++at;
    return at;
  }

  // Objects have few members, and a row of hashes is read faster than buckets are.
  std::vector<Member, HPoolAllocator<Member>> members_;
};
