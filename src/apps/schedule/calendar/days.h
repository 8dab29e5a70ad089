#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "foundation/values/date_time.h"

// Reckoning with days and with times of day.
namespace schedule {

inline constexpr int32_t kMinutesPerHour = 60;
inline constexpr int32_t kHoursPerDay = 24;
inline constexpr int32_t kMinutesPerDay = kHoursPerDay * kMinutesPerHour;
inline constexpr HTime kStartOfDay(0, 0);
inline constexpr HTime kEndOfDay(kHoursPerDay, 0);
// No date lies behind this one.
inline constexpr HDate kLastDate(32767, 12, 31);

inline HDate DayAfter(HDate day) { return day.NextDay(), day; }
inline HDate DayBefore(HDate day) { return day.PrevDay(), day; }
inline HDate DaysLater(HDate day, int32_t count) {
  while (count-- > 0 && day != kLastDate) day.NextDay();
  return day;
}

// The same day that many months later, or earlier for a negative count. It may not exist.
inline HDate MoveByMonths(const HDate& day, int32_t count) {
  const int64_t months = std::clamp<int64_t>(day.year * 12 + (day.month - 1) + int64_t{count}, 0,
                                             kLastDate.year * 12 + 11);
  return {static_cast<int32_t>(months / 12), static_cast<int32_t>(months % 12) + 1, day.day};
}
// The last day of its month for a day beyond that.
inline HDate ClampToMonth(const HDate& day) {
  return {day.year, day.month, std::min<int32_t>(day.day, day.GetDaysInMonth())};
}

constexpr int32_t ToMinutes(const HTime& time) { return time.hour * kMinutesPerHour + time.minute; }
constexpr HTime FromMinutes(int32_t minutes) {
  return {minutes / kMinutesPerHour, minutes % kMinutesPerHour};
}

// "日" for 0 to "土" for 6; empty for any other number.
constexpr const char* GetWeekDayName(int32_t week_day) {
  constexpr const char* kNames[] = {"日", "月", "火", "水", "木", "金", "土"};
  return week_day >= 0 && week_day < std::ssize(kNames) ? kNames[week_day] : "";
}

// The days from a first to a last one, both included: `for (const HDate day : Days(from, to))`.
// There are none when the first is no valid date.
class Days {
 public:
  Days(const HDate& first, const HDate& last) : day_(first), last_(last) {}

  Days begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  HDate operator*() const { return day_; }
  void operator++() { day_.NextDay(); }
  bool operator==(std::default_sentinel_t) const { return !day_.IsValid() || day_ > last_; }

 private:
  HDate day_;
  HDate last_;
};

// How many days of a view of that length lie from the first to the last day.
inline int32_t CountCommonDays(const HDate& view_start, int32_t view_length, const HDate& first,
                               const HDate& last) {
  int32_t count = 0;
  for (const HDate day : Days(view_start, last)) {
    if (view_length-- <= 0) break;
    count += day >= first;
  }
  return count;
}

}  // namespace schedule
