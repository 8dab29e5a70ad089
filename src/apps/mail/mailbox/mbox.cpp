#include "apps/mail/mailbox/mbox.h"

#include <algorithm>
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

}  // namespace

std::unique_ptr<char[]> HMboxMessage::CopyText() const {
  const std::string_view text = text_.View();
  auto copy = std::make_unique<char[]>(text.size() + 1);
  std::ranges::copy(text, copy.get());
  return copy;
}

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
  std::string text = std::string(kSeparator) + std::string(MboxExtractAddress(sender).View()) +
                     ' ' + time + "\r\n";
  for (std::string line; ReadLine(file, line);) {
    text += MboxEscapeFromLine(line).View();
  }
  text += "\r\n";
  std::fwrite(text.data(), 1, text.size(), stdout);
  std::fflush(stdout);
}

HString MboxExtractAddress(const HString& sender) {
  std::string address(sender.View());
  const size_t start = address.find('<');
  const size_t end = address.find('>', start);
  if (start != std::string::npos && end != std::string::npos)
    address = address.substr(start + 1, end - start - 1);
  std::erase_if(address, [](char c) { return c == '\r' || c == '\n'; });
  return address;
}

HString MboxEscapeFromLine(const HString& line) {
  const std::string_view text = line.View();
  const size_t marks = text.find_first_not_of('>');
  const bool needs_mark = marks != text.npos && text.substr(marks).starts_with(kSeparator);
  return needs_mark ? ">" + line : line;
}
