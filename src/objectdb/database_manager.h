#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "objectdb/collection.h"
#include "objectdb/map.h"
#include "objectdb/sqlite_database.h"

// A store with the name under which the system object opens it.
class HDatabaseEntry {
 public:
  // How the store is to be opened: writing when the request may write, or as told here.
  enum AccessRequest : int32_t { kByRequestMethod = 0, kRead = 1, kWrite = 2 };

  HSQLiteDatabase store;
  HString name;
  int32_t access_request = kByRequestMethod;
};

// What a manager asks of the system object. Names are paths below the data directory, without
// extension.
class HDatabaseOpener {
 public:
  virtual ~HDatabaseOpener() = default;

  // True when the store is open now, false when it has no file. HServerException 102 when another
  // request keeps the file, 401 for any other failure. The store may join the connection that
  // commits all stores of the request together.
  virtual bool OpenDatabase(HSQLiteDatabase& store, const HString& name, int32_t access_request,
                            int32_t busy_seconds) = 0;
  // Makes an empty store with the directories it lies in, and opens it for writing.
  // HServerException 402 when it cannot be made.
  virtual void CreateDatabase(HSQLiteDatabase& store, const HString& name) = 0;
  virtual HString GetDatabasePath(const HString& name) = 0;
  // Notes why a store failed, for the log and the error page.
  virtual void ReportDatabaseError(HSQLiteDatabase& store, const HString& name) = 0;
};

// One logical database spread over numbered stores, so that requests can write side by side:
// whoever writes takes a member that nobody else has open. A main store holds the settings.
//
// Stores open when they are first needed and stay open until CloseAll.
class HDistDatabaseManager final : public HObject, public HMap, public HIterator {
 public:
  // Where stores lie, and what their root calls the object that holds their content.
  struct Names {
    HString directory;
    HString name;
    HString root_name;
  };

  HDistDatabaseManager(HDatabaseOpener& opener, Names main, Names members);

  HView GetInterface(HInterfaceKind kind) override;

  // The main store's object. HServerException 401 when the store does not open.
  HObject* GetRoot();

  // The object of the member with that number, opened on demand; null when the member has no file.
  HObject* GetMemberRoot(int32_t number);
  using HObject::GetObject;
  HObject* GetObject(const HValue& key, uint32_t oid) override;
  HIterator* GetIterator() override { return this; }

  // How many members there are; the number can only grow (HServerException 101).
  int32_t GetDatabaseMax();
  void SetDatabaseMax(int32_t count);

  // Opens a member for writing: one that has no file yet, else the one that was written least
  // recently and is free. While all are taken it tries them again for ten seconds.
  enum Choice : int32_t { kOpened = 1, kAllBusy = 2, kFailed = 3 };
  Choice OpenForWrite(int32_t& number);

  // How the member of that number, or every member for 0, is to be opened from now on.
  void SetAccessType(int32_t number, int32_t access_request);

  // Commits every store that is open for writing. HServerException 403 when one fails.
  void CommitAll();
  // Commits one open member and drops its objects from memory.
  void CommitMember(int32_t number);
  void CloseMember(int32_t number);
  void CloseAll();

 private:
  struct Member : HDatabaseEntry {
    int32_t number = 0;
    bool has_file = false;
    int64_t modified = 0;
    // How the last attempt to write went; 0 before the first.
    int32_t result = 0;
    int64_t tried = 0;
  };

  const std::vector<std::unique_ptr<Member>>& GetMembers();
  Member* FindMember(int32_t number);
  bool Open(HDatabaseEntry& entry, const Names& names, int32_t busy_seconds);
  void Commit(HDatabaseEntry& entry);

  HDatabaseOpener& opener_;
  Names main_names_;
  Names member_names_;
  HDatabaseEntry main_;
  int32_t database_max_ = 0;
  std::vector<std::unique_ptr<Member>> members_;
};

// The manager of the message application's stores; null before one was set. It lives as long as the
// process.
HDistDatabaseManager* GetMessageDatabaseManager();
void SetMessageDatabaseManager(std::unique_ptr<HDistDatabaseManager> manager);
// SetAccessType of that manager, when there is one.
void SetMessageManagerAccess(int32_t number, int32_t access_request);

// The types of "DatabaseType": 0 for "", 1 for "Distributed". Case does not matter; unknown names
// are 0.
int32_t DatabaseTypeFromName(const char* name);
inline int32_t DatabaseTypeFromId(int32_t database_id) { return database_id != 0 ? 1 : 0; }
