#include "apps/users/user_logic.h"

#include <algorithm>

#include "apps/objects/users.h"
#include "apps/users/errors.h"
#include "apps/users/membership.h"
#include "apps/users/profile_checks.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/files/image_file.h"
#include "foundation/logs/operation_log.h"
#include "foundation/values/flag.h"
#include "objectdb/model/property_text.h"
#include "objectdb/model/relation.h"
#include "server/input.h"
#include "server/relations.h"
#include "server/resources.h"
#include "server/stored.h"
#include "server/uploads.h"
#include "system/data_system.h"
#include "system/smart_logic.h"
#include "system/stamps.h"
#include "system/system_logic.h"

namespace UserLogic {

namespace {

constexpr char kPictureFolder[] = "User";

HResourceNode GetLabels(const char* action) { return FindResourceNode("Logger.System.%s", action); }

void Log(const char* action, const HString& text) { OperationLog::Notify("System", action, text); }

HString DescribeUser(const char* action, HTarget& user) {
  const HResourceNode labels = GetLabels(action);
  return HString::Formatted("(%s)%ld(%s)%s(%s)%s", labels.GetString("UID"), user.GetOID(),
                            labels.GetString("Name"), GetText(user, "Name"),
                            labels.GetString("Account"), GetText(user, "Account"));
}

void LogAccountChange(HTarget& user, const HString& old_name, const HString& old_account) {
  const HResourceNode labels = GetLabels("UserAccount");
  const HString name = GetText(user, "Name");
  HString text = HString::Formatted("(%s)%ld", labels.GetString("UID"), user.GetOID());
  if (name == old_name) {
    text.AppendFormat("(%s)%s", labels.GetString("Name"), name);
  } else {
    text.AppendFormat("(%s)[%s]%s", labels.GetString("Name"), old_name, name);
  }
  text += BuildChangeLogText(labels.GetString("Account"), old_account, GetText(user, "Account"));
  Log("UserAccount", text);
}

// True when he has another password now.
bool SetPassword(HTarget& user, const UserProfile& profile) {
  HGeneralSystem& system = GetCurrentGeneralSystem();
  // The hash lies with his settings for phones, which a new user lacks.
  if (HString hash; system.PreparePasswordChange(profile.password, profile.retype, hash)) {
    SmartLogic::GetUserSettings(&user, true);
  }
  if (!system.ChangePassword(user, profile.password, profile.retype, nullptr)) return false;
  Log("UserPassword", HString::Formatted("(%s)%ld:%s", GetLabels("UserPassword").GetString("User"),
                                         user.GetOID(), GetText(user, "Name")));
  return true;
}

void LinkTopGroup(HTarget& user, HTarget& group) {
  GetOrCreateRelation(&group, "Tops", kOneToMany, users::kTopGroup, HRelationList::kClassName);
  if (!user.CreateRelation(users::kTopGroup, &group, "Tops", kMemberOfList)) {
    throw HServerException(kErrorInternal);
  }
}

// A change by a job, or by the set-up, has no author.
void StampChange(HTarget& user) {
  if (IsCurrentUserLoggedIn()) return StampModifier(user);
  user.SetPropertyTimeStamp("MTime", GetCurrentSystem().GetRequestTime());
  user.RemoveProperty("MID");
  user.RemoveProperty("Modifier");
}

void StampCreation(HTarget& user) {
  if (IsCurrentUserLoggedIn()) {
    StampCreator(user);
  } else {
    user.SetPropertyTimeStamp("CTime", GetCurrentSystem().GetRequestTime());
  }
  StampChange(user);
}

void AddOnce(uint32_t id, std::vector<uint32_t>& ids) {
  if (std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
}

}  // namespace

uint32_t AddUser(const UserForm& form) {
  HTarget& user = NewUser(GetUsersObject());
  SetUserProfile(user, form.profile);
  if (form.check_account) CheckAccountUnique(GetUsersObject(), user);
  SetUserImage(user, form.picture);
  if (form.top_group) LinkTopGroup(user, users::GetGroup(form.top_group));
  users::GetGroupsOf(user);
  for (const uint32_t group_id : form.groups) users::Join(user, users::GetGroup(group_id));
  StampCreation(user);
  Log("UserAdd", DescribeUser("UserAdd", user));
  return user.GetOID();
}

bool EditUser(uint32_t user_id, const UserForm& form) {
  HTarget& user = users::GetUser(user_id);
  const HString old_name = GetText(user, "Name");
  const HString old_account = GetText(user, "Account");
  const bool changed = SetUserProfile(user, form.profile);
  if (form.check_account) CheckAccountUnique(GetUsersObject(), user);
  SetUserImage(user, form.picture, form.remove_picture);
  SetUserGroups(user, form.groups);
  SetUserTopGroup(user, form.top_group);
  StampChange(user);
  if (form.profile.account != old_account) LogAccountChange(user, old_name, old_account);
  return changed;
}

bool DeleteUser(uint32_t user_id) {
  HTarget& user = users::GetUser(user_id);
  GetCurrentGeneralSystem().OnDeleteUser(user);
  const HString description = DescribeUser("UserDelete", user);
  if (!AsCollection(GetUsersObject())->RemoveByOID(user_id)) return false;
  Log("UserDelete", description);
  return true;
}

bool DeleteAllUsers() {
  GetCurrentGeneralSystem().OnDeleteAllUsers();
  HCollection* table = AsCollection(GetUsersObject());
  table->RemoveAll();
  Log("UserDelete", GetLabels("UserDelete").GetString("DeleteAll"));
  return table->IsEmpty();
}

HTarget& NewUser(HObject* users) {
  HPersist* user = NewObjectLike(HUser::kClassName, users);
  HCollection* table = AsCollection(users);
  if (!table || !table->Add(user)) throw HServerException(kErrorInternal);
  return *AsTarget(user);
}

bool SetUserProfile(HTarget& user, const UserProfile& profile) {
  const bool is_new = !HasValue(user, "Name");
  const std::pair<const char*, const HString&> texts[] = {
      {"Name", profile.name}, {"Account", profile.account}, {"Yomi", profile.reading},
      {"Mail", profile.mail}, {"URL", profile.url},         {"Tel", profile.tel},
  };
  const bool changed = std::ranges::any_of(
      texts, [&user](const auto& text) { return GetText(user, text.first) != text.second; });
  const HString url = users::RequireWebAddress(profile.url);
  for (const auto& [key, text] : texts) user.SetProperty(key, text);
  user.SetProperty("URL", url);
  RequireNonBlankText(profile.name);
  users::RequireReading(profile.reading);

  if (SetPassword(user, profile)) return true;
  if (is_new) {
    if (!HSystemLogic::CheckPasswordLength("")) throw HQXException(users::kErrorPasswordRequired);
    user.SetPropertyTimeStamp("_PasswordTimeStamp", GetCurrentSystem().GetRequestTime());
  }
  return changed;
}

void CheckAccountUnique(HObject* users, HTarget& user) {
  const HString account = GetText(user, "Account");
  if (account.IsEmpty()) return;
  if (FindCollectionItemByName(AsCollection(users), account, "Account", user.GetOID())) {
    throw HQXException(users::kErrorAccountTaken);
  }
}

void SetUserImage(HTarget& user, HFileItem* picture, bool remove) {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  if (picture) {
    RequireImageFileName(picture->GetFileName());
    RequireImageFile(picture->file.GetTempPath());
    user.SetProperty("ImageFile", picture->GetFileName());
    user.SetPropertyDWord("ImageFileVersion", static_cast<uint32_t>(system.GetRequestTime()));
    system.GetFileTransaction().AddStoredFile(&picture->file, kPictureFolder, user.GetOID());
  } else if (remove) {
    user.RemoveProperty("ImageFile");
    user.RemoveProperty("ImageFileVersion");
    system.GetFileTransaction().RemoveStoredFile(kPictureFolder, user.GetOID());
  } else {
    return;
  }
  if (!system.RemoveThumbnail(HString::Formatted("%s/%lu", kPictureFolder, user.GetOID()), true)) {
    throw HToolsException(users::kErrorFile);
  }
}

void SetUserGroups(HTarget& user, std::span<const uint32_t> group_ids) {
  for (HListWalk groups(AsCollection(GetGroupsObject())); HObject* group = groups.Next();) {
    if (std::ranges::find(group_ids, group->GetOID()) != group_ids.end()) {
      users::Join(user, *AsTarget(group));
    } else {
      users::Leave(user, *AsTarget(group));
    }
  }
}

uint32_t SetUserTopGroup(HTarget& user, uint32_t group_id) {
  const HObject* present = user.GetRelation(users::kTopGroup);
  if (present && present->GetOID() == group_id) return group_id;
  user.RemoveRelation(users::kTopGroup);
  if (group_id == 0) return 0;
  if (HTarget* group = users::FindGroup(group_id)) {
    LinkTopGroup(user, *group);
    return group_id;
  }
  HObject* own = GetCollectionOf(user.GetObject("MyGroups"), group_id, HInterfaceKind::kTarget);
  if (!user.CreateRelation(users::kTopGroup, own, "Top", kOneToOne))
    throw HServerException(kErrorInternal);
  return group_id;
}

void SetUserGroupsAndTop(uint32_t user_id, uint32_t top_group,
                         std::span<const uint32_t> group_ids) {
  HTarget& user = users::GetUser(user_id);
  SetUserGroups(user, group_ids);
  SetUserTopGroup(user, top_group);
}

void SetPushConfig(HTarget& user, bool schedule_of_one_day, const HValue& today,
                   const HValue& tomorrow) {
  HObject* config = GetOrCreateObject(&user, "PushConfig", kAnyView, HTarget::kClassName);
  const auto time_or_none = [](const HValue& value) {
    return value.GetType() == HValue::kTime && value.GetTime().IsValid() ? value : HValue();
  };
  config->SetProperty("ScheduleOfOneDay", TrueOrEmpty(schedule_of_one_day));
  config->SetProperty("TodayNotifyTime", time_or_none(today));
  config->SetProperty("TomorrowNotifyTime", time_or_none(tomorrow));
}

uint32_t FindUserIdByName(const HString& name) {
  if (name.IsEmpty()) return 0;
  const HObject* user = FindCollectionItemByName(AsCollection(GetUsersObject()), name);
  return user ? user->GetOID() : 0;
}

void AddMemberIds(uint32_t id, std::vector<uint32_t>& user_ids) {
  if (users::FindUser(id)) return AddOnce(id, user_ids);
  HCollection* members = FindRelated<HCollection>(users::FindGroup(id), "Users");
  for (HListWalk walk(members); const HObject* member = walk.Next();) {
    AddOnce(member->GetOID(), user_ids);
  }
}

void ExpandMemberIds(std::span<const uint32_t> ids, std::vector<uint32_t>& user_ids) {
  for (const uint32_t id : ids) AddMemberIds(id, user_ids);
}

}  // namespace UserLogic
