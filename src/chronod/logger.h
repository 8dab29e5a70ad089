#pragma once

// The service's own log file. Any thread may write; a line is one step, its rotation included.

#include <cstddef>
#include <cstdint>
#include <string>

class XN_Logger {
 public:
  enum Level { kCritical, kError, kWarning, kNotice, kInformation };

  struct Settings {
    std::string path;
    int threshold = kNotice;       // the highest level written; a negative one writes no log
    std::int64_t rotate_size = 0;  // bytes from which on the next line begins a new file; 0: never
    int generation = 1;            // how many old files stay, named after the time of their end
  };

  // False, with a word on standard error, when the file cannot be opened. Until a log is open
  // nothing is written, and nothing fails.
  static bool open(const Settings& settings);
  static void close();

  [[gnu::format(printf, 2, 3)]] static void printMessage(int level, const char* format, ...);
  // The same into the present file, however large that is.
  [[gnu::format(printf, 2, 3)]] static void printMessageWithoutRotation(int level,
                                                                        const char* format, ...);

  // 16 bytes a line, as numbers and as text.
  static void printHexDump(int level, const void* bytes, std::size_t length);
};
