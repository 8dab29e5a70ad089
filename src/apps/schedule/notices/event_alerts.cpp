#include "apps/schedule/notices/event_alerts.h"

#include "apps/comments/follows.h"
#include "apps/notify/alerts/mention_alerts.h"
#include "apps/schedule/access.h"
#include "apps/schedule/calendar/calendar_wrapper.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/notices/event_mail.h"
#include "apps/schedule/notices/read_marks.h"
#include "server/stored.h"
#include "system/login_user.h"

using namespace schedule;

HInternalAlertData schedule::DescribeEvent(const ScheduledEvent& event, const HValue& time) {
  HInternalAlertData alert;
  alert.subject = event->GetTitle();
  for (const HValue& line :
       {HValue(event.day), GetStartValue(event.entry), GetEndValue(event.entry),
        HValue(event.entry.IsRegular()), event->GetProperty(HCalendarEvent::kBanner),
        event->GetProperty(HCalendarEvent::kTemporary), time}) {
    alert.lines.push_back(line.GetString());
  }
  return alert;
}

namespace CalendarLogic {
namespace {

// One kind of news: what a user must have wished to hear, and how he is told.
struct News {
  const char* wish;
  AlertEvent alert;
  EventMailType mail;
};

constexpr News kEntered = {"Entry", AlertEvent::kEventEntered, EventMailType::kEntered};
constexpr News kSplitOff = {"Entry", AlertEvent::kEventModified, EventMailType::kEntered};
constexpr News kChanged = {"Modify", AlertEvent::kEventModified, EventMailType::kChanged};
constexpr News kDeleted = {"Delete", AlertEvent::kEventDeleted, EventMailType::kDeleted};
constexpr News kFixed = {"Entry", AlertEvent::kEventFixed, EventMailType::kFixed};

Ids KeepOtherUsers(Ids ids) {
  std::erase_if(ids, [](uint32_t id) { return id == FindLoginId() || !IsUser(id); });
  return ids;
}

bool WantsToHear(uint32_t user_id, const char* wish) {
  HObject* user = FindUserObject(user_id);
  HObject* wishes = user ? user->GetObject("Notify") : nullptr;
  return !wishes || wishes->GetProperty(wish).GetLong() != 0;
}

void Tell(const Ids& ids, const ScheduledEvent& event, const News& news, Mailing mailing) {
  Ids recipients = KeepOtherUsers(ids);
  std::erase_if(recipients, [&](uint32_t id) { return !WantsToHear(id, news.wish); });
  if (!PostEventAlert(event, {.kind = news.alert, .recipients = recipients})) return;
  if (mailing == Mailing::kByMail) SendEventMailByCompany(recipients, event, {.type = news.mail});
}

void EndOwnNotice(const ScheduledEvent& event, const HValue& time = GetNow()) {
  if (const uint32_t user_id = FindLoginId()) {
    PostEventAlert(event,
                   {.kind = AlertEvent::kEventTerminated, .recipients = {user_id}, .time = time});
  }
}

void SetActor(HInternalAlertData& record, HCalendarEvent& event, const EventAlert& alert) {
  if (alert.follow) {
    record.SetModifier(*alert.follow, "UID", "Creator", "CTime");
  } else if (alert.kind == AlertEvent::kEventDeleted) {
    record.modifier = notify::GetActingPerson();
  } else if (!event.GetProperty("MTime").IsEmpty()) {
    record.SetModifier(event, "MID", "Modifier", "MTime");
  }
  if (record.modifier.id == 0) record.modifier.id = record.creator.id;
  if (record.modifier.name.IsEmpty()) record.modifier.name = record.creator.name;
  if (record.modification_time == 0) record.modification_time = record.creation_time;
}

std::optional<ScheduleChange> GetNotifiedChange(const EventAlert& alert) {
  if (!alert.is_notification || alert.follow) return std::nullopt;
  if (alert.kind == AlertEvent::kEventEntered) return ScheduleChange::kEntered;
  if (alert.kind == AlertEvent::kEventModified) return ScheduleChange::kModified;
  if (alert.kind == AlertEvent::kEventDeleted) return ScheduleChange::kDeleted;
  return std::nullopt;
}

// What is withdrawn from somebody tells him nothing.
bool TellsOfEvent(const EventAlert& alert) {
  return alert.kind != AlertEvent::kEventTerminated && alert.removed_follow_time.IsEmpty();
}

// After the removal of a follow, news of any kind go out as a modification: that replaces the alert
// of the follow where it still waits.
bool WriteAlert(const EventAlert& alert, const HInternalAlertData& record, const Ids& recipients) {
  const bool replaces_follow = !alert.removed_follow_time.IsEmpty();
  AlertSubtype subtype = alert.follow ? AlertSubtype::kFollow : AlertSubtype::kNone;
  if (replaces_follow && alert.kind == AlertEvent::kEventEntered) subtype = AlertSubtype::kAdd;
  return WriteAlertSpoolFile(replaces_follow ? AlertEvent::kEventModified : alert.kind, subtype,
                             record, recipients);
}

// What stands last in the event's history.
EventAlert DescribeLatestNews(HCalendarEvent& event) {
  HObject* thread = ResolveEventFollow(event);
  HObject* follow = thread ? FindNewestFollow(*thread) : nullptr;
  const HValue changed = event.GetProperty("MTime");
  const HValue written = (follow ? *follow : event).GetProperty("CTime");
  // The first comment on a day of a series changes that day at the same moment.
  if (changed.GetLong() > written.GetLong()) return {AlertEvent::kEventModified, {}, changed};
  return {follow ? AlertEvent::kEventModified : AlertEvent::kEventEntered, {}, written, follow};
}

}  // namespace

bool PostEventAlert(const ScheduledEvent& event, const EventAlert& alert) {
  Ids recipients = alert.recipients;
  if (TellsOfEvent(alert)) {
    std::erase_if(recipients, [&](uint32_t id) {
      return !CalendarLogicAccess::MayBeTold(*event.event, CalendarLogicAccess::Detail::kTexts, id);
    });
  }
  if (recipients.empty()) return false;
  HInternalAlertData record = DescribeEvent(event, alert.time);
  record.app_name = "Calendar";
  record.SetItemID(alert.event_id != 0 ? alert.event_id : event.GetId());
  record.creator = notify::GetPerson(*event.event, "UID", "Creator");
  record.creation_time = GetNow().GetLong();
  SetActor(record, *event.event, alert);
  if (alert.follow)
    record.data = notify::MakeExcerpt(alert.follow->GetProperty("Data").GetString());
  if (!alert.removed_follow_time.IsEmpty()) {
    record.lines.push_back(alert.removed_follow_time.GetString());
  }

  const bool is_posted = WriteAlert(alert, record, recipients);
  if (const std::optional<ScheduleChange> change = GetNotifiedChange(alert)) {
    InitScheduleMentionAlert(record, *change, event.GetId(), 0, nullptr);
    PostMentionAlerts(record, recipients);
  }
  return is_posted;
}

void NotifyEventEntry(uint32_t event_id, const EventTimes& when, const EntryNews& news) {
  const std::optional<ScheduledEvent> event = FindFirstOccurrence(event_id, when);
  if (!event) return;
  DropOwnEventNotice(event_id);
  Tell(GetEventUserIds(*event->event), *event, news.is_change ? kSplitOff : kEntered,
       news.is_mailed ? Mailing::kByMail : Mailing::kNone);
}

void NotifyEventChange(uint32_t event_id, const EventTimes& when, const Ids& former_users,
                       Mailing mailing) {
  const std::optional<ScheduledEvent> event = FindFirstOccurrence(event_id, when);
  if (!event) return;
  const Ids users = GetEventUserIds(*event->event);
  const Ids newcomers = Without(users, former_users);
  if (HasId(former_users, FindLoginId())) EndOwnNotice(*event);
  DropOwnEventNotice(event_id);
  Tell(newcomers, *event, kEntered, mailing);
  Tell(Without(users, newcomers), *event, kChanged, mailing);
}

void NotifyEventDeletion(ScheduledEvent event, const Ids& users) {
  if (!event.day.IsValid()) event.day = GetToday();
  if (HasId(users, FindLoginId())) EndOwnNotice(event);
  Tell(users, event, kDeleted, Mailing::kByMail);
}

void NotifyTemporaryEventFixed(uint32_t event_id, const EventTimes& when,
                               const Ids& candidate_ids) {
  const std::optional<ScheduledEvent> event = FindFirstOccurrence(event_id, when);
  if (!event) return;
  const Ids users = KeepOtherUsers(GetEventUserIds(*event->event));
  for (const uint32_t removed_id : Without(candidate_ids, {event_id})) {
    PostEventAlert(
        *event,
        {.kind = AlertEvent::kEventTerminated, .recipients = users, .event_id = removed_id});
  }
  DropOwnEventNotice(event_id);
  Tell(users, *event, kFixed, Mailing::kByMail);
}

void NotifyEventFollow(const ScheduledEvent& event, const HValue& time, const FollowNews& news) {
  EventAlert alert = DescribeLatestNews(*event.event);
  alert.recipients = KeepOtherUsers(GetEventUserIds(*event.event));
  alert.is_notification = news.is_notification;
  alert.removed_follow_time = news.removed_follow_time;
  PostEventAlert(event, alert);
  if (news.ends_own_notice) EndOwnNotice(event, time);
}

void NotifyMentionedUsers(const ScheduledEvent& event, const Ids& user_ids, HObject* follow,
                          const HValue& removed_follow_time) {
  PostEventAlert(event, {.kind = AlertEvent::kEventModified,
                         .recipients = Without(user_ids, GetEventUserIds(*event.event)),
                         .follow = follow,
                         .is_notification = false,
                         .removed_follow_time = removed_follow_time});
}

void TerminateOwnEventNotice(const HDate& day, uint32_t event_id) {
  if (const std::optional<ScheduledEvent> event = FindEvent(day, event_id)) EndOwnNotice(*event);
}

}  // namespace CalendarLogic
