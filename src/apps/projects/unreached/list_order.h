#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/properties.h"
#include "foundation/values/vector.h"

class HCollection;

// For pages that list things in groups, which their "SubID" tells, or in an order that a form
// sends.
namespace HProjectLogic {

// (ids, collection, groups): adds the ids of the collection's objects to the first list, by
// descending "SubID", and each "SubID" but 0 once to the second, which stays in descending order.
void SortBySubID(const HArgs& arguments);
// Sorts ids of the collection's objects in that way.
void QuickSortBySubID(std::span<uint32_t> ids, HCollection& collection);
// (run, sorted ids, collection, SubID, start): fills the first list with the ids from the start on
// whose objects have that "SubID", and answers the index behind them.
int32_t CollectSubIDRun(const HArgs& arguments);

// Moves the members whose "UID" the form sends under that name to the end, in the form's order.
void MoveListedUsersToEnd(HObject& collection, const HProperties& form, const HString& name);

}  // namespace HProjectLogic
