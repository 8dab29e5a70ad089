/*
 * Appends errors to two logs in the user directory of the current request: a text file that is
 * rotated, and a file with one JSON object per line. WriteErrorLog opens, locks, rotates and
 * writes, in this order, so its lock also covers the copying and emptying in RotateFile. Surplus
 * copies are then deleted by RemoveOldCopies. WriteJsonErrorLog neither locks nor rotates; it
 * opens its file in append mode.
 */
#include "foundation/logs/error_log.h"

#include <picojson.h>

#include <algorithm>
#include <string_view>

#include "foundation/files/directory.h"
#include "foundation/files/file.h"
#include "foundation/logs/log.h"
#include "foundation/request_context.h"
#include "foundation/text/charset.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/date_time.h"
#include "foundation/values/lists.h"
#include "platform/clock.h"
#include "platform/file_system.h"

namespace {

constexpr char kStamp[] = "20200131235959";

// Deletes the oldest of the copies that are called "BASE_STAMP.EXTENSION", until `kept` are left.
void RemoveOldCopies(std::string_view base, std::string_view extension, int32_t kept) {
  HString directory;
  if (!GetParentPath(HString(base), directory)) return;
  HStringList copies;  // in the order of their names, and so of their age
  EnumerateDirectory(directory, kVisitFiles, [&](const HString& path, HDirectoryEntryKind) {
    std::string_view stamp = path;
    // sizeof also counts the closing NUL, which makes up for the underscore: 1 + 14 digits = 15
    // characters between base and extension.
    if (stamp.size() != base.size() + sizeof kStamp + extension.size()) return true;
    if (!stamp.starts_with(base) || !stamp.ends_with(extension)) return true;
    stamp = stamp.substr(base.size(), sizeof kStamp);
    if (stamp[0] == '_' && IsDigits(stamp.substr(1))) copies.AddTail(path);
    return true;
  });
  for (; copies.GetCount() > kept; copies.RemoveAt(copies.GetHeadPosition())) {
    RemoveFile(copies.GetAt(copies.GetHeadPosition()));
  }
}

picojson::value ToJson(HString text) {
  // JSON has to be UTF-8, and picojson passes bytes beyond ASCII through unchecked.
  EnsureUtf8(text);
  return picojson::value(std::string(text.View()));
}

}  // namespace

bool RotateFile(HFile& file, int64_t limit, int32_t generations) {
  if (!file.IsOpen()) return false;
  if (limit <= 0 || file.GetLength() < limit) return true;

  const std::string_view path = file.GetPath();
  const size_t dot = path.rfind('.');
  // A slash behind the last dot means that the dot belongs to a directory: "/logs.d/errors" has no
  // extension.
  if (dot == std::string_view::npos || path.find('/', dot) != std::string_view::npos) return false;
  const std::string_view base = path.substr(0, dot);
  const std::string_view extension = path.substr(dot);
  const auto [date, time] = HDateTime::FromTimeStamp(CurrentTimeStamp());
  const HString copy =
      HString::Formatted("%s_%04d%02d%02d%02d%02d%02d%s", base, date.year, date.month, date.day,
                         time.hour, time.minute, time.second, extension);

  file.Commit();
  // The file is emptied only after the copy was made, so a failure here loses no lines.
  if (!CopyOpenFileTo(file, copy, true)) return false;
  file.SetLength(0);
  file.Commit();
  // The emptied file is itself one of the generations: 10 leave 9 copies.
  RemoveOldCopies(base, extension, std::max(generations - 1, 0));
  return true;
}

bool WriteErrorLog(const HString& message) {
  constexpr int64_t kLargest = 10 << 20;
  constexpr int32_t kGenerations = 10;
  const HString directory = GetRequestContext().GetUserDirectory();
  if (directory.IsEmpty() || message.IsEmpty()) return false;
  HFile file;
  if (!file.Open(directory + "errorlog.txt",
                 kFileReadWrite | kFileCreate | kFileKeepContents | kFileDenyNone)) {
    return false;
  }
  // Taken before the length is looked at, so that processes using this lock don't rotate the same
  // contents twice or write at the same end.
  file.LockRange(0, 1, true);
  // The result is ignored on purpose of the line below: without a rotation it is added to the file
  // as it stands.
  RotateFile(file, kLargest, kGenerations);

  // The real time, also while the system's clock is set to another.
  const auto [date, time] = HDateTime::FromTimeStamp(static_cast<int32_t>(platform::Now().seconds));
  const HString line =
      HString::Formatted("[%04d/%02d/%02d %02d:%02d:%02d] %s\r\n", date.year, date.month, date.day,
                         time.hour, time.minute, time.second, message);
  // The end is looked up only now, because the rotation may have emptied the file.
  file.SeekToEnd();
  file.Write(line.GetText(), line.GetLength());
  file.Commit();
  return true;
}

bool WriteJsonErrorLog(int32_t code, const HString& message) {
  const HString directory = GetRequestContext().GetUserDirectory();
  if (directory.IsEmpty()) return false;
  const LogContext context = LogGetContext();
  const std::tm local = platform::LocalTime(context.time ? context.time : platform::Now().seconds);
  // A time such as "2020-01-31T23:59:59+0100" takes 24 characters and the NUL.
  char time[32];
  std::strftime(time, sizeof time, "%FT%T%z", &local);
  const picojson::object error = {
      {"time", ToJson(time)},
      {"code", picojson::value(static_cast<double>(code))},
      {"message", ToJson(message)},
      {"domain", ToJson(context.domain)},
      {"method", ToJson(context.method)},
      {"page", ToJson(context.page)},
  };
  // serialize() escapes line breaks inside the texts, so the one added here is the only one and
  // ends the record.
  const std::string line = picojson::value(error).serialize() + "\n";
  const platform::OpenMode append = {.access = platform::Access::kWrite,
                                     .creation = platform::Creation::kIfMissing,
                                     .append = true};
  platform::File file;
  // Open answers an error, so a true result means failure.
  if (file.Open((directory + "error.log-json").GetText(), append)) return false;
  try {
    file.Write(line.data(), line.size());
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}
