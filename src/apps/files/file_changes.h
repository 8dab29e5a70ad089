#pragma once

#include <cstdint>

#include "apps/files/folders.h"
#include "apps/files/new_files.h"

// Changing what is said of a live file, moving it and locking it. Unless an operation says
// otherwise it needs a user (kErrorNobodyLoggedIn) with full access to the file (kErrorNoRight); a
// file that is missing or in the trash is kErrorObjectMissing. In a visible folder the file's
// display name must stay the only one (kErrorNameTaken).

// Stores the details ("Backs" only while the store keeps versions), logs a new subject or a
// comment, and tells the subscribers. In another folder, which needs full access too, the file
// loses its own access list.
void CabinetModifyFile(uint32_t file_id, const CabinetFileDetails& details, uint32_t folder_id);
// Answers the file's id.
uint32_t CabinetRenameFile(uint32_t file_id, const HString& subject, const HString& group);

// Moves the file as it is, with its own access list, and without a log entry or a notice. The check
// is for full access to the file and to the target; it needs no user.
void CabinetMoveFile(uint32_t file_id, uint32_t folder_id,
                     CabinetAccessCheck check = CabinetAccessCheck::kApply);

// Replaces the file's own access list, as StoreAccessSettings does. It asks no user and no right.
void CabinetStoreFileAccess(uint32_t file_id, const HProperties& settings);

// False when the store uses no locks. kErrorLocked when anybody holds the lock, he himself too.
bool CabinetLockFile(uint32_t file_id);
// Any user may clear a lock.
void CabinetUnlockFile(uint32_t file_id);
// Who holds the lock; 0 for nobody, and for a user who has been deleted.
uint32_t CabinetGetFileEditor(HObject& file);

namespace cabinet {

// Whether the file's lock counts: only in a visible folder, and while the store uses locks.
bool ObeysLock(const LiveFile& live);
// Notes the acting user as the file's last modifier.
void StampChange(HTarget& file, const HString& group);
// In a visible folder, checks that no other file has the display name that this one has now.
void CheckNameIsFree(const LiveFile& live);

}  // namespace cabinet
