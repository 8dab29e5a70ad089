#include "server/sweep.h"

#include <vector>

#include "objectdb/stores/transaction_connection.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "server/paths.h"
#include "server/server.h"

namespace {

constexpr int32_t kDay = 86400;
constexpr int32_t kMinute = 60;

bool IsTransactionFileNeeded(const std::string& path) {
  return IsNamedByJournal(path) || platform::IsInUse(path);
}

void Sweep(const HString& directory, int32_t seconds, bool (*is_needed)(const std::string& path)) {
  const int64_t limit = platform::Now().seconds - seconds;
  std::vector<platform::DirectoryEntry> entries;
  platform::ListDirectory(directory.GetText(), entries);
  for (const platform::DirectoryEntry& entry : entries) {
    const auto status = platform::GetStatus(entry.path);
    const bool is_old = status && !status->is_directory && status->modified < limit;
    if (is_old && !is_needed(entry.path)) platform::RemoveFile(entry.path);
  }
}

}  // namespace

void SweepOldFiles() {
  Sweep(GetSessionDirectory(), GetCurrentGeneralServer().GetLimit("SessionExpires"),
        platform::IsInUse);
  // The last attempt, as long as the uploads are there.
  PerformLeftJournals(GetTransactionDirectory(), LeftJournals::kAll);
  Sweep(GetTempDirectory(), kDay, platform::IsInUse);
  Sweep(GetBriefDirectory(), kMinute, platform::IsInUse);
  Sweep(GetTransactionDirectory(), kDay, IsTransactionFileNeeded);
}

HString GetBriefDirectory() { return GetTempDirectory() + "/brief"; }
