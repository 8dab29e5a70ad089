#pragma once

#include <cstdint>

#include "apps/messages/attachments.h"
#include "apps/messages/stored.h"
#include "apps/objects/access.h"

// Every entry of the board lies in one box: that of a group, a category, or "BroadCast" for
// everybody. A box is named by a group id or else a category id; with both 0 it is "BroadCast". Its
// "Access" record, if it has one, says who may read, follow and post. Being a member is no right:
// it only decides who is told of news.

// The box to post into. A group's and "BroadCast" are made at their first use; kErrorUnknownBox for
// a category that is not in force.
HTarget& GetOrCreateBulletinBox(uint32_t group_id, uint32_t category_id);
// Null for a box that is not there. It also finds a category that is no longer in force.
HTarget* FindBulletinBox(uint32_t group_id, uint32_t category_id);

bool IsExistingGroup(uint32_t group_id);
// Whether the visitor may not read the entry's box. kErrorObjectMissing for an entry without one.
bool IsBulletinBoxReadDenied(HObject& entry);
// Whether entries are left in the box of a group that is gone, or of a category out of force.
bool HasOrphanedBulletinBoxes();

// The hidden folder of the box's attachments, which those may read who may read the box.
HTarget& GetBulletinBoxFileFolder(HObject& box);
// Replace the box's access record, and that of its file folder; see StoreAccessSettings.
void StoreBulletinBoxAccess(uint32_t group_id, const HProperties& settings);
void StoreBulletinBoxOrCategoryAccess(uint32_t group_id, uint32_t category_id,
                                      const HProperties& settings);

namespace messages {

// A box's entries by the time of their creation.
inline constexpr TimeIndex kBoxEntries{"Messages", key::kBox};

// The root of the store "Forum".
HTarget& GetBoard();
// kErrorObjectMissing for an entry without a box.
HTarget& GetEntryBox(HObject& entry);
// User 0 is the visitor of this request. kErrorStoreUnavailable for a record of another class.
bool IsBoxDenied(HObject& box, AccessLevel level, uint32_t user_id = 0);
bool IsOrphanedBox(HObject& box);
FileTarget GetBoxFileTarget(HObject& box);

// Who may see an entry: whoever may read its box, during its term; its writer also outside it.
bool CanReadEntry(HObject& entry);

}  // namespace messages
