#include "objectdb/mbox.h"

#include <cstdio>
#include <ctime>
#include <string>

#include "platform/clock.h"

namespace {

constexpr std::string_view kSeparator = "From ";

// Reads a line with its line end, which the last one may lack.
bool ReadLine(std::istream& file, std::string& line) {
  if (!std::getline(file, line)) return false;
  if (!file.eof()) line += '\n';
  return true;
}

// The address of "Name <address>", or everything when there is none. It stays on its line.
std::string ExtractAddress(const HString& sender) {
  std::string address(sender.View());
  const size_t start = address.find('<');
  const size_t end = address.find('>', start);
  if (start != std::string::npos && end != std::string::npos)
    address = address.substr(start + 1, end - start - 1);
  std::erase_if(address, [](char c) { return c == '\r' || c == '\n'; });
  return address;
}

// Whether a line of a message would be taken for a separator, or for one that was marked before.
bool NeedsMark(std::string_view line) {
  const size_t marks = line.find_first_not_of('>');
  return marks != std::string_view::npos && line.substr(marks).starts_with(kSeparator);
}

}  // namespace

HView HMbox::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HIterator* HMbox::GetIterator() {
  file_.close();
  file_.clear();
  file_.open(path_.GetText(), std::ios::binary);
  inside_message_ = false;
  return this;
}

bool HMbox::HasNext() {
  std::string text, line;
  bool complete = false;
  while (!complete && ReadLine(file_, line)) {
    if (line.starts_with(kSeparator)) {
      complete = inside_message_;
      inside_message_ = true;
    } else if (inside_message_) {
      text += line;
    }
  }
  message_.text_ = text;
  return complete || !text.empty();
}

void WriteMboxMessage(const HString& path, const HString& sender, int32_t time_stamp) {
  std::ifstream file(path.GetText(), std::ios::binary);
  if (!file) return;
  char time[32];
  const std::tm fields = platform::LocalTime(time_stamp);
  std::strftime(time, sizeof time, "%a %b %d %H:%M:%S %Y", &fields);
  std::string text = std::string(kSeparator) + ExtractAddress(sender) + ' ' + time + "\r\n";
  for (std::string line; ReadLine(file, line);) {
    if (NeedsMark(line)) text += '>';
    text += line;
  }
  text += "\r\n";
  std::fwrite(text.data(), 1, text.size(), stdout);
  std::fflush(stdout);
}
