#include "apps/notify/lists/alert_lists.h"

#include <algorithm>

#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/notifications/external.h"
#include "apps/notify/storage.h"
#include "foundation/page_state.h"
#include "foundation/values/named_table.h"
#include "server/stored.h"
#include "server/system.h"

namespace {

struct SortKey {
  const char* key;
  // Stands in where the key has no value.
  const char* fallback = nullptr;
};

constexpr Named<SortKey> kAlertSorts[] = {
    {"Creator", {"Creator"}}, {"Modifier", {"Modifier", "Creator"}}, {"Subject", {"Subject"}},
    {"Data", {"Data"}},       {"MTime", {"MTime", "CTime"}},         {"CTime", {"CTime"}},
};
constexpr Named<SortKey> kExternalSorts[] = {
    {"RTime", {"RTime"}}, {"Name", {"Name"}}, {"AppName", {"AppName"}}};

HValue GetSortValue(HObject& alert, const SortKey& sort) {
  const HValue value = alert.GetProperty(sort.key);
  return value.IsEmpty() && sort.fallback ? alert.GetProperty(sort.fallback) : value;
}

bool StandsBefore(const HValue& a, const HValue& b) {
  if (a.IsEmpty() || b.IsEmpty()) return !a.IsEmpty();
  if (a.GetType() == HValue::kTimeStamp) return a.GetLong() > b.GetLong();
  return a.GetString().CompareNoCase(b.GetString()) > 0;
}

void Sort(std::vector<HObject*>& alerts, const SortKey* sort) {
  if (!sort) return;
  std::ranges::stable_sort(alerts, StandsBefore,
                           [sort](HObject* alert) { return GetSortValue(*alert, *sort); });
}

int32_t GetStoredRowLimit() {
  constexpr int32_t kDefault = 5;
  HObject* top_page = notify::FindPersonal({"TopPage"});
  const HValue rows = top_page ? top_page->GetProperty("NotifyRows") : HValue();
  return rows.IsEmpty() ? kDefault : rows.GetLong();
}

template <class List>
List& GetListOf(const HString& application) {
  List& list = GetPageState<List>();
  list.SetApplication(application);
  return list;
}

}  // namespace

void HPrivateAlerts::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "Sort")) {
    SetSort(value.GetString());
  } else {
    HRowList::SetProperty(name, value);
  }
}

void HPrivateAlerts::SetApplication(const HString& name) {
  application_ = name;
  Clear();
}

void HPrivateAlerts::SetSort(const HString& key) {
  if (!IsSameName(key, sort_)) Clear();
  sort_ = key;
}

std::vector<HObject*> HPrivateAlerts::Load() {
  if (!IsCurrentUserLoggedIn()) return {};
  std::vector<HObject*> alerts = notify::ListPrivateAlerts(application_);
  Sort(alerts, FindNamed(kAlertSorts, sort_.View()));
  return alerts;
}

void HPrivateExternalAlerts::SetProperty(const char* name, const HValue& value) {
  if (FindNamed(kExternalSorts, value.View())) {
    SetSort(value.GetString());
  } else {
    HPrivateAlerts::SetProperty(name, value);
  }
}

std::vector<HObject*> HPrivateExternalAlerts::Load() {
  constexpr int32_t kMostRows = 100;
  constexpr size_t kLookedAt = 499;
  if (!IsCurrentUserLoggedIn()) return {};
  const int32_t rows = std::clamp(GetRowLimit().value_or(GetStoredRowLimit()), 0, kMostRows);
  std::vector<HObject*> unread;
  for (HObject* entry : notify::ListExternalNotifys(application_, kLookedAt)) {
    const HValue index = static_cast<int32_t>(unread.size());
    if (index.GetLong() == rows) break;
    if (HasFlag(*entry, "Read")) continue;
    // Even a write that changes nothing would have the store committed.
    if (entry->GetProperty("Index") != index) entry->SetProperty("Index", index);
    unread.push_back(entry);
  }
  Sort(unread, FindNamed(kExternalSorts, sort_.View()));
  return unread;
}

HPrivateAlerts& GetPrivateAlerts(const HString& application) {
  return GetListOf<HPrivateAlerts>(application);
}

HPrivateExternalAlerts& GetPrivateExternalAlerts(const HString& application) {
  return GetListOf<HPrivateExternalAlerts>(application);
}
