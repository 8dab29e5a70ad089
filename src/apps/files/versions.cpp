/*
 * Swaps a file's content while its id stays the same, so an older content has to live under the id
 * of its log entry. An update first moves or drops the present content, then stores the upload
 * under the file's id and adds its size to the folder's. A rollback exchanges the present content
 * with a kept one. Both check the editor before they change anything, write a log entry and end in
 * FinishReplacement, which takes the editor off and announces the change.
 */
#include "apps/files/versions.h"

#include "apps/files/errors.h"
#include "apps/files/file_changes.h"
#include "apps/files/logs.h"
#include "apps/files/notices.h"
#include "apps/files/size_limits.h"
#include "apps/files/sizes.h"
#include "foundation/files/image_file.h"
#include "server/file_steps.h"
#include "server/stored.h"
#include "server/uploads.h"
#include "system/data_system.h"
#include "system/login_user.h"

namespace {

// Editor 0 passes, whether nobody edits the file or its lock does not count; CabinetUpdateFile
// refuses the first of these cases itself.
void CheckNoOtherEditor(const cabinet::LiveFile& live) {
  const uint32_t editor = cabinet::ObeysLock(live) ? CabinetGetFileEditor(live.file) : 0;
  if (editor != 0 && editor != FindLoginId()) throw HQXException(cabinet::kErrorLocked);
}

// False for a file whose log tells of no content.
bool KeepPresentContent(HTarget& file) {
  HObject* entry = cabinet::FindCurrentVersion(file);
  if (!entry) return false;
  // The mark and the move belong together: the content now lies under the entry's id, where a
  // rollback looks for it.
  entry->SetPropertyLong(cabinet::kLogIsKept, 1);
  return GetFileSteps().MoveStoredFileToId(cabinet::kStore, file.GetOID(), entry->GetOID());
}

// `holder` is the file itself or the entry of a kept version.
void DropContent(HObject& holder, HSharedFolder& folder) {
  // The size is read from the holder, so this has to run before a new size is written to it.
  GetFileSteps().RemoveStoredFile(cabinet::kStore, holder.GetOID());
  CabinetAdjustFolderSize(folder, holder.GetProperty(cabinet::kSize).GetDWord(),
                          CabinetSizeChange::kSubtract);
}

// Makes room for a new content: the present one becomes a kept version, or goes.
void RetirePresentContent(const cabinet::LiveFile& live) {
  if (!cabinet::KeepsVersions()) return DropContent(live.file, live.folder);

  const int32_t keep = live.file.GetProperty(cabinet::kBacks).GetLong();
  int32_t count = 0;
  for (HObject* entry : cabinet::ListKeptVersions(live.file)) {
    // One place is left for the present content. With "Backs" at 3 the first two entries stay and
    // the others go, and the present content then makes three; with 0 no entry stays.
    if (++count < keep) continue;
    entry->RemoveProperty(cabinet::kLogIsKept);
    DropContent(*entry, live.folder);
  }
  // A content that cannot be kept is dropped, so that its size leaves the folder's sum as well.
  if (keep <= 0 || !KeepPresentContent(live.file)) DropContent(live.file, live.folder);
}

void FinishReplacement(const cabinet::LiveFile& live, const HString& group) {
  live.file.RemoveProperty(cabinet::kEditor);
  cabinet::StampChange(live.file, group);
  // The thumbnail is named by store and file id, which do not change, so the old picture would
  // otherwise stand for the new content.
  HQXDataSystem::GetInstance().RemoveThumbnail(
      HString::Formatted("%s/%lu", cabinet::kStore, live.file.GetOID()), /*retry=*/true);
  cabinet::AnnounceChange(live);
}

}  // namespace

void CabinetUpdateFile(uint32_t file_id, const HString& group, const HString& comment,
                       HFileItem& upload) {
  const cabinet::LiveFile live = cabinet::GetFileToChange(file_id);
  HTarget& file = live.file;
  CheckNoOtherEditor(live);
  if (cabinet::ObeysLock(live) && CabinetGetFileEditor(file) == 0) {
    throw HQXException(cabinet::kErrorNotLocked);
  }
  file.SetPropertyString(cabinet::kFileName, upload.GetFileName());
  // Without a subject the file name is what has to be free, so the check comes after the new name
  // is set.
  if (!HasValue(file, cabinet::kSubject)) cabinet::CheckNameIsFree(live);
  CabinetCheckFileSizeLimit(live.folder, upload.GetSize());

  // This must come before the new size and the new log entry, since it works with the size and the
  // entry of the content that leaves.
  RetirePresentContent(live);
  const int32_t orientation = GetJpegExifOrientation(upload.file.GetTempPath());
  // For 0 an empty value replaces the orientation of the former picture.
  file.SetProperty(cabinet::kOrientation, orientation != 0 ? HValue(orientation) : HValue());
  file.SetPropertyDWord(cabinet::kSize, upload.GetSize());
  GetFileSteps().AddStoredFile(&upload.file, cabinet::kStore, file_id);
  CabinetAdjustFolderSize(live.folder, upload.GetSize(), CabinetSizeChange::kAdd);

  CabinetAddFileLog(file, cabinet::kLogUpdate, comment, group);
  FinishReplacement(live, group);
}

void CabinetRollbackFile(uint32_t file_id, uint32_t entry_id, const HString& group) {
  const cabinet::LiveFile live = cabinet::GetFileToChange(file_id);
  HTarget& file = live.file;
  CheckNoOtherEditor(live);
  HTarget& source = RequireClass<HTarget>(cabinet::FindLogEntry(file, entry_id));
  if (!cabinet::IsKeptVersion(source)) {
    throw HQXException(cabinet::kErrorVersionNotKept);
  }
  CopyProperties(file, source, {cabinet::kFileName, cabinet::kSize, cabinet::kOrientation});
  if (!HasValue(file, cabinet::kSubject)) cabinet::CheckNameIsFree(live);

  // The two contents change places, so the folder's size stays as it is.
  KeepPresentContent(file);
  source.RemoveProperty(cabinet::kLogIsKept);
  // The file's id has to be vacated first, which KeepPresentContent did by moving the present
  // content to its own entry.
  GetFileSteps().MoveStoredFileToId(cabinet::kStore, entry_id, file_id);

  HTarget& entry = CabinetAddFileLog(file, cabinet::kLogRollback, {}, {});
  CopyProperties(entry, source, {"Group"});
  // The two entries point at each other: going back to entry 40 with a new entry 57 gives 57 the
  // "BID" 40 and 40 the "RID" 57, each with the other's time.
  entry.SetProperty("BTime", source.GetProperty(cabinet::kLogTime));
  entry.SetPropertyDWord("BID", entry_id);
  source.SetProperty("RTime", entry.GetProperty(cabinet::kLogTime));
  source.SetPropertyDWord("RID", entry.GetOID());
  FinishReplacement(live, group);
}
