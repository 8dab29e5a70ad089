#include "apps/files/file_changes.h"

#include "apps/files/errors.h"
#include "apps/files/file_list.h"
#include "apps/files/logs.h"
#include "apps/files/notices.h"
#include "apps/files/sizes.h"
#include "server/named_objects.h"
#include "system/login_user.h"
#include "system/stamps.h"

namespace {

void CheckNameIn(HSharedFolder& folder, HTarget& file) {
  CabinetCheckDuplicateName(folder.GetFiles(), file.GetProperty(cabinet::kSubject).GetString(),
                            file.GetProperty(cabinet::kFileName).GetString(), file.GetOID());
}

void Relink(const cabinet::LiveFile& live, HSharedFolder& target) {
  if (&live.folder == &target) return;
  if (!live.folder.GetFiles().Remove(&live.file) || !target.GetFiles().Add(&live.file)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  const uint64_t size = CabinetGetFileStoredSize(live.file);
  CabinetAdjustFolderSize(live.folder, size, CabinetSizeChange::kSubtract);
  CabinetAdjustFolderSize(target, size, CabinetSizeChange::kAdd);
}

}  // namespace

void CabinetModifyFile(uint32_t file_id, const CabinetFileDetails& details, uint32_t folder_id) {
  const cabinet::LiveFile live = cabinet::GetFileToChange(file_id);
  HTarget& file = live.file;
  const bool is_renamed = file.GetProperty(cabinet::kSubject).GetString() != details.subject;
  file.SetPropertyString(cabinet::kSubject, details.subject);
  file.SetPropertyString("Data", details.data);
  cabinet::StampChange(file, details.group);
  if (cabinet::KeepsVersions()) file.SetPropertyLong(cabinet::kBacks, details.backs);

  HSharedFolder& target = CabinetGetFolder(folder_id);
  if (&target == &live.folder) {
    cabinet::CheckNameIsFree(live);
  } else {
    CabinetCheckFolderWritable(target);
    CheckNameIn(target, file);
    CabinetClearNotifyFile(file);
    Relink(live, target);
    file.RemoveObject("Access");
  }

  if (is_renamed || (details.comment && !details.comment->IsEmpty())) {
    CabinetAddFileLog(file, is_renamed ? cabinet::kLogRename : cabinet::kLogText, details.comment,
                      details.group);
  }
  cabinet::AnnounceChange({file, target});
}

uint32_t CabinetRenameFile(uint32_t file_id, const HString& subject, const HString& group) {
  const cabinet::LiveFile live = cabinet::GetFileToChange(file_id);
  live.file.SetPropertyString(cabinet::kSubject, subject);
  cabinet::CheckNameIsFree(live);
  cabinet::StampChange(live.file, group);
  CabinetAddFileLog(live.file, cabinet::kLogRename, "", group);
  cabinet::AnnounceChange(live);
  return file_id;
}

void CabinetMoveFile(uint32_t file_id, uint32_t folder_id, CabinetAccessCheck check) {
  const cabinet::LiveFile live = cabinet::GetLiveFile(file_id);
  HSharedFolder& target = CabinetGetFolder(folder_id);
  if (check == CabinetAccessCheck::kApply) {
    CabinetCheckFileWritable(live.file);
    CabinetCheckFolderWritable(target);
  }
  cabinet::CheckNameIsFree({live.file, target});
  Relink(live, target);
}

void CabinetStoreFileAccess(uint32_t file_id, const HProperties& settings) {
  StoreAccessSettings(&cabinet::GetLiveFile(file_id).file, settings);
}

bool CabinetLockFile(uint32_t file_id) {
  const uint32_t user_id = RequireLoginUserId();
  if (!cabinet::UsesLocks()) return false;
  HTarget& file = cabinet::GetFileToChange(file_id).file;
  if (CabinetGetFileEditor(file) != 0) throw HQXException(cabinet::kErrorLocked);
  file.SetPropertyDWord(cabinet::kEditor, user_id);
  return true;
}

void CabinetUnlockFile(uint32_t file_id) {
  RequireLoginUser();
  cabinet::GetLiveFile(file_id).file.RemoveProperty(cabinet::kEditor);
}

uint32_t CabinetGetFileEditor(HObject& file) {
  const uint32_t editor = file.GetProperty(cabinet::kEditor).GetDWord();
  return editor != 0 && AsCollection(GetUsersObject())->ContainsOID(editor) ? editor : 0;
}

namespace cabinet {

bool ObeysLock(const LiveFile& live) { return UsesLocks() && !live.folder.IsHidden(); }

void StampChange(HTarget& file, const HString& group) {
  StampModifier(file, group);
  file.SetProperty("ModifierMail", RequireLoginUser().GetProperty("Mail"));
}

void CheckNameIsFree(const LiveFile& live) {
  if (!live.folder.IsHidden()) CheckNameIn(live.folder, live.file);
}

}  // namespace cabinet
