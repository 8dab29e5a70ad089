/*
 * Finds the value that a record is sorted by from a key that may be a word or an id.
 */
#include "dbapp/core/records/record_order.h"

#include "dbapp/core/records/record.h"
#include "foundation/values/named_table.h"

bool RecordOrder::IsByCreationTime() const {
  return IsSameName(key.View(), "c") || IsSameName(key.View(), HDBRecord::kCreationTime);
}

bool RecordOrder::IsByChangeTime() const {
  return IsSameName(key.View(), "m") || IsSameName(key.View(), HDBRecord::kChangeTime);
}

// Past the three tests the id cannot be 0, so a key of 12 reads the value of field 12.
HValue RecordOrder::GetSortValue(HDBRecord& record) const {
  if (IsByNumber()) return record.GetNumber();
  if (IsByCreationTime()) return record.GetProperty(HDBRecord::kCreationTime);
  if (IsByChangeTime()) return record.GetProperty(HDBRecord::kChangeTime);
  return record.GetValueAt(GetId());
}
