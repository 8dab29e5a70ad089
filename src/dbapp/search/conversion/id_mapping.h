// Where the older product had users of its own beside the groupware's, the two are matched, and the
// ids in settings are exchanged, and those of who wrote records and comments. Old and new ids
// overlap: each list is built anew, and none may be mapped twice. The values of records stay as
// they are.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HDBBaseAccess;
class HTarget;

// The new id; 0 for somebody without a counterpart, and before the matching.
uint32_t MapOldUserId(uint32_t old_id);
uint32_t MapOldGroupId(uint32_t old_id);

namespace dbapp {

// Matches users by their accounts and groups by their names, and notes the outcome in the
// catalogue's "Convert". Nothing is matched without the older product's user store.
void MatchOlderUsersAndGroups();

// A line for each whom that has found no counterpart of in this process: "user 7 (Taro)". One
// line says so when the store was missing.
const std::vector<HString>& GetUnmatchedUsersAndGroups();

// The id that a user of the groupware had in the older product: 0 for none, and his own where no
// users were matched.
uint32_t FindOldUserId(uint32_t user);

// These drop what is meant for somebody without a counterpart. The second maps the defaults, the
// recipients of mails, the admitted senders and the choices of User fields, but no access list.
void MapAccessList(HDBBaseAccess& list);
void MapLibrarySettings(HTarget& root);
// Somebody without a counterpart stays known by his name. The library's own access list comes
// first: it says whether creators have an index of their records.
void MapRecordWriters(HTarget& root);

}  // namespace dbapp
