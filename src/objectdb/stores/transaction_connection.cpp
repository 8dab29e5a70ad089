#include "objectdb/stores/transaction_connection.h"

#include <memory>
#include <sstream>

#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/memory_pool.h"
#include "objectdb/stores/sqlite_database.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "platform/termination.h"

namespace {

std::unique_ptr<HSQLiteDatabase> transaction_database;

void RequireDirectory(const HString& path) {
  if (!IsDirectory(path) && !CreateDirectoryPath(path)) throw HFileException(kFileErrorGeneric);
}

}  // namespace

void PrepareTransactionDatabase(const HString& directory, const HString& temporary_directory) {
  // Refused, and of no consequence, once SQLite has been used.
  sqlite3_config(SQLITE_CONFIG_MALLOC, &kSqliteMemory);
  if (!temporary_directory.IsEmpty()) {
    RequireDirectory(temporary_directory);
    static HString sqlite_directory;  // SQLite keeps the pointer
    sqlite_directory = temporary_directory;
    sqlite3_temp_directory = sqlite_directory.GetBuffer();
  }
  RequireDirectory(directory);
  transaction_database = std::make_unique<HSQLiteDatabase>();
  transaction_database->Lend(HString::Formatted("%s/%d", directory, platform::ProcessId()));
  platform::RemoveOnTermination(transaction_database->GetPath());
  platform::RemoveOnTermination(transaction_database->GetPath() + "-journal");
}

HSQLiteDatabase* GetTransactionDatabase() { return transaction_database.get(); }

void DiscardOpenSQLiteDatabase() {
  if (!transaction_database) return;
  transaction_database->EndLending();
  platform::ForgetForTermination(transaction_database->GetPath());
  platform::ForgetForTermination(transaction_database->GetPath() + "-journal");
  transaction_database.reset();
}

// Such a file lists the journals of one commit, and each of them ends with its name. A journal
// whose file is missing counts as committed. Until a journal is synced it begins with a zero; its
// store has not changed yet, and SQLite never plays it back.
bool IsNamedByJournal(const std::string& path) {
  const std::string name = path.substr(path.rfind('/') + 1);
  if (name.find("-mj") == std::string::npos) return false;
  std::string list;
  if (platform::ReadWholeFile(path, list)) return true;
  std::istringstream journals(list);
  for (std::string journal, contents; std::getline(journals, journal, '\0');) {
    if (!platform::IsFile(journal)) continue;
    if (platform::ReadWholeFile(journal, contents)) return true;
    if (!contents.starts_with('\0') && contents.find(name) != std::string::npos) return true;
  }
  return false;
}
