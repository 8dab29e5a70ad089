#include "server/sweep.h"

#include <vector>

#include "foundation/values/date_time.h"
#include "objectdb/stores/transaction_connection.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "server/paths.h"
#include "server/request.h"

namespace {

constexpr int32_t kDay = 86400;
constexpr int32_t kMinute = 60;

bool IsTransactionFileNeeded(const std::string& path) {
  return IsNamedByJournal(path) || platform::IsInUse(path);
}

// What becomes of a file that was written while the clock ran ahead.
enum class FromAhead {
  kHasItsTimeFromNow,
  kIsOld,  // as for those who read it
};

void Sweep(const HString& directory, int32_t seconds, bool (*is_needed)(const std::string& path),
           FromAhead from_ahead = FromAhead::kHasItsTimeFromNow) {
  const int64_t now = platform::Now().seconds;
  std::vector<platform::DirectoryEntry> entries;
  platform::ListDirectory(directory.GetText(), entries);
  for (const platform::DirectoryEntry& entry : entries) {
    const auto status = platform::GetStatus(entry.path);
    if (!status || status->is_directory) continue;
    if (from_ahead == FromAhead::kHasItsTimeFromNow && IsStillToCome(status->modified, now)) {
      platform::SetTimes(entry.path, now, now);
    } else if (SecondsSince(status->modified, now) > seconds && !is_needed(entry.path)) {
      platform::RemoveFile(entry.path);
    }
  }
}

}  // namespace

void SweepOldFiles() {
  // Such a log-in has expired, and must not come back to life.
  Sweep(GetSessionDirectory(), GetCurrentRequest().GetLimit("SessionExpires"), platform::IsInUse,
        FromAhead::kIsOld);
  // What fails once more is not removed below, nor are its uploads.
  PerformLeftJournals(GetTransactionDirectory(), LeftJournals::kAll);
  Sweep(GetTempDirectory(), kDay, platform::IsInUse);
  Sweep(GetBriefDirectory(), kMinute, platform::IsInUse);
  Sweep(GetTransactionDirectory(), kDay, IsTransactionFileNeeded);
}

HString GetBriefDirectory() { return GetTempDirectory() + "/brief"; }
