#include "objectdb/stores/transaction_connection.h"

#include <memory>

#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/memory_pool.h"
#include "objectdb/stores/sqlite_database.h"
#include "platform/environment.h"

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
}

HSQLiteDatabase* GetTransactionDatabase() { return transaction_database.get(); }

void DiscardOpenSQLiteDatabase() {
  if (transaction_database) transaction_database->EndLending();
  transaction_database.reset();
}
