#pragma once

#include <cstdint>

#include "foundation/values/vector.h"
#include "objectdb/trees/map_walk.h"
#include "server/arguments.h"

// What the "RowSet" of an index answers to "GetOffsetItem"(offset [, name]): one half of the entry
// that many places after the first, and the other half in the request's argument of that name. It
// answers 0 and leaves no value there beyond the last entry; it answers and changes nothing for a
// negative offset or an empty index. `answer` and `other_half` make values of an entry.
template <class Item, class Answer, class OtherHalf>
HValue GetOffsetItem(HBTreeMap<Item>& index, HWalkOrder order, const HArgs& arguments,
                     const Answer& answer, const OtherHalf& other_half) {
  int32_t offset = arguments[0].GetLong();
  if (arguments.IsEmpty() || offset < 0 || index.GetEntryCount() == 0) return HValue();

  const bool backward = order == HWalkOrder::kNewestFirst;
  HBTreeCursor<Item> cursor(index);
  for (cursor.SeekStart(backward); offset > 0 && cursor.Get(); --offset) cursor.Move(backward);
  const Item* entry = cursor.Get();
  if (arguments.GetCount() > 1) {
    HCGIArgs::GetInstance().SetValue(arguments[1].GetString(),
                                     entry ? HValue(other_half(*entry)) : HValue());
  }
  return entry ? HValue(answer(*entry)) : HValue(0);
}
