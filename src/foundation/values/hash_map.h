#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "foundation/exception.h"
#include "foundation/memory_pool.h"
#include "foundation/text/string.h"
#include "foundation/values/named_table.h"
#include "foundation/values/value.h"

// The hash of a key: each byte adds to five times the sum before it.
uint32_t StrHashKey(std::string_view key, bool case_sensitive);

// A map from text to V that keeps the order in which its keys first came. Keys count byte by byte,
// or without regard to the case of ASCII letters; a key stays as it was first written. A null key
// is an empty one.
//
// A position is an entry, with its `key` and `value`; it stays good until that entry is removed. A
// null position throws HInvalidArgumentException, except where nothing is said to happen.
//
//   for (const auto& entry : map) Write(entry.key, entry.value);
template <typename V>
class HHashMap {
 public:
  struct Node {
    const HString key;
    V value;

    static void* operator new(size_t size) { return MemoryPoolAlloc(static_cast<uint32_t>(size)); }
    static void operator delete(void* node) { MemoryPoolFree(node); }

   private:
    friend class HHashMap;
    Node(HString k, uint32_t h) : key(std::move(k)), value(), hash(h) {}

    uint32_t hash;
    Node* next_in_bucket = nullptr;
    Node* prev = nullptr;
    Node* next = nullptr;
  };
  using Position = Node*;

  HHashMap() = default;
  HHashMap(const HHashMap& other);
  HHashMap(HHashMap&& other) noexcept { Swap(other); }
  HHashMap& operator=(HHashMap other) noexcept {
    Swap(other);
    return *this;
  }
  ~HHashMap() { RemoveAll(); }

  int32_t GetCount() const { return count_; }
  bool IsEmpty() const { return count_ == 0; }

  // Entries that the new rule makes equal all stay; a look-up finds one of them.
  void SetCaseSensitive(bool case_sensitive);
  bool IsCaseSensitive() const { return case_sensitive_; }

  // The entry of a key, or null.
  Node* FindNode(const char* key) const { return FindNode(std::string_view(key ? key : "")); }
  Node* FindNode(const HString& key) const { return FindNode(key.View()); }
  Node* FindNode(std::string_view key) const {
    return count_ == 0 ? nullptr : Find(key, StrHashKey(key, case_sensitive_));
  }

  // Copies the value when the key is there.
  template <typename Key>
  bool Lookup(const Key& key, V& value) const {
    const Node* node = FindNode(key);
    if (node) value = node->value;
    return node != nullptr;
  }
  // The value of a key that must be there: HInvalidArgumentException otherwise.
  template <typename Key>
  const V& GetValue(const Key& key) const {
    return Require(FindNode(key))->value;
  }

  // The value of a key, which is added with an empty one when it is new.
  V& operator[](const char* key) { return FindOrAdd(std::string_view(key ? key : ""), key); }
  V& operator[](const HString& key) { return FindOrAdd(key.View(), key); }
  V& operator[](std::string_view key) { return FindOrAdd(key, key); }
  template <typename Key>
  void SetAt(const Key& key, V value) {
    (*this)[key] = std::move(value);
  }

  // These answer the pointer that is gone, or in a map of values whether there was one.
  using Removed = std::conditional_t<std::is_pointer_v<V>, V, bool>;
  template <typename Key>
  Removed RemoveKey(const Key& key) {
    return RemoveNode(FindNode(key));
  }
  Removed RemoveNode(Node* node);  // which may be null
  void RemoveAll();

  // Walking in the order of first insertion; a position moves on to null after the last entry.
  Position GetStartPosition() const { return first_; }
  Node* GetNextNode(Position& position) const {
    return std::exchange(position, Require(position)->next);
  }
  const HString& GetNextKey(Position& position) const { return GetNextNode(position)->key; }
  V& GetNextValue(Position& position) const { return GetNextNode(position)->value; }
  void GetNextAssoc(Position& position, HString& key, V& value) const {
    const Node* node = GetNextNode(position);
    key = node->key;
    value = node->value;
  }

  class Iterator {
   public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = Node;
    using difference_type = std::ptrdiff_t;
    using pointer = Node*;
    using reference = Node&;

    Iterator() = default;
    explicit Iterator(Node* node) : node_(node) {}
    Node& operator*() const { return *node_; }
    Node* operator->() const { return node_; }
    Iterator& operator++() {
      node_ = node_->next;
      return *this;
    }
    Iterator operator++(int) { return std::exchange(*this, Iterator(node_->next)); }
    bool operator==(const Iterator&) const = default;

   private:
    Node* node_ = nullptr;
  };
  Iterator begin() const { return Iterator(first_); }
  Iterator end() const { return Iterator(); }

  // Prepares for that many keys, which saves growing on the way.
  void SetHashTableSize(uint32_t key_count);

 private:
  static Node* Require(Node* node) {
    if (!node) throw HInvalidArgumentException();
    return node;
  }
  Node* Find(std::string_view key, uint32_t hash) const;
  bool IsSameKey(std::string_view a, std::string_view b) const;
  template <typename Key>
  V& FindOrAdd(std::string_view text, const Key& key);
  void Rehash(size_t bucket_count);
  void Swap(HHashMap& other) noexcept;

  // There is always a power of two of them. The multiplication spreads a sum whose low bits say
  // little over the high ones, which then choose.
  Node*& GetBucket(uint32_t hash) const {
    return const_cast<Node*&>(
        buckets_[(hash * uint64_t{0x9E3779B97F4A7C15}) >> 32 & (buckets_.size() - 1)]);
  }
  static constexpr size_t kFirstBucketCount = 16;

  std::vector<Node*> buckets_;
  Node* first_ = nullptr;
  Node* last_ = nullptr;
  int32_t count_ = 0;
  bool case_sensitive_ = true;
};

template <typename V>
HHashMap<V>::HHashMap(const HHashMap& other) : case_sensitive_(other.case_sensitive_) {
  SetHashTableSize(static_cast<uint32_t>(other.count_));
  for (const Node& node : other) (*this)[node.key] = node.value;
}

template <typename V>
void HHashMap<V>::SetCaseSensitive(bool case_sensitive) {
  if (case_sensitive == case_sensitive_) return;
  case_sensitive_ = case_sensitive;
  for (Node* node = first_; node; node = node->next) {
    node->hash = StrHashKey(node->key.View(), case_sensitive);
  }
  Rehash(buckets_.size());
}

template <typename V>
void HHashMap<V>::SetHashTableSize(uint32_t key_count) {
  if (key_count > buckets_.size()) Rehash(std::bit_ceil(size_t{key_count}));
}

template <typename V>
bool HHashMap<V>::IsSameKey(std::string_view a, std::string_view b) const {
  return case_sensitive_ ? a == b : IsSameName(a, b);
}

template <typename V>
typename HHashMap<V>::Node* HHashMap<V>::Find(std::string_view key, uint32_t hash) const {
  Node* node = buckets_.empty() ? nullptr : GetBucket(hash);
  while (node && (node->hash != hash || !IsSameKey(node->key.View(), key))) {
    node = node->next_in_bucket;
  }
  return node;
}

template <typename V>
template <typename Key>
V& HHashMap<V>::FindOrAdd(std::string_view text, const Key& key) {
  const uint32_t hash = StrHashKey(text, case_sensitive_);
  if (Node* found = Find(text, hash)) return found->value;
  if (static_cast<size_t>(count_) >= buckets_.size()) {
    Rehash(std::max(kFirstBucketCount, buckets_.size() * 2));
  }
  Node* node = new Node(HString(key), hash);
  node->next_in_bucket = std::exchange(GetBucket(hash), node);
  node->prev = last_;
  (last_ ? last_->next : first_) = node;
  last_ = node;
  ++count_;
  return node->value;
}

template <typename V>
typename HHashMap<V>::Removed HHashMap<V>::RemoveNode(Node* node) {
  if (!node) return Removed();
  Node** link = &GetBucket(node->hash);
  while (*link != node) link = &(*link)->next_in_bucket;
  *link = node->next_in_bucket;
  (node->prev ? node->prev->next : first_) = node->next;
  (node->next ? node->next->prev : last_) = node->prev;
  --count_;
  const std::unique_ptr<Node> removed(node);
  if constexpr (std::is_pointer_v<V>) {
    return node->value;
  } else {
    return true;
  }
}

template <typename V>
void HHashMap<V>::RemoveAll() {
  for (Node* node = std::exchange(first_, nullptr); node;) delete std::exchange(node, node->next);
  last_ = nullptr;
  count_ = 0;
  std::fill(buckets_.begin(), buckets_.end(), nullptr);
}

template <typename V>
void HHashMap<V>::Rehash(size_t bucket_count) {
  buckets_.assign(bucket_count, nullptr);
  for (Node* node = first_; node; node = node->next) {
    node->next_in_bucket = std::exchange(GetBucket(node->hash), node);
  }
}

template <typename V>
void HHashMap<V>::Swap(HHashMap& other) noexcept {
  std::swap(buckets_, other.buckets_);
  std::swap(first_, other.first_);
  std::swap(last_, other.last_);
  std::swap(count_, other.count_);
  std::swap(case_sensitive_, other.case_sensitive_);
}

// Pointers to what others own.
using HHashMapStringToPtr = HHashMap<void*>;
using HHashMapStringToString = HHashMap<HString>;
using HHashMapStringToValue = HHashMap<HValue>;
