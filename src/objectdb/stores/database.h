#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/exception.h"
#include "foundation/memory_pool.h"
#include "foundation/text/string.h"
#include "objectdb/model/persist.h"
#include "objectdb/stores/serialisation_buffer.h"

class HTarget;

// A store of objects: one file, in which every object has an id and a record. Object 1 is the root,
// whose children are the store's named objects ("Calendar", "Config" and so on).
//
// This class keeps the objects: it creates, loads, finds, lists and destroys them, each at most
// once in memory, and knows which of them must be written. What a record is kept in is up to the
// stores derived from it.
//
// All pointers to objects of a store end with Close, CommitAndReload and whatever else resets it.
// Those who stay longer remember an HObjectPointer, or ask GetLifetime.
class HDatabase {
 public:
  // How a store is open. Every value above kReadOnly means reading and writing.
  static constexpr int32_t kClosed = 0;
  static constexpr int32_t kReadOnly = 1;
  static constexpr int32_t kReadWrite = 3;

  HDatabase();
  HDatabase(const HDatabase&) = delete;
  HDatabase& operator=(const HDatabase&) = delete;
  virtual ~HDatabase();

  // These answer false on failure and put the cause into `error` when one is given.
  virtual bool Create(const HString& path, int32_t access_mode,
                      HDatabaseException* error = nullptr) = 0;
  virtual bool Open(const HString& path, int32_t access_mode,
                    HDatabaseException* error = nullptr) = 0;
  virtual bool Close(HDatabaseException* error = nullptr) = 0;
  // Checks and compacts the file of a closed store.
  virtual bool Reorganize(const HString& path, HDatabaseException* error = nullptr) = 0;

  // Drops what was not committed, and opens the same file again.
  virtual void Reopen() = 0;
  // Writes all changes. False when that failed; the store is closed then.
  virtual bool Commit(bool journaled = false) = 0;
  // Writes all changes, but leaves them to be dropped unless another commit follows.
  virtual void CommitAndContinue() = 0;
  // Commits and starts afresh: every object but the new root is gone from memory.
  bool CommitAndReload(bool journaled = false);
  // Starts afresh without a commit. The file stays open and locked.
  void DropChanges();

  // The first failure and all failures in words, for those who report them.
  virtual int32_t GetErrorCode() const { return 0; }
  virtual HString GetErrorText() const { return HString(); }

  bool IsOpen() const { return access_mode_ != kClosed; }
  int32_t GetAccessMode() const { return access_mode_; }
  // Expires when the store is closed or reloaded, and with it every object of that time.
  std::weak_ptr<const void> GetLifetime() const;

  // The root, and its children by name. On a closed store: null and false.
  HTarget* GetRoot() const { return root_; }
  HObject* GetNamedObject(const char* name);
  bool SetNamedObject(HObject* object, const char* name);
  bool RemoveNamedObject(const char* name);

  // A new object of a persistent class, without an id. Null when no class of that name is
  // registered.
  HPersist* CreateObject(const char* class_name);
  // The same for a class known here.
  template <class T>
  T* NewObject() {
    return static_cast<T*>(AdoptNew(new T(this)));
  }

  // The object of that id, loaded when it is not in memory. Null when there is none, when its
  // record does not fit, or when its class is not registered. No reference is taken: whoever keeps
  // the pointer does that.
  HPersist* GetObject(uint32_t oid, bool* newly_loaded = nullptr);
  // The same when it is in memory already, else null.
  HPersist* FindLoaded(uint32_t oid) const;
  bool ContainsOID(uint32_t oid);
  // Gives a new object the next id. HPersist::MakePersistent is the way to this.
  bool AddObject(HPersist* object);
  // Removes the object's record and destroys the object. HPersist::Remove is the way to this.
  bool RemoveObject(HPersist* object);
  bool RemoveOID(uint32_t oid);
  // Destroys the object in memory. False when it is new, modified, or another store's.
  bool UnloadObject(HPersist* object);

  // The highest id handed out so far. Ids are never used again.
  uint32_t GetLastOID() const { return last_oid_; }
  // At most `count` ids from `first` on, in ascending order: the stored ones, then those without a
  // record yet.
  std::vector<uint32_t> ListOIDs(uint32_t first, int32_t count);

  // Puts an object's record into the buffer: its length, the id, the class name and the body.
  static void WriteObject(uint32_t oid, const HPersist& object, HDatabaseBuffer& record);

  // Whether anything waits to be written.
  bool IsModified() const;
  // Writes every modified object in the order of marking, then drops the records of the removed
  // ones.
  virtual void WriteModified();
  // Destroys every object in memory that has an id, whoever refers to it.
  void ClearLoaded();

 protected:
  // What a derived store provides. They throw what the file throws.
  //
  // Finds the object's record and hands it to RestoreObject; null when there is none.
  virtual HPersist* ReadObject(uint32_t oid) = 0;
  virtual bool HasRecord(uint32_t oid) = 0;
  // At most `count` ids of records from `first` on, in ascending order.
  virtual std::vector<uint32_t> ListRecords(uint32_t first, int32_t count) = 0;
  // Stores the written part of the buffer as the object's record, and answers its new storage
  // position (0 or more). A position below 0 on the object tells that it has no record yet. The
  // buffer may be grown for padding.
  virtual int32_t WriteRecord(const HPersist& object, HDatabaseBuffer& record) = 0;
  virtual void DeleteRecord(uint32_t oid) = 0;
  // Sets last_oid_ to the last id ever handed out, and answers object 1; null when the file has no
  // root.
  virtual HTarget* LoadRoot() = 0;

  // Brings an object back from its record, with the cursor at the record's start: the length, the
  // id, the class name and the body. Null when the id is another one or the class is not
  // registered.
  HPersist* RestoreObject(uint32_t oid, HDatabaseBuffer& record, int32_t storage_position);
  // Object 1 of a new store.
  bool CreateRoot();
  // Destroys all objects, new ones too, and forgets what was to be written.
  void ResetState();

  int32_t access_mode_ = kClosed;
  uint32_t last_oid_ = 0;
  HTarget* root_ = nullptr;

 private:
  friend class HPersist;
  friend class HMissingObjects;

  HPersist* AdoptNew(HPersist* object);
  void DeleteNewObjects();
  void AddModified(HPersist* object);
  // Takes an object out of the list of new or of modified objects, if it is in one.
  void Unlist(HPersist* object);

  // Objects by id. A null pointer stands for one that was removed and may still have its record.
  std::unordered_map<uint32_t, HPersist*, std::hash<uint32_t>, std::equal_to<uint32_t>,
                     HPoolAllocator<std::pair<const uint32_t, HPersist*>>>
      loaded_;
  // Both lists keep their order; an object that leaves one leaves a null pointer there.
  std::vector<HPersist*> new_objects_;
  std::vector<HPersist*> modified_;
  int32_t modified_count_ = 0;
  std::vector<uint32_t> removed_oids_;
  HDatabaseBuffer buffer_;
  std::shared_ptr<const void> lifetime_;
};

// Made around the making of objects that a reader misses. In a store that is open for reading they
// live until it closes, and are no change that anybody would lose with it.
class HMissingObjects {
 public:
  explicit HMissingObjects(HDatabase* store);
  ~HMissingObjects();
  HMissingObjects(const HMissingObjects&) = delete;
  HMissingObjects& operator=(const HMissingObjects&) = delete;

 private:
  HDatabase* store_;  // null unless it is open for reading
  size_t first_ = 0;
};
