/*
 * Cuts a query into views of its pairs, and decodes a name or value into a string of its own when
 * asked.
 */
#include "foundation/text/query.h"

#include <algorithm>

#include "foundation/text/scanning.h"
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
    const std::string_view text = TakeUntil(query, '&');
    std::string_view value = text;
    const std::string_view name = TakeUntil(value, '=');
    // An empty name covers "=2" as well as the nothing between two "&": "a=1&&=2&b" gives only "a"
    // and "b".
    if (!name.empty()) pairs.push_back({text, name, value});
  }
  return pairs;
}
