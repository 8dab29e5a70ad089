#pragma once

#include <cstdint>
#include <vector>

#include "apps/mail/mailbox/subscriptions.h"
#include "apps/objects/long_deletion.h"

class HProperties;
class HTarget;

// Deleting. Where the trash is in use an element goes there first, and leaves the store when it is
// deleted there or has lain there for some days. It tells "DTime" meanwhile, and as "FID" the
// folder that it came from. Files go with the commit.

namespace mail {

enum class Deletion { kPlain, kAsSpam };

}  // namespace mail

namespace HMailLogic {

bool CanUseTrash();
// For how many days the trash keeps an element: 1 to 10.
int32_t GetDusts();
// From a form with "UseTrash" and "Dusts". kErrorBadValue for other days than those.
void SetTrashSettings(const HProperties& form);

void MoveToTrash(uint32_t element_id);
// For an element that lies in no folder.
void PutIntoTrash(HTarget& element, uint32_t origin_id);
// kErrorInternal for an element that is not in the trash.
void RestoreFromTrash(uint32_t element_id, uint32_t folder_id);

// A missing element is no fault in any of these. As spam, the sender of a received mail joins the
// user's spam filter, and the mail goes where that files.
bool DeleteElementPermanently(uint32_t element_id);
bool DeleteElement(uint32_t element_id, mail::Deletion deletion);
// Leaves in the list what it has not come to; kRefused for an empty list. This and the following
// may commit on their way (see LongDeletion).
deletion::Progress DeleteElements(std::vector<uint32_t>& ids, mail::Deletion deletion,
                                  deletion::Budget budget);

// Deletes a folder with all below it and their elements. A special folder is refused.
deletion::Progress DeleteFolder(uint32_t folder_id, deletion::Budget budget);
// Its two steps. The second refuses a folder that is special or not empty.
deletion::Progress EmptyFolder(uint32_t folder_id, mail::Reach reach, deletion::Budget budget);
bool RemoveEmptyFolder(uint32_t folder_id);

// Deletes up to 100 elements that have lain in the trash long enough, at most every five minutes.
bool CleanTrash();

// Frees the room of a mail's attachments, and keeps their names and its text. False for a missing
// element.
bool DropStoredMessage(uint32_t element_id);

}  // namespace HMailLogic
