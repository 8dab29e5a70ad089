#pragma once

#include <cstdint>
#include <string_view>

#include "apps/schedule/events/entering.h"
#include "apps/schedule/stored_data.h"

// A change to one day of a series, or to its days from one on, takes those days out of the series
// and makes a new event of them. events/split_family.h tells how the two know each other.

// To which days of a series a change applies.
enum class ApplyMode { kAll = 0, kThisDay = 1, kFromThisDay = 2 };

namespace CalendarLogic {

// "this", "after", or anything else for all; in any ASCII case.
ApplyMode ParseApplyMode(std::string_view text);

// Makes that day of a series an event of its own, without announcing it, and answers its id. 0 when
// no series of that id takes place on the day. With its last day the series itself is gone.
uint32_t SplitOffOccurrence(const HDate& day, uint32_t event_id);

}  // namespace CalendarLogic

namespace schedule {

// Takes the day under which the series was found out of it, or ends it before that day. A series
// without any other day is removed with all that it has. kErrorBadDate without a day.
void CutSeries(const ScheduledEvent& series, ApplyMode mode);
// Does that, and files the event that takes those days over. That keeps the creator of the series,
// and the login user has changed it; from a series that is removed it also takes the comments.
// Answers its id.
uint32_t SplitSeries(const ScheduledEvent& series, ApplyMode mode, NewEvent successor);
// The times of those days as an event of their own.
EventTimes GetTimesFrom(const EventTimes& series, const HDate& day, ApplyMode mode);
// The series as if it had those days only, for telling people of them.
ScheduledEvent GetDaysOfSeries(ScheduledEvent series, ApplyMode mode);

}  // namespace schedule
