#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/persist.h"

class HContainerList;

// Where a walk over a list stands. It meets, once each, the elements that the list had at the start
// and still has, however they are removed or moved on the way.
class HListCursor {
 public:
  // All elements in the list's direction, or these in this order.
  void Start(const HContainerList& list);
  void Start(const HContainerList& list, const std::vector<uint32_t>& oids);
  // The object that comes next; null after the last.
  HObject* Peek(HContainerList& list);
  void Pass() { ++next_; }

 private:
  struct Step {
    uint32_t oid;
    int32_t place;  // in the list, at the start
  };
  std::vector<Step> steps_;
  size_t next_ = 0;
  // How far the latest one had moved since.
  int32_t drift_ = 0;
};

// An ordered list of stored objects that it owns: each is in it once, came in as a new object, and
// is removed from the store with its place in the list. AddLink enters an object that something
// else owns.
//
// The list must be stored itself before it takes objects. It has one walk at a time; the property
// "Reverse" turns its direction and is not stored. An object that cannot be loaded is passed over.
class HContainerList : public HPersist, public HCollection, public HIterator {
 public:
  static constexpr char kClassName[] = "List";

  using HPersist::HPersist;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  void PutProperty(const char* name, const HValue& value) override { SetProperty(name, value); }

  int32_t GetCount() override { return static_cast<int32_t>(items_.size()); }
  bool IsEmpty() override { return items_.empty(); }
  bool Add(HObject* object) override { return AddTail(object); }
  bool AddHead(HObject* object) override;
  bool AddTail(HObject* object) override;
  bool AddLink(HObject* object) override;
  bool RemoveByOID(uint32_t oid) override;
  bool Remove(HObject* object) override;
  bool RemoveHead() override;
  bool RemoveTail() override;
  void RemoveAll() override;
  bool Detach(HObject* object) override;
  bool ContainsOID(uint32_t oid) override;
  bool Contains(HObject* object) override;
  HObject* GetByOID(uint32_t oid) override;
  HObject* GetHead() override;
  HObject* GetTail() override;
  bool SetOrder(const std::vector<uint32_t>& oids) override;
  bool MoveUp(uint32_t oid) override;
  bool MoveDown(uint32_t oid) override;
  bool MoveToHead(uint32_t oid) override;
  bool MoveToTail(uint32_t oid) override;

  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

  // The elements in stored order, for searches over the list.
  std::span<HCollectionItem> GetItems();
  // Their ids, for work that changes the list as it goes. Loads none of them.
  std::vector<uint32_t> GetOIDs() const;
  bool IsReverse() const { return reverse_; }

  // Removes the list with every object that it owns.
  bool Remove() override;
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 protected:
  // Takes an object in; false refuses it. Here: a new object, which becomes persistent.
  virtual bool AcceptObject(HPersist* object);
  // Lets an object go; false keeps its place. Here: removes it from the store. Null when it cannot
  // be loaded.
  virtual bool OnRemoveItem(HPersist* object);
  // Adds the object before the element at that place, or at the end, for lists that keep an order
  // of their own.
  bool InsertAt(int32_t index, HObject* object);
  // Starts the list's walk over these of its elements, for lists that pages sort or narrow.
  HIterator* StartWalk(const std::vector<uint32_t>& oids);

 private:
  friend class HListCursor;

  int32_t Find(uint32_t oid) const;
  // The same, and quick for an element at that place or beside it.
  int32_t FindNear(uint32_t oid, int32_t place) const;
  void Enter(int32_t index, HPersist* member);
  void Erase(int32_t index);
  bool Move(int32_t from, int32_t to);

  std::vector<HCollectionItem> items_;
  HListCursor cursor_;
  mutable size_t last_found_ = 0;
  bool reverse_ = false;
};

// A walk of its own over the objects of a collection: `for (HListWalk walk(users); HObject* user =
// walk.Next();)`. Code that pages call walks lists in this way, because the page may be in the
// middle of the list's own walk. Other collections than lists have only that one.
class HListWalk {
 public:
  explicit HListWalk(HCollection* collection);
  // The next object; null after the last.
  HObject* Next();

 private:
  HObjectPointer list_;
  HListCursor cursor_;
  HIterator* iterator_ = nullptr;
};
