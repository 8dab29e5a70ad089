// What still names a user or a group that is deleted, so that an administrator can see to it. Each
// line has a kind, an id and a name with tabs between them, as "manage list" writes them.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

namespace jobs {

// The requests that wait for him or will do so, by their numbers, and the forms whose routes name
// him.
std::vector<HString> ListWorkOfUser(uint32_t user);

// The paths of his own store and files, which stay as they are.
std::vector<HString> ListDataOfUser(uint32_t user);

// The categories of the board, shared folders and databases that give it rights, and the fields
// that offer its members.
std::vector<HString> ListThingsOfGroup(uint32_t group);

}  // namespace jobs
