#pragma once

#include <cstddef>
#include <initializer_list>
#include <vector>

#include "foundation/text/string.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/map.h"
#include "objectdb/model/target.h"

// How this folder reaches and walks its part of the "Personal" store.
namespace notify {

// The object at that path of children below the root of "Personal", or null. It makes nothing.
HObject* FindPersonal(std::initializer_list<const char*> path);

// Moves a stored object to the end of another list; false when one of the two refuses.
bool MoveToList(HObject& object, HCollection& from, HCollection& to);

// These two leave the container's own walk alone, in the middle of which a page may be. Without a
// container there are no entries.
//
// The objects of a list from its head, of a map from its least key.
std::vector<HObject*> ListEntries(HObject* container, size_t limit = SIZE_MAX);
// From the other end: the newest first, where they stand by time.
std::vector<HObject*> ListEntriesBackward(HObject* container, size_t limit = SIZE_MAX);

}  // namespace notify
