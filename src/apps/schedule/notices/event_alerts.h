#pragma once

#include <cstdint>

#include "apps/notify/alerts/spool.h"
#include "apps/schedule/stored_data.h"

// How the users of an event hear what somebody else has done to it: by an alert, which becomes one
// of their follow notices; by a notification; and by mail. Each user says in the child "Notify" of
// his object whether he wants to hear of an "Entry", a "Modify" and a "Delete"; without it he hears
// of all. Groups are not told. The login user's own notice is withdrawn instead.
namespace schedule {

struct EventAlert {
  // One of the five for events.
  AlertEvent kind;
  Ids recipients;
  HValue time = GetNow();
  // The follow that a modification consists of.
  HObject* follow = nullptr;
  // An entry, a change or a deletion also becomes a notification.
  bool is_notification = true;
  // The event that the alert names, where that is gone and another one describes it.
  uint32_t event_id = 0;
  // When a follow was written that has just been removed: notices that tell of it are written anew.
  HValue removed_follow_time = {};
};

enum class Mailing { kNone, kByMail };

struct EntryNews {
  // The event takes the place of days of a series.
  bool is_change = false;
  bool is_mailed = true;
};

struct FollowNews {
  bool ends_own_notice = false;
  bool is_notification = false;
  HValue removed_follow_time = {};
};

// The lines that the schedule adds to an alert, in their order.
enum AlertLine : int32_t {
  kDayLine = HInternalAlertData::kFirstApplicationLine,
  kStartLine,
  kEndLine,
  kRegularLine,
  kBannerLine,
  kTemporaryLine,
  kTimeLine,
  kRemovedFollowLine,  // only after a removal
};

// An alert with the event's title and those lines.
HInternalAlertData DescribeEvent(const ScheduledEvent& event, const HValue& time);

}  // namespace schedule

namespace CalendarLogic {

// False without recipients who may be told of the event.
bool PostEventAlert(const ScheduledEvent& event, const schedule::EventAlert& alert);

// These do nothing for an event that is not found. Those that take its times tell of its first day
// from today on; see FindFirstOccurrence.
void NotifyEventEntry(uint32_t event_id, const EventTimes& when, const schedule::EntryNews& news);
// Those who have come hear of an entry. Whoever has left was told before the change, of the event
// as he knew it: see NotifyEventDeletion.
void NotifyEventChange(uint32_t event_id, const EventTimes& when, const schedule::Ids& former_users,
                       schedule::Mailing mailing = schedule::Mailing::kByMail);
// Also withdraws the notices of the other candidates.
void NotifyTemporaryEventFixed(uint32_t event_id, const EventTimes& when,
                               const schedule::Ids& candidate_ids);
// Tells these users that the event is gone for them. Of a series that may be some days only: see
// GetDaysOfSeries.
void NotifyEventDeletion(ScheduledEvent event, const schedule::Ids& users);

// After a follow has come or gone: tells all users of the event's newest follow, or of its last
// change if that is later.
void NotifyEventFollow(const ScheduledEvent& event, const HValue& time,
                       const schedule::FollowNews& news);
// Tells those who take no part that the follow mentions them, or without one that it is gone.
void NotifyMentionedUsers(const ScheduledEvent& event, const schedule::Ids& user_ids,
                          HObject* follow, const HValue& removed_follow_time = {});
void TerminateOwnEventNotice(const HDate& day, uint32_t event_id);

}  // namespace CalendarLogic
