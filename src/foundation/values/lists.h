#pragma once

#include <cstdint>
#include <iterator>
#include <utility>

#include "foundation/exception.h"
#include "foundation/memory_pool.h"
#include "foundation/text/string.h"
#include "foundation/values/value.h"

// A doubly linked list. A position stays good while its element is in the list, whatever else comes
// or goes; null means "none". A null position where an element is needed throws
// HInvalidArgumentException.
//
//   for (const HString& name : names) …
//   for (auto position = names.GetHeadPosition(); position;) Use(names.GetNext(position));
template <typename T, int32_t kFaultLine>
class HList {
 public:
  struct Node {
    Node* next;
    Node* prev;
    T element;

    static void* operator new(size_t size) { return MemoryPoolAlloc(static_cast<uint32_t>(size)); }
    static void operator delete(void* node) { MemoryPoolFree(node); }
  };
  using Position = Node*;
  using value_type = T;

  HList() = default;
  HList(const HList& other) {
    for (const T& element : other) AddTail(element);
  }
  HList(HList&& other) noexcept { Swap(other); }
  HList& operator=(HList other) noexcept {
    Swap(other);
    return *this;
  }
  ~HList() { RemoveAll(); }

  int32_t GetCount() const { return count_; }
  bool IsEmpty() const { return count_ == 0; }

  // These answer the position of the new element.
  Position AddHead(T element) {
    return Link(new Node{nullptr, nullptr, std::move(element)}, head_);
  }
  Position AddTail(T element) {
    return Link(new Node{nullptr, nullptr, std::move(element)}, nullptr);
  }
  // Beside a position; nothing is inserted, and null answered, when that is null.
  Position InsertBefore(Position position, T element) {
    return position ? Link(new Node{nullptr, nullptr, std::move(element)}, position) : nullptr;
  }
  Position InsertAfter(Position position, T element) {
    return position ? Link(new Node{nullptr, nullptr, std::move(element)}, position->next)
                    : nullptr;
  }

  void RemoveAt(Position position) {
    Require(position);
    Unlink(position);
    delete position;
  }
  void RemoveAll() {
    for (Node* node = std::exchange(head_, nullptr); node;) delete std::exchange(node, node->next);
    tail_ = nullptr;
    count_ = 0;
  }

  Position GetHeadPosition() const { return head_; }
  Position GetTailPosition() const { return tail_; }
  T& GetAt(Position position) const {
    Require(position);
    return position->element;
  }
  // The element at the position, which then moves on, to null after the last.
  T& GetNext(Position& position) const {
    Require(position);
    return std::exchange(position, position->next)->element;
  }

  // The first place of an equal element at or after `start`, by default the head; null without one.
  template <typename Key>
  Position Find(const Key& element, Position start = nullptr) const {
    for (Node* node = start ? start : head_; node; node = node->next) {
      if (node->element == element) return node;
    }
    return nullptr;
  }
  // The position at a zero-based index: the head for a negative one, null beyond the end.
  Position FindIndex(int32_t index) const {
    if (index >= count_) return nullptr;
    Node* node = head_;
    while (index-- > 0) node = node->next;
    return node;
  }
  // Whether the position belongs to this list.
  bool IsValidPosition(Position position) const {
    for (Node* node = head_; node; node = node->next) {
      if (node == position) return true;
    }
    return false;
  }

  class Iterator {
   public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using pointer = T*;
    using reference = T&;

    Iterator() = default;
    explicit Iterator(Node* node) : node_(node) {}
    T& operator*() const { return node_->element; }
    T* operator->() const { return &node_->element; }
    Iterator& operator++() {
      node_ = node_->next;
      return *this;
    }
    Iterator operator++(int) { return std::exchange(*this, Iterator(node_->next)); }
    bool operator==(const Iterator&) const = default;
    Position GetPosition() const { return node_; }

   private:
    Node* node_ = nullptr;
  };
  using const_iterator = Iterator;
  Iterator begin() const { return Iterator(head_); }
  Iterator end() const { return Iterator(); }

 protected:
  static void Require(const void* position) {
    if (!position) throw HInvalidArgumentException(kContainerSource, kFaultLine);
  }
  // Puts a node that is in no list before another one, or at the tail.
  Node* Link(Node* node, Node* before) {
    node->next = before;
    node->prev = before ? before->prev : tail_;
    (node->prev ? node->prev->next : head_) = node;
    (before ? before->prev : tail_) = node;
    ++count_;
    return node;
  }
  void Unlink(Node* node) {
    (node->prev ? node->prev->next : head_) = node->next;
    (node->next ? node->next->prev : tail_) = node->prev;
    --count_;
  }

 private:
  void Swap(HList& other) noexcept {
    std::swap(head_, other.head_);
    std::swap(tail_, other.tail_);
    std::swap(count_, other.count_);
  }

  Node* head_ = nullptr;
  Node* tail_ = nullptr;
  int32_t count_ = 0;
};

// Pointers to what others own.
class HPtrList : public HList<void*, 165> {};

class HValueList : public HList<HValue, 410> {};

class HStringList : public HList<HString, 168> {
 public:
  using HList::AddHead;
  using HList::AddTail;
  using HList::InsertAfter;
  using HList::InsertBefore;
  // A text of that length, or up to its end.
  Position AddHead(const char* text, int length = -1);
  Position AddTail(const char* text, int length = -1);
  Position InsertBefore(Position position, const char* text, int length = -1);
  // Unlike a string, a C text goes to the tail when the position is null.
  Position InsertAfter(Position position, const char* text, int length = -1);

  // The number in decimal.
  Position AddLong(int32_t number);

  // The next text, or an empty one after the last. The answer must not be written to.
  const HString& GetNextOrEmpty(Position& position) const;
  // The next text as a number when it consists of digits only, else the default.
  int32_t GetNextNumber(Position& position, int32_t default_number) const;
  // The text at a zero-based index (the first for a negative one), or an empty one beyond the end.
  const HString& GetAtOrEmpty(int32_t index) const;

  Position FindText(const char* text, Position start = nullptr) const;

  // In a sorted list, the position before which the key belongs: after all texts equal to it; null
  // for the tail. Case counts byte by byte, or not at all for ASCII letters.
  Position FindSortedPosition(const HString& key, bool ascending, bool ignore_case) const;
  // Sorts; equal texts stay in their order.
  void Sort(bool ascending, bool ignore_case);
};
