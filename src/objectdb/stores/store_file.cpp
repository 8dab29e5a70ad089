#include "objectdb/stores/store_file.h"

#include <utility>

#include "platform/directory_lock.h"
#include "platform/file_system.h"
#include "platform/termination.h"

namespace {

bool RemoveIfPresent(const std::string& path) {
  return !platform::IsFile(path) || !platform::RemoveFile(path);
}

bool RemoveCompanions(const std::string& path) {
  bool removed = true;
  for (const char* companion : {"-journal", "-wal", "-shm"}) {
    removed &= RemoveIfPresent(path + companion);
  }
  return removed;
}

// Whoever reads a store plays back what a killed process has left in its journal. After that the
// store is whole without it.
void RollBackHalfCommit(const std::string& path) {
  HSQLiteConnection store;
  if (store.Open(path, SQLITE_OPEN_READWRITE) == SQLITE_OK) store.Execute("PRAGMA schema_version");
}

}  // namespace

// What this has made, the destructor removes even when one of the constructors below fails.
HNewStore::HNewStore(std::string target, std::string path)
    : target_(std::move(target)), path_(std::move(path)) {}

HNewStore::HNewStore(const HString& target)
    : HNewStore(target.GetText(), platform::NameUnfinishedFile(target.GetText())) {
  platform::RemoveOnTermination(path_);
  Create(path_);
}

HNewStore::HNewStore() : HNewStore("", "") { Create(":memory:"); }

HNewStore::~HNewStore() {
  insert_.Finalize();
  connection_.Close();
  if (path_.empty()) return;
  RemoveDatabaseFiles(path_);
  platform::ForgetForTermination(path_);
}

void HNewStore::Create(const std::string& path) {
  connection_.Check(connection_.Open(path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE),
                    "Failed to open database, mode is readwrite and create");
  // There is nothing to return to: the file becomes whole or is thrown away.
  connection_.Check(connection_.SetPragma("journal_mode", "OFF"),
                    "Failed to set database parameters");
  connection_.Check(connection_.BeginExclusive(), "Failed to begin exclusive transaction");
  connection_.Check(
      connection_.Execute("CREATE TABLE IF NOT EXISTS xn_main( "
                          "oid INTEGER PRIMARY KEY AUTOINCREMENT, object_data BLOB );"),
      "Failed to create table");
  connection_.Check(insert_.Prepare(connection_,
                                    "INSERT INTO xn_main( oid, object_data ) "
                                    "VALUES( ?1, ?2 )"),
                    "Failed to parepare statements");
}

void HNewStore::Write(uint32_t oid, const void* record, int size) {
  insert_.Bind(1, std::int64_t{oid});
  insert_.Bind(2, record, size);
  connection_.Check(insert_.Step(), "Failed to write objects to database");
  insert_.Reset();
}

void HNewStore::Finish(uint32_t last_oid) {
  insert_.Finalize();
  connection_.Check(connection_.Execute("UPDATE SQLITE_SEQUENCE SET seq=" +
                                        std::to_string(last_oid) + " WHERE name='xn_main'"),
                    "Failed to adjust last OID");
  connection_.Check(connection_.EndTransaction("COMMIT"), "Failed to COMMIT");
}

bool HNewStore::Place(bool replace) {
  if (connection_.Close() != SQLITE_OK) return false;
  // Of several that make the same store, the first may be writing it by now: to look whether the
  // place is free and to clear it are one step, or they would lose him his journal.
  const platform::DirectoryLock lock(target_.substr(0, target_.rfind('/')));
  if (!lock.IsHeld()) return false;
  if (platform::IsFile(target_)) {
    if (!replace) return false;
    RollBackHalfCommit(target_);
  }
  // A journal left by an older file of that name would be played into this one.
  if (!RemoveCompanions(target_)) return false;
  return !platform::Move(path_, target_,
                         replace ? platform::Existing::kReplace : platform::Existing::kKeep);
}

bool RemoveDatabaseFiles(const HString& path) {
  // The store goes first: without its journal it might be half of one.
  return RemoveIfPresent(path.GetText()) && RemoveCompanions(path.GetText());
}
