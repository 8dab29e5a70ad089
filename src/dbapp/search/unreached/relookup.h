#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// The records that a re-lookup is for.
struct ReLookupScope {
  enum class Kind : int32_t {
    kAll = 0,
    kQuickSearch = 1,  // those with the words of the text
    kDraft = 2,        // those of the search draft whose key the text is
    kQuery = 3,        // those of the stored query; all when the library does not have it
  };

  Kind kind = Kind::kAll;
  HString text = {};
  uint32_t query = 0;
};

// Fills the lookup fields of a relation anew, in the records and fields that the visitor may write,
// and calculates again what follows from them. Nothing is changed when he cannot follow the
// relation. If it has met a record, it tells those whom the library's rules name and writes one
// line of the log.
//
// It saves the library on the way (record_walk.h), and the related one when it builds an index
// there. A request that fails keeps nothing of that: kErrorObjectMissing for an unknown relation or
// key field, kErrorDuplicateValue when a field whose values must be unique has one twice at the
// end.
void ReLookup(uint32_t library, uint32_t relation, const ReLookupScope& scope = {});
