#pragma once

#include <cstdint>
#include <optional>

#include "apps/schedule/calendar/event_times.h"
#include "apps/schedule/events/event_menus.h"

class HStringList;

namespace schedule {

// What a form says of an event, but for its dates.
struct EventContent {
  EventTexts texts = {};
  Members members = {};
  // People from outside, one on each line. Without a text, an event keeps those that it has.
  std::optional<HString> partners = {};
  // The card of the company that it is about; 0 for none.
  uint32_t company_id = 0;
  // Files among the login user's drafts.
  Ids draft_files = {};
};

// That of a stored event, without its files.
EventContent ReadEventContent(HCalendarEvent& event);

// What the users of a new event are told.
enum class Announcement {
  kNone,
  kEntry,
  kChange,  // it stands for days of a series that they know
};

struct NewEvent {
  EventTimes when;
  EventContent content;
  bool is_banner = false;
  Announcement announcement = Announcement::kEntry;
  // The announcement goes out by mail too.
  bool is_mailed = true;
  // The login user is taken to have read it.
  bool is_read = true;
  // A new list of the days that the series leaves out.
  HObject* exception_dates = nullptr;
  // The user or group who is named as its creator, if that is not the login user.
  HObject* creator = nullptr;
  // The series whose days it takes over. It was entered with that one, and the login user has
  // changed it.
  HCalendarEvent* origin = nullptr;
};

// Replaces the members and the partners of an event, and tells the calendar whose facilities it is
// about to book. kErrorNoMembers when no member is left.
void StoreEventMembers(HCalendarEvent& event, const EventContent& content, bool is_banner);

// What the settings ask of an event that is entered or changed, with the errors told below. A
// series with facilities must have ended by `last_day`.
void CheckBookingAhead(const EventTimes& when, const Members& members);
void CheckRepeatedBooking(const HDate& last_day, const Members& members);
void CheckEndTimeGiven(const EventTimes& when);
// kErrorBadRepeatDay for a series without a day, which nobody would ever find again to change or
// delete it; kErrorBadDate for one that ends before it begins. A stored event is asked for the days
// that it leaves out.
void CheckTakesPlace(const EventTimes& series, HCalendarEvent* event = nullptr);

}  // namespace schedule

// All of these answer the id of the new event.
namespace CalendarLogic {

// Files an event without asking for rights. kErrorTooManyEvents in a full calendar,
// kErrorNoPrivateEvents for a private one where those are off, kErrorNoMembers without members; and
// what the calendar raises.
uint32_t CreateEvent(const schedule::NewEvent& plan);

// What users enter: kErrorMayNotEnter unless the login user may enter events for each member.
//
// A banner covers whole days, and is never private.
uint32_t EntryBannerEvent(const HDate& first, const HDate& last, schedule::EventContent content);
// kErrorTooFarAhead for facilities too far ahead; kErrorBadEndTime for an event of several days
// with a start time only. It also purges old events.
uint32_t EntryNormalEvent(const EventTimes& when, const schedule::EventContent& content,
                          schedule::Announcement announcement = schedule::Announcement::kEntry);
// A series takes no files, and needs a day on which it takes place (see CheckTakesPlace). With
// facilities: kErrorNoRepeatedBookings where that is off, and kErrorTooFarAhead.
uint32_t EntryRegularEvent(const EventTimes& when, schedule::EventContent content);

// Enters a row of a list, without announcing it: a field that is ignored, the date and time of the
// start and of the end ("2024/5/1", "9:00"), menu entry, detail, memo, and the name of the one user
// or group, who becomes the creator. Answers 0, also for no row and for a name that nobody has; or
// kErrorBadDate for a date and kErrorBadTime for a time that cannot be read.
int32_t ImportEventRecord(const HStringList* row);

// These replace a list of the event, leave out unknown ids, and answer how many are kept.
int32_t SetEventUsers(HCalendarEvent& event, const schedule::Ids& ids, bool is_banner);
int32_t SetEventFacilities(HCalendarEvent& event, const schedule::Ids& ids);
void SetEventPartners(HCalendarEvent& event, const std::optional<HString>& lines);

}  // namespace CalendarLogic
