#pragma once

#include <cstdint>

#include "foundation/memory_pool.h"
#include "objectdb/model/object.h"

class HArchive;
class HDatabase;
class HDatabaseBuffer;

// An object that lives in a store. It belongs to that store from its creation on: the store
// destroys it when it is removed or unloaded, and all of them when it closes. Create one with
// HDatabase::CreateObject, never with `new`.
//
// A new object has no id. It gets one when it is made persistent, mostly by becoming part of a
// stored object. Every change marks the object modified; the store writes it at the next commit.
//
// A class derived from this one has a constructor that takes the store, and names itself:
//
//   static constexpr char kClassName[] = "Project";
//   const char* GetClassName() const override { return kClassName; }
class HPersist : public HObject {
 public:
  explicit HPersist(HDatabase* database) : database_(database) {}
  ~HPersist() override;

  static void* operator new(size_t size) { return MemoryPoolAlloc(static_cast<uint32_t>(size)); }
  static void operator delete(void* object) { MemoryPoolFree(object); }

  // The name under which the object is stored and created again. It is part of the stored format.
  virtual const char* GetClassName() const = 0;
  // The stored body: what WriteBody writes, ReadBody reads into a new object. Reading loads no
  // other object.
  virtual void ReadBody(HDatabaseBuffer& buffer) = 0;
  virtual void WriteBody(HDatabaseBuffer& buffer) const = 0;

  HView GetInterface(HInterfaceKind kind) override;
  uint32_t GetOID() const override { return oid_; }
  HDatabase* GetDatabase() const { return database_; }
  // The other object as one that may be linked to this one: null when it is none of the same store.
  HPersist* AsNeighbour(HObject* object) const;

  // Notes that the next commit must write this object.
  void SetModified();
  bool IsModified() const { return modified_; }

  // Gives a new object its id and a place in the store. False when it has one already.
  virtual bool MakePersistent();
  // Removes the object from its store with everything that it owns. It is destroyed then. False
  // when it has no id.
  virtual bool Remove();
  // Whether the store holds exactly what is in memory.
  virtual bool IsUpToDate() const;
  // Whether the object, with all that it owns, is up to date and held by nobody but the collection
  // item that keeps it loaded. A class that has further reasons to stay says so here.
  virtual bool CanUnload();
  // Frees the memory of an object that can be unloaded; the next use loads it again. True when it
  // was destroyed; otherwise nothing has changed.
  virtual bool Unload();

  // What the store keeps here: the record's length, and where it lies (-1: not written yet).
  int32_t GetRecordSize() const { return record_size_; }
  int32_t GetStoragePosition() const { return storage_position_; }

 protected:
  // How many of the references to this object come from what it owns.
  virtual int32_t CountOwnReferences() const { return 0; }

 private:
  friend class HDatabase;
  friend class HMissingObjects;

  HDatabase* database_;
  uint32_t oid_ = 0;
  int32_t storage_position_ = 0;
  int32_t record_size_ = 0;
  // The place in the store's list of new or of modified objects; -1 in neither.
  int32_t list_index_ = -1;
  bool modified_ = false;
};

// A stored object as lists, maps and parents refer to it: by its id, and by the object itself once
// it has been loaded. The item holds a reference to the loaded object. Derived items add a key or a
// name, with the same four operations.
class HCollectionItem {
 public:
  HCollectionItem() = default;
  explicit HCollectionItem(HPersist* object) { SetObject(object); }

  // The id alone, 4 bytes.
  void Read(HArchive& archive);
  void Write(HArchive& archive) const;

  uint32_t GetOID() const { return oid_; }
  void SetOID(uint32_t oid) { oid_ = oid; }
  // Takes the object and its present id; null gives an empty item.
  void SetObject(HPersist* object);

  // The object, loaded when it is not in memory yet; null when it cannot be loaded. `newly_loaded`
  // tells whether this call brought it in, so that whoever walks over many objects may unload what
  // it did not need.
  HPersist* Resolve(HDatabase* database, bool* newly_loaded = nullptr);
  // The object if it is in memory and known here, else null.
  HPersist* GetLoaded() const { return static_cast<HPersist*>(object_.Get()); }
  // Whether Unload would succeed.
  bool CanUnload() const;
  // Unloads the object where that is possible; true when it is not in memory any more.
  bool Unload();

 private:
  uint32_t oid_ = 0;
  HObjectPointer object_{HObjectPointer::Role::kCache};
};
