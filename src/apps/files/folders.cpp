#include "apps/files/folders.h"

#include <algorithm>

#include "apps/files/logs.h"
#include "apps/files/subscriptions.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "server/input.h"
#include "system/stamps.h"

namespace {

bool CanMove(HSharedFolder& folder, HSharedFolder& new_parent) {
  if (!folder.GetParent()) return false;
  return folder.GetParent() == &new_parent || !CabinetIsInSubtree(new_parent.GetOID(), folder);
}

void Move(HSharedFolder& folder, HSharedFolder& new_parent) {
  if (folder.GetParent() == &new_parent) return;
  CabinetCheckFolderWritable(folder);
  CabinetCheckFolderWritable(new_parent);
  folder.SetParent(new_parent);
}

void SetName(HSharedFolder& folder, const HString& name) {
  CheckUtf8Text(name);
  RequireNonBlankText(name);
  folder.SetPropertyString(HFolder::kName, name);
}

bool DeleteIfEmpty(HSharedFolder& folder) {
  return !folder.HasContents() && CabinetGetFolders().Remove(&folder);
}

// A folder that is its own ancestor; null when there is none.
HFolder* FindFolderInLoop() {
  for (HMapWalk folders(&CabinetGetFolders()); HObject* object = folders.Next();) {
    auto* folder = dynamic_cast<HFolder*>(object);
    if (folder && folder->GetLineage().back()->GetParent() == folder) return folder;
  }
  return nullptr;
}

}  // namespace

uint32_t CabinetAddFolder(const HString& name, const HString& memo, uint32_t parent_id,
                          CabinetAccessCheck check) {
  RequireNonBlankText(name);
  HSharedFolder& parent = CabinetGetFolder(parent_id);
  if (check == CabinetAccessCheck::kApply) CabinetCheckFolderWritable(parent);

  HSharedFolder& folder = cabinet::NewFolder();
  CabinetSetFolderNameAndMemo(folder, name, memo);
  folder.SetParent(parent);
  if (&parent != cabinet::FindRootFolder()) cabinet::InheritSubscribers(folder, parent);
  CabinetAddFolderLog(folder, cabinet::kLogCreate);
  return folder.GetOID();
}

bool CabinetModifyFolder(uint32_t folder_id, const HString& name, const HString& memo,
                         uint32_t new_parent_id) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  if (CabinetIsFolderNameEmpty(folder)) return false;
  HSharedFolder* new_parent = new_parent_id != 0 ? &CabinetGetFolder(new_parent_id) : nullptr;
  if (new_parent && !CanMove(folder, *new_parent)) return false;
  CabinetCheckFolderWritable(folder);

  const bool is_renamed = folder.GetName() != name;
  CabinetSetFolderNameAndMemo(folder, name, memo);
  if (is_renamed) CabinetAddFolderLog(folder, cabinet::kLogRename);
  if (new_parent) Move(folder, *new_parent);
  return true;
}

bool CabinetRenameFolder(uint32_t folder_id, const HString& name) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  if (CabinetIsFolderNameEmpty(folder)) return false;
  CabinetCheckFolderWritable(folder);
  SetName(folder, name);
  CabinetAddFolderLog(folder, cabinet::kLogRename);
  return true;
}

void CabinetSetFolderMemo(uint32_t folder_id, const HString& memo) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  CabinetCheckFolderWritable(folder);
  folder.SetPropertyString(HSharedFolder::kMemo, memo);
}

void CabinetSetFolderNameAndMemo(HSharedFolder& folder, const HString& name, const HString& memo) {
  SetName(folder, name);
  folder.SetPropertyString(HSharedFolder::kMemo, memo);
}

bool CabinetMoveFolder(uint32_t folder_id, uint32_t new_parent_id) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  HSharedFolder& new_parent = CabinetGetFolder(new_parent_id);
  if (!CanMove(folder, new_parent)) return false;
  Move(folder, new_parent);
  return true;
}

bool CabinetDeleteEmptyFolder(uint32_t folder_id) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  CabinetCheckFolderWritable(folder);
  return &folder != cabinet::FindRootFolder() && DeleteIfEmpty(folder);
}

bool CabinetDeleteHiddenFolder(uint32_t folder_id) {
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  return folder.IsHidden() && DeleteIfEmpty(folder);
}

void CabinetStoreFolderAccess(uint32_t folder_id, const HProperties& settings) {
  StoreAccessSettings(&CabinetGetFolder(folder_id), settings);
}

void CabinetCheckFolderWritable(HSharedFolder& folder) {
  if (folder.IsDenied(kManages)) throw HServerException(kErrorNoRight);
}

cabinet::DecidingList cabinet::FindListAfterMove(HObject& moved, uint32_t group_id,
                                                 uint32_t folder_id) {
  HSharedFolder* target = folder_id != 0  ? FindFolder(folder_id)
                          : group_id != 0 ? FindGroupRootFolder(group_id)
                                          : FindRootFolder();
  const bool has_own = FindOwnAccess(moved);
  const bool is_folder = dynamic_cast<HSharedFolder*>(&moved);
  if (is_folder && group_id == 0 && target == FindRootFolder()) {
    return has_own ? DecidingList::kOwn : DecidingList::kNone;
  }
  if (!target || !target->GetAccess()) return DecidingList::kNone;
  return has_own && !is_folder ? DecidingList::kEither : DecidingList::kOfFolder;
}

bool CabinetIsFolderNameEmpty(HSharedFolder& folder) { return folder.GetName().IsEmpty(); }

bool CabinetIsFolderUnnamed(uint32_t folder_id) {
  return folder_id == 0 || CabinetIsFolderNameEmpty(CabinetGetFolder(folder_id));
}

bool CabinetIsInSubtree(uint32_t folder_id, HSharedFolder& folder) {
  HSharedFolder* other = cabinet::FindFolder(folder_id);
  return other && std::ranges::count(other->GetLineage(), &folder) > 0;
}

bool CabinetHasLoopToRoot(HSharedFolder& folder) {
  return folder.GetLineage().back()->GetParent() != nullptr;
}

bool CabinetHasFolderCycle() { return FindFolderInLoop() != nullptr; }

void CabinetRepairFolderTree(uint32_t target_id) {
  HSharedFolder& target = CabinetGetFolder(target_id);
  CabinetCheckFolderWritable(target);
  while (HFolder* folder = FindFolderInLoop()) {
    folder->GetParent()->SetParent(CabinetHasLoopToRoot(target) ? CabinetGetRootFolder() : target);
  }
}
