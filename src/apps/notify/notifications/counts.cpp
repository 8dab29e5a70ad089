#include "apps/notify/notifications/counts.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "apps/notify/notifications/item_key.h"
#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/stamps.h"
#include "apps/notify/storage.h"
#include "objectdb/stores/database.h"
#include "server/absent_stores.h"
#include "system/data_system.h"
#include "system/modules.h"

using namespace notify;

namespace {

using ItemIds = std::pair<uint32_t, uint32_t>;

ItemIds GetItemIds(HObject& entry, const Kind& kind) {
  const auto get = [&entry](const char* key) {
    return key ? entry.GetProperty(key).GetDWord() : 0;
  };
  return {get(kind.item_ids[0]), get(kind.item_ids[1])};
}

int32_t Count(const Kind& kind, const std::vector<HObject*>& entries,
              const NotificationFilter& filter) {
  const auto is_valid = GetRow(kind.application).is_valid;
  if (!is_valid) return 0;
  const bool removes_invalid = filter.check == NotificationCheck::kValidate;
  bool validates = removes_invalid || kind.application == Application::kMessage;
  // What cannot be looked up now counts, and stays.
  const auto is_known_invalid = [&](HObject& entry) {
    bool holds = true;
    if (validates) {
      validates = ReadIfThere(HString::Formatted("notifications of %s", kind.module),
                              [&] { holds = is_valid(entry); });
    }
    return !holds;
  };
  std::set<ItemIds> counted;
  for (HObject* entry : entries) {
    const ItemIds item = GetItemIds(*entry, kind);
    // Looking an event up is dear, and one notification that holds is enough to count it.
    if (kind.application == Application::kSchedule && counted.contains(item)) continue;
    if (is_known_invalid(*entry)) {
      if (removes_invalid) RemoveNotification(GetNotificationList(), entry->GetOID());
    } else if (!filter.since || GetSeconds(*entry, "MTime") >= *filter.since) {
      counted.insert(item);
    }
  }
  return static_cast<int32_t>(counted.size());
}

bool IsOnlyRead(const HDatabase* store) {
  return store && store->IsOpen() && store->GetAccessMode() == HDatabase::kReadOnly;
}

int32_t CountInLibraries(const Kind& kind, const NotificationFilter& filter) {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  int32_t sum = 0;
  for (HObject* library : ListEntries(FindPersonal({"Mention", "Libraries"}))) {
    const uint32_t id = library->GetProperty("DID").GetDWord();
    const bool was_open = system.FindLibraryStore(id);
    sum += Count(kind, ListEntries(GetNotificationsOfLibrary(id)), filter);
    if (!was_open && IsOnlyRead(system.FindLibraryStore(id))) system.CloseDatabaseById(id);
  }
  return sum;
}

// An open store keeps its writers waiting, so one that was opened only to validate is let go.
int32_t Count(const Kind& kind, const NotificationFilter& filter) {
  if (kind.application == Application::kLibrary) return CountInLibraries(kind, filter);
  HDatabase* store = kind.store ? GetCurrentSystem().GetDatabase(kind.store) : nullptr;
  const bool was_open = store && store->IsOpen();
  const int32_t count = Count(kind, ListNotifications(kind.application), filter);
  if (!was_open && IsOnlyRead(store)) store->Close();
  return count;
}

std::optional<int32_t> GetAgeLimit(int32_t days) {
  if (days <= 0) return std::nullopt;
  const int64_t midnight = HDateTime(GetCurrentSystem().GetRequestDate(), HTime(0, 0)).GetTime();
  return static_cast<int32_t>(std::max<int64_t>(midnight - int64_t{days} * kSecondsPerDay, 0));
}

}  // namespace

int32_t CountNotifications(NotificationCheck check, int32_t days) {
  const NotificationFilter filter{.check = check, .since = GetAgeLimit(days)};
  int32_t sum = 0;
  for (const Kind& kind : GetKinds()) {
    if (HQXModules::IsModuleAvailable(kind.module)) sum += Count(kind, filter);
  }
  return TrimNotificationList() > 0 ? kMostNotifications : sum;
}

void CheckNotificationsOfStore(std::string_view store) {
  for (const Kind& kind : GetKinds()) {
    const bool lies_there = kind.store ? kind.store == store
                                       : kind.application == Application::kLibrary && store == "DB";
    if (!lies_there || !HQXModules::IsModuleAvailable(kind.module)) continue;
    ReadIfThere("notifications", [&] { Count(kind, {.check = NotificationCheck::kValidate}); });
  }
}

std::vector<HObject*> ListNewestNotifications() {
  std::vector<HObject*> entries = ListEntriesBackward(FindPersonal({"Mention", "Notifications"}));
  std::ranges::stable_sort(entries, std::greater(),
                           [](HObject* entry) { return GetSeconds(*entry, "MTime"); });
  std::set<std::pair<char, ItemIds>> listed;
  std::erase_if(entries, [&listed](HObject* entry) {
    const Kind* kind = FindKind(ItemKey(entry->GetProperty("Key").GetString()).GetLetter());
    return !kind || !listed.emplace(kind->letter, GetItemIds(*entry, *kind)).second;
  });
  return entries;
}

int32_t CountLibraryNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kLibrary), filter);
}

int32_t CountForumNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kForum), filter);
}

int32_t CountMessageNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kMessage), filter);
}

int32_t CountReportNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kReport), filter);
}

int32_t CountProjectNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kProject), filter);
}

int32_t CountScheduleNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kSchedule), filter);
}

int32_t CountPhoneMemoNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kPhoneMemo), filter);
}

int32_t CountWorkflowNotifications(const NotificationFilter& filter) {
  return Count(*FindKind(Application::kWorkFlow), filter);
}
