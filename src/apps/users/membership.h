#pragma once

#include <cstdint>

class HCollection;
class HObject;
class HTarget;

// Users and groups by id, and the two ends of the relation between them.
namespace users {

// A user's relation to the group that he sees first.
inline constexpr char kTopGroup[] = "Group";

// kErrorObjectMissing for an id that is not in the table.
HTarget& GetUser(uint32_t user_id);
HTarget& GetGroup(uint32_t group_id);
// Null for such an id.
HTarget* FindUser(uint32_t user_id);
HTarget* FindGroup(uint32_t group_id);

// A user's groups and a group's members, made when missing.
HCollection& GetGroupsOf(HTarget& user);
HCollection& GetMembersOf(HTarget& group);

// Makes him a member, unless he is one. kErrorInternal when the store refuses.
void Join(HTarget& user, HTarget& group);
// Ends his membership; then it is no longer the group that he sees first. False when he was none.
bool Leave(HTarget& user, HTarget& group);

}  // namespace users
