#pragma once

#include <cstdint>

#include "apps/files/shared_file.h"

class HContainerList;

// Removing files. One of a visible folder goes to the store's trash, where it is linked ("Log") to
// the entry that its folder's log has of the removal ("File"). After "Dusts" days, at least one, it
// is purged by the next removal. One of a hidden folder is deleted at once.

struct CabinetRemoval {
  // For the folder's log.
  HString comment{};
  bool skip_access_check = false;
  bool allow_without_login = false;
};
// How an application drops an attachment, by its own rules and also in a job.
inline CabinetRemoval CabinetUncheckedRemoval() {
  return {.skip_access_check = true, .allow_without_login = true};
}

// kErrorNobodyLoggedIn without a user, kErrorNoRight without full access, kErrorObjectMissing for a
// file that is missing or in the trash. kErrorLocked while anybody holds a lock that counts.
void CabinetRemoveFile(uint32_t file_id, const CabinetRemoval& removal = {});
// Removes every live file of the folder, unchecked.
void CabinetRemoveFolderFiles(uint32_t folder_id);

// Brings a file back into the folder that it was removed from (else kErrorObjectMissing), to which
// he needs full access and where its display name must be free.
void CabinetRestoreFile(uint32_t folder_id, uint32_t file_id, const HString& comment);
// Whether the removal that this entry tells of lies within the days for which files are kept.
bool CabinetIsTrashEntryRecent(HObject& entry);

enum class CabinetTrashSize { kSubtract, kKeep };
// Queues the removal of the file's content and kept versions. The record is the caller's.
void CabinetPurgeFileData(HTarget& file, CabinetTrashSize trash_size);
// Deletes a live file with all its contents: no trash, no log, no check of a right or a lock.
bool CabinetDeleteFileCompletely(HTarget& file);

namespace cabinet {

HContainerList& GetTrash();
// Deletes the files that have been in the trash for too long.
void PurgeExpiredTrash();

}  // namespace cabinet
