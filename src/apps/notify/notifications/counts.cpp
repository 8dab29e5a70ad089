#include "apps/notify/notifications/counts.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/stamps.h"
#include "apps/notify/storage.h"
#include "objectdb/stores/database.h"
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

int32_t Count(Application application, const std::vector<HObject*>& entries,
              const NotificationFilter& filter) {
  const auto is_valid = GetRow(application).is_valid;
  if (!is_valid) return 0;
  const Kind& kind = *FindKind(application);
  std::set<ItemIds> counted;
  for (HObject* entry : entries) {
    const ItemIds item = GetItemIds(*entry, kind);
    // Looking an event up is dear, and one notification that holds is enough to count it.
    if (application == Application::kSchedule && counted.contains(item)) continue;
    if (filter.check == NotificationCheck::kValidate && !is_valid(*entry)) {
      RemoveNotification(GetNotificationList(), entry->GetOID());
    } else if (!filter.since || GetSeconds(*entry, "MTime") >= *filter.since) {
      counted.insert(item);
    }
  }
  return static_cast<int32_t>(counted.size());
}

int32_t Count(Application application, const NotificationFilter& filter) {
  return Count(application, ListNotifications(application), filter);
}

bool IsOnlyRead(const HDatabase* store) {
  return store && store->IsOpen() && store->GetAccessMode() == HDatabase::kReadOnly;
}

// An open store keeps its writers waiting, so one that was opened only to validate is let go.
int32_t CountAndRelease(Application application, const char* store_name,
                        const NotificationFilter& filter) {
  HDatabase& store = *GetCurrentSystem().GetDatabase(store_name);
  const bool was_open = store.IsOpen();
  const int32_t count = Count(application, filter);
  if (!was_open && IsOnlyRead(&store)) store.Close();
  return count;
}

std::optional<int32_t> GetAgeLimit(int32_t days) {
  if (days <= 0) return std::nullopt;
  const int64_t midnight = HDateTime(GetCurrentSystem().GetRequestDate(), HTime(0, 0)).GetTime();
  return static_cast<int32_t>(std::max<int64_t>(midnight - int64_t{days} * kSecondsPerDay, 0));
}

}  // namespace

int32_t CountNotifications(NotificationCheck check, int32_t days) {
  static constexpr std::pair<const char*, int32_t (*)(const NotificationFilter&)> kCounters[] = {
      {"Library", CountLibraryNotifications},  {"Bulletin", CountForumNotifications},
      {"MyFolder", CountMessageNotifications}, {"Report", CountReportNotifications},
      {"Project", CountProjectNotifications},  {"Schedule", CountScheduleNotifications},
      {"Where", CountPhoneMemoNotifications},  {"WorkFlow", CountWorkflowNotifications},
  };
  const NotificationFilter filter{.check = check, .since = GetAgeLimit(days)};
  int32_t sum = 0;
  for (const auto& [module, count] : kCounters) {
    if (HQXModules::IsModuleAvailable(module)) sum += count(filter);
  }
  return TrimNotificationList() > 0 ? kMostNotifications : sum;
}

int32_t CountLibraryNotifications(const NotificationFilter& filter) {
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  int32_t sum = 0;
  for (HObject* library : ListEntries(FindPersonal({"Mention", "Libraries"}))) {
    const uint32_t id = library->GetProperty("DID").GetDWord();
    const bool was_open = system.FindLibraryStore(id);
    sum += Count(Application::kLibrary, ListEntries(GetNotificationsOfLibrary(id)), filter);
    if (!was_open && IsOnlyRead(system.FindLibraryStore(id))) system.CloseDatabaseById(id);
  }
  return sum;
}

int32_t CountForumNotifications(const NotificationFilter& filter) {
  return CountAndRelease(Application::kForum, "Forum", filter);
}

int32_t CountMessageNotifications(const NotificationFilter& filter) {
  return Count(Application::kMessage, filter);
}

int32_t CountReportNotifications(const NotificationFilter& filter) {
  return CountAndRelease(Application::kReport, "Report", filter);
}

int32_t CountProjectNotifications(const NotificationFilter& filter) {
  return CountAndRelease(Application::kProject, "Project", filter);
}

int32_t CountScheduleNotifications(const NotificationFilter& filter) {
  return CountAndRelease(Application::kSchedule, "Calendar", filter);
}

int32_t CountPhoneMemoNotifications(const NotificationFilter& filter) {
  return CountAndRelease(Application::kPhoneMemo, "Calendar", filter);
}

int32_t CountWorkflowNotifications(const NotificationFilter& filter) {
  return CountAndRelease(Application::kWorkFlow, "WorkFlow", filter);
}
