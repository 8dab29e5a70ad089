#include "apps/files/cabinet.h"

#include "apps/files/folders.h"
#include "apps/users/membership.h"
#include "foundation/values/properties.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"

namespace {

constexpr char kRoot[] = "Root";
constexpr char kGroups[] = "Groups";
constexpr char kFolderMap[] = "FolderMap";

HTreeSet& GetSet(const char* name) {
  return RequireClass<HTreeSet>(GetOrCreateObject(
      &CabinetGetRoot(), name, HInterfaceKind::kCollection, HTreeSet::kClassName));
}

HSharedFolder* FindTreeRoot(const char* relation) {
  return dynamic_cast<HSharedFolder*>(CabinetGetRoot().GetRelationOfKind(relation, kOneToOne));
}

HSharedFolder& NewTreeRoot(const char* relation) {
  HSharedFolder& folder = cabinet::NewFolder();
  if (!CabinetGetRoot().CreateRelation(relation, &folder, cabinet::kStore, kOneToOne)) {
    throw HServerException(kErrorInternal);
  }
  return folder;
}

HSharedFolder* FindKeyedFolder(HTarget& owner, const char* relation, uint32_t key) {
  HMap* folders = AsMap(owner.GetRelation(relation));
  return folders ? dynamic_cast<HSharedFolder*>(folders->Seek(key)) : nullptr;
}

void AddKeyedFolder(HTarget& owner, const char* relation, const char* peer_name, uint32_t key,
                    HSharedFolder& folder) {
  HMap* folders =
      AsMap(GetOrCreateRelation(&owner, relation, kKeyed, peer_name, HDWordRelation::kClassName));
  if (!folders || !folders->Add(key, &folder)) throw HServerException(kErrorCannotMakeObject);
}

HSharedFolder* FindApplicationFolder(const HString& name) {
  HSharedFolder* root = FindTreeRoot(cabinet::kHiddenRoot);
  if (!root) return nullptr;
  for (const uint32_t id : root->GetChildIds()) {
    HSharedFolder* folder = cabinet::FindFolder(id);
    if (folder && folder->GetName().CompareNoCase(name) == 0) return folder;
  }
  return nullptr;
}

HSharedFolder& AddHiddenFolder(const HString& name, HSharedFolder& parent) {
  return CabinetGetFolder(CabinetAddFolder(name, "", parent.GetOID(), CabinetAccessCheck::kSkip));
}

}  // namespace

HTarget& CabinetGetRoot() {
  return RequireClass<HTarget>(GetCurrentSystem().GetObject(cabinet::kStore));
}

HTreeSet& CabinetGetFolders() { return GetSet("Folders"); }

HTreeSet& CabinetGetFiles() { return GetSet("Files"); }

HSharedFolder& CabinetGetRootFolder() {
  HSharedFolder* folder = cabinet::FindRootFolder();
  return folder ? *folder : NewTreeRoot(kRoot);
}

HSharedFolder& CabinetGetHiddenRoot() {
  if (HSharedFolder* folder = FindTreeRoot(cabinet::kHiddenRoot)) return *folder;
  HSharedFolder& folder = NewTreeRoot(cabinet::kHiddenRoot);
  GetOrCreateObject(&folder, "Access", HInterfaceKind::kRecord, HAccess::kClassName);
  return folder;
}

HSharedFolder& CabinetGetFolder(uint32_t folder_id) {
  return CabinetGetFolderIn(CabinetGetFolders(), folder_id);
}

HSharedFolder& CabinetGetFolderIn(HCollection& folders, uint32_t folder_id) {
  if (folder_id == 0) return CabinetGetRootFolder();
  return RequireClass<HSharedFolder>(folders.GetByOID(folder_id));
}

HSharedFolder& CabinetGetGroupRootFolder(uint32_t group_id) {
  if (HSharedFolder* folder = cabinet::FindGroupRootFolder(group_id)) return *folder;
  HSharedFolder& folder = cabinet::NewFolder();
  folder.SetPropertyDWord(HSharedFolder::kGroupId, group_id);
  AddKeyedFolder(CabinetGetRoot(), kGroups, cabinet::kStore, group_id, folder);
  return folder;
}

HSharedFolder& CabinetGetTargetFolder(uint32_t group_id, uint32_t folder_id) {
  if (folder_id == 0 && group_id != 0) return CabinetGetGroupRootFolder(group_id);
  return CabinetGetFolder(folder_id);
}

uint32_t CabinetResolveFolderId(uint32_t group_id, uint32_t folder_id) {
  return folder_id != 0 ? folder_id : CabinetGetTargetFolder(group_id, 0).GetOID();
}

bool CabinetIsGroupFolderAvailable(uint32_t group_id) {
  if (group_id == 0) return false;
  if (users::FindGroup(group_id)) return true;
  HSharedFolder* folder = cabinet::FindGroupRootFolder(group_id);
  return folder && cabinet::FindDeletedGroup(group_id) && folder->HasContents();
}

HSharedFolder* CabinetFindHiddenFolder(const HString& name, std::optional<uint32_t> key) {
  HSharedFolder* application = FindApplicationFolder(name);
  return application && key ? FindKeyedFolder(*application, kFolderMap, *key) : application;
}

HSharedFolder& CabinetGetHiddenFolder(const HString& name, std::optional<uint32_t> key) {
  if (HSharedFolder* folder = CabinetFindHiddenFolder(name, key)) return *folder;
  if (!key) return AddHiddenFolder(name, CabinetGetHiddenRoot());
  HSharedFolder& application = CabinetGetHiddenFolder(name);
  HSharedFolder& folder = AddHiddenFolder(HString::Formatted("%lu", *key), application);
  AddKeyedFolder(application, kFolderMap, "FolderMapRoot", *key, folder);
  return folder;
}

namespace cabinet {

bool UsesLocks() { return HasFlag(CabinetGetRoot(), "UseLock"); }

bool KeepsVersions() { return HasFlag(CabinetGetRoot(), "UseBack"); }

HSharedFolder* FindRootFolder() { return FindTreeRoot(kRoot); }

HSharedFolder* FindFolder(uint32_t folder_id) {
  if (folder_id == 0) return FindRootFolder();
  return dynamic_cast<HSharedFolder*>(CabinetGetFolders().GetByOID(folder_id));
}

HSharedFolder* FindGroupRootFolder(uint32_t group_id) {
  return FindKeyedFolder(CabinetGetRoot(), kGroups, group_id);
}

std::vector<uint32_t> ListGroupRootFolders() {
  std::vector<uint32_t> ids;
  auto* groups = dynamic_cast<HDWordMap*>(CabinetGetRoot().GetRelation(kGroups));
  for (HMapWalk walk(groups); HObject* folder = walk.Next();) ids.push_back(folder->GetOID());
  return ids;
}

uint32_t GetOwnFolderId() {
  const uint32_t user_id = RequireLoginUserId();
  if (const HObject* folder = CabinetFindHiddenFolder(kPersonalFolder, user_id)) {
    return folder->GetOID();
  }
  const uint32_t id = CabinetGetHiddenFolder(kPersonalFolder, user_id).GetOID();
  HProperties levels;
  levels.SetValue(HString::Formatted("%lu", user_id), int32_t{kManages});
  CabinetStoreFolderAccess(id, levels);
  return id;
}

HSharedFolder& NewFolder() {
  HTreeSet& folders = CabinetGetFolders();
  HPersist* folder = NewObjectLike(HSharedFolder::kClassName, &folders);
  if (!folders.Add(folder)) throw HServerException(kErrorInternal);
  return RequireClass<HSharedFolder>(folder);
}

}  // namespace cabinet
