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

std::string UnifyLineEnds(std::string_view text) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  std::string unified;
  unified.reserve(text.size());
  for (char previous = '\0'; const char c : text) {
    if (c != '\n') unified += c;
    if (c == '\n' && previous != '\r') unified += '\r';
    previous = c;
  }
  return unified;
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

std::string Unfold(std::string line, std::string_view& rest, FoldBlank blank) {
  while (rest.starts_with(' ') || rest.starts_with('\t')) {
    const std::optional<std::string_view> next = TakeContentLine(rest);
    if (!next) break;
    line += next->substr(blank == FoldBlank::kGoes ? 1 : 0);
  }
  return line;
}

std::string_view TakePropertyHead(std::string_view& line) {
  bool is_quoted = false;
  for (size_t place = 0; place < line.size(); ++place) {
    if (line[place] == '"') is_quoted = !is_quoted;
    if (line[place] != ':' || is_quoted) continue;
    const std::string_view head = line.substr(0, place);
    line.remove_prefix(place + 1);
    return head;
  }
  return TakeUntil(line, ':');
}

std::string UndoBackslashes(std::string_view text) {
  std::string plain(TakeUntil(text, '\\'));
  while (!text.empty()) {
    plain += BeginsWithNoCase(text, "n") ? "\r\n" : text.substr(0, 1);
    text.remove_prefix(1);
    plain += TakeUntil(text, '\\');
  }
  return plain;
}
