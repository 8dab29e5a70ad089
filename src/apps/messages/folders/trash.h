#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/messages/message_form.h"
#include "apps/messages/personal/participants.h"
#include "apps/objects/long_deletion.h"

// Moving the login user's elements between his folders, into the trash and back, and removing them
// for good. The message of a copy learns of it: throwing it away confirms it, and it is deleted
// with the last copy that anybody has.

// The trash is used unless he has switched it off, and keeps elements for 1 to 10 days, 5 at first.
bool IsPersonalTrashUsed();
int32_t GetPersonalTrashDays();
// From the form's "UseTrash" and "Dusts". kErrorBadValue for another number of days.
void SetPersonalTrashSettings(const MessageForm& form);

// False when it lies there already. kErrorObjectMissing for an unknown element or folder.
bool MoveFolderElement(uint32_t id, HObject& folder);
void MoveFolderElements(std::span<const uint32_t> ids, uint32_t folder_id);

// In the trash an element tells when it came ("DTime") and from which folder ("FID"). The first
// takes one that is in no folder.
void MoveElementToTrash(HTarget& element, uint32_t from_folder_id);
void MoveElementToTrashById(uint32_t id);
void RestoreElementFromTrash(uint32_t id, uint32_t folder_id);

// Tells the message what has become of a copy, unless the user's other copy keeps it as it was.
void RecordMessageRemoval(HTarget& element, MessageRemoval removal);

// Withdrawing deletes a message of which he is the sender, for everybody. For other elements it
// makes no difference.
enum class OwnMessage { kStays, kWithdrawn };

// Removes an element for good, with its files. True also when there is none of that id.
bool RemoveFolderElement(uint32_t id, OwnMessage own = OwnMessage::kStays);
inline bool RemoveFolderElementById(uint32_t id, OwnMessage own) {
  return RemoveFolderElement(id, own);
}
// Into the trash; for good when it lies there, when he uses none, or when it is withdrawn.
bool DeleteFolderElement(uint32_t id, OwnMessage own = OwnMessage::kStays);

// Removes up to 100 elements whose days are over, at most once in five minutes.
enum class TrashCleaning { kMemosOnly, kMessagesToo };
bool CleanPersonalTrash(TrashCleaning cleaning);
// The same for everybody, with a commit for each, in a job. One that fails keeps it from nobody
// else, and has its next turn with the next job.
void CleanAllPersonalTrashes();

// Deleting many (see LongDeletion).
struct BulkDeletion {
  OwnMessage own = OwnMessage::kStays;
  deletion::Budget budget = deletion::Budget::kOneMinute;
};
deletion::Progress DeletePersonalElements(std::vector<uint32_t>& ids, const BulkDeletion& deletion);
enum class Subfolders { kUntouched, kEmptied, kDeleted };
deletion::Progress DeletePersonalFolderContents(uint32_t id, Subfolders subfolders,
                                                const BulkDeletion& deletion);
// The folder with all below it. A fixed one is refused.
deletion::Progress DeletePersonalFolder(uint32_t id, const BulkDeletion& deletion);
