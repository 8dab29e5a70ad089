#include "foundation/text/scanning.h"

#include <algorithm>

#include "foundation/values/named_table.h"

bool BeginsWithNoCase(std::string_view text, std::string_view prefix) {
  return IsSameName(text.substr(0, prefix.size()), prefix);
}

std::string_view SkipBlanks(std::string_view text, std::string_view blanks) {
  return text.substr(std::min(text.find_first_not_of(blanks), text.size()));
}

std::string_view TakeUntil(std::string_view& text, char separator) {
  const std::string_view head = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(head.size() + 1, text.size()));
  return head;
}

std::optional<std::string_view> TakeContentLine(std::string_view& text) {
  if (text.find('\r') == text.npos) return std::nullopt;
  const std::string_view line = TakeUntil(text, '\r');
  if (text.starts_with('\n')) text.remove_prefix(1);
  return line;
}

std::string JoinSoftBreaks(std::string_view line, std::string_view& rest) {
  std::string joined(line);
  while (joined.ends_with('=')) {
    const std::optional<std::string_view> next = TakeContentLine(rest);
    if (!next) break;
    joined.pop_back();
    joined += *next;
  }
  return joined;
}
