#pragma once

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <ctime>

#include "foundation/text/string.h"

// Diagnostic messages go to five fixed channels. A channel writes only while it is on and bound to
// a file; the file is opened by the first message. Each message is one line, appended by one write,
// so that the lines of several processes never mix, and without control characters. Logging never
// throws: what cannot be written is dropped.

inline constexpr uint32_t kLogWarning = 0;
inline constexpr uint32_t kLogError = 1;
inline constexpr uint32_t kLogPlain = 2;  // lines as they are; the system binds no file to it
inline constexpr uint32_t kLogDebug = 100;
inline constexpr uint32_t kLogMain = 200;

// Binds the channel to a file, or to the standard streams by the names "stdout" and "stderr".
// Missing directories are made when the first line is written. False for an empty path.
bool LogSetFile(uint32_t type, const char* path);

// Takes the file away from a channel until it is bound again.
void LogChannelClose(uint32_t type);
// Mode 1 keeps the file of a channel for warnings, errors or plain lines, any other mode but -1
// closes it. True when the channel goes on writing to its file.
bool LogSetMode(uint32_t type, int32_t mode);

// Closes the open files; the next line of each channel opens its file anew. For a copy of the
// process, whose descriptors are closed and soon mean other files.
void LogReopenFiles();

// Switches a channel on or off and answers how it was. Warnings, errors and plain lines start on,
// the debug and the main log off.
bool LogEnable(uint32_t type, bool on);
bool LogIsEnabled(uint32_t type);

// What stands at the head of every line from now on. Time 0 and empty texts are left out.
void LogSetContext(time_t time, const HString& domain, const HString& method, const HString& page);
struct LogContext {
  time_t time;
  HString domain, method, page;
};
LogContext LogGetContext();
// The page is named only once its file was found.
void LogSetPageFound(bool found);

// The head of a line with the channel's prefix: "[2019/11/06 10:20:30] 4711 Warn: domain=… ".
HString LogFormatLine(const char* prefix);

// Writes one line. True when it went to the channel's file.
bool LogWriteText(uint32_t type, const HString& message);

// The same with a printf-style format, which must be a literal: outside text is an argument, never
// the format. LogWrite(kLogMain, "store %s: error %ld", name, code);
template <size_t N, typename... Args>
bool LogWrite(uint32_t type, const char (&format)[N], const Args&... args) {
  return LogIsEnabled(type) && LogWriteText(type, HString::Formatted(format, args...));
}

// Writes the message followed by the last error of the operating system: its symbol, number and
// text.
bool LogWriteErrnoText(uint32_t type, int error, const HString& message);

template <size_t N, typename... Args>
bool LogWriteErrno(uint32_t type, const char (&format)[N], const Args&... args) {
  const int error = errno;
  return LogIsEnabled(type) && LogWriteErrnoText(type, error, HString::Formatted(format, args...));
}
