// Every list of records: one page, in some order, of what a search finds and the visitor may see.
#pragma once

#include <cstdint>

#include "dbapp/core/records/record_order.h"
#include "dbapp/schema/records/index_search.h"

struct RecordListRequest {
  // A field or sort definition that is gone, or that the visitor may not read, gives the order by
  // record number.
  RecordOrder order = RecordOrder();

  // Where the page begins: "Next" and "NID", or "Prev" and "PID", of a page beside it, or "Rest"
  // and "RestID" of a search. In an order by values or times, a record that is gone or hidden from
  // the visitor gives the first page, unless the id is sealed (see PageHead).
  uint32_t head = 0;
  HValue head_id = {};

  // A stored query or a draft, which must outlive the list; one without conditions finds nothing.
  // Without it the words of the text are searched for, and without those all records are listed.
  HObject* query = nullptr;
  HString search_text = {};

  // What the visitor wants to do with the records: read, write or delete. HDBRights::kFull lists
  // those of all creators unasked.
  int32_t rights = HDBRights::kRead;
  // For a caller who sets "Rows" himself and goes through many records, which then leave memory as
  // they are passed.
  bool is_whole_walk = false;
  NumberingSearch numbering = NumberingSearch::kWalk;
};

// The list, as a collection with "Rows", "Prev", "PID", "Next", "NID" and "HitCount". Null when
// there is nothing that the visitor may list, or no index for the order.
//
// There is one row set for each order of a library: the next list in the same order takes the place
// of this one.
HObject* BuildRecordRowSet(uint32_t library, const RecordListRequest& request);

// As many rows as the visitor's "ListRows" says, 1 to 100, else 20.
void SetDefaultListRows(HObject& row_set);
