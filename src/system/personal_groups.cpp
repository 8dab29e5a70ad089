#include "system/personal_groups.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "server/input.h"
#include "server/named_objects.h"
#include "server/system.h"

namespace {

HObject* FindOrAdd(HObject* groups, uint32_t id) {
  if (id) return GetCollectionOf(groups, id, kAnyView);
  HPersist* group = NewObjectLike("MyGroup", groups);
  if (!AsCollection(groups)->Add(group)) throw HServerException(kErrorObjectMissing);
  return group;
}

// Both ends of the relation have a list.
struct Membership {
  const char* name;
  const char* peer_name;
  const char* table;
};

void SetMembers(HObject* group, const Membership& kind, const std::vector<uint32_t>& ids) {
  HCollection* members = AsCollection(GetOrCreateRelation(
      group, kind.name, kManyToMany, kind.peer_name, HRelationList::kClassName));
  members->RemoveAll();
  HCollection* table = AsCollection(GetCurrentSystem().GetObject(kind.table));
  for (const uint32_t id : ids) {
    HObject* member = table ? table->GetByOID(id) : nullptr;
    if (!member) continue;
    GetOrCreateRelation(member, kind.peer_name, kManyToMany, kind.name, HRelationList::kClassName);
    members->Add(member);
  }
}

}  // namespace

HObject& PersonalLogic::StoreMyGroup(uint32_t id, const Group& group) {
  HTarget* user = GetCurrentLoginUser();
  if (!user) throw HServerException(kErrorNobodyLoggedIn);
  CheckUtf8Text(group.name.View());
  HObject* groups = GetOrCreateObject(user, "MyGroups", HInterfaceKind::kCollection, "MyGroups");
  HObject* stored = FindOrAdd(groups, id);
  stored->SetPropertyString("Name", group.name);
  stored->SetPropertyTimeStamp("Version", GetCurrentSystem().GetRequestTime());
  SetMembers(stored, {"Users", "UserGroups", "Users"}, group.users);
  SetMembers(stored, {"Facilities", "FacilityGroups", "Facilities"}, group.facilities);
  if (group.is_top) {
    user->RemoveRelation("Group");
    if (!user->CreateRelation("Group", stored, "Top", kOneToOne))
      throw HServerException(kErrorObjectMissing);
  }
  return *stored;
}
