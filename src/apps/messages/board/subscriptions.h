#pragma once

#include <cstdint>
#include <vector>

#include "foundation/values/value.h"

class HObject;
class HRecord;

// What the login user keeps about the board, in "Forum" of his personal store: the boxes that he
// follows without being a member, the entries of which he wants no more news, and when he last
// looked at each entry.

void SubscribeBulletinEntry(uint32_t entry_id);
void UnsubscribeBulletinEntry(uint32_t entry_id);

void AddSubscribedGroup(const HValue& group_id);
void RemoveSubscribedGroup(const HValue& group_id);
void SetSubscribedGroups(const std::vector<uint32_t>& group_ids);
void AddSubscribedCategory(const HValue& category_id);
void RemoveSubscribedCategory(const HValue& category_id);
void SetSubscribedCategories(const std::vector<uint32_t>& category_ids);

// Whether the user is told of news of an entry in that box: he is a member of the box or follows
// it, and has not stopped them for this entry. The settings are always the login user's.
bool IsBulletinSubscriber(uint32_t entry_id, uint32_t group_id, uint32_t category_id,
                          uint32_t user_id);

HRecord& GetBulletinReadRecord();
void MarkBulletinEntryAccessed(uint32_t entry_id);

namespace messages {

// When the login user last looked at the entry; empty for never.
HValue GetEntryReadTime(uint32_t entry_id);
// All of these times by the entries' ids; null before the first.
HRecord* FindEntryReadTimes();
// Whether somebody else has written or changed the entry since then.
bool IsEntryNew(HObject& entry);
// Whether the login user is told of news of the entry.
bool IsEntrySubscribed(HObject& entry);

}  // namespace messages
