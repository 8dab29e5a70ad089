#pragma once

#include <cstdint>

#include "foundation/values/date_time.h"
#include "foundation/values/value.h"

// What the company's settings allow in the schedule, and how long it keeps events.
namespace schedule {

// Properties of the store's root.
inline constexpr char kAllowsPrivate[] = "Private";
inline constexpr char kAllowsRepeatedBookings[] = "Regular";
// Only an event's creator and its users may change it.
inline constexpr char kProtectsEvents[] = "Protected";
// Groups can take part in events.
inline constexpr char kShowsGroups[] = "ShowGroup";
// How many months ahead facilities can be booked; 0 for no limit.
inline constexpr char kAdvanceMonths[] = "Advance";
inline constexpr char kSaveMonths[] = "SaveMonths";
// The last day on which old events were removed, or the next one on which they may be.
inline constexpr char kPurgeDay[] = "PurgeDay";
// The minutes that an event without an end is taken to last.
inline constexpr char kTimeUnit[] = "Unit";

int32_t GetSetting(const char* name);

}  // namespace schedule

namespace CalendarLogic {

// Each raises HQXException where the settings forbid it.
//
// kErrorNoPrivateEvents for private events.
void CheckPrivateAllowed();
// kErrorNoRepeatedBookings for facilities in a series.
void CheckRepeatedBookingAllowed();
// kErrorTooManyEvents for one more event in a calendar that has reached the limit "ScheduleCount".
void CheckScheduleLimit();
// kErrorTooFarAhead for a booking more than "Advance" months ahead, at most six, or without a date.
void CheckAdvanceLimit(const HDate& date);

// The day that many months later (3 for 0), or the last one of a shorter month.
HDate GetDefaultLimitDate(const HDate& start, int32_t months);
// The first day of the months that end before the date, and the last day of those that begin with
// it. An empty value is today.
HDate MonthsBefore(const HValue& date, int32_t months);
HDate MonthsAfterEnd(const HValue& date, int32_t months);

// Removes a batch of the events that ended more than "SaveMonths" ago: 12 unless set, never for 0.
// When the last time was more than a month ago, or is still to come, the clock may be wrong: then
// nothing goes before the next day.
void PurgeOldEvents();
void RecountSharedCalendar();

}  // namespace CalendarLogic
