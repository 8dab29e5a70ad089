#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <vector>

#include "system/general_system.h"

class HDatabaseOpener;

// What a user may do with a record of a library. The numbers are bits.
enum DatabaseRight : int32_t { kMayRead = 1, kMayWrite = 2, kMayCreate = 4, kMayDelete = 8 };

// The stores of one request: opens a store when it is first asked for, commits all written stores
// together at the end, and closes them.
class HQXDataSystem : public HGeneralSystem {
 public:
  HQXDataSystem();
  ~HQXDataSystem() override;

  // The system object of this process; kErrorInternal when there is none of this kind.
  static HQXDataSystem& GetInstance();

  // The name of a store opens it and gives its root: "Calendar", "Personal", "DB"… "MessageMgr" is
  // the manager of the message stores, error kErrorCannotOpenStore without one. Every other name is
  // asked of the hooks and then of the main store.
  HObject* GetObject(const char* name) override;
  // Pages also call "ChangeDatabaseMode", "ReleaseStore", "SparePersonal" and "LacksPersonal".
  HValue CallMethod(const char* name, const HArgs& arguments) override;
  // Also "Read", "Write", "Create" and "Delete": the user's right to the record that the arguments
  // "DID" and "RID" name.
  int32_t RequireAccess(const HString& word) override;
  HDatabase* GetDatabase(const char* name) override;
  HSQLiteDatabase* GetSharedTransactionDatabase(HSQLiteDatabase& store) override;
  void CloseDatabase() override;

  StateRestorer SaveState() override;

  // How a store opens: 0 by the request's method, 1 to read, 2 to write. An unknown store is left
  // alone, and so is an open one, unless it is to be written and was opened to be read: then the
  // page restarts with the mark, and where it cannot, kErrorCannotCommit is raised.
  void SetStoreMode(const char* name, int32_t mode);
  // The same for all libraries.
  void SetLibraryMode(int32_t mode);
  // Marks for writing, for whoever can do without: false instead of the error, and on an error
  // page.
  bool TryToWriteStore(const char* name);
  // Closes a store that the page has only read, so that writers need not wait for the page's end.
  // Its objects die, and the next use opens it again. The main store stays open.
  void ReleaseStore(const char* name);
  // The page goes on without the user's own store when that is away: an empty one stands in for it,
  // and the request stores nothing at all. For pages that only read his marks and settings there.
  void SparePersonalStore() { may_lack_personal_ = true; }
  bool LacksPersonalStore() const;
  // Every application store but "Personal" is only read; the main store keeps its mode.
  void SetAllStoresReadMode();
  // The same stores get this mode.
  void SetAllStoresMode(int32_t mode);

  // For a job that goes on as another user, 0 for nobody: what it has changed in the personal store
  // of the one before is committed with everything else.
  void ContinueAs(uint32_t user_id);
  // Makes a user's personal store and leaves it open as "Personal"; kErrorCannotCreateStore when it
  // cannot be made.
  void CreatePersonalStore(uint32_t user_id);
  // A new object, not yet attached; kErrorCannotOpenStore when the store does not open.
  HPersist* CreateObjectInDatabase(const char* class_name, const char* store);

  // The root of a library's own store, which opens once in a request: to read (mode 1), to write
  // (2), or as libraries open by default (-1). Null for id 0 and for a library without a store or a
  // root. To write one that was opened to be read is a late mark, as in SetStoreMode.
  HObject* OpenLibraryDatabase(uint32_t id, int32_t mode = -1);
  // Forgets what was not committed. False when it was not open. What SaveAndContinue has written
  // on the way cannot be committed after this.
  bool CloseDatabaseById(uint32_t id);
  // The store of a library while it is open; else null.
  HDatabase* FindLibraryStore(uint32_t id) const;
  // The open library that holds the object, or 0.
  uint32_t GetDatabaseIdOfObject(HObject* object) const;

  // Whether the user has the right to the record of a library; nobody has without that application.
  bool HasDatabaseAccess(int32_t right, uint32_t library, uint32_t record, uint32_t user) const;
  // Raises kErrorMayNotReadRecord for reading, kErrorMayNotWriteRecord for writing,
  // kErrorMayNotCreateRecord for creating and kErrorMayNotDeleteRecord for deleting when the user
  // may not.
  void CheckDatabaseAccess(int32_t right, uint32_t library, uint32_t record, uint32_t user) const;
  // The same for the library that the request's argument "DID" names.
  void CheckDatabaseAccessOfRequest(int32_t right, uint32_t record, uint32_t user) const;

  // Deletes a thumbnail that is kept of a file; true when there is none now. With `retry` a
  // busy one is tried ten times, 100 ms apart.
  bool RemoveThumbnail(const HString& name, bool retry = false) const;

  // What the user has filled in so far of the form that the arguments "SSID" and "DRKey" name.
  // Pages invent both texts when a form begins and pass them on. Null without a user, without
  // "SSID", and for a missing one that is not to be made. Drafts go a day after their last use.
  HTarget* GetRequestDraft(bool create = true);

  // Commits every written store, then does what the base does. kErrorCannotCommit when a store
  // fails: nothing is committed then.
  void Commit() override;
  // Drops what is not committed, also what was saved on the way, and the file steps that belong to
  // it: after a failure, a job goes on with its next piece of work. Objects die; stores open again
  // on next use.
  void CloseStores() override;
  void Close() override;

  // In mid-request. Writes into the open transaction and frees memory; dropped if the request
  // fails. "library" means every open library. Objects of these stores die. A written store that
  // opens later restarts the page; where that is not possible it commits what was saved until then,
  // so open all of them before the first call.
  void SaveAndContinue(std::initializer_list<const char*> stores);
  // The same for one library, if it is open.
  void SaveLibraryAndContinue(uint32_t id);
  // A durable point for long operations that are resumed: all that Commit does, and all stores
  // close.
  void CommitAndClose();

 protected:
  HDatabase& OpenMainStore() override;

 private:
  struct Store;
  struct Library;

  Store* FindStore(const char* name) const;
  std::unique_ptr<Store>& GetPersonalStore();
  Library* FindLibrary(uint32_t id) const;
  void CreateMessageDatabases();
  // What a mark for writing on that store finds open for reading.
  std::vector<HSQLiteDatabase*> FindReadFiles(Store& store) const;
  // The store's root, opened on first use; null for the personal store of nobody.
  HObject* OpenStore(Store& store);
  void OpenOrMake(Store& store);
  static void OpenStandIn(Store& store);
  // Names the personal store after the user of this moment; false when there is none.
  bool ChoosePersonalStore(Store& store);
  void CommitStore(HSQLiteDatabase& store, const HString& name);
  void SaveStore(HSQLiteDatabase& store, const HString& name);
  void CommitStores();
  void CloseWithoutCommit();

  std::vector<std::unique_ptr<Store>> stores_;
  // Written personal stores of users that a job has been.
  std::vector<std::unique_ptr<Store>> left_personal_stores_;
  std::vector<std::unique_ptr<Library>> libraries_;
  std::unique_ptr<HDatabaseOpener> message_opener_;
  int32_t message_mode_ = 0;
  int32_t library_mode_ = 0;
  bool may_lack_personal_ = false;
};

// The other name of HQXDataSystem::GetInstance.
HQXDataSystem& GetDBDataSystem();

// Lets the store of a library go after the commit, with its files and their thumbnails.
void DeleteLibraryFiles(uint32_t id);
