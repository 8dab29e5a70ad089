#pragma once

#include <string_view>
#include <vector>

#include "foundation/text/string.h"

// One "name=value" of the query of an address, still encoded. It points into that query.
struct QueryPair {
  std::string_view text;
  std::string_view name;
  // Empty also when there is no "=".
  std::string_view value;

  // As UTF-8.
  HString DecodeName() const;
  HString DecodeValue() const;
};

// The pairs in their order, but for those without a name.
std::vector<QueryPair> SplitQuery(std::string_view query);
