#include "server/header_lines.h"

#include <algorithm>

#include "foundation/values/named_table.h"

std::string_view FindHeaderLine(std::string_view head, std::string_view name) {
  while (!head.empty()) {
    std::string_view line = head.substr(0, head.find("\r\n"));
    head.remove_prefix(std::min(head.size(), line.size() + 2));
    const size_t colon = line.find(':');
    if (colon == line.npos || !IsSameName(line.substr(0, colon), name)) continue;
    line.remove_prefix(std::min(line.size(), line.find_first_not_of(" \t", colon + 1)));
    return line.substr(0, line.find_last_not_of(" \t") + 1);
  }
  return {};
}

bool GetHeaderParameter(std::string_view line, std::string_view name, HString& value) {
  for (size_t at = line.find(';'); at != std::string_view::npos; at = line.find(';', at)) {
    at = line.find_first_not_of("; \t", at);
    if (at == std::string_view::npos) return false;
    const size_t equals = line.find('=', at);
    if (equals == std::string_view::npos) return false;
    const bool wanted = IsSameName(line.substr(at, equals - at), name);
    const bool quoted = equals + 1 < line.size() && line[equals + 1] == '"';
    const size_t begin = equals + (quoted ? 2 : 1);
    const size_t end = std::min(line.size(), line.find(quoted ? '"' : ';', begin));
    if (wanted) {
      value = line.substr(begin, end - begin);
      return true;
    }
    at = end;
  }
  return false;
}
