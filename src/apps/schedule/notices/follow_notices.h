#pragma once

#include <cstdint>

#include "apps/notify/application_table.h"
#include "apps/schedule/notices/event_alerts.h"

// A user's follow notices: one for each event of which he has had news, made from the alerts in his
// spool. They lie in his personal store, whose "FollowNotifyItems" owns them; the relation
// "FollowNotifyEvents" has those in use and "FollowNotifyRecycles" those that wait to be used
// again.
//
// A notice tells "EID", "Date", "Title", "SetTime", "EndTime", "Regular", "Banner", "Temporary",
// what happened ("Type": "event_entry", "event_modify", "event_delete", "event_fix" or
// "event_follow" with the text as "Data"), who did it ("User") and when ("MTime"), and the time of
// its alert ("TimeStamp"). "SkipNotify" withdraws it.
namespace schedule {

inline constexpr char kEntryType[] = "event_entry";
inline constexpr char kDeleteType[] = "event_delete";
inline constexpr char kFollowType[] = "event_follow";
inline constexpr char kSkipNotify[] = "SkipNotify";

// What every alert of an event tells.
struct ReceivedAlert {
  const HInternalAlertData& record;
  uint32_t event_id;
  HDate day;
  // Empty when it has none.
  HValue time;
};

// Also for a notification.
bool HasType(HObject& notice, const char* type);

// Those of the login user; null before the first.
HCollection* FindFollowNotices();
// Frees the notices of an event, in the schedule's object of a personal store.
void RecycleFollowNotices(HObject& personal_calendar, uint32_t event_id);

}  // namespace schedule

namespace CalendarLogic {

// The first notice of the event, with that day if one is given; or null.
HObject* FindFollowNotice(uint32_t event_id, const std::optional<HDate>& day = {});
// The id of the notice that concerns the event on that day, which a follow does on any; or 0.
uint32_t GetFollowNoticeId(const HDate& day, uint32_t event_id);
void SkipFollowNotice(HObject& notice);

// Whether the login user has not seen yet what a notice tells of the event, other than a deletion.
bool HasUnreadNews(uint32_t event_id);

// A spare notice, or else a new one of the owning list.
HObject& TakeFollowNoticeEntry(HObject& items, HCollection& spare);
// Frees the notices of past days that the user has read, or that are out of date.
void PruneNotifyEntries(HCollection& notices, HCollection& spare);

// Fills in the handlers below, which pass over an alert without a day or an event.
void RegisterAlertHandlers(notify::SpoolHandlers& handlers);
bool OnEventEntryAlert(const HInternalAlertData& alert, HProperties& properties);
bool OnEventModifyAlert(const HInternalAlertData& alert, HProperties& properties);
bool OnEventFixAlert(const HInternalAlertData& alert, HProperties& properties);
bool OnEventDeleteAlert(const HInternalAlertData& alert, HProperties& properties);
bool OnEventTerminateAlert(const HInternalAlertData& alert, HProperties& properties);

// Each leaves a notice alone that is newer than the alert. But for a deletion, nothing is recorded
// of an event that is not found within two months of the alert's day.
void RecordEntryFollowNotice(const schedule::ReceivedAlert& alert);
void RecordFixFollowNotice(const schedule::ReceivedAlert& alert);
void RecordDeleteFollowNotice(const schedule::ReceivedAlert& alert);
// Withdraws the notice of a user who has opened the event since. One who takes no part keeps it
// only while a follow mentions him.
void RecordModifyFollowNotice(const schedule::ReceivedAlert& alert);
void RecordFollowCommentNotice(const schedule::ReceivedAlert& alert);
void TerminateFollowNotice(const schedule::ReceivedAlert& alert);

}  // namespace CalendarLogic
