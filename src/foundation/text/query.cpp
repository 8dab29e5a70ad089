#include "foundation/text/query.h"

#include <algorithm>

#include "foundation/text/text_functions.h"

namespace {

HString Decode(std::string_view encoded) {
  HString text(encoded);
  UrlDecodeText(text);
  return text;
}

}  // namespace

HString QueryPair::DecodeName() const { return Decode(name); }

HString QueryPair::DecodeValue() const { return Decode(value); }

std::vector<QueryPair> SplitQuery(std::string_view query) {
  std::vector<QueryPair> pairs;
  while (!query.empty()) {
    const std::string_view text = query.substr(0, query.find('&'));
    query.remove_prefix(std::min(query.size(), text.size() + 1));
    const std::string_view name = text.substr(0, text.find('='));
    if (name.empty()) continue;
    pairs.push_back({text, name, text.substr(std::min(text.size(), name.size() + 1))});
  }
  return pairs;
}
