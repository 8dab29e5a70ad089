#include <array>

#include "apps/objects/users.h"
#include "apps/users/errors.h"
#include "apps/users/membership.h"
#include "apps/users/profile_checks.h"
#include "apps/users/user_logic.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "server/arguments.h"
#include "server/input.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/system_logic.h"

namespace UserLogic {

namespace {

void StampVersion(HTarget& group) {
  group.SetPropertyTimeStamp("Version", GetCurrentSystem().GetRequestTime());
}

void FinishEdit(HTarget& group) {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  if (arguments.Has("GGFK")) group.SetProperty("GGFK", arguments.GetValue("GGFK"));
  StampVersion(group);
}

// The list of the group's links, for one of its members.
HObject* GetLinks(uint32_t group_id) {
  HTarget& group = users::GetGroup(group_id);
  HCollection* members = FindRelated<HCollection>(&group, "Users");
  if (!members) throw HServerException(kErrorObjectMissing);
  if (!members->Contains(GetCurrentLoginUser())) throw HServerException(kErrorNoRight);
  HObject* bookmark = GetOrCreateObject(&group, "Bookmark", kAnyView, HTarget::kClassName);
  return GetOrCreateObject(bookmark, "Links", HInterfaceKind::kCollection,
                           HContainerList::kClassName);
}

}  // namespace

uint32_t AddGroup(const GroupProfile& profile) {
  HTarget& group = NewGroup(GetGroupsObject());
  SetGroupProfile(group, profile);
  StampVersion(group);
  return group.GetOID();
}

uint32_t AddGroupNamed(const HString& name) { return AddGroup({.name = name}); }

void EditGroup(uint32_t group_id, const GroupProfile& profile) {
  HTarget& group = users::GetGroup(group_id);
  SetGroupProfile(group, profile);
  FinishEdit(group);
}

void RenameGroup(uint32_t group_id, const HString& name) {
  HTarget& group = users::GetGroup(group_id);
  RequireNonBlankText(name);
  group.SetProperty("Name", name);
  FinishEdit(group);
}

HTarget& NewGroup(HObject* groups) {
  HTarget* group = AsTarget(NewObjectLike(HGroup::kClassName, groups));
  HCollection* table = AsCollection(groups);
  if (!table || !table->Add(group)) throw HServerException(kErrorInternal);
  users::GetMembersOf(*group);
  return *group;
}

void SetGroupProfile(HTarget& group, const GroupProfile& profile) {
  const HString url = users::RequireWebAddress(profile.url);
  RequireNonBlankText(profile.name);
  users::RequireReading(profile.reading);
  group.SetProperty("Name", profile.name);
  group.SetProperty("Yomi", profile.reading);
  group.SetProperty("Mail", profile.mail);
  group.SetProperty("URL", url);
  group.SetProperty("Tel", profile.tel);
  group.SetProperty("Fax", profile.fax);
}

void SetGroupUsers(uint32_t group_id, std::span<const uint32_t> user_ids) {
  HTarget& group = users::GetGroup(group_id);
  HCollection& members = users::GetMembersOf(group);
  for (HTarget* member : ListMembers<HTarget>(&members)) {
    if (!HasId(user_ids, member->GetOID())) users::Leave(*member, group);
  }
  members.RemoveAll();
  for (const uint32_t user_id : user_ids) users::Join(users::GetUser(user_id), group);
}

void DeleteGroup(uint32_t group_id) {
  HTarget& group = users::GetGroup(group_id);
  for (const char* relation : {"Users", "Tops", "Children"}) {
    if (HCollection* related = FindRelated<HCollection>(&group, relation)) related->RemoveAll();
  }
  group.RemoveRelation("Parent");
  HObject* config = GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView, HTarget::kClassName);
  HCollection* deleted = AsCollection(GetOrCreateObject(
      config, "DeleteGroups", HInterfaceKind::kCollection, HContainerList::kClassName));
  if (!AsCollection(GetGroupsObject())->Detach(&group) || !deleted->AddLink(&group)) {
    throw HServerException(kErrorInternal);
  }
}

void DeleteAllGroups() {
  HCollection* groups = AsCollection(GetGroupsObject());
  while (const HObject* group = groups->GetHead()) DeleteGroup(group->GetOID());
}

int32_t ImportGroupRow(const HStringList& row) {
  std::array<HString, 7> columns;
  auto position = row.GetHeadPosition();
  for (HString& column : columns) {
    if (position) column = row.GetNext(position);
  }
  const auto& [id, name, reading, mail, url, tel, fax] = columns;
  if (IsBlankText(name)) return kErrorBlankText;
  if (!IsPhoneticReading(reading)) return users::kErrorNotAReading;
  if (!HSystemLogic::IsAllowedURLScheme(url, false)) return kErrorLinkScheme;

  const GroupProfile profile{name, reading, mail, url, tel, fax};
  if (HTarget* group = IsDigits(id) ? users::FindGroup(HValue(id).GetDWord()) : nullptr) {
    SetGroupProfile(*group, profile);
  } else {
    AddGroup(profile);
  }
  return 0;
}

uint32_t AddGroupLink(uint32_t group_id, const HProperties& form) {
  HObject* links = GetLinks(group_id);
  HPersist* link = NewObjectLike(HTarget::kClassName, links);
  if (!AsCollection(links)->Add(link)) throw HServerException(kErrorInternal);
  HSystemLogic::SetLinkFields(*link, form);
  return link->GetOID();
}

void EditGroupLink(uint32_t group_id, uint32_t link_id, const HProperties& form) {
  HSystemLogic::SetLinkFields(*GetCollectionOf(GetLinks(group_id), link_id, kAnyView), form);
}

}  // namespace UserLogic
