#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HDBRecord;

// The order of a list of records.
struct RecordOrder {
  // The id of a field or of a sort definition, as a number or as text; "c" or "CTime" for the time
  // of creation, "m" or "MTime" for that of the last change. Nothing, and every other word, stands
  // for the record number.
  HValue key = {};
  // Without it numbers, dates and times run from the greatest down, and texts from A to Z.
  bool ascending = false;

  bool IsByNumber() const { return GetId() == 0 && !IsByCreationTime() && !IsByChangeTime(); }
  bool IsByCreationTime() const;
  bool IsByChangeTime() const;
  // 0 for the three orders above.
  uint32_t GetId() const { return key.GetDWord(); }

  // What the record is sorted by, unless that is a sort definition.
  HValue GetSortValue(HDBRecord& record) const;
};
