#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/text/string.h"

class HContainerList;
class HObject;

// When the user opens an item, its notifications move into the mention history.
//
// An item is named by its application, in any case, and its ids. Other names find nothing.
//
//   "Library"   library, record      "Forum"      entry
//   "Message"   store, message       "Report"     report
//   "Project"   project, document    "PhoneMemo"  memo
//   "Schedule"  event                "Workflow"   work, step (0 for all of its steps)

// The history gets the oldest first. What an application's builder throws ends the reading.
void ReadMentionNotifications(const HString& application, uint32_t id, uint32_t sub_id = 0);
// The same for the item of a key, such as "m-3-17-0-a".
void ReadNotificationsOfItem(const HString& item_key);

// The object ids of the item's notifications, the newest first. These make and change nothing.
std::vector<uint32_t> FindNotifications(const HString& application, uint32_t id,
                                        uint32_t sub_id = 0);
// 0 when there is none.
uint32_t FindFirstNotification(const HString& application, uint32_t id, uint32_t sub_id = 0);
bool HasNotification(const HString& application, uint32_t id, uint32_t sub_id = 0);

struct NotificationId {
  const char* property;
  uint32_t number;
};
bool MatchNotificationIds(HObject& entry, std::span<const NotificationId> ids);

// Lets the application of that key letter record the entry, and removes it from the list in any
// case.
void MoveNotificationToHistory(char letter, HContainerList& list, HObject& entry);
