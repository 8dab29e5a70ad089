#include "apps/address/personal/groups.h"

#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/lists/sorted_lists.h"
#include "apps/address/members.h"
#include "apps/address/unreached/list_views.h"
#include "server/input.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace address;

namespace {

constexpr char kGroups[] = "Groups";
constexpr char kMembers[] = "PersonIndex";

void Name(HTarget& group, const HString& name) {
  group.SetProperty("Name", name);
  StampNow(group, kVersion);
}

void Enter(HTarget& group, HTarget& person) {
  GetOrCreateRelation(&person, kGroupsOfPerson, kManyToMany, kMembers, HRelationList::kClassName);
  AsCollection(GetOrCreateRelation(&group, kMembers, kManyToMany, kGroupsOfPerson,
                                   HAddressPersonList::kClassName))
      ->Add(&person);
}

// False when he was not in it.
bool Leave(HTarget& group, HTarget& person) {
  HCollection* members = AsCollection(group.GetRelation(kMembers));
  return members && members->Remove(&person);
}

std::vector<HTarget*> ListGroupsOf(HTarget& person) {
  return ListMembers<HTarget>(AsCollection(person.GetRelation(kGroupsOfPerson)));
}

}  // namespace

namespace AddressLogic {

HTarget& GetMyIndexOwner(uint32_t book_id) {
  return GetUserIndexOwner(book_id, RequireLoginUserId());
}

HCollection& GetGroups(uint32_t book_id) {
  return GetOrCreateList(GetMyIndexOwner(book_id), kGroups);
}

HTarget& GetGroup(uint32_t book_id, uint32_t group_id) {
  HObject* groups = GetMyIndexOwner(book_id).GetObject(kGroups);
  return *AsTarget(GetCollectionOf(groups, group_id, HInterfaceKind::kTarget));
}

uint32_t AddGroup(uint32_t book_id, const HString& name) {
  RequireNonBlankText(name);
  HTarget& group = AddMember(GetOrCreateList(GetMyIndexOwner(book_id), kGroups));
  Name(group, name);
  return group.GetOID();
}

void RenameGroup(uint32_t book_id, uint32_t group_id, const HString& name) {
  HTarget& group = GetGroup(book_id, group_id);
  RequireNonBlankText(name);
  Name(group, name);
}

void RemoveGroup(uint32_t book_id, uint32_t group_id) {
  HRecord& view = GetPersonView();
  if (view.GetProperty(kShownGroup).GetDWord() == group_id) view.RemoveProperty(kShownGroup);
  GetGroups(book_id).RemoveByOID(group_id);
}

void SetPersonGroup(uint32_t person_id, uint32_t group_id) {
  HRecord& person = GetPersonCard(person_id);
  RequireReadableCard(person);
  for (HTarget* group : ListMembers<HTarget>(&GetGroups(GetBookId(person)))) {
    const bool is_chosen = group->GetOID() == group_id;
    if (is_chosen) Enter(*group, person);
    if (is_chosen || Leave(*group, person)) StampNow(*group, kVersion);
  }
}

}  // namespace AddressLogic

void address::LeaveGroupsOfOthers(HTarget& person) {
  for (HTarget* group : ListGroupsOf(person)) {
    if (!AddressLogic::GetGroups(0).Contains(group)) Leave(*group, person);
  }
}

void address::SortIntoGroupsAgain(HTarget& person) {
  for (HTarget* group : ListGroupsOf(person)) {
    if (Leave(*group, person)) Enter(*group, person);
  }
}
