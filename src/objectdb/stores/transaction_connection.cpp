#include "objectdb/stores/transaction_connection.h"

#include <memory>
#include <sstream>

#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/memory_pool.h"
#include "objectdb/stores/sqlite_database.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "platform/random.h"
#include "platform/termination.h"

namespace {

std::unique_ptr<HCommitJournal> journal;
std::unique_ptr<HSQLiteDatabase> transaction_database;
bool (*perform_entry)(HJournalEntry& entry) = nullptr;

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
    platform::SetUnfinishedDirectory(temporary_directory.GetText());
  }
  RequireDirectory(directory);
  HString path = HString::Formatted("%s/%d", directory, platform::ProcessId());
  // A killed process of the same number has left it. Whether that may be finished now, the request
  // does not know yet.
  while (platform::IsFile(path.GetText())) {
    path = directory + "/" + std::to_string(platform::RandomNumber());
  }
  journal = std::make_unique<HCommitJournal>(path.GetText());
  transaction_database = std::make_unique<HSQLiteDatabase>();
  transaction_database->Lend(*journal);
  platform::RemoveOnTermination(journal->GetPath());
  platform::RemoveOnTermination(journal->GetPath() + "-journal");
}

HSQLiteDatabase* GetTransactionDatabase() { return transaction_database.get(); }

HCommitJournal* GetCommitJournal() { return journal.get(); }

void DiscardOpenSQLiteDatabase() {
  if (!transaction_database) return;
  transaction_database->EndLending();
  transaction_database.reset();
}

void FinishCommitJournal() {
  if (!journal) return;
  DiscardOpenSQLiteDatabase();
  journal->Finish();
  platform::ForgetForTermination(journal->GetPath());
  platform::ForgetForTermination(journal->GetPath() + "-journal");
  journal.reset();
}

void SetJournalPerformer(bool (*perform)(HJournalEntry& entry)) { perform_entry = perform; }

void PerformLeftJournals(const HString& directory, LeftJournals which) {
  if (perform_entry) FinishLeftJournals(directory.GetText(), which, perform_entry);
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
