#include "apps/files/subscriptions.h"

#include <algorithm>

#include "apps/files/notices.h"
#include "apps/files/shared_file.h"
#include "apps/users/membership.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/unique_numbers.h"
#include "objectdb/model/value_list.h"
#include "server/arguments.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"

namespace {

constexpr char kOwnSubscribers[] = "Subscribes";
constexpr char kAdminSubscribers[] = "AdminSubscribes";
constexpr uint32_t kEverybody = 0;
constexpr int32_t kDeepestRecursion = 50;

std::vector<uint32_t> ListAdminEntries(HSharedFolder& folder) {
  HSharedFolder* top = folder.GetTopLevel();
  return ListIds(top ? top->GetObject(kAdminSubscribers) : nullptr);
}

void AddAll(HCollection* members, HUniqueDWordArray& users) {
  for (HListWalk walk(members); HObject* user = walk.Next();) users.Add(user->GetOID());
}

}  // namespace

bool CabinetIsAdminSubscriber(HSharedFolder* folder, uint32_t user_id) {
  return folder && std::ranges::any_of(ListAdminEntries(*folder), [user_id](uint32_t entry) {
           if (entry == kEverybody || entry == user_id) return true;
           HCollection* members = FindRelated<HCollection>(users::FindGroup(entry), "Users");
           return members && members->ContainsOID(user_id);
         });
}

bool CabinetIsFolderSubscriber(HSharedFolder* folder, uint32_t user_id) {
  return folder &&
         (cabinet::IsOwnSubscriber(*folder, user_id) || CabinetIsAdminSubscriber(folder, user_id));
}

bool CabinetIsFileSubscriber(uint32_t file_id, uint32_t user_id) {
  HTarget* file = CabinetFindFile(file_id);
  return file && CabinetIsFolderSubscriber(cabinet::FindFolderOf(*file), user_id);
}

void CabinetCollectSubscribers(HSharedFolder& folder, HUniqueDWordArray& users) {
  for (const uint32_t entry : ListAdminEntries(folder)) {
    if (entry == kEverybody) {
      users.RemoveAll();
      return AddAll(AsCollection(GetUsersObject()), users);
    }
    if (HObject* group = users::FindGroup(entry)) {
      AddAll(FindRelated<HCollection>(group, "Users"), users);
    } else {
      users.Add(entry);
    }
  }
  for (const uint32_t user_id : ListIds(folder.GetObject(kOwnSubscribers))) users.Add(user_id);
}

void CabinetSubscribeFolder(HSharedFolder& folder, CabinetSubscription change, int32_t depth) {
  const uint32_t user_id = RequireLoginUserId();
  HVector& subscribers = GetOrCreateValues(folder, kOwnSubscribers);
  if (change.subscribe) {
    if (!subscribers.Contains(user_id)) subscribers.Add(user_id);
  } else if (subscribers.Contains(user_id)) {
    subscribers.Remove(user_id);
    for (const uint32_t file_id : folder.GetFileIds()) {
      if (HTarget* file = CabinetFindFile(file_id)) CabinetRemoveNotifyFile(*file, user_id);
    }
  }

  if (!change.recursive || depth > kDeepestRecursion) return;
  for (const uint32_t child_id : folder.GetChildIds()) {
    CabinetSubscribeFolder(CabinetGetFolder(child_id), change, depth + 1);
  }
}

void CabinetSubscribeFolderById(uint32_t folder_id, CabinetSubscription change) {
  CabinetSubscribeFolder(CabinetGetFolder(folder_id), change);
}

void CabinetSetAdminSubscribes(HSharedFolder& folder, std::span<const uint32_t> ids) {
  HVector& entries = GetOrCreateValues(folder, kAdminSubscribers);
  entries.RemoveAll();
  for (const uint32_t id : ids) entries.InsertAt(id == kEverybody ? 0 : entries.GetCount(), id);
}

void CabinetSetFolderAdminSubscribes(uint32_t group_id, uint32_t folder_id, HCGIArgs& form) {
  if (!GetCurrentGeneralSystem().GetLoginAdministrator()) return;
  HDWordArray ids;
  CollectArgIDs("UID", form, ids);
  CabinetSetAdminSubscribes(CabinetGetTargetFolder(group_id, folder_id), {ids.begin(), ids.end()});
}

namespace cabinet {

bool IsOwnSubscriber(HObject& folder, uint32_t user_id) {
  const HVector* subscribers = AsVector(folder.GetObject(kOwnSubscribers));
  return subscribers && subscribers->Contains(user_id);
}

void InheritSubscribers(HSharedFolder& folder, HSharedFolder& parent) {
  for (const uint32_t user_id : ListIds(parent.GetObject(kOwnSubscribers))) {
    if (AsCollection(GetUsersObject())->ContainsOID(user_id)) {
      GetOrCreateValues(folder, kOwnSubscribers).Add(user_id);
    }
  }
}

}  // namespace cabinet
