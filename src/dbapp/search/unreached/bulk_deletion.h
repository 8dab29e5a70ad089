#pragma once

#include <cstdint>

#include "foundation/values/value.h"

// Deletes the selected records that the visitor may delete. If there were any, it tells those whom
// the library's rules name and writes one line of its log. It saves the library on the way
// (record_walk.h).
//
// The first of these that is given selects: - the words of `search_text`; - the search draft in the
// file of `draft_key`; one that has expired selects nothing; - the stored query whose id `query`
// is; kErrorObjectMissing for an unknown one; - the task filter of the request
// (IsTaskSearchRequest), when `query` is a text. Without any, an empty `query` and the text "all"
// select all records, and any other text none.
//
// When all records go for a visitor who may delete them all, record numbers and running numbers
// start again.
void DeleteRecords(uint32_t library, const HString& search_text, const HString& draft_key,
                   const HValue& query);
