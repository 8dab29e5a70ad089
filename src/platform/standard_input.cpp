/*
 * Reads what is left on standard input, as one line or as a whole, and turns bytes into a file in
 * memory. Both readers go through one read loop that repeats interrupted calls; the line reader
 * also keeps the terminal's echo off until it returns.
 */
#include "platform/standard_input.h"

#include <sys/mman.h>
#include <termios.h>
#include <unistd.h>

#include <array>
#include <cerrno>

namespace platform {

namespace {

// A line must not take away what belongs to the next reader, so nothing is read ahead.
std::size_t ReadBytes(char* buffer, std::size_t size) {
  ssize_t count;
  do {
    count = read(STDIN_FILENO, buffer, size);
  } while (count < 0 && errno == EINTR);
  // The end of the input and a failed read both give 0, so the callers simply stop at either.
  return count > 0 ? static_cast<std::size_t>(count) : 0;
}

class HiddenTyping {
 public:
  HiddenTyping() : is_terminal_(tcgetattr(STDIN_FILENO, &before_) == 0) {
    if (!is_terminal_) return;
    termios hidden = before_;
    hidden.c_lflag &= ~static_cast<tcflag_t>(ECHO);
    // TCSAFLUSH also discards what was typed but not yet read, while the echo was still on.
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &hidden);
  }
  ~HiddenTyping() {
    if (is_terminal_) tcsetattr(STDIN_FILENO, TCSANOW, &before_);
  }
  HiddenTyping(const HiddenTyping&) = delete;
  HiddenTyping& operator=(const HiddenTyping&) = delete;

 private:
  termios before_;
  bool is_terminal_;
};

}  // namespace

std::string ReadHiddenLine() {
  const HiddenTyping hidden;
  std::string line;
  for (char byte; ReadBytes(&byte, 1) == 1 && byte != '\n';) line += byte;
  // A line that ended with "\r\n" still has its "\r" here.
  if (line.ends_with('\r')) line.pop_back();
  return line;
}

std::string ReadStandardInput() {
  std::string bytes;
  std::array<char, 65536> buffer;
  while (const std::size_t count = ReadBytes(buffer.data(), buffer.size())) {
    bytes.append(buffer.data(), count);
  }
  return bytes;
}

File MakeMemoryFile(std::string_view bytes) {
  const int descriptor = memfd_create("bytes", MFD_CLOEXEC);
  if (descriptor < 0) throw std::system_error(errno, std::generic_category(), "memfd_create");
  File file(descriptor);
  file.Write(bytes.data(), bytes.size());
  // Writing has moved the position to the end, where a reader would find nothing.
  file.Seek(0);
  return file;
}

}  // namespace platform
