/*
 * Writes the service's log: one file, shared by the whole process, that is moved aside when it
 * grows too large. The print functions format their message in WriteLine, which holds the mutex
 * while Log checks the level, rotates if due and appends the line. Until open has succeeded, and
 * after close, messages are dropped silently, so callers need not ask whether there is a log.
 */
#include "chronod/logger.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <memory>
#include <mutex>
#include <system_error>
#include <vector>

#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/file_system.h"

namespace {

std::string FormatTime(const char* format) {
  const std::tm now = platform::LocalTime(platform::Now().seconds);
  char text[64];
  // strftime fills the buffer before the string is made, since the parts of a braced list are
  // evaluated in order. A result that does not fit gives an empty string.
  return {text, std::strftime(text, sizeof text, format, &now)};
}

enum class Rotation { kWhenDue, kNever };

class Log {
 public:
  explicit Log(const XN_Logger::Settings& settings) : settings_(settings) {}

  bool Open() {
    return !file_.Open(settings_.path, {.access = platform::Access::kWrite,
                                        .creation = platform::Creation::kIfMissing,
                                        .append = true});
  }

  // The level is an index into kLevels and must be from 0 to 4. Smaller is graver: with a
  // threshold of 1, "[C]" and "[E]" are written and the rest is dropped.
  void Write(int level, Rotation rotation, const char* message) {
    constexpr const char* kLevels[] = {"[C]", "[E]", "[W]", "[N]", "[I]"};
    if (level > settings_.threshold || !file_.IsOpen()) return;
    // Before the line is written, so the line goes into the new file. The old one can exceed the
    // limit by its last line.
    if (rotation == Rotation::kWhenDue) Rotate();
    const std::string line = FormatTime("%y/%m/%d %H:%M:%S") + "  [" +
                             std::to_string(platform::ProcessId()) + "] " + kLevels[level] + ": " +
                             message + "\n";
    file_.Write(line.data(), line.size());
  }

 private:
  // When the move fails, as for a second one within the same second, the file just goes on.
  void Rotate() {
    if (settings_.rotate_size <= 0) return;
    if (static_cast<std::int64_t>(file_.Length()) <= settings_.rotate_size) return;
    // "c.log" becomes, for example, "c.log_240131_235959". The digits run from year to second, so
    // sorting by name sorts by age.
    const std::string old = settings_.path + FormatTime("_%y%m%d_%H%M%S");
    if (platform::Move(settings_.path, old, platform::Existing::kKeep)) return;
    // The open file follows the move, and without this call lines would go on into the renamed
    // one.
    Open();
    RemoveOldGenerations();
  }

  void RemoveOldGenerations() const {
    const std::size_t separator = settings_.path.rfind('/');
    // For "/var/log/c.log" this gives "/var/log/" and the prefix "c.log_". Without a slash npos +
    // 1 wraps to 0, so the directory is empty and the whole path is the name.
    const std::string directory = settings_.path.substr(0, separator + 1);
    const std::string prefix = settings_.path.substr(separator + 1) + "_";
    std::vector<platform::DirectoryEntry> entries;  // sorted by name, which is the oldest first
    if (platform::ListDirectory(directory.empty() ? "." : directory, entries)) return;
    std::erase_if(entries, [&](const auto& entry) {
      return !entry.name.starts_with(prefix) || !IsTimeStamp(entry.name.substr(prefix.size()));
    });
    // Signed, as there may be fewer files than allowed; the loop then does nothing. With 7 files
    // and a generation of 5 the first two go. At least one is kept, whatever the setting.
    const int surplus = static_cast<int>(entries.size()) - std::max(settings_.generation, 1);
    for (int i = 0; i < surplus; ++i) platform::RemoveFile(entries[i].path);
  }

  // Protects neighbours such as "c.log_old" from removal. The lengths must agree too, since
  // std::equal gets both ends of both ranges.
  static bool IsTimeStamp(const std::string& text) {
    constexpr std::string_view kForm = "000000_000000";
    return std::equal(text.begin(), text.end(), kForm.begin(), kForm.end(), [](char c, char form) {
      return form == '0' ? c >= '0' && c <= '9' : c == form;
    });
  }

  XN_Logger::Settings settings_;
  platform::File file_;
};

// Guards `current` and the Log behind it, which has no lock of its own. It is not recursive: code
// that runs under it must not log through XN_Logger, or it would wait for itself.
std::mutex lock;
std::unique_ptr<Log> current;

void WriteLine(int level, Rotation rotation, const char* format, std::va_list arguments) {
  const std::lock_guard guard(lock);
  if (!current) return;
  std::va_list again;
  // The first vsnprintf, which just measures, uses up the argument list; the second needs a copy.
  // Measuring first means that no message is cut.
  va_copy(again, arguments);
  std::vector<char> message(std::vsnprintf(nullptr, 0, format, arguments) + 1);
  std::vsnprintf(message.data(), message.size(), format, again);
  va_end(again);
  try {
    current->Write(level, rotation, message.data());
  } catch (const std::system_error&) {
    // A full disk must not end the jobs.
  }
}

}  // namespace

bool XN_Logger::open(const Settings& settings) {
  const std::lock_guard guard(lock);
  current.reset();
  // A negative threshold turns logging off, which counts as success and creates no file.
  if (settings.threshold < 0) return true;
  current = std::make_unique<Log>(settings);
  // After a failure the Log stays in place without an open file, and Write drops what it is given.
  if (current->Open()) return true;
  std::fprintf(stderr, "could not open log file %s\n", settings.path.c_str());
  return false;
}

void XN_Logger::close() {
  const std::lock_guard guard(lock);
  current.reset();
}

void XN_Logger::printMessage(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  WriteLine(level, Rotation::kWhenDue, format, arguments);
  va_end(arguments);
}

void XN_Logger::printMessageWithoutRotation(int level, const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  WriteLine(level, Rotation::kNever, format, arguments);
  va_end(arguments);
}

// Each row is a message of its own, so lines of other threads, or a rotation, can come between.
// For 20 bytes the second row starts at 00000010 and shows 4 of them; blanks fill the other 12
// places to keep the columns aligned. Bytes outside printable ASCII appear as dots.
void XN_Logger::printHexDump(int level, const void* bytes, std::size_t length) {
  constexpr std::size_t kWidth = 16;
  const auto* byte = static_cast<const unsigned char*>(bytes);
  for (std::size_t start = 0; start < length; start += kWidth) {
    char text[8];
    std::string numbers, characters;
    for (std::size_t i = start; i < start + kWidth; ++i) {
      std::snprintf(text, sizeof text, i < length ? " %02x" : "   ", i < length ? byte[i] : 0);
      numbers += text;
      characters += i >= length ? ' ' : byte[i] >= 32 && byte[i] <= 126 ? char(byte[i]) : '.';
    }
    printMessage(level, "%08zx |%s | %s", start, numbers.c_str(), characters.c_str());
  }
}
