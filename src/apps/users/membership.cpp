#include "apps/users/membership.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "server/named_objects.h"
#include "system/general_system.h"

namespace users {

namespace {

HTarget* FindInTable(const char* table, uint32_t id) {
  HCollection* members = AsCollection(GetCurrentSystem().GetObject(table));
  return members ? AsTarget(members->GetByOID(id)) : nullptr;
}

HCollection& GetEnd(HTarget& object, const char* name, const char* peer_name) {
  return *AsCollection(
      GetOrCreateRelation(&object, name, kManyToMany, peer_name, HRelationList::kClassName));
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

HCollection* FindRelated(HObject* object, const char* relation) {
  HTarget* target = AsTarget(object);
  return target ? AsCollection(target->GetRelation(relation)) : nullptr;
}

HCollection& GetGroupsOf(HTarget& user) { return GetEnd(user, "Groups", "Users"); }

HCollection& GetMembersOf(HTarget& group) { return GetEnd(group, "Users", "Groups"); }

void Join(HTarget& user, HTarget& group) {
  HCollection& groups = GetGroupsOf(user);
  GetMembersOf(group);
  if (!groups.Contains(&group) && !groups.Add(&group)) throw HServerException(kErrorInternal);
}

}  // namespace users
