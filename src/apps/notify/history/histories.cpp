#include "apps/notify/history/histories.h"

#include <algorithm>

#include "apps/notify/notifications/external.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/storage.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"

using namespace notify;

namespace {

constexpr char kNotice[] = "Notice";
constexpr char kMention[] = "Mention";
constexpr char kHistories[] = "Histories";

struct BuilderPlace {
  Application application;
  HistoryBuilder Row::*builder = &Row::add_history;
};

constexpr Named<BuilderPlace> kBuilders[] = {
    {"CalendarMemo", {Application::kPhoneMemo}},
    {"WorkFlow", {Application::kWorkFlow}},
    {"Message", {Application::kMessage}},
    {"Mail", {Application::kMail}},
    {"Report", {Application::kReport}},
    {"Forum", {Application::kForum}},
    {"File", {Application::kFile}},
    {"Calendar", {Application::kSchedule}},
    {"CalendarFollow", {Application::kSchedule, &Row::add_follow_history}},
    {"Project", {Application::kProject}},
    {"Notify", {Application::kExternal}},
    {"Library", {Application::kLibrary}},
};

HTarget& OpenOwner(const char* name) {
  if (!IsCurrentUserLoggedIn()) throw HServerException(kErrorNobodyLoggedIn);
  return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), name);
}

HNoticeHistoryList& OpenHistory(const char* owner_name) {
  HTarget& owner = OpenOwner(owner_name);
  auto* list = dynamic_cast<HNoticeHistoryList*>(
      GetOrCreateObject(&owner, kHistories, kAnyView, HNoticeHistoryList::kClassName));
  if (!list) throw HServerException(kErrorObjectMissing);
  list->OpenRemovedList(owner);
  const HValue limit = owner.GetProperty("Limit");
  list->SetProperty("Limit", limit.IsEmpty() ? HValue(HNoticeHistoryList::kDefaultLimit) : limit);
  return *list;
}

bool HasMentionHistoryAt(int32_t time, std::initializer_list<NotificationId> ids) {
  for (HObject* entry : ListEntriesBackward(FindPersonal({kMention, kHistories}))) {
    const int32_t entry_time = GetSeconds(*entry, "HistoryTimeStamp");
    if (entry_time < time) break;
    if (entry_time == time && MatchNotificationIds(*entry, ids)) return true;
  }
  return false;
}

bool RemoveEntries(HCollection& list, std::span<const uint32_t> ids) {
  return std::ranges::all_of(ids, [&list](uint32_t id) { return RemoveHistoryEntry(list, id); });
}

}  // namespace

HContainerList& GetHistoryList(const HString& name) {
  return IsSameName(name, kNotice) ? OpenHistory(kNotice)
                                   : GetOrCreateChild<HContainerList>(OpenOwner(name), kHistories);
}

bool IsNoticeHistoryList(HObject* list) { return dynamic_cast<HNoticeHistoryList*>(list); }

HNoticeHistory* AddNoticeHistory(const HString& application, const OpenedItem& item) {
  HContainerList& list = GetHistoryList(kNotice);
  if (const BuilderPlace* place = FindNamed(kBuilders, application.View())) {
    const HistoryBuilder builder = GetRow(place->application).*place->builder;
    return builder ? builder(static_cast<HNoticeHistoryList&>(list), item) : nullptr;
  }
  HPersist* entry = NewObjectLike(HNoticeHistory::kClassName, &list);
  return list.Add(entry) ? static_cast<HNoticeHistory*>(entry) : nullptr;
}

HNoticeHistory* AddNotifyHistory(HNoticeHistoryList& list, const OpenedItem& item) {
  HTarget* received = FindExternalNotify(item.id);
  if (!received) return nullptr;
  const Person sender{.name = received->GetProperty("Name").GetString()};
  HNoticeHistory& entry = list.AddHistory({.type = HistoryDataType::kNotify,
                                           .oid = item.id,
                                           .subject = received->GetProperty("Subject").GetString(),
                                           .data = received->GetProperty("Data").GetString(),
                                           .event_time = received->GetProperty("MTime"),
                                           .creation_time = received->GetProperty("CTime"),
                                           .creator = sender,
                                           .modifier = sender,
                                           .operation = HistoryOperation::kExternal});
  CopyParameters(*received, {"AppName"}, entry);
  entry.SetProperty("UniqueID", received->GetProperty("AppUniqueID"));
  CopyParameters(*received, {"Key", "URL", "IconURL", "Type"}, entry);
  entry.SetProperty("NID", item.id);
  return &entry;
}

HNoticeHistoryList& GetMentionHistoryList() {
  HNoticeHistoryList& list = OpenHistory(kMention);
  list.SetProperty("CanOverlap", true);
  return list;
}

bool HasForumHistoryAt(uint32_t entry_id, int32_t time) {
  return HasMentionHistoryAt(time, {{"BID", entry_id}});
}

bool HasMessageHistoryAt(uint32_t database_id, uint32_t message_id, int32_t time) {
  return HasMentionHistoryAt(time, {{"mDBID", database_id}, {"mDID", message_id}});
}

bool RemoveHistoryEntry(HCollection& list, uint32_t id) {
  return list.ContainsOID(id) && list.RemoveByOID(id);
}

bool RemoveNoticeHistories(std::span<const uint32_t> ids) {
  return RemoveEntries(GetHistoryList(kNotice), ids);
}

bool RemoveHistoryEntries(std::span<const uint32_t> ids) {
  return RemoveEntries(GetMentionHistoryList(), ids);
}

HistoryRecord notify::DescribeNotification(HObject& notification, HistoryDataType type,
                                           uint32_t oid) {
  return {.type = type,
          .oid = oid,
          .subject = notification.GetProperty("Subject").GetString(),
          .data = notification.GetProperty("Data").GetString(),
          .event_time = notification.GetProperty("MTime"),
          .creation_time = notification.GetProperty("CTime"),
          .creator = GetPerson(notification, "CreatorID", "Creator"),
          .modifier = GetPerson(notification, "ModifierID", "Modifier"),
          .operation = HistoryOperation::kChanged};
}

void notify::CopyParameters(HObject& from, std::initializer_list<const char*> names,
                            HNoticeHistory& entry) {
  for (const char* name : names) entry.SetProperty(name, from.GetProperty(name));
}
