#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <vector>

#include "system/general_system.h"

// The stores of one request: opens a store when it is first asked for, commits all written stores
// together at the end, and closes them.
class HQXDataSystem : public HGeneralSystem {
 public:
  HQXDataSystem();
  ~HQXDataSystem() override;

  // The system object of this process; HServerException 101 when there is none of this kind.
  static HQXDataSystem& GetInstance();

  // The name of a store opens it and gives its root: "Calendar", "Personal", "DB"… Every other
  // name is asked of the hooks and then of the main store.
  HObject* GetObject(const char* name) override;
  // Pages also call "ChangeDatabaseMode".
  HValue CallMethod(const char* name, const HArgs& arguments) override;
  HDatabase* GetDatabase(const char* name) override;
  HSQLiteDatabase* GetSharedTransactionDatabase(HSQLiteDatabase& store) override;
  void CloseDatabase() override;

  // Before a store opens: 0 by the request's method, 1 to read, 2 to write. An open or unknown
  // store is left alone.
  void SetStoreMode(const char* name, int32_t mode);
  void SetLibraryMode(int32_t mode);
  // Every application store but "Personal" is only read; the main store keeps its mode.
  void SetAllStoresReadMode();

  // Makes a user's personal store and leaves it open as "Personal"; 402 when it cannot be made.
  void CreatePersonalStore(uint32_t user_id);
  // A new object, not yet attached; 401 when the store does not open.
  HPersist* CreateObjectInDatabase(const char* class_name, const char* store);

  // Commits every written store, then the alert files, the session and file steps, the status
  // files. HServerException 403 when a store fails: nothing is committed then.
  void Commit() override;
  void Close() override;
  // Drops what is not committed, also what was saved on the way. Objects die; stores open again on
  // next use.
  void CloseStores() override;

  // In mid-request. Writes into the open transaction and frees memory; dropped if the request
  // fails. Objects of these stores die.
  void SaveAndContinue(std::initializer_list<const char*> stores);
  // A durable point for long operations that are resumed; all stores close.
  void CommitAndClose();

 protected:
  HObject* GetMainObject(const char* name) override;
  HDatabase& GetMainStore() override;

 private:
  struct Store;

  Store* FindStore(const char* name);
  // The store's root, opened on first use; null for the personal store of nobody.
  HObject* OpenStore(Store& store);
  void MakeEmptyStore(const Store& store);
  // Names the personal store after the user of this moment; false when there is none.
  bool ChoosePersonalStore(Store& store);
  void CommitStores();
  // What follows once the data is stored. It all runs, whatever fails; a failure of the session or
  // the file steps is raised at the end.
  void FinishCommit();
  void DropStores();

  std::vector<std::unique_ptr<Store>> stores_;
  int32_t message_mode_ = 0;
  int32_t library_mode_ = 0;
  // The data of this request is stored: what it removed may go, what it made must stay.
  bool committed_ = false;
};

// The other name of HQXDataSystem::GetInstance.
HQXDataSystem& GetDBDataSystem();
