/*
 * Turns dates and times into day numbers and seconds on one line, calculates there and turns the
 * result back. Seconds are added directly, while years, months and days go through MoveDate, which
 * works on the calendar first and on day numbers last. The functions that move a bare date set it
 * to midnight, call their counterpart for a moment and keep the date of its answer. The
 * conversions test nothing themselves, so a date or time must be valid before it reaches them.
 */
#include "dbapp/core/fields/date_arithmetic.h"

#include <algorithm>
#include <chrono>

#include "dbapp/core/text/span_text.h"

namespace dbapp {

namespace {

constexpr int32_t kMonthsPerYear = 12;
constexpr HDate kFirstDate(0, 1, 1);
constexpr HDate kLastDate(32767, 12, 31);
constexpr HTime kMidnight(0, 0);

// Day 0 is 1970-01-01 and earlier dates are negative, which the divisions further down have to
// allow for.
constexpr int64_t ToDayNumber(const HDate& date) {
  using namespace std::chrono;
  return sys_days(year(date.year) / date.month / date.day).time_since_epoch().count();
}

constexpr int64_t kFirstDay = ToDayNumber(kFirstDate);
constexpr int64_t kLastDay = ToDayNumber(kLastDate);

HDate ToDate(int64_t day_number) {
  const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(day_number))};
  return HDate(int{date.year()}, static_cast<int32_t>(unsigned{date.month()}),
               static_cast<int32_t>(unsigned{date.day()}));
}

// The test of the hour keeps out 24:00, which would be the same second as 00:00 of the next day.
bool IsTimeOfDay(const HTime& time) { return time.IsValid() && time.hour < 24; }
bool IsMoment(const HDateTime& moment) { return moment.IsDateValid() && IsTimeOfDay(moment.time); }

int32_t ToSeconds(const HTime& time) { return (time.hour * 60 + time.minute) * 60 + time.second; }
int64_t ToSeconds(const HDateTime& moment) {
  return ToDayNumber(moment.date) * kSecondsPerDay + ToSeconds(moment.time);
}

HTime ToTimeOfDay(int64_t seconds) {
  // A negative number has a negative remainder, so a day is added and the remainder taken again:
  // -1 becomes 86399, which is 23:59:59.
  const auto rest =
      static_cast<int32_t>((seconds % kSecondsPerDay + kSecondsPerDay) % kSecondsPerDay);
  return HTime(rest / 3600, rest / 60 % 60, rest % 60);
}

HValue DateOf(const HValue& moment) { return moment.IsEmpty() ? HValue() : moment.GetDate(); }

// The direction is 1 or -1.
HDate MoveDate(const HDate& date, const NumberTriple& span, int64_t direction) {
  // Counts months from January of the year 0, so that carrying into the year needs no case of its
  // own. 2024-01-31 plus "0,1,0" gives 24289, which is month 2 of 2024, and the day drops from 31
  // to 29.
  const int64_t months = (date.year + direction * span.years) * kMonthsPerYear + date.month - 1 +
                         direction * span.months;
  if (months < 0) return kFirstDate;
  if (months / kMonthsPerYear > kLastDate.year) return kLastDate;
  const auto year = static_cast<int32_t>(months / kMonthsPerYear);
  const auto month = static_cast<int32_t>(months % kMonthsPerYear + 1);
  const HDate start(year, month, std::min<int32_t>(date.day, DaysInMonth(year, month)));
  // The 64-bit sum is clamped before ToDate, as it may lie far outside the years that a date can
  // hold.
  const HDate end =
      ToDate(std::clamp(ToDayNumber(start) + direction * span.days, kFirstDay, kLastDay));
  return direction > 0 && end.year == kLastDate.year ? kLastDate : end;
}

HValue MoveMoment(const HDateTime& moment, std::string_view text, int64_t direction) {
  const auto span = ParseNumberTriple(text);
  if (!span || !IsMoment(moment)) return HValue();
  return HDateTime(MoveDate(moment.date, *span, direction), ToTimeOfDay(ToSeconds(moment.time)));
}

}  // namespace

bool IsLeapYear(int32_t year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int32_t DaysInYear(int32_t year) { return IsLeapYear(year) ? 366 : 365; }

int32_t DaysInMonth(int32_t year, int32_t month) { return HDate::GetDaysInMonth(year, month); }

int32_t DayOfYear(int32_t year, int32_t month, int32_t day) {
  // DaysInMonth is 0 for a month that does not exist, so this test refuses that too. 2024-03-01 is
  // 60 days after January 1 and answers 61.
  if (day < 1 || day > DaysInMonth(year, month)) return 0;
  return static_cast<int32_t>(ToDayNumber({year, month, day}) - ToDayNumber({year, 1, 1})) + 1;
}

bool IsLastDayOfMonth(const HDateTime& moment) {
  return moment.date.day == moment.date.GetDaysInMonth();
}

HValue AddSecondsToDate(const HDate& date, int64_t seconds) {
  return DateOf(AddSecondsToDateTime({date, kMidnight}, seconds));
}

HValue AddSecondsToTime(const HTime& time, int64_t seconds) {
  return IsTimeOfDay(time) ? HValue(ToTimeOfDay(ToSeconds(time) + seconds)) : HValue();
}

HValue AddSecondsToDateTime(const HDateTime& moment, int64_t seconds) {
  if (!IsMoment(moment)) return HValue();
  const int64_t sum = ToSeconds(moment) + seconds;
  const HTime time = ToTimeOfDay(sum);
  // Taking off the time of day first makes the division exact before 1970 too. A sum of -1 is
  // 23:59:59 of day -1, where a plain division would cut to day 0.
  const int64_t day = (sum - ToSeconds(time)) / kSecondsPerDay;
  return day < kFirstDay || day > kLastDay ? HValue() : HDateTime(ToDate(day), time);
}

std::optional<NumberTriple> ParseNumberTriple(std::string_view text) {
  const size_t first = text.find(',');
  const size_t second = first == text.npos ? first : text.find(',', first + 1);
  if (second == text.npos) return std::nullopt;
  // Each piece runs on to the end of the text, "1,6,0", "6,0" and "0" for "1,6,0", so this relies
  // on GetLong stopping at a comma.
  const auto read_from = [text](size_t start) { return HValue(text.substr(start)).GetLong(); };
  return NumberTriple{read_from(0), read_from(first + 1), read_from(second + 1)};
}

HString FormatNumberTriple(const NumberTriple& span) {
  return HString::Formatted("%ld,%ld,%ld", span.years, span.months, span.days);
}

HValue AddYMDToDate(const HDate& date, std::string_view span) {
  return DateOf(AddYMDToDateTime({date, kMidnight}, span));
}

HValue SubtractYMDFromDate(const HDate& date, std::string_view span) {
  return DateOf(SubtractYMDFromDateTime({date, kMidnight}, span));
}

HValue AddYMDToDateTime(const HDateTime& moment, std::string_view span) {
  return MoveMoment(moment, span, 1);
}

HValue SubtractYMDFromDateTime(const HDateTime& moment, std::string_view span) {
  return MoveMoment(moment, span, -1);
}

std::optional<int64_t> SecondsBetween(const HDateTime& a, const HDateTime& b) {
  if (!IsMoment(a) || !IsMoment(b)) return std::nullopt;
  return ToSeconds(a) - ToSeconds(b);
}

HValue DateTimeDifference(const HDateTime& a, const HDateTime& b) {
  const auto seconds = SecondsBetween(a, b);
  return seconds ? ToSpanValue(*seconds) : HValue();
}

HValue DateDifference(const HDate& a, const HDate& b) {
  return DateTimeDifference({a, kMidnight}, {b, kMidnight});
}

HValue DateDateTimeDifference(const HDate& a, const HDateTime& b) {
  return DateTimeDifference({a, kMidnight}, b);
}

HValue DateTimeDateDifference(const HDateTime& a, const HDate& b) {
  return DateTimeDifference(a, {b, kMidnight});
}

HValue TimeDifference(const HTime& a, const HTime& b) {
  // The result is signed and does not wrap round: 01:00 minus 23:00 is -79200.
  return IsTimeOfDay(a) && IsTimeOfDay(b) ? HValue(ToSeconds(a) - ToSeconds(b)) : HValue();
}

int32_t MonthsBetween(const HDateTime& later, const HDateTime& earlier, MonthCounting counting) {
  const HDate end = later.date;
  // 2023-01-01 00:00 becomes 2022-12-31, which makes it twelve months to 2023-12-31. The time of
  // the later moment plays no part.
  const HDate start =
      ToSeconds(earlier.time) == 0 ? ToDate(ToDayNumber(earlier.date) - 1) : earlier.date;
  // The last day of a month completes it even when its number is lower: January 31 at 10:00 to
  // February 29 is one month.
  const bool is_short = end.day < start.day && !IsLastDayOfMonth(later);
  const bool has_days_left = is_short || end.day > start.day;

  int32_t months = (end.year - start.year) * kMonthsPerYear + end.month - start.month;
  // From 2023-01-15 10:00 to 2024-03-10 the difference of 14 months is short by some days and
  // falls to 13, or returns to 14 when rounding up. Without months that is one year, or two when
  // rounding up.
  if (is_short) --months;
  if (has_days_left && counting.round_up) ++months;
  const int32_t years = months / kMonthsPerYear;
  months %= kMonthsPerYear;
  if (counting.with_months) return years * kSpanYear + months * kSpanMonth;
  return (counting.round_up && months > 0 ? years + 1 : years) * kSpanYear;
}

}  // namespace dbapp
