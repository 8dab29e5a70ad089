/*
 * Puts a head before each message and appends it to the file or standard stream bound to its
 * channel. Every line goes out through LogWriteText, which opens the output on first use and takes
 * the head from LogFormatLine. Channels, switches and the context of the request live in one Log
 * for the whole process. LogSetFile only stores a path; LogReopenFiles drops the outputs but keeps
 * the paths, while LogChannelClose drops both. The context must be set before the lines that are
 * to carry it.
 */
#include "foundation/logs/log.h"

#include <cstdio>
#include <memory>
#include <optional>
#include <string>

#include "foundation/exception.h"
#include "foundation/files/directory.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/file_system.h"

namespace {

// An open log file, or one of the standard streams.
struct Output {
  platform::File file;
  std::FILE* stream = nullptr;

  void Write(std::string_view line) {
    if (stream) {
      std::fwrite(line.data(), 1, line.size(), stream);
      std::fflush(stream);
    } else {
      file.Write(line.data(), line.size());
      file.Sync();
    }
  }
};

struct Channel {
  uint32_t type;
  const char* prefix;
  bool on;
  std::string path = {};
  std::shared_ptr<Output> output = {};  // shared by the channels of one path
};

struct Log {
  Channel channels[5] = {{kLogWarning, "Warn: ", true},
                         {kLogError, "Error: ", true},
                         {kLogPlain, "", true},
                         {kLogDebug, "Log: ", false},
                         {kLogMain, "QXFail: ", false}};
  time_t time = 0;
  HString domain, method, page;
  bool page_found = false;
};

// Never destroyed, so that destructors at the process's end can still log.
Log& GetLog() {
  static Log& log = *new Log;
  return log;
}

Channel* FindChannel(uint32_t type) {
  for (Channel& channel : GetLog().channels)
    if (channel.type == type) return &channel;
  return nullptr;
}

constexpr int kMostPageCharacters = 200;

// Whatever a visitor sends stays within its line.
HString DropControls(const HString& text) {
  std::string plain(text.View());
  std::erase_if(plain, IsAsciiControl);
  return plain;
}

// Channels with the same path share one Output, which goes away when the last of them lets go.
// Null means that nothing could be opened; the line is then dropped and the next one tries again.
std::shared_ptr<Output> Open(const std::string& path) {
  for (const Channel& channel : GetLog().channels)
    if (channel.output && channel.path == path) return channel.output;

  auto output = std::make_shared<Output>();
  if (path == "stdout" || path == "stderr") {
    output->stream = path == "stdout" ? stdout : stderr;
    return output;
  }
  HString directory;
  if (GetParentPath(HString(path), directory) && !CreateDirectoryPath(directory, true)) {
    // The log itself isn't open yet, so this can only be told on stderr.
    std::fprintf(stderr, "Cannot create path.\n%s\n", path.c_str());
    return nullptr;
  }
  const platform::OpenMode append = {.access = platform::Access::kWrite,
                                     .creation = platform::Creation::kIfMissing,
                                     .append = true};
  if (output->file.Open(path, append)) return nullptr;
  return output;
}

}  // namespace

bool LogSetFile(uint32_t type, const char* path) {
  Channel* channel = FindChannel(type);
  if (!channel || !path || !*path) return false;
  // Binding the same path again keeps the open output; another path drops it, and the next line
  // opens the new file.
  if (channel->path == path) return true;
  channel->output.reset();
  channel->path = path;
  return true;
}

void LogChannelClose(uint32_t type) {
  if (Channel* channel = FindChannel(type)) {
    channel->output.reset();
    channel->path.clear();
  }
}

bool LogSetMode(uint32_t type, int32_t mode) {
  if (type != kLogWarning && type != kLogError && type != kLogPlain) return false;
  if (mode != 1 && mode != -1) LogChannelClose(type);
  // The three types let through above are all in the table, so the pointer is never null. An empty
  // path means that the channel was closed or never bound.
  return !FindChannel(type)->path.empty();
}

void LogReopenFiles() {
  for (Channel& channel : GetLog().channels) channel.output.reset();
}

bool LogEnable(uint32_t type, bool on) {
  Channel* channel = FindChannel(type);
  // An unknown type changes nothing and answers false, just like a channel that was off.
  return channel && std::exchange(channel->on, on);
}

bool LogIsEnabled(uint32_t type) {
  const Channel* channel = FindChannel(type);
  return channel && channel->on;
}

void LogSetContext(time_t time, const HString& domain, const HString& method, const HString& page) {
  Log& log = GetLog();
  log.time = time;
  log.domain = DropControls(domain);
  log.method = method;
  // Control characters go first, so that the limit of 200 counts only what is kept.
  log.page = ShortenText(DropControls(page).View(), kMostPageCharacters);  // any visitor names one
}

LogContext LogGetContext() {
  const Log& log = GetLog();
  return {log.time, log.domain, log.method, log.page};
}

void LogSetPageFound(bool found) { GetLog().page_found = found; }

HString LogFormatLine(const char* prefix) {
  const Log& log = GetLog();
  HString line;
  // Date, process id and prefix belong together: without a time all three are missing.
  if (log.time) {
    const std::tm local = platform::LocalTime(log.time);
    // std::tm counts years from 1900 and months from 0: 119 and 10 become 2019/11.
    line.Format("[%04d/%02d/%02d %02d:%02d:%02d] %d %s", local.tm_year + 1900, local.tm_mon + 1,
                local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec, platform::ProcessId(),
                prefix);
  }
  if (!log.domain.IsEmpty()) line.AppendFormat("domain=%s ", log.domain);
  if (!log.method.IsEmpty()) line.AppendFormat("method=%s ", log.method);
  if (!log.page.IsEmpty() && log.page_found) line.AppendFormat("page=%s ", log.page);
  return line;
}

bool LogWriteText(uint32_t type, const HString& message) {
  Channel* channel = FindChannel(type);
  if (!channel || !channel->on || channel->path.empty()) return false;
  try {
    if (!channel->output) channel->output = Open(channel->path);
    if (!channel->output) return false;
    HString line = LogFormatLine(channel->prefix) + message;
    if (type != kLogPlain) {
      // The order matters. A closing line break is trimmed so that it leaves no space, and inner
      // ones become spaces before DropControls would erase them and join the words: "a\nb" ends as
      // "a b". The final "\r\n" comes last, or it would be erased too.
      line.TrimNewline();
      line.ReplaceChar('\n', ' ');
      line = DropControls(line);
      line += "\r\n";
    }
    channel->output->Write(line);
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

bool LogWriteErrnoText(uint32_t type, int error, const HString& message) {
  // HException is given no error number, so the error is put into errno before one is made for its
  // text.
  errno = error;
  std::string description = HException().GetMessage();
  while (!description.empty() && (description.back() == '\n' || description.back() == '\r'))
    description.pop_back();
  // The number appears twice: on Linux a missing file is noted as "[ENOENT/2/2]".
  return LogWriteText(type, HString::Formatted("%s [%s/%d/%d] %s", message, GetErrnoName(error),
                                               error, error, description));
}
