/*
 * Finds the notifications about one item and moves them into the history once the item is read.
 * The application's kind tells which properties hold the item's ids, and an entry has to match all
 * of them. The search answers object ids, which the reading then resolves one by one, records and
 * removes.
 */
#include "apps/notify/notifications/reading.h"

#include <algorithm>
#include <ranges>

#include "apps/notify/notifications/item_key.h"
#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/registry.h"

using namespace notify;

namespace {

// A second item id is compared even when it is 0, whereas a part id counts only when it is not.
// Workflow 9 with step 0 compares just "WID"; with step 3 it also compares "CurrentTitleID".
std::vector<NotificationId> MakeIds(const Kind& kind, uint32_t id, uint32_t sub_id) {
  std::vector<NotificationId> ids = {{kind.item_ids[0], id}};
  if (kind.item_ids[1]) ids.push_back({kind.item_ids[1], sub_id});
  if (kind.part_id && sub_id != 0) ids.push_back({kind.part_id, sub_id});
  return ids;
}

}  // namespace

void ReadMentionNotifications(const HString& application, uint32_t id, uint32_t sub_id) {
  const std::vector<uint32_t> found = FindNotifications(application, id, sub_id);
  // The search gives the newest first, so going backwards hands the oldest to the history first.
  for (const uint32_t entry_id : found | std::views::reverse) {
    HContainerList& list = GetNotificationList();
    // Each id is looked up afresh, and an entry that has left the list meanwhile is skipped.
    if (HObject* entry = list.GetByOID(entry_id)) {
      MoveNotificationToHistory(GetNotificationAppCode(application), list, *entry);
    }
  }
}

void ReadNotificationsOfItem(const HString& item_key) {
  const ItemKey key(item_key);
  if (const Kind* kind = FindKind(key.GetLetter())) {
    // "m-3-17-0-a" reads message 17 of store 3. For kinds with one id and no part, such as
    // reports, MakeIds ignores the second number.
    ReadMentionNotifications(kind->name, key.GetNumber(1), key.GetNumber(2));
  }
}

std::vector<uint32_t> FindNotifications(const HString& application, uint32_t id, uint32_t sub_id) {
  const Kind* kind = FindKind(application.View());
  if (!kind) return {};
  const std::vector<NotificationId> ids = MakeIds(*kind, id, sub_id);
  std::vector<uint32_t> found;
  for (HObject* entry : ListNotifications(kind->application)) {
    if (MatchNotificationIds(*entry, ids)) found.push_back(entry->GetOID());
  }
  return found;
}

uint32_t FindFirstNotification(const HString& application, uint32_t id, uint32_t sub_id) {
  const std::vector<uint32_t> found = FindNotifications(application, id, sub_id);
  return found.empty() ? 0 : found.front();
}

bool HasNotification(const HString& application, uint32_t id, uint32_t sub_id) {
  return FindFirstNotification(application, id, sub_id) != 0;
}

bool MatchNotificationIds(HObject& entry, std::span<const NotificationId> ids) {
  // An empty list of ids matches every entry.
  return std::ranges::all_of(ids, [&entry](const NotificationId& id) {
    return entry.GetProperty(id.property).GetDWord() == id.number;
  });
}

void MoveNotificationToHistory(char letter, HContainerList& list, HObject& entry) {
  if (const Kind* kind = FindKind(letter)) {
    // Recording comes before the removal, while the entry still has its contents. If it throws,
    // the entry stays in the list.
    if (const auto record = GetRow(kind->application).add_notification_history) record(entry);
  }
  RemoveNotification(list, entry.GetOID());
}
