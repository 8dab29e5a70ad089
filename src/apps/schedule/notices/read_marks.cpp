#include "apps/schedule/notices/read_marks.h"

#include "apps/notify/stamps.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/users/membership.h"
#include "objectdb/trees/large_record.h"
#include "server/arguments.h"
#include "server/relations.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace schedule;

namespace {

constexpr char kNotices[] = "NotifyEvents";
constexpr char kNoticeReadTimes[] = "Read";
constexpr char kEventReadTimes[] = "EventReadTimes";
constexpr int32_t kDaysToLookAhead = 61;

bool IsAbout(HObject& notice, uint32_t event_id) {
  return notice.GetProperty(kNoticeEventId).GetDWord() == event_id;
}

// The event's id, and those of its fellow candidates.
Ids ListIdsReadTogether(const HDate& day, uint32_t event_id) {
  Ids ids = {event_id};
  if (const std::optional<ScheduledEvent> found = CalendarLogic::FindEvent(day, event_id)) {
    for (const HCalendarEvent* candidate : CalendarLogic::GetTemporaryEvents(*found->event)) {
      ids.push_back(candidate->GetOID());
    }
  }
  return ids;
}

}  // namespace

namespace CalendarLogic {

void SetEventReadTime(const HDate& day, uint32_t event_id) {
  if (FindLoginId() == 0) return;
  HRecord& times = GetOrCreateChild<HBTreeRecord>(GetPersonalCalendar(), kEventReadTimes);
  for (const uint32_t id : ListIdsReadTogether(day, event_id)) times.SetValueAt(id, GetNow());
}

bool RemoveEventReadTimes(const HDate& day, uint32_t event_id) {
  HRecord* times = GetEventReadTimes();
  if (!times) return false;
  for (const uint32_t id : ListIdsReadTogether(day, event_id)) times->RemoveValueAt(id);
  return true;
}

HValue GetEventReadTime(uint32_t event_id) {
  HRecord* times = GetEventReadTimes();
  return times ? times->GetValueAt(event_id) : HValue();
}

HRecord* GetEventReadTimes() { return AsRecord(FindPersonalChild(kEventReadTimes)); }

uint32_t GetNotifyId(const HDate& day, uint32_t event_id) {
  if (!day.IsValid() || event_id == 0) return 0;
  HListWalk notices(FindNotices(FindUserObject(FindLoginId())));
  while (HObject* notice = notices.Next()) {
    if (IsAbout(*notice, event_id) && notice->GetProperty(kNoticeDay).GetDate() == day) {
      return notice->GetOID();
    }
  }
  return 0;
}

uint32_t ReadNotifyEvent(uint32_t event_id) {
  return event_id != 0 ? MarkEventNoticeRead(FindUserObject(FindLoginId()), event_id) : 0;
}

void MarkNotifyRead(uint32_t notice_id) {
  GetOrCreateChild<HRecord>(GetPersonalCalendar(), kNoticeReadTimes)
      .SetValueAt(notice_id, GetNow());
}

uint32_t MarkEventNoticeRead(HObject* user_object, uint32_t event_id) {
  const HObject* notice = FindNotifyEntry(FindNotices(user_object), event_id);
  if (!notice) return 0;
  MarkNotifyRead(notice->GetOID());
  return notice->GetOID();
}

void DropOwnEventNotice(uint32_t event_id) { ReadNotifyEvent(event_id); }

HObject* FindNotifyEntry(HCollection* notices, uint32_t event_id) {
  for (HListWalk walk(notices); HObject* notice = walk.Next();) {
    if (IsAbout(*notice, event_id)) return notice;
  }
  return nullptr;
}

void RecycleOldNotifyEntries(HCollection& notices, HCollection& spare) {
  const HDate yesterday = DayBefore(GetToday());
  while (HObject* notice = notices.GetHead()) {
    if (notice->GetProperty(kNoticeDay).GetDate() >= yesterday || !notices.RemoveHead()) return;
    spare.Add(notice);
  }
}

bool ClearUserEventNotices(uint32_t user_id, uint32_t event_id, HSQLiteDatabase& store) {
  if (user_id == 0 || event_id == 0) return false;
  HTarget* personal = GetUserPersonalCalendar(user_id, store);
  if (!personal) return true;
  for (HListWalk notices(FindNotices(FindUserObject(user_id))); HObject* notice = notices.Next();) {
    if (!IsAbout(*notice, event_id)) continue;
    GetOrCreateChild<HRecord>(*personal, kNoticeReadTimes).SetValueAt(notice->GetOID(), GetNow());
  }
  RecycleFollowNotices(*personal, event_id);
  return true;
}

std::optional<ScheduledEvent> FindFirstOccurrence(uint32_t event_id, const EventTimes& when) {
  const HDate first = when.GetFirstDay();
  const HDate today = GetToday();
  const HDate from = first < today && today <= when.GetLastDay() ? today : first;
  std::optional<ScheduledEvent> found = FindEventFrom(from, event_id);
  if (!found && from != first && when.series && when.series->limit.IsValid()) {
    if (!first.IsValid()) throw HServerException(kErrorBadTime);
    found = FindEventFrom(first, event_id);
  }
  SetFirstDate(found ? found->day : first);
  return found;
}

}  // namespace CalendarLogic

namespace schedule {

HCollection* FindNotices(HObject* user_object) {
  return FindRelated<HCollection>(user_object, kNotices);
}

HCollection& GetNotices(HObject& user_object) {
  return *AsCollection(GetOrCreateRelation(&user_object, kNotices, kOneToMany, "Profile",
                                           HCalendarNotifyList::kClassName));
}

HValue GetNoticeReadTime(uint32_t notice_id) {
  HRecord* times = AsRecord(CalendarLogic::FindPersonalChild(kNoticeReadTimes));
  return times ? times->GetValueAt(notice_id) : HValue();
}

bool HasReadEventSince(uint32_t event_id, const HValue& time) {
  return notify::IsReadSince(CalendarLogic::GetEventReadTime(event_id), time);
}

bool IsOutOfDate(HObject& notice) {
  constexpr int64_t kYear = 365 * 24 * 60 * 60;
  return notice.GetProperty(kNoticeDay).GetDate() < GetToday() &&
         notify::GetAge(notice, "MTime") >= kYear;
}

void SetFirstDate(const HDate& day) { HCGIArgs::GetInstance().SetValue("FirstDate", day); }

std::optional<ScheduledEvent> FindEventFrom(const HDate& day, uint32_t event_id) {
  HCalendarEvent* event = CalendarLogic::FindStoredEvent(event_id);
  if (!event || !day.IsValid()) return std::nullopt;
  if (const auto found = CalendarLogic::FindEvent(day, event_id)) return found;
  HSharedCalendarMap& calendar = CalendarLogic::GetSharedCalendarMap();
  if (const auto series = calendar.GetSeries().Find(HDate(), event_id)) {
    const HDate next = series->FindDayFrom(day, event);
    return next.IsValid() ? std::optional<ScheduledEvent>({*series, next, event}) : std::nullopt;
  }
  for (const HDate next : Days(DayAfter(day), DaysLater(day, kDaysToLookAhead))) {
    if (const auto found = CalendarLogic::FindEvent(next, event_id)) return found;
  }
  return std::nullopt;
}

}  // namespace schedule
