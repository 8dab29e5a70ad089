#include "apps/users/membership.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/general_system.h"

namespace users {

namespace {

HTarget* FindInTable(const char* table, uint32_t id) {
  HCollection* members = AsCollection(GetCurrentSystem().GetObject(table));
  return members ? AsTarget(members->GetByOID(id)) : nullptr;
}

}  // namespace

HTarget& GetUser(uint32_t user_id) {
  return *AsTarget(GetCollectionOf(GetUsersObject(), user_id, HInterfaceKind::kTarget));
}

HTarget& GetGroup(uint32_t group_id) {
  return *AsTarget(GetCollectionOf(GetGroupsObject(), group_id, HInterfaceKind::kTarget));
}

HTarget* FindUser(uint32_t user_id) { return FindInTable("Users", user_id); }

HTarget* FindGroup(uint32_t group_id) { return FindInTable("Groups", group_id); }

HCollection& GetGroupsOf(HTarget& user) {
  return GetOrCreateListRelation(user, "Groups", "Users", kManyToMany);
}

HCollection& GetMembersOf(HTarget& group) {
  return GetOrCreateListRelation(group, "Users", "Groups", kManyToMany);
}

void Join(HTarget& user, HTarget& group) {
  HCollection& groups = GetGroupsOf(user);
  GetMembersOf(group);
  if (!groups.Contains(&group) && !groups.Add(&group)) throw HServerException(kErrorInternal);
}

bool Leave(HTarget& user, HTarget& group) {
  if (!GetGroupsOf(user).Remove(&group)) return false;
  if (user.GetRelation(kTopGroup) == &group) user.RemoveRelation(kTopGroup);
  return true;
}

}  // namespace users
