/*
 * Turns alerts about events into the login user's follow notices and keeps those current. An alert
 * goes from its handler through Receive, which reads its lines and drops what is unusable or
 * already told, to a Record function or TerminateFollowNotice. These turn away alerts older than
 * the notice, prune, and then write or withdraw. Pruning can clear a notice and move it to the
 * spares, so a notice found before it must be sought again afterwards.
 */
#include "apps/schedule/notices/follow_notices.h"

#include <algorithm>
#include <functional>

#include "apps/comments/follows.h"
#include "apps/notify/notifications/registry.h"
#include "apps/schedule/access.h"
#include "apps/schedule/calendar/calendar_wrapper.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/notices/follow_notice_list.h"
#include "apps/schedule/notices/read_marks.h"
#include "apps/users/membership.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"

using namespace schedule;

namespace {

// The container owns the notice objects. The two relations below only refer to them and tell which
// are in use and which are free to be filled again.
constexpr char kItems[] = "FollowNotifyItems";
constexpr char kInUse[] = "FollowNotifyEvents";
constexpr char kSpare[] = "FollowNotifyRecycles";
constexpr char kType[] = "Type";
// The two times serve different ends. This one is the alert's and decides which of two alerts is
// newer; the change time is that of the news itself and is compared with when the user last read
// the event.
constexpr char kAlertTime[] = "TimeStamp";
constexpr char kChangeTime[] = "MTime";

uint32_t GetEventId(HObject& notice) { return notice.GetProperty(kNoticeEventId).GetDWord(); }

bool IsFollow(HObject& notice) { return HasType(notice, kFollowType); }

HCollection& GetRelation(HObject& personal_calendar, const char* name) {
  return *AsCollection(GetOrCreateRelation(&personal_calendar, name, kOneToMany, "Personal",
                                           HRelationList::kClassName));
}

// Clears the notices that match and moves them to the spares instead of destroying them. They are
// collected first, because removing one during the walk would change the list being walked.
void Recycle(HCollection& notices, HCollection& spare, const std::function<bool(HObject&)>& goes) {
  std::vector<HObject*> leaving;
  for (HListWalk walk(&notices); HObject* notice = walk.Next();) {
    if (goes(*notice)) leaving.push_back(notice);
  }
  for (HObject* notice : leaving) {
    notice->RemoveAllProperties();
    notices.RemoveByOID(notice->GetOID());
    spare.Add(notice);
  }
}

}  // namespace

bool schedule::HasType(HObject& notice, const char* type) {
  return IsSameName(notice.GetProperty(kType).GetString(), type);
}

// Null for a user who has no container of notices yet. Reading thus does not create one; the
// functions that write do.
HCollection* schedule::FindFollowNotices() {
  if (!CalendarLogic::FindPersonalChild(kItems)) return nullptr;
  return FindRelated<HCollection>(&CalendarLogic::GetPersonalCalendar(), kInUse);
}

void schedule::RecycleFollowNotices(HObject& personal_calendar, uint32_t event_id) {
  GetOrCreateChild<HContainerList>(personal_calendar, kItems);
  Recycle(GetRelation(personal_calendar, kInUse), GetRelation(personal_calendar, kSpare),
          [&](HObject& notice) { return GetEventId(notice) == event_id; });
}

namespace CalendarLogic {
namespace {

// The text of a removed follow must not stay in the notice that tells of it.
void ForgetFollow(uint32_t event_id, const HValue& written) {
  HObject* notice = written.IsEmpty() ? nullptr : FindFollowNotice(event_id);
  // The times must be equal: if the notice has since come to tell of another follow, or of a
  // change to the event, it stays.
  if (notice && IsFollow(*notice) && notice->GetProperty(kChangeTime) == written) {
    RecycleFollowNotices(GetPersonalCalendar(), event_id);
  }
}

// Whether the notice of a fellow candidate tells this news already. The removal of a follow is
// announced under all of them, because the follow may have been announced under any.
bool IsToldByFellow(const HInternalAlertData& record) {
  // A follow is measured by its own time, other news by the event's last change. Say a follow of
  // time 1000 is announced under candidates A and B: for A no fellow has a notice yet, so it is
  // recorded; for B the notice of A has 1000, which is not older, so B is passed over.
  HCalendarEvent* event = FindStoredEvent(record.GetItemID());
  if (!event) return false;
  const int32_t time = IsSameName(record.event, kFollowType)
                           ? record.modification_time
                           : notify::ToSeconds(notify::GetChangeTime(*event));
  return std::ranges::any_of(GetTemporaryEvents(*event), [&](HCalendarEvent* candidate) {
    HObject* notice = candidate != event ? FindFollowNotice(candidate->GetOID()) : nullptr;
    return notice && notify::GetSeconds(*notice, kChangeTime) >= time;
  });
}

// The answer is true in every case, also for an alert without a valid day or event id, which
// changes nothing.
bool Receive(const HInternalAlertData& record, void (*take)(const ReceivedAlert&)) {
  const HDate day = HValue::FromText(record.GetLine(kDayLine)).GetDate();
  HValue time = HValue::FromText(record.GetLine(kTimeLine));
  // Anything that is not a time stamp counts as no time. TerminateFollowNotice relies on this to
  // tell an alert that has no time.
  if (time.GetType() != HValue::kTimeStamp) time.Clear();
  if (!day.IsValid() || record.GetItemID() == 0) return true;
  const HValue removed_follow_time = HValue::FromText(record.GetLine(kRemovedFollowLine));
  // This must come before the question about fellow candidates, whose early return would otherwise
  // leave the removed text in this event's notice.
  ForgetFollow(record.GetItemID(), removed_follow_time);
  if (!removed_follow_time.IsEmpty() && IsToldByFellow(record)) return true;
  take({record, record.GetItemID(), day, time});
  return true;
}

// A time that is still to come is a clock's fault: it makes nothing newer, and no alert outdated.
bool IsOutdated(const ReceivedAlert& alert) {
  HObject* notice = FindFollowNotice(alert.event_id);
  const int32_t now = GetCurrentSystem().GetRequestTime();
  // Ages are compared, not times. A notice whose alert is 10 seconds old outdates an alert of 30
  // seconds ago, while one of equal age lets the alert through.
  const int32_t time = alert.time.GetLong();
  return notice && !IsStillToCome(time, now) &&
         notify::GetAge(*notice, kAlertTime) < SecondsSince(time, now);
}

// Runs before a notice is written, so that the entries it frees can be used again at once by
// RenewNotice.
void Prune() {
  HTarget& personal = GetPersonalCalendar();
  GetOrCreateChild<HContainerList>(personal, kItems);
  PruneNotifyEntries(GetRelation(personal, kInUse), GetRelation(personal, kSpare));
}

// What comes before every change to a notice but an entry. False when the alert is to be ignored.
bool MakeWayFor(const ReceivedAlert& alert) {
  if (IsOutdated(alert)) return false;
  DropOwnEventNotice(alert.event_id);
  Prune();
  return true;
}

void SkipNoticeOf(uint32_t event_id) {
  if (HObject* notice = FindFollowNotice(event_id)) SkipFollowNotice(*notice);
}

// The event's notice, in use and not withdrawn. It is sought here, because pruning may have freed
// it.
HObject& RenewNotice(uint32_t event_id, const HDate& day, const HValue& alert_time) {
  HObject* notice = FindFollowNotice(event_id);
  if (!notice) {
    HTarget& personal = GetPersonalCalendar();
    // An entry is taken from the spares if there is one; otherwise a new member is added to the
    // container. Either way it must join those in use, or FindFollowNotice would not see it.
    notice = &TakeFollowNoticeEntry(GetOrCreateChild<HContainerList>(personal, kItems),
                                    GetRelation(personal, kSpare));
    GetRelation(personal, kInUse).Add(notice);
  }
  notice->RemoveProperty(kSkipNotify);
  notice->SetPropertyDWord(kNoticeEventId, event_id);
  notice->SetPropertyDate(kNoticeDay, day);
  notice->SetPropertyTimeStamp(kAlertTime, alert_time.GetLong());
  return *notice;
}

// Takes title, times and flags from the alert and not from the stored event, so it also works for
// a deletion, where the event may be gone.
void WriteChange(const ReceivedAlert& alert, const HDate& day, const HValue& change_time) {
  const HInternalAlertData& record = alert.record;
  HObject& notice = RenewNotice(alert.event_id, day, alert.time);
  notice.SetProperty("SetTime", HValue::FromText(record.GetLine(kStartLine)));
  notice.SetProperty("EndTime", HValue::FromText(record.GetLine(kEndLine)));
  for (const auto& [key, line] : {std::pair{"Regular", kRegularLine},
                                  {"Banner", kBannerLine},
                                  {"Temporary", kTemporaryLine}}) {
    notice.SetPropertyLong(key, HValue(record.GetLine(line)).GetLong());
  }
  notice.SetPropertyString("Title", record.subject);
  notice.SetPropertyString(kType, record.event);
  notice.SetPropertyString("User", record.modifier.name);
  notice.SetProperty(kChangeTime, change_time);
  // The entry may have told of a follow before, and its excerpt must not stand beside the news of
  // a change.
  notice.RemoveProperty("Data");
}

struct Comment {
  HString writer;
  HString excerpt;
  HValue time;
};

// Unlike WriteChange it takes title and start from the event as it is now, so the callers must
// have found the event and asked MayDescribe first.
void WriteComment(const ScheduledEvent& event, const Comment& comment, const HValue& alert_time) {
  HObject& notice = RenewNotice(event.GetId(), event.day, alert_time);
  notice.SetProperty("SetTime", GetStartValue(event.entry));
  notice.SetPropertyString("Title", event->GetTitle());
  notice.SetPropertyText(kType, kFollowType);
  notice.SetPropertyString("User", comment.writer);
  notice.SetPropertyString("Data", comment.excerpt);
  notice.SetProperty(kChangeTime, comment.time);
}

// Whether the login user may still be told of the event as it is now.
bool MayDescribe(const ScheduledEvent& event) {
  return CalendarLogicAccess::MayBeTold(*event.event, CalendarLogicAccess::Detail::kTexts);
}

// Lets the notice tell of a follow that still mentions the user; false when there is none.
bool RecordMention(const ScheduledEvent& event) {
  // The follows are not even looked up for a user who may no longer read the event's texts.
  HObject* thread = MayDescribe(event) ? ResolveEventFollow(*event.event) : nullptr;
  if (!thread) return false;
  for (HObject* mention : notify::ListNotifications(notify::Application::kSchedule)) {
    if (GetEventId(*mention) != event.GetId()) continue;
    HObject* follow = FindFollow(*thread, mention->GetProperty("FID").GetDWord());
    // The notification can outlive the follow it names. Then the next one for this event is tried.
    if (!follow) continue;
    const HValue time = mention->GetProperty(kAlertTime);
    HObject* notice = FindFollowNotice(event.GetId());
    // The notice already has the time of this mention, so it is left untouched and the answer is
    // still true, which keeps the caller from withdrawing it.
    if (notice && notice->GetProperty(kChangeTime) == time) return true;
    WriteComment(event,
                 {follow->GetProperty("Creator").GetString(),
                  notify::MakeExcerpt(follow->GetProperty("Data").GetString()),
                  follow->GetProperty("CTime")},
                 time);
    return true;
  }
  return false;
}

// After the newest follow was removed, an alert tells of an older one, which the user may know.
bool IsKnownFollow(const ReceivedAlert& alert) {
  HObject* notice = FindFollowNotice(alert.event_id);
  if (!notice || !IsFollow(*notice)) return false;
  const int32_t written = alert.record.modification_time;
  // True also when the alert carries no time of a follow. Otherwise, with a notice of time 300, an
  // alert of 200 and a reading at 250, the older follow is known and the notice is withdrawn; had
  // the user last read at 100, the older follow would be recorded.
  return written == 0 || (notify::GetSeconds(*notice, kChangeTime) > written &&
                          HasReadEventSince(alert.event_id, written));
}

}  // namespace

// Without a day the first notice of the event is taken, whatever day it names.
HObject* FindFollowNotice(uint32_t event_id, const std::optional<HDate>& day) {
  for (HListWalk notices(FindFollowNotices()); HObject* notice = notices.Next();) {
    if (GetEventId(*notice) != event_id) continue;
    if (!day || notice->GetProperty(kNoticeDay).GetDate() == *day) return notice;
  }
  return nullptr;
}

uint32_t GetFollowNoticeId(const HDate& day, uint32_t event_id) {
  if (!day.IsValid() || event_id == 0) return 0;
  for (HListWalk notices(FindFollowNotices()); HObject* notice = notices.Next();) {
    if (GetEventId(*notice) != event_id) continue;
    // A notice of a follow answers for all days of the event, others only for the day they name.
    if (IsFollow(*notice) || notice->GetProperty(kNoticeDay).GetDate() == day) {
      return notice->GetOID();
    }
  }
  return 0;
}

void SkipFollowNotice(HObject& notice) { notice.SetPropertyLong(kSkipNotify, 1); }

bool HasUnreadNews(uint32_t event_id) {
  HObject* notice = FindFollowNotice(event_id);
  // A deletion is not counted, because it says nothing new about the days that remain.
  return notice && HCalendarFollowNotifyList::IsUnread(*notice) && !HasType(*notice, kDeleteType);
}

HObject& TakeFollowNoticeEntry(HObject& items, HCollection& spare) {
  HObject* notice = spare.GetHead();
  // Reusing a spare keeps the container from growing with each alert. The new member is also the
  // way out when the head cannot be removed.
  if (!notice || !spare.RemoveHead()) return AddMember(items);
  notice->RemoveProperty(kSkipNotify);
  return *notice;
}

void PruneNotifyEntries(HCollection& notices, HCollection& spare) {
  const HDate today = GetToday();
  Recycle(notices, spare, [&](HObject& notice) {
    // The day must have passed in any case, so a notice for today or later stays even when read.
    // One for yesterday goes once it has been read since its change, and unread only when
    // IsOutOfDate says so.
    return notice.GetProperty(kNoticeDay).GetDate() < today &&
           (IsOutOfDate(notice) ||
            HasReadEventSince(GetEventId(notice), notice.GetProperty(kChangeTime)));
  });
}

void RegisterAlertHandlers(notify::SpoolHandlers& handlers) {
  handlers = {.create = OnEventEntryAlert,
              .modify = OnEventModifyAlert,
              .remove = OnEventDeleteAlert,
              .fix = OnEventFixAlert,
              .terminate = OnEventTerminateAlert};
}

bool OnEventEntryAlert(const HInternalAlertData& alert, HProperties&) {
  return Receive(alert, RecordEntryFollowNotice);
}

// The alert's own event name chooses the recorder, since entries and follows can arrive as
// modifications too. A name that is not in the table is answered with true and leaves no trace.
bool OnEventModifyAlert(const HInternalAlertData& alert, HProperties&) {
  static constexpr Named<void (*)(const ReceivedAlert&)> kRecorders[] = {
      {"event_modify", RecordModifyFollowNotice},
      {kFollowType, RecordFollowCommentNotice},
      {kEntryType, RecordEntryFollowNotice},
  };
  const auto* record = FindNamed(kRecorders, alert.event);
  return !record || Receive(alert, *record);
}

bool OnEventFixAlert(const HInternalAlertData& alert, HProperties&) {
  return Receive(alert, RecordFixFollowNotice);
}

bool OnEventDeleteAlert(const HInternalAlertData& alert, HProperties&) {
  return Receive(alert, RecordDeleteFollowNotice);
}

bool OnEventTerminateAlert(const HInternalAlertData& alert, HProperties&) {
  return Receive(alert, TerminateFollowNotice);
}

void RecordEntryFollowNotice(const ReceivedAlert& alert) {
  if (IsOutdated(alert)) return;
  Prune();
  if (const std::optional<ScheduledEvent> event = FindEventFrom(alert.day, alert.event_id)) {
    // The event's own change time is stored, not that of the alert, so a user who has opened the
    // event since that change does not find the notice unread.
    WriteChange(alert, event->day, notify::GetChangeTime(*event->event));
  }
}

void RecordFixFollowNotice(const ReceivedAlert& alert) {
  if (!MakeWayFor(alert)) return;
  if (const std::optional<ScheduledEvent> event = FindEventFrom(alert.day, alert.event_id)) {
    WriteChange(alert, event->day, alert.time);
  }
}

void RecordDeleteFollowNotice(const ReceivedAlert& alert) {
  if (!MakeWayFor(alert)) return;
  // The event is not looked up, since the deleted day may no longer exist. The alert's day and
  // time stand in the notice instead.
  WriteChange(alert, alert.day, alert.time);
  RemoveEventReadTimes(alert.day, alert.event_id);
}

void RecordModifyFollowNotice(const ReceivedAlert& alert) {
  if (!MakeWayFor(alert)) return;
  const std::optional<ScheduledEvent> event = FindEventFrom(alert.day, alert.event_id);
  if (!event) return;
  if (!event->event->HasUser(FindLoginId())) {
    // For someone who does not take part, the change itself is no news. His notice goes on only if
    // a follow still mentions him, and is withdrawn otherwise.
    if (!RecordMention(*event)) SkipNoticeOf(alert.event_id);
  } else if (HasReadEventSince(alert.event_id, alert.time)) {
    // He has opened the event since the alert was sent and has seen the change already.
    SkipNoticeOf(alert.event_id);
  } else {
    WriteChange(alert, event->day, notify::GetChangeTime(*event->event));
  }
}

void RecordFollowCommentNotice(const ReceivedAlert& alert) {
  if (IsOutdated(alert)) return;
  // This has to be asked before MakeWayFor, whose pruning may clear the very notice that the
  // question looks at.
  if (IsKnownFollow(alert)) return SkipNoticeOf(alert.event_id);
  // The result can be ignored here, because IsOutdated has already let the alert pass above.
  MakeWayFor(alert);
  const std::optional<ScheduledEvent> event = FindEventFrom(alert.day, alert.event_id);
  if (event && MayDescribe(*event)) {
    const HInternalAlertData& record = alert.record;
    WriteComment(*event,
                 {record.modifier.name, record.data, HValue::TimeStamp(record.modification_time)},
                 alert.time);
  }
}

void TerminateFollowNotice(const ReceivedAlert& alert) {
  // An alert without a time withdraws the notice unconditionally; one with a time spares a notice
  // that is newer.
  if (!alert.time.IsEmpty() && IsOutdated(alert)) return;
  DropOwnEventNotice(alert.event_id);
  Prune();
  // The notice is only marked and stays in use. IsUnread then answers false for it until
  // RenewNotice takes the mark away with the next news.
  SkipNoticeOf(alert.event_id);
}

}  // namespace CalendarLogic
