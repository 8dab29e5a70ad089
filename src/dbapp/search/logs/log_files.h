// The files of the libraries' activity logs: one for each library and day, in Shift_JIS, such as
// "DB/logs/7/log20191102.csv" below the folder of stored files. Nothing here reads them back.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/text/string.h"
#include "foundation/values/date_time.h"

class HDBLibraryLogName {
 public:
  static HString FormatDirectory(uint32_t library);
  // With its directory.
  static HString FormatFileName(uint32_t library, const HDate& day);
  // The day that a name without directory tells; none for any other name.
  static std::optional<HDate> ParseFileName(std::string_view name);
};

namespace dbapp {

// The line, without its end, is appended once the request has committed, and never if that fails.
// Lines of several processes do not mix. One that cannot be written costs a line in "errorlog.txt".
void QueueLogLine(uint32_t library, const HDate& day, const HString& line);

// Once, at start-up.
void RegisterLogQueue();

}  // namespace dbapp

// Removes a library's logs of that day and all before it, and answers how many; -1 when its
// directory can be neither made nor read.
int32_t RemoveLogsUpTo(uint32_t library, const HDate& last_day);
