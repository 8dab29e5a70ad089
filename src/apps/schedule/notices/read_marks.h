#pragma once

#include <cstdint>
#include <optional>

#include "apps/schedule/stored_data.h"
#include "objectdb/model/relation.h"

// The notices that the desktop leaves for a user, in the order of their days: the relation
// "NotifyEvents" of his object in the schedule. Each tells "EID" and "Date".
class HCalendarNotifyList : public HRelationList {
 public:
  static constexpr char kClassName[] = "CalendarNotifyList";

  using HRelationList::HRelationList;
  const char* GetClassName() const override { return kClassName; }
};

// What the login user has read. His personal store keeps the times under the ids of events
// ("EventReadTimes") and of those notices ("Read"); each is the time of a request.
namespace CalendarLogic {

// For a temporary event these two concern all candidates. Nothing is set when nobody is logged in;
// removing answers whether he has any times.
void SetEventReadTime(const HDate& day, uint32_t event_id);
bool RemoveEventReadTimes(const HDate& day, uint32_t event_id);
// Empty for an event that he has never opened.
HValue GetEventReadTime(uint32_t event_id);
// Null before the first.
HRecord* GetEventReadTimes();

// The id of his notice of that event and day, or 0.
uint32_t GetNotifyId(const HDate& day, uint32_t event_id);
// Marks his first notice of the event and answers its id, or 0.
uint32_t ReadNotifyEvent(uint32_t event_id);
void MarkNotifyRead(uint32_t notice_id);
// The same for the first notice of the event among those of that user's object.
uint32_t MarkEventNoticeRead(HObject* user_object, uint32_t event_id);
// What an event's own change makes of his notice of it.
void DropOwnEventNotice(uint32_t event_id);
// Null without one.
HObject* FindNotifyEntry(HCollection* notices, uint32_t event_id);
// Moves the notices of the days before yesterday to the other list.
void RecycleOldNotifyEntries(HCollection& notices, HCollection& spare);

// Marks all notices of that user about the event as read, and drops his follow notices of it. For
// `store` see GetUserPersonalCalendar. False when an id is 0.
bool ClearUserEventNotices(uint32_t user_id, uint32_t event_id, HSQLiteDatabase& store);

// The event on its first day from today on; a series that is over, on its first day of all. That
// day becomes the argument "FirstDate", where the next page looks for the event.
std::optional<ScheduledEvent> FindFirstOccurrence(uint32_t event_id, const EventTimes& when);

}  // namespace CalendarLogic

namespace schedule {

// In notices of both kinds.
inline constexpr char kNoticeEventId[] = "EID";
inline constexpr char kNoticeDay[] = "Date";

// The notices of a user's object; finding answers null without any.
HCollection* FindNotices(HObject* user_object);
HCollection& GetNotices(HObject& user_object);
// When the login user has read a notice; empty for never.
HValue GetNoticeReadTime(uint32_t notice_id);
// Whether he has opened the event at that time or later.
bool HasReadEventSince(uint32_t event_id, const HValue& time);
// Whether a notice tells of a past day, and of a change a year ago: that is news to nobody.
bool IsOutOfDate(HObject& notice);

void SetFirstDate(const HDate& day);
// The event on that day, or else on the next one that it has: a series however many days were taken
// out of it, and a single event within two months.
std::optional<ScheduledEvent> FindEventFrom(const HDate& day, uint32_t event_id);

}  // namespace schedule
