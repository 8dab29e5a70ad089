#include "apps/schedule/notices/notification_rows.h"

#include "apps/comments/follows.h"
#include "apps/notify/history/histories.h"
#include "apps/schedule/access.h"
#include "apps/schedule/calendar/calendar_wrapper.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/schedule/people/phone_memos.h"
#include "objectdb/model/property_text.h"
#include "system/login_user.h"

using namespace schedule;

namespace {

using Operation = HistoryOperation;

// By the "Type" of follow notices and notifications, and by that of the desktop's notices.
constexpr Named<Operation> kAlertOperations[] = {
    {kEntryType, Operation::kAdded},      {"event_modify", Operation::kChanged},
    {kDeleteType, Operation::kDeleted},   {"event_fix", Operation::kFixed},
    {kFollowType, Operation::kCommented},
};
constexpr Named<Operation> kNoticeOperations[] = {
    {"Modify", Operation::kChanged}, {"Delete", Operation::kDeleted}, {"Fix", Operation::kFixed}};

Operation GetOperation(std::span<const Named<Operation>> table, HObject& notice, Operation other) {
  const Operation* operation = FindNamed(table, GetText(notice, "Type"));
  return operation ? *operation : other;
}

// "6/3 TITLE", or for today "9:05 TITLE".
HString MakeSubject(const HDate& day, const HValue& start, const HString& title) {
  if (day != GetToday()) return HString::Formatted("%d/%d %s", day.month, day.day, title);
  const HTime time = start.GetTime();  // also of a series, whose start is a time alone
  return time.IsValid() ? HString::Formatted("%d:%02d %s", time.hour, time.minute, title) : title;
}

HString MakeSubject(HObject& notice) {
  return MakeSubject(notice.GetProperty(kNoticeDay).GetDate(), notice.GetProperty("SetTime"),
                     GetText(notice, "Title"));
}

// The event of a notice as it is now, if the user may still be told of that.
std::optional<ScheduledEvent> FindEventToDescribe(HObject& notice) {
  using CalendarLogicAccess::Detail;
  const std::optional<ScheduledEvent> event = CalendarLogic::LocateEvent(
      notice.GetProperty(kNoticeDay).GetDate(), GetId(notice, kNoticeEventId));
  const bool may_be_told = event && CalendarLogicAccess::MayBeTold(*event->event, Detail::kTexts);
  return may_be_told ? event : std::nullopt;
}

// Only a follow tells of its event as that is now.
std::optional<ScheduledEvent> FindFollowedEvent(HObject& notice) {
  return HasType(notice, kFollowType) ? FindEventToDescribe(notice) : std::nullopt;
}

HNoticeHistory* AddMemo(HNoticeHistoryList& list, uint32_t memo_id) {
  HObject* memo = FindOwnMemo(memo_id);
  if (!memo) return nullptr;
  return &list.AddHistory({.type = HistoryDataType::kCalendarMemo,
                           .oid = memo_id,
                           .subject = GetText(*memo, "Whom"),
                           .data = GetText(*memo, "Request"),
                           .creation_time = memo->GetProperty("CTime"),
                           .creator = notify::GetPerson(*memo, "UID", "Writer"),
                           .modifier = notify::GetActingPerson(),
                           .operation = Operation::kChanged});
}

}  // namespace

bool IsScheduleNotificationValid(HObject& notification) {
  if (IsOutOfDate(notification)) return false;
  if (HasType(notification, kDeleteType)) return true;
  const uint32_t event_id = GetId(notification, kNoticeEventId);
  HCalendarEvent* event = CalendarLogic::FindStoredEvent(event_id);
  if (!event || CalendarLogicAccess::IsHiddenFrom(*event)) return false;
  if (HasType(notification, kFollowType)) {
    HObject* thread = ResolveEventFollow(*event);
    if (!thread || !FindFollow(*thread, GetId(notification, "FID"))) return false;
  }
  const HValue time = notification.GetProperty("MTime");
  return time.IsEmpty() || !HasReadEventSince(event_id, time);
}

bool IsPhoneMemoNotificationValid(HObject& notification) {
  HObject* memo = FindOwnMemo(GetId(notification, "MID"));
  return memo && memo->GetProperty(kMemoIsRead).GetLong() != 1;
}

HNoticeHistory* AddScheduleNotificationHistory(HObject& notification) {
  const std::optional<ScheduledEvent> event = FindFollowedEvent(notification);
  HistoryRecord record = notify::DescribeNotification(notification, HistoryDataType::kCalendar,
                                                      GetId(notification, kNoticeEventId));
  record.subject = event ? event->event->GetTitle() : GetText(notification, "Title");
  record.id2 = GetId(notification, "FID");
  record.operation = GetOperation(kAlertOperations, notification, Operation::kChanged);
  HNoticeHistory& history = GetMentionHistoryList().AddHistory(record);
  notify::CopyParameters(notification, {kNoticeEventId, kNoticeDay, "FNUM"}, history);
  if (event) history.SetPropertyDate(kNoticeDay, event->day);
  return &history;
}

HNoticeHistory* AddPhoneMemoNotificationHistory(HObject& notification) {
  return AddMemo(GetMentionHistoryList(), GetId(notification, "MID"));
}

HNoticeHistory* AddCalendarHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  HObject* notice =
      FindMember(FindNotices(CalendarLogic::FindUserObject(FindLoginId())), item.third_id);
  if (!notice) return nullptr;
  const HValue time = notice->GetProperty("TimeStamp");
  if (notify::IsReadSince(GetNoticeReadTime(item.third_id), time)) return nullptr;

  HistoryRecord record = {.type = HistoryDataType::kCalendar,
                          .oid = item.id,
                          .subject = MakeSubject(*notice) + (GetId(*notice, "Regular") ? "*" : ""),
                          .event_time = time,
                          .modifier = notify::GetPerson(*notice, "MID", "User"),
                          .id1 = item.second_id,
                          .operation = GetOperation(kNoticeOperations, *notice, Operation::kAdded)};
  if (const std::optional<ScheduledEvent> event = FindEventToDescribe(*notice)) {
    record.creation_time = event->event->GetProperty("CTime");
    record.creator = notify::GetPerson(*event->event, "UID", "Creator");
  }
  return &list.AddHistory(record);
}

HNoticeHistory* AddCalendarFollowHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  HObject* notice = FindMember(FindFollowNotices(), item.third_id);
  if (!notice) return nullptr;
  const std::optional<ScheduledEvent> event = FindFollowedEvent(*notice);
  const HValue time = notice->GetProperty("TimeStamp");
  const notify::Person actor = {0, GetText(*notice, "User")};
  const Operation operation = GetOperation(kAlertOperations, *notice, Operation::kCommented);
  HNoticeHistory& history =
      list.AddHistory({.type = HistoryDataType::kCalendar,
                       .oid = item.id,
                       .subject = event ? MakeSubject(event->day, GetStartValue(event->entry),
                                                      event->event->GetTitle())
                                        : MakeSubject(*notice),
                       .data = GetText(*notice, "Data"),
                       .event_time = time,
                       .creation_time = time,
                       .creator = actor,
                       .modifier = actor,
                       .id1 = item.second_id,
                       .operation = operation});
  history.RemoveProperty("NID");
  if (operation != Operation::kCommented) {
    notify::CopyParameters(*notice, {"EndTime", "Regular", "Banner", "Temporary", "Type"}, history);
  }
  return &history;
}

HNoticeHistory* AddCalendarMemoHistory(HNoticeHistoryList& list, const notify::OpenedItem& item) {
  return AddMemo(list, item.id);
}

void schedule::FillNotificationRows() {
  notify::Row& events = notify::GetRow(notify::Application::kSchedule);
  events = {.is_valid = IsScheduleNotificationValid,
            .add_notification_history = AddScheduleNotificationHistory,
            .add_history = AddCalendarHistory,
            .add_follow_history = AddCalendarFollowHistory};
  CalendarLogic::RegisterAlertHandlers(events.spool);
  notify::GetRow(notify::Application::kPhoneMemo) = {
      .is_valid = IsPhoneMemoNotificationValid,
      .add_notification_history = AddPhoneMemoNotificationHistory,
      .add_history = AddCalendarMemoHistory};
}
