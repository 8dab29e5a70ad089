#include "dbapp/search/logs/log_files.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <thread>
#include <utility>
#include <vector>

#include "foundation/files/directory.h"
#include "foundation/files/file.h"
#include "foundation/files/file_transaction.h"
#include "foundation/logs/error_log.h"
#include "foundation/page_state.h"
#include "foundation/text/charset.h"
#include "server/commit_queues.h"

namespace {

constexpr int kOpenAttempts = 10;
constexpr std::chrono::milliseconds kOpenPause{100};

struct LogLine {
  uint32_t library;
  HDate day;
  HByteString bytes;
};

struct WaitingLogLines {
  std::vector<LogLine> lines;
};

bool EnsureLogDirectory(uint32_t library) {
  return CreateDirectoryPath(HDBLibraryLogName::FormatDirectory(library));
}

bool OpenLogFile(HFile& file, const HString& path) {
  constexpr int32_t kFlags =
      kFileWrite | kFileCreate | kFileKeepContents | kFileAppend | kFileDenyNone;
  for (int attempt = 1; !file.Open(path, kFlags); ++attempt) {
    if (attempt == kOpenAttempts) return false;
    std::this_thread::sleep_for(kOpenPause);
  }
  return true;
}

// One write to a file that is open for appending keeps the line whole without a lock.
bool Append(const LogLine& line) {
  try {
    HFile file;
    if (!EnsureLogDirectory(line.library) ||
        !OpenLogFile(file, HDBLibraryLogName::FormatFileName(line.library, line.day))) {
      return false;
    }
    file.Write(line.bytes.GetText(), line.bytes.GetLength());
    file.Close();
    return true;
  } catch (const HFileException&) {
    return false;
  }
}

void DropWaitingLines() { GetPageState<WaitingLogLines>().lines.clear(); }

void AppendWaitingLines() {
  for (const LogLine& line : std::exchange(GetPageState<WaitingLogLines>().lines, {})) {
    if (!Append(line)) WriteErrorLog(HString::Formatted("LibraryLog Error: DID=%lu", line.library));
  }
}

bool RemoveLogFile(uint32_t library, const HDate& day) {
  return RemoveFile(HDBLibraryLogName::FormatFileName(library, day));
}

}  // namespace

HString HDBLibraryLogName::FormatDirectory(uint32_t library) {
  return HString::Formatted("%s/DB/logs/%lu", GetFileDirectory(), library);
}

HString HDBLibraryLogName::FormatFileName(uint32_t library, const HDate& day) {
  return HString::Formatted("%s/log%04d%02d%02d.csv", FormatDirectory(library), day.year, day.month,
                            day.day);
}

std::optional<HDate> HDBLibraryLogName::ParseFileName(std::string_view name) {
  constexpr size_t kShortestName = std::string_view("log20191102.csv").size();
  constexpr size_t kEarliestDot = std::string_view("log20191102").size();
  constexpr size_t kDigits = 8;
  const size_t dot = name.find('.');
  if (name.size() < kShortestName || dot == name.npos || dot < kEarliestDot) return std::nullopt;
  int32_t number = 0;
  const char* end = name.data() + dot;
  if (std::from_chars(end - kDigits, end, number).ptr != end) return std::nullopt;
  const HDate day(number / 10000, number / 100 % 100, number % 100);
  return day.IsValid() ? std::optional(day) : std::nullopt;
}

void dbapp::QueueLogLine(uint32_t library, const HDate& day, const HString& line) {
  GetPageState<WaitingLogLines>().lines.push_back({library, day, Utf8ToShiftJis(line + "\r\n")});
}

void dbapp::RegisterLogQueue() {
  GetCommitQueues().push_back(
      {.name = "library logs", .drop = DropWaitingLines, .committed = AppendWaitingLines});
}

int32_t RemoveLogsUpTo(uint32_t library, const HDate& last_day) {
  int32_t removed = 0;
  const auto remove_if_old = [&](const HString& path, HDirectoryEntryKind) {
    HString name;
    GetFileName(path, name);
    const auto day = HDBLibraryLogName::ParseFileName(name);
    if (day && *day <= last_day && RemoveLogFile(library, *day)) ++removed;
    return true;
  };
  const bool listed =
      EnsureLogDirectory(library) &&
      EnumerateDirectory(HDBLibraryLogName::FormatDirectory(library), kVisitFiles, remove_if_old);
  return listed ? removed : -1;
}
