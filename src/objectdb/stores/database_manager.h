#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/map.h"
#include "objectdb/model/object.h"
#include "objectdb/stores/sqlite_database.h"
#include "platform/file_system.h"

// A store with the name under which the system object opens it.
class HDatabaseEntry {
 public:
  // How the store is to be opened: writing when the request may write, or as told here.
  enum AccessRequest : int32_t { kByRequestMethod = 0, kRead = 1, kWrite = 2 };

  HSQLiteDatabase store;
  HString name;
  int32_t access_request = kByRequestMethod;
  // When its file is made: the objects of later requests get greater ids than this.
  uint32_t last_id = 0;
};

// A member of a manager, with what is known of its file.
class HDatabaseFileInfo : public HDatabaseEntry {
 public:
  // How an attempt to open a member for writing ends.
  enum Result : int32_t { kNotTried = 0, kOpened = 1, kBusy = 2, kFailed = 3 };

  int32_t number = 0;
  // As it was found last; nothing where there is no file.
  std::optional<platform::FileStatus> file;
  bool IsFileMissing() const { return !file || file->is_directory; }

  int32_t last_result = kNotTried;
  // In seconds since 1970; 0 before the first one.
  int64_t last_attempt = 0;
};

// What a manager asks of the system object.
class HDatabaseOpener {
 public:
  virtual ~HDatabaseOpener() = default;

  // True when the store is open now, false when it has no file. kErrorBusy when another request
  // keeps the file, kErrorCannotOpenStore for any other failure. The store may join the connection
  // that commits all stores of the request together. Unless `busy_seconds` is 0, a busy file may
  // restart the page.
  virtual bool OpenDatabase(HDatabaseEntry& entry, int32_t busy_seconds) = 0;
  // Makes the file of a store with an empty object of that name, and the directories it lies in,
  // unless another request has just done so. kErrorCannotCreateStore when that fails.
  virtual void CreateDatabase(HDatabaseEntry& entry, const HString& root_name) = 0;
  // These stores, open for reading, are to be written: the page restarts, or kErrorCannotCommit.
  virtual void MarkOpenDatabases(std::span<HSQLiteDatabase* const>) {}
  virtual HString GetDatabasePath(const HDatabaseEntry& entry) = 0;
  // Notes why a store failed, for the log and the error page.
  virtual void ReportDatabaseError(HDatabaseEntry& entry) = 0;
};

// One logical database spread over numbered stores, so that requests can write side by side:
// whoever writes takes a member that nobody else has open. A main store holds the settings.
//
// Stores open when they are first needed and stay open until CloseAll; they are made at first use.
class HDistDatabaseManager final : public HObject, public HMap, public HIterator {
 public:
  // Where a store lies below the data directory, and what its root calls the object that holds all
  // its content.
  struct Place {
    HString directory;
    HString name;
    HString root_name;
  };

  HDistDatabaseManager(HDatabaseOpener& opener, const Place& main, const Place& members);

  HView GetInterface(HInterfaceKind kind) override;

  // Opens the main store, unless it is open, and waits up to ten seconds for it.
  void OpenMain();
  // The main store's object. kErrorCannotOpenStore without one.
  HObject* GetRoot();
  // The object of a member; null for a number that has no file.
  HObject* GetMemberRoot(int32_t number);
  using HObject::GetObject;
  // As a map: a member's object under its number.
  HObject* GetObject(const HValue& key, uint32_t oid) override;
  HObject* Seek(const HValue& key) override { return GetObject(key, 0); }
  HIterator* GetIterator() override { return this; }

  // The member of that number, with a new look at its file; null for a number beyond the last.
  HDatabaseFileInfo* FindMember(int32_t number);
  // Opens a member as its access type tells, and waits up to ten seconds for it.
  void OpenMemberWait(HDatabaseFileInfo& member) { OpenMember(member, kPatience); }

  // How many members there are, 10 unless set. Their number can only grow: kErrorInternal.
  int32_t GetDatabaseMax();
  void SetDatabaseMax(int32_t count);
  int32_t GetMemberCount() { return GetDatabaseMax(); }
  void SetMemberCount(int32_t count) { SetDatabaseMax(count); }

  // Opens a member for writing and tells its number: the one that this request writes already, else
  // one that has no file yet, else the one that was written least recently among those that are
  // free. Waits up to ten seconds for one.
  enum Choice : int32_t {
    kOpened = HDatabaseFileInfo::kOpened,
    kAllBusy = HDatabaseFileInfo::kBusy,
    kFailed = HDatabaseFileInfo::kFailed,
  };
  Choice OpenForWrite(int32_t& number);

  // How the member of that number, or every member for 0, is opened from now on. To write one that
  // is open for reading is a matter for the opener.
  void SetAccessType(int32_t number, int32_t access_request);
  // The stores of that member, or of every member for 0, that are open for reading only.
  std::vector<HSQLiteDatabase*> GetReadMembers(int32_t number) const;

  // Commits every store that is open for writing. kErrorCannotCommit when one fails.
  void CommitAll();
  // Commits one member, if it is open, and drops its objects from memory.
  void CommitMember(int32_t number);
  // Lets the next closing drop what was written and not committed for good.
  void DropWritten();
  void CloseMember(int32_t number);
  void CloseAll();

 private:
  static constexpr int32_t kPatience = 10;  // seconds

  using Members = std::vector<std::unique_ptr<HDatabaseFileInfo>>;

  // Lists the members on first use, in the order of their numbers.
  const Members& GetMembers();
  // Null for a number that is not listed yet.
  HDatabaseFileInfo* GetListed(int32_t number) const;
  void LookAtFile(HDatabaseFileInfo& member);
  // The order in which members are tried for writing.
  std::vector<int32_t> RankMembers();
  Choice TryToOpen(HDatabaseFileInfo& member);
  void OpenMember(HDatabaseFileInfo& member, int32_t busy_seconds);
  void Open(HDatabaseEntry& entry, const HString& root_name, int32_t busy_seconds);
  void Commit(HDatabaseEntry& entry);

  HDatabaseOpener& opener_;
  HDatabaseEntry main_;
  HString main_root_name_;
  Place member_place_;
  int32_t member_access_ = HDatabaseEntry::kByRequestMethod;
  int32_t database_max_ = 0;
  Members members_;
};

// The manager of the message application's stores; null before one was set. It lives as long as the
// process.
HDistDatabaseManager* GetMessageDatabaseManager();
void SetMessageDatabaseManager(std::unique_ptr<HDistDatabaseManager> manager);
// SetAccessType of that manager, when there is one.
void SetMessageManagerAccess(int32_t number, int32_t access_request);

// The types that messages name as their "DatabaseType": 0 for "" and unknown ones, 1 for
// "Distributed". Case does not matter.
int32_t DatabaseTypeFromName(const char* name);
inline int32_t DatabaseTypeFromId(int32_t database_id) { return database_id != 0 ? 1 : 0; }
