#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "foundation/files/file_transaction.h"
#include "foundation/text/string.h"
#include "foundation/values/date_time.h"
#include "objectdb/model/object.h"
#include "server/session.h"

class HDatabase;
class HDatabaseEntry;
class HHttpResponse;
class HSQLiteDatabase;
class HStoreLocks;

// How a store file is opened.
struct StoreFileOptions {
  // 0 by the request's method (a POST writes, all else reads), 1 to read, 2 to write.
  int32_t mode = 0;
  // The number of a store among its kind; 0 for a store that is alone.
  uint32_t id = 0;
  const char* extension = "odbx";
  // The name is a path already.
  bool is_path = false;
  // How long a file that another request holds is waited for. 0 is for whoever can do without it:
  // one try, and neither a restart nor a line in the log.
  int32_t busy_seconds = 0;
  // The store may join the connection that commits all stores of the request together.
  bool allow_shared = false;
};

// The root of all page names, and the owner of what one request holds open: its time, its session,
// its store files and its queued file steps. One object per process.
class HSystem : public HObject {
 public:
  // Makes this the current system and takes the request's one "now".
  HSystem();
  ~HSystem() override;

  // Pages read "Server", "Version", "MajorVersion", "Build", "BuildTimestamp", "IsPost" and
  // "RequestQuery", set "RedirectTo", and call "SendFile". No other property may have a name that
  // forms use for their fields, since pages find it where a field is missing.
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HValue CallMethod(const char* name, const HArgs& arguments) override;

  // The request's one "now"; date and time are local.
  int32_t GetRequestTime() const { return request_time_; }
  HDate GetRequestDate() const;
  HDateTime GetRequestDateTime() const;
  // Starts the clock of the whole process at this time, for trials.
  void SetTimeStamp(int32_t time_stamp);

  // The user of this request. The base knows none.
  virtual bool IsLoggedIn() { return false; }
  virtual HTarget* GetLoginUser() { return nullptr; }

  // The phases of a request that the server drives.
  virtual void InitLogin() {}
  // Saves the session, then carries out all that has waited for the commit (commit_queues.h).
  virtual void Commit();
  // Closes every store and then the session. What is not committed is dropped.
  virtual void Close();
  virtual void CloseStores();
  // Notes how things stand before the first page. The answer brings them back for a restart, once
  // the stores are closed.
  using StateRestorer = std::function<void()>;
  virtual StateRestorer SaveState();
  // After a restart: takes what the page held and wanted, in the order of the stores.
  void ReserveStores();
  // From now on stores open for reading only: an error page commits nothing.
  void SetReadOnly() { read_only_ = true; }

  // The session of the request, or null. One that has expired or cannot be read is removed.
  HSession* GetSession();
  // The session of the request; a new one when there is none.
  HSession& CreateSession();
  // Removes the session at once, also from the disk: a log-out holds whatever follows.
  void DeleteSession();
  // Saves the changed values of the session now, when it is open. False when they cannot be
  // written; there is no session any more then.
  bool SaveSession();
  // Forgets the values that were changed since the session was saved.
  void DropSessionChanges();
  // Closes the session and looks after the log-in tokens; at the end of every request.
  void CloseSession();

  virtual const char* GetSessionCookieName() const { return "QXSESSID"; }
  virtual bool GetSessionCookie(HString& id);
  virtual void SetSessionCookie(const HString& id);
  virtual void OnSessionCreated() {}
  virtual void PurgeExpiredLoginTokens() {}
  virtual void RefreshLoginToken() {}

  // Writes a mail address as a link to the mail page; false when it stays text.
  virtual bool FormatMailAddressLink(const HString& address, HString& link);

  // The path of a store file. HInvalidArgumentException for a name that leads out of the data
  // directory or has an empty part.
  HString MakeDatabasePath(const HString& name, uint32_t id = 0,
                           const char* extension = "odbx") const;
  // True when the store is open now. False for a missing file, with the error information set.
  // kErrorBusy when another request keeps the file, kErrorCannotOpenStore for any other failure. A
  // page that may not wait for the file restarts: see server/store_locks.h.
  bool OpenDatabaseFile(HSQLiteDatabase& store, const HString& name,
                        const StoreFileOptions& options = {});
  bool OpenDatabase(HDatabaseEntry& entry, int32_t busy_seconds, bool allow_shared);
  // A mark for writing on stores that are open for reading: the page restarts, and they open for
  // writing then. Where it cannot, the first answers false and the second raises
  // kErrorCannotCommit, but for an error page, whose marks are passed over.
  bool TryToMarkOpenStores(std::span<HSQLiteDatabase* const> stores);
  void MarkOpenStores(std::span<HSQLiteDatabase* const> stores);
  // Before a commit: marks in the same way what was changed in stores that are open for reading,
  // and would be lost. A job's changes are all meant to be stored. Those of a web request are when
  // files, alerts or mails are to follow them.
  void MarkChangedStores();
  // Whether a store that opens with this mode now is written.
  bool OpensForWriting(int32_t mode) const;
  // Makes a store with an empty named object, unless its file is there, and leaves it closed. Its
  // later objects get greater ids than `last_id`. kErrorCannotCreateStore when it cannot be made.
  void MakeDatabaseFile(const HString& name, const char* root_name, uint32_t id = 0,
                        const char* extension = "odbx", uint32_t last_id = 0);
  // Makes an empty store and opens it for writing; one that another process has made meanwhile is
  // opened instead. kErrorCannotCreateStore when it cannot be made.
  void CreateDatabaseFile(HSQLiteDatabase& store, const HString& name, uint32_t id = 0,
                          const char* extension = "odbx");
  // Puts the store's own words about its failure into the log and the error information.
  void ReportDatabaseError(HDatabase& store, const HString& name);
  // The connection that a store joins to be committed with the others; null for one of its own.
  virtual HSQLiteDatabase* GetSharedTransactionDatabase(HSQLiteDatabase&) { return nullptr; }
  // The store of that name, open or not; null for an unknown name.
  virtual HDatabase* GetDatabase(const char*) { return nullptr; }

  // In bytes: the configured minimum, 0 without one, and what is free on the disk of the data.
  int64_t GetMinimumDiskFreeSpace() const;
  bool GetDiskFreeSpaceLong(int64_t& bytes) const;

  // The file steps that follow the commit.
  HFileTransaction& GetFileTransaction();
  // Files and folders that go once the request has committed, or once it has failed.
  void RemoveAfterCommit(const HString& path);
  void RemoveOnFailure(const HString& path);

  // What the error page may tell beside the code.
  void SetErrorInfo(const HString& text) { error_info_ = text; }
  const HString& GetErrorInfo() const { return error_info_; }
  void SetHttpErrorInfo(const HHttpResponse& response);
  // Fetches an address anew, past every cache. kErrorInternal unless it is http or https.
  HHttpResponse RequestWithoutCache(const HString& address);

 protected:
  // Closes the stores that were reserved for a restart and not asked for since.
  void ReleaseReservedStores();

  HString version_;
  HString build_;
  HString build_timestamp_;

 private:
  void OpenStoreFile(HSQLiteDatabase& store, const HString& path, bool writes,
                     const StoreFileOptions& options);

  std::unique_ptr<HStoreLocks> locks_;
  int32_t request_time_;
  bool read_only_ = false;
  bool session_looked_up_ = false;
  std::unique_ptr<HSession> session_;
  HString error_info_;
};

// The system object of this process; kErrorInternal without one.
HSystem& GetCurrentSystem();
// The logged-in user, or null.
HTarget* GetCurrentLoginUser();
bool IsCurrentUserLoggedIn();
