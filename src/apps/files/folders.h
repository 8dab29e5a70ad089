#pragma once

#include <cstdint>

#include "apps/files/cabinet.h"

class HProperties;

// Making, changing and deleting shared folders, and keeping their tree a tree. A change needs full
// access (kErrorNoRight); an unknown folder is kErrorObjectMissing. What is refused with false has
// changed nothing.

// Applications that keep attachments decide by their own rules, and skip the check.
enum class CabinetAccessCheck { kApply, kSkip };

// Answers the new folder's id. It takes over those subscribers of its parent who still exist,
// unless that is the root folder. kErrorBlankText for a blank name.
uint32_t CabinetAddFolder(const HString& name, const HString& memo, uint32_t parent_id,
                          CabinetAccessCheck check = CabinetAccessCheck::kApply);

// With a new parent other than 0 it also moves the folder. False for a folder without a name, and
// for a move that CabinetMoveFolder refuses.
bool CabinetModifyFolder(uint32_t folder_id, const HString& name, const HString& memo,
                         uint32_t new_parent_id);
// False for a folder without a name.
bool CabinetRenameFolder(uint32_t folder_id, const HString& name);
void CabinetSetFolderMemo(uint32_t folder_id, const HString& memo);
// Stores both without asking a right. kErrorBlankText for a name that is blank or no UTF-8.
void CabinetSetFolderNameAndMemo(HSharedFolder& folder, const HString& name, const HString& memo);

// It needs full access to the folder and to its new parent. False for a root, and for a new parent
// in the folder's own subtree.
bool CabinetMoveFolder(uint32_t folder_id, uint32_t new_parent_id);

// False for the root folder, and for one with a subfolder or a live file.
bool CabinetDeleteEmptyFolder(uint32_t folder_id);
// The same without the right, and for hidden folders only.
bool CabinetDeleteHiddenFolder(uint32_t folder_id);

// Replaces the folder's own access list, as StoreAccessSettings does. It asks no right.
void CabinetStoreFolderAccess(uint32_t folder_id, const HProperties& settings);
void CabinetCheckFolderWritable(HSharedFolder& folder);

bool CabinetIsFolderNameEmpty(HSharedFolder& folder);
bool CabinetIsFolderUnnamed(uint32_t folder_id);

// Whether the id is that of the folder or of one below it.
bool CabinetIsInSubtree(uint32_t folder_id, HSharedFolder& folder);
// Whether the way up from this folder, or from any, meets a folder twice.
bool CabinetHasLoopToRoot(HSharedFolder& folder);
bool CabinetHasFolderCycle();
// Opens every loop by moving one of its folders below the target, to which it needs full access; or
// below the root folder while the target itself hangs in a loop.
void CabinetRepairFolderTree(uint32_t target_id);

namespace cabinet {

// What decides who may use a file or a folder: nothing, so that everybody may; its own access list;
// that of the folder where it lies; or either of them.
enum class DecidingList { kNone, kOwn, kOfFolder, kEither };
// The same for one that would be moved to this place, a folder or the root of the company (without
// a group) or of a group. A folder directly below the company's root stands for itself.
DecidingList FindListAfterMove(HObject& moved, uint32_t group_id, uint32_t folder_id);

}  // namespace cabinet
