#include "apps/files/trash.h"

#include <algorithm>

#include "apps/files/errors.h"
#include "apps/files/file_changes.h"
#include "apps/files/file_list.h"
#include "apps/files/logs.h"
#include "apps/files/notices.h"
#include "apps/files/sizes.h"
#include "foundation/logs/operation_log.h"
#include "objectdb/trees/number_maps.h"
#include "server/resources.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

namespace {

constexpr int64_t kDay = 86400;
// The two ends of the link between a trashed file and the entry of its removal.
constexpr char kRemovalEntry[] = "Log";
constexpr char kRemovedFile[] = "File";

void MoveBetween(HCollection& from, HCollection& to, HTarget& file) {
  if (!from.Remove(&file) || !to.Add(&file)) throw HServerException(kErrorCannotMakeObject);
}

void LogRemoval(HTarget& file) {
  const HResourceNode labels("Logger.Cabinet.Delete");
  const HString text = HString::Formatted("(%s)%ld(%s)%s", labels.GetString("FID"), file.GetOID(),
                                          labels.GetString("FileName"),
                                          file.GetProperty(cabinet::kFileName).GetString());
  OperationLog::Notify("Cabinet", "Delete", text);
}

void MoveToTrash(const cabinet::LiveFile& live, const HString& comment) {
  const uint64_t size = CabinetGetFileStoredSize(live.file);
  CabinetAdjustFolderSize(live.folder, size, CabinetSizeChange::kSubtract);
  CabinetAdjustTrashSize(size, CabinetSizeChange::kAdd);
  HTarget& entry = CabinetAddFileEventLog(live.folder, live.file, cabinet::kLogFileRemove, comment);
  CabinetNotifySubscribers(live.file, CabinetNotice::kWithdraw);
  MoveBetween(live.folder.GetFiles(), cabinet::GetTrash(), live.file);
  // Without this link the next removal would purge the file, however young.
  if (!entry.CreateRelation(kRemovedFile, &live.file, kRemovalEntry, kOneToOne)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  LogRemoval(live.file);
}

HTarget& GetRemovalEntry(HTarget& file, HSharedFolder& folder) {
  const HObject* entry = file.GetRelationOfKind(kRemovalEntry, kOneToOne);
  return RequireClass<HTarget>(entry ? cabinet::FindLogEntry(folder, entry->GetOID()) : nullptr);
}

}  // namespace

void CabinetRemoveFile(uint32_t file_id, const CabinetRemoval& removal) {
  if (!removal.allow_without_login) RequireLoginUser();
  const cabinet::LiveFile live = cabinet::GetLiveFile(file_id);
  if (!removal.skip_access_check) CabinetCheckFileWritable(live.file);
  if (cabinet::ObeysLock(live) && CabinetGetFileEditor(live.file) != 0) {
    throw HQXException(cabinet::kErrorLocked);
  }

  cabinet::PurgeExpiredTrash();
  if (live.folder.IsHidden()) {
    CabinetDeleteFileCompletely(live.file);
  } else {
    MoveToTrash(live, removal.comment);
  }
}

void CabinetRemoveFolderFiles(uint32_t folder_id) {
  for (const uint32_t file_id : CabinetGetFolder(folder_id).GetFileIds()) {
    CabinetRemoveFile(file_id, CabinetUncheckedRemoval());
  }
}

void CabinetRestoreFile(uint32_t folder_id, uint32_t file_id, const HString& comment) {
  RequireLoginUser();
  HSharedFolder& folder = CabinetGetFolder(folder_id);
  CabinetCheckFolderWritable(folder);
  HTarget& file = CabinetGetFile(file_id);
  HTarget& removal = GetRemovalEntry(file, folder);
  cabinet::CheckNameIsFree({file, folder});

  removal.RemoveRelation(kRemovedFile);
  removal.SetPropertyTimeStamp("RTime", GetCurrentSystem().GetRequestTime());
  const uint64_t size = CabinetGetFileStoredSize(file);
  CabinetAdjustFolderSize(folder, size, CabinetSizeChange::kAdd);
  CabinetAdjustTrashSize(size, CabinetSizeChange::kSubtract);
  MoveBetween(cabinet::GetTrash(), folder.GetFiles(), file);

  CabinetAddFileEventLog(folder, file, cabinet::kLogFileRestore, comment)
      .SetProperty("BTime", removal.GetProperty(cabinet::kLogTime));
  cabinet::AnnounceChange({file, folder});
}

bool CabinetIsTrashEntryRecent(HObject& entry) {
  const int32_t days = std::max(CabinetGetRoot().GetProperty("Dusts").GetLong(), 1);
  return !HasStayedFor(entry, cabinet::kLogTime, days * kDay);
}

void CabinetPurgeFileData(HTarget& file, CabinetTrashSize trash_size) {
  if (trash_size == CabinetTrashSize::kSubtract) {
    CabinetAdjustTrashSize(CabinetGetFileStoredSize(file), CabinetSizeChange::kSubtract);
  }
  HFileTransaction& steps = GetCurrentSystem().GetFileTransaction();
  for (const HObject* entry : cabinet::ListKeptVersions(file)) {
    steps.RemoveStoredFile(cabinet::kStore, entry->GetOID());
  }
  steps.RemoveStoredFile(cabinet::kStore, file.GetOID());
}

bool CabinetDeleteFileCompletely(HTarget& file) {
  HSharedFolder& folder = RequireClass<HSharedFolder>(cabinet::FindFolderOf(file));
  CabinetNotifySubscribers(file, CabinetNotice::kWithdraw);
  CabinetAdjustFolderSize(folder, CabinetGetFileStoredSize(file), CabinetSizeChange::kSubtract);
  CabinetPurgeFileData(file, CabinetTrashSize::kKeep);
  return CabinetGetFiles().Remove(&file);
}

namespace cabinet {

HContainerList& GetTrash() {
  return RequireClass<HContainerList>(GetOrCreateRelation(&CabinetGetRoot(), "Trush", kOneToMany,
                                                          kFolder, HRelationList::kClassName));
}

void PurgeExpiredTrash() {
  const bool may_purge = MayDeleteByAge(CabinetGetRoot(), "CleanTrashTime");
  for (const uint32_t file_id : GetTrash().GetOIDs()) {
    HTarget* file = CabinetFindFile(file_id);
    if (!file) continue;
    // The entry is gone when its folder has been deleted: nothing could bring this file back.
    HObject* entry = file->GetRelationOfKind(kRemovalEntry, kOneToOne);
    if ((entry && CabinetIsTrashEntryRecent(*entry)) || !may_purge) return;
    CabinetPurgeFileData(*file, CabinetTrashSize::kSubtract);
    CabinetGetFiles().Remove(file);
  }
}

}  // namespace cabinet
