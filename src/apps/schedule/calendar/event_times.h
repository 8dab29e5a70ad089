#pragma once

#include <cstdint>
#include <optional>

#include "apps/schedule/calendar/repeat_rule.h"
#include "foundation/values/date_time.h"

class HArgs;
class HObject;

// When an event takes place: once, from a start to an end, or as a series.
struct EventTimes {
  struct Series {
    HDate first;
    HDate limit;  // the last day; unset for a series without an end
    CalendarRepeatRule rule;

    bool operator==(const Series&) const = default;
    HDate GetLastDay() const;
  };

  // Either time may be unset. A series has the times only, and no dates here.
  HDateTime start;
  HDateTime end;
  std::optional<Series> series = {};

  bool operator==(const EventTimes&) const = default;

  static EventTimes OnDay(const HDate& day, const HTime& start, const HTime& end) {
    return {{day, start}, {day, end}};
  }
  static EventTimes WholeDays(const HDate& first, const HDate& last) {
    return {{first, HTime()}, {last, HTime()}};
  }
  static EventTimes Repeating(const Series& series, const HTime& start, const HTime& end) {
    return {{HDate(), start}, {HDate(), end}, series};
  }
  // From the values that calendars take:
  //
  //   two           the start and the end, both date-times (kErrorBadStart, kErrorBadEnd)
  //   three to five a date and two times (kErrorBadDate, kErrorBadStartTime, kErrorBadEndTime)
  //   six or more   the first date (kErrorBadStartDate), the limit or anything else, two times
  //   (kErrorBadStartTime, kErrorBadEndTime),
  //                 the name of the repeat type (kErrorBadRepeatType) and the repeat day
  //                 (kErrorBadRepeatDay)
  //
  // A value of another type raises HServerException with that code. Nothing for fewer values.
  static std::optional<EventTimes> FromValues(const HArgs& values);

  bool IsRegular() const { return series.has_value(); }
  bool HasStartTime() const { return start.time.IsValid(); }
  HDate GetFirstDay() const { return series ? series->first : start.date; }
  // For a series without an end, the last day that there is.
  HDate GetLastDay() const { return series ? series->GetLastDay() : end.date; }

  // A date under which a calendar surely finds it: a series may skip its first day, so for that it
  // is the unset one.
  HDate GetKey() const { return series ? HDate() : start.date; }

  // The start and the end of what takes place on that day: for a series, the times on that day.
  HDateTime GetStartOn(const HDate& day) const {
    return series ? HDateTime(day, start.time) : start;
  }
  HDateTime GetEndOn(const HDate& day) const { return series ? HDateTime(day, end.time) : end; }

  // Whether both go on at the same time on a day on which both take place. One without a start time
  // is in nobody's way.
  bool OverlapsOn(const HDate& day, const EventTimes& other) const;

  // Whether it takes place on the day. `event` is asked for the days that its series leaves out.
  bool OccursOn(const HDate& day, HObject* event) const;
  // The first day from that one on on which it does, however many are left out; unset without one.
  HDate FindDayFrom(const HDate& day, HObject* event) const;

  // The same with whatever is no valid date or time unset. kErrorBadDate for dates or a rule that
  // cannot be, kErrorEndBeforeStart for an end before the start or without one.
  EventTimes Checked() const;
};

// An entry of a calendar, of either kind, as lists hand it out: a copy of what the tree keeps.
struct HCalendarItem : EventTimes {
  uint32_t oid = 0;
  // The column among the entries of a day that overlap, from 1 on; 0 for one that stands alone.
  int32_t lane = 0;
};

namespace schedule {

// The child of a repeating event that lists the days on which it does not take place.
inline constexpr char kExceptionDates[] = "Exception";

bool IsExceptionDate(HObject* event, const HDate& day);

}  // namespace schedule
