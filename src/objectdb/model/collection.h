#pragma once

#include <cstdint>
#include <vector>

class HObject;

// One walk over objects: `while (it->HasNext()) Use(it->Next());`.
class HIterator {
 public:
  virtual ~HIterator() = default;

  virtual bool HasNext();
  // The next object. Throws when there is none.
  virtual HObject* Next();
};

// An ordered set of objects as pages see it: stored lists, pages of maps, results of searches. An
// operation that a class does not offer answers false or null and changes nothing.
class HCollection {
 public:
  virtual ~HCollection() = default;

  virtual int32_t GetCount();
  virtual bool IsEmpty();

  virtual bool Add(HObject* object);
  virtual bool AddHead(HObject* object);
  virtual bool AddTail(HObject* object);
  // Enters a stored object that keeps its present owner.
  virtual bool AddLink(HObject* object);

  virtual bool RemoveByOID(uint32_t oid);
  virtual bool Remove(HObject* object);
  virtual bool RemoveHead();
  virtual bool RemoveTail();
  virtual void RemoveAll();
  // Takes the object out and leaves it stored, without an owner.
  virtual bool Detach(HObject* object);

  virtual bool ContainsOID(uint32_t oid);
  virtual bool Contains(HObject* object);
  virtual HObject* GetByOID(uint32_t oid);
  virtual HObject* GetHead();
  virtual HObject* GetTail();

  // Moves the objects of these ids to the end, in the given order.
  virtual bool SetOrder(const std::vector<uint32_t>& oids);
  virtual bool MoveUp(uint32_t oid);
  virtual bool MoveDown(uint32_t oid);
  virtual bool MoveToHead(uint32_t oid);
  virtual bool MoveToTail(uint32_t oid);

  // Starts the collection's one walk from its beginning.
  virtual HIterator* GetIterator() = 0;
};
