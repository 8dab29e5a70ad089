/*
 * Keeps the current user's notifications from other applications as entries that are recycled
 * between two lists. Storing runs the cleanup first, looks for an entry with the same key, takes a
 * spare or new one if there is none, and then files and fills it. Lookups by key, time or
 * application go through relations, while a lookup by id searches the list in use. Removing an
 * entry moves it to the waiting list, and the next store that needs an entry takes the head of
 * that list.
 */
#include "apps/notify/notifications/external.h"

#include <algorithm>

#include "apps/notify/notifications/external_settings.h"
#include "apps/notify/stamps.h"
#include "apps/notify/storage.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

using namespace notify;

namespace {

constexpr char kRoot[] = "ExternalNotify";
constexpr char kEntries[] = "Notifys";
constexpr char kApplications[] = "Applications";
// The relations have the same name on both sides.
constexpr char kByKey[] = "NamedNotifys";
constexpr char kByTime[] = "NewNotifys";
constexpr char kOfApplication[] = "AppNewNotifys";

// Creates the root when it is missing, so the paths that write use it, while the lookups start
// from FindPersonal instead.
HTarget& GetRoot() { return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kRoot); }
HContainerList& GetEntries() { return GetOrCreateChild<HContainerList>(GetRoot(), kEntries); }
HContainerList& GetOldEntries() {
  return GetOrCreateChild<HContainerList>(GetRoot(), "OldNotifys");
}

HObject* FindRelation(HObject* owner, const char* name) {
  HTarget* target = AsTarget(owner);
  return target ? target->GetRelation(name) : nullptr;
}

void RequireDone(bool done) {
  if (!done) throw HServerException(kErrorCannotMakeObject);
}

// The unique id wins over the link. Without one, "page?id=7#c2" gives "page?id=7", so links to
// different places of one page count as the same item.
HString GetItemOfKey(const HString& unique_id, const HString& url) {
  return unique_id.IsEmpty() ? url.SpanExcluding("#") : unique_id;
}

HTarget& TakeEntry() {
  HObject* spare = GetOldEntries().GetHead();
  if (!spare) return AddMember(GetEntries());
  RequireDone(MoveToList(*spare, GetOldEntries(), GetEntries()));
  return RequireClass<HTarget>(spare);
}

HTarget& OpenApplication(const HString& name) {
  HTarget& application = GetOrCreateEntry(
      GetOrCreateMap(GetRoot(), kApplications, HUniqueStringMap::kClassName), name);
  if (!HasValue(application, "Name")) application.SetProperty("Name", name);
  return application;
}

// As each relation bears the same name on the entry's side, the entry can leave all three without
// a search for its owners.
void Unfile(HTarget& entry) {
  for (const char* relation : {kByKey, kByTime, kOfApplication}) entry.RemoveRelation(relation);
}

// Expects an entry that stands in none of the three relations. Each failed Add throws, so no
// caller goes on with an entry that cannot be found by key or time.
void File(HTarget& entry, const HString& key, const ExternalNotifyData& data) {
  const HValue arrival = HValue::TimeStamp(data.receive_time);
  HTarget& application = OpenApplication(data.app_name);
  HMap& by_key =
      GetOrCreateMapRelation(GetRoot(), kByKey, kByKey, HUniqueStringRelation::kClassName);
  RequireDone(by_key.Add(key, &entry));
  // The same arrival time files the entry twice: among all entries below the root, and among those
  // of its application.
  for (const auto& [owner, relation] :
       {std::pair{&GetRoot(), kByTime}, std::pair{&application, kOfApplication}}) {
    HMap& by_time =
        GetOrCreateMapRelation(*owner, relation, relation, HTimeStampRelation::kClassName);
    RequireDone(by_time.Add(arrival, &entry));
  }
}

void Fill(HTarget& entry, const HString& key, const ExternalNotifyData& data) {
  // A recycled or replaced entry may still carry properties that are not set below, such as
  // "Read", so everything is cleared first.
  entry.RemoveAllProperties();
  entry.SetProperty("AppName", data.app_name);
  entry.SetProperty("AppVer", data.app_version);
  entry.SetProperty("AppUniqueID", data.unique_id);
  entry.SetProperty("URL", data.url);
  entry.SetProperty("Name", data.sender);
  entry.SetProperty("Subject", data.subject);
  entry.SetProperty("Data", data.data);
  entry.SetPropertyTimeStamp("CTime", data.time);
  entry.SetPropertyTimeStamp("MTime", data.time);
  entry.SetPropertyTimeStamp("RTime", data.receive_time);
  entry.SetProperty("IconURL", data.icon_url);
  entry.SetProperty("Delay", data.delay);
  entry.SetProperty("Key", key);
}

// The oldest entries that the cleanup may take.
std::vector<HObject*> ListExpired() {
  constexpr int32_t kAlwaysKept = 999;
  constexpr int32_t kMostAtOnce = 10;
  HObject* by_time = GetRoot().GetRelation(kByTime);
  // With a "Count" of 1004 the excess is 5, so at most the five oldest are looked at. Cleanup
  // therefore never takes the number below 999, however old the entries are.
  const int32_t excess = by_time ? by_time->GetProperty("Count").GetLong() - kAlwaysKept : 0;
  if (excess <= 0) return {};

  const int64_t midnight = HDateTime(GetCurrentSystem().GetRequestDate(), HTime(0, 0)).GetTime();
  // Whole days count back from today's midnight: on the 10th, with 5 days, the limit is the start
  // of the 5th, and entries that arrived on the 5th stay. The product is taken in 64 bits because
  // the user's number of days has no upper bound here.
  const int64_t limit = midnight - int64_t{GetNotifySaveDays()} * kSecondsPerDay;
  std::vector<HObject*> oldest =
      ListEntries(by_time, static_cast<size_t>(std::min(excess, kMostAtOnce)));
  std::erase_if(oldest, [limit](HObject* entry) { return GetSeconds(*entry, "RTime") >= limit; });
  return oldest;
}

}  // namespace

uint32_t StoreExternalNotify(const ExternalNotifyData& data) {
  // This has to come before the lookup, since it could otherwise recycle the very entry that was
  // found.
  CleanUpExternalNotifys();
  const HString item = GetItemOfKey(data.unique_id, data.url);
  RequireDone(!data.app_name.IsEmpty() && !item.IsEmpty());
  const HString key = data.app_name + "-" + item;

  HTarget* entry = FindNamedNotify(key);
  // An equal time also counts as not newer, so a notification that comes twice leaves the entry
  // and its place unchanged.
  if (entry && GetSeconds(*entry, "CTime") >= data.time) return entry->GetOID();
  if (!entry) entry = &TakeEntry();
  // A replaced entry still stands under its old key and arrival time, and has to leave them before
  // it is filed anew.
  Unfile(*entry);
  File(*entry, key, data);
  Fill(*entry, key, data);
  return entry->GetOID();
}

HTarget* FindExternalNotify(uint32_t id) {
  return FindMember<HTarget>(FindPersonal({kRoot, kEntries}), id);
}

HTarget* FindNamedNotify(const HString& key) {
  return FindEntry(AsMap(FindRelation(FindPersonal({kRoot}), kByKey)), key);
}

HTarget* FindNewNotify(int32_t receive_time, int32_t position) {
  for (HObject* entry : ListEntries(FindRelation(FindPersonal({kRoot}), kByTime))) {
    // The position only counts down on entries of the wanted time. For arrivals 50, 60, 60 and
    // position 1 at time 60, the first 60 lowers it to 0 and the second is returned.
    if (GetSeconds(*entry, "RTime") == receive_time && position-- == 0) return AsTarget(entry);
  }
  return nullptr;
}

NotifyKeyParts GetNotifyKeyParts(HObject& entry) {
  const auto text = [&entry](const char* key) { return entry.GetProperty(key).GetString(); };
  return {text("AppName"), GetItemOfKey(text("AppUniqueID"), text("URL"))};
}

void RemoveExternalNotify(HTarget& entry) {
  // Moving comes first, so an entry that is not in use is refused before its relations or
  // properties are touched.
  if (!MoveToList(entry, GetEntries(), GetOldEntries())) throw HServerException(kErrorInternal);
  Unfile(entry);
  entry.RemoveAllProperties();
}

int32_t CleanUpExternalNotifys() {
  constexpr char kLastTime[] = "CleanUpTime";
  constexpr int32_t kPauseSeconds = 300;
  if (GetAge(GetRoot(), kLastTime) < kPauseSeconds) return 0;
  // The expired entries are collected before the loop, because each removal changes the relation
  // they were read from.
  const std::vector<HObject*> expired = ListExpired();
  for (HObject* entry : expired) RemoveExternalNotify(*AsTarget(entry));
  // The time is set even when nothing was removed, which starts the next pause. An exception above
  // leaves it as it was, so the next call tries again.
  GetRoot().SetProperty(kLastTime, GetNow());
  return static_cast<int32_t>(expired.size());
}

std::vector<HObject*> notify::ListExternalNotifys(const HString& application, size_t limit) {
  if (application.IsEmpty()) {
    return ListEntriesBackward(FindRelation(FindPersonal({kRoot}), kByTime), limit);
  }
  HTarget* owner = FindEntry(AsMap(FindPersonal({kRoot, kApplications})), application);
  return ListEntriesBackward(FindRelation(owner, kOfApplication), limit);
}
