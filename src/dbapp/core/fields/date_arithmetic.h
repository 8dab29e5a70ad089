// Calculating with the dates and times of records, in the Gregorian calendar from the year 0 to
// 32767. Hundredths are ignored. Every operation that answers a value answers the empty one for an
// invalid date or time, 24:00 included, and for a result that does not fit.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/values/value.h"

namespace dbapp {

bool IsLeapYear(int32_t year);
int32_t DaysInYear(int32_t year);
// Both are 0 for a month or day that does not exist.
int32_t DaysInMonth(int32_t year, int32_t month);
int32_t DayOfYear(int32_t year, int32_t month, int32_t day);
bool IsLastDayOfMonth(const HDateTime& moment);

// A date counts as its midnight, and a time of day wraps round.
HValue AddSecondsToDate(const HDate& date, int64_t seconds);
HValue AddSecondsToTime(const HTime& time, int64_t seconds);
HValue AddSecondsToDateTime(const HDateTime& moment, int64_t seconds);
inline HValue SubtractSecondsFromDate(const HDate& date, int64_t seconds) {
  return AddSecondsToDate(date, -seconds);
}
inline HValue SubtractSecondsFromTime(const HTime& time, int64_t seconds) {
  return AddSecondsToTime(time, -seconds);
}
inline HValue SubtractSecondsFromDateTime(const HDateTime& moment, int64_t seconds) {
  return AddSecondsToDateTime(moment, -seconds);
}

// Years, months and days, which formulas keep as the text "1,6,0".
struct NumberTriple {
  int32_t years = 0;
  int32_t months = 0;
  int32_t days = 0;
};
// Nothing for a text with less than two commas.
std::optional<NumberTriple> ParseNumberTriple(std::string_view text);
HString FormatNumberTriple(const NumberTriple& span);

// Years and months first, then a day that the month lacks becomes its last one, then the days. What
// goes beyond the calendar stops at its first or its last day.
HValue AddYMDToDate(const HDate& date, std::string_view span);
HValue SubtractYMDFromDate(const HDate& date, std::string_view span);
HValue AddYMDToDateTime(const HDateTime& moment, std::string_view span);
HValue SubtractYMDFromDateTime(const HDateTime& moment, std::string_view span);

// The seconds from b to a.
std::optional<int64_t> SecondsBetween(const HDateTime& a, const HDateTime& b);
HValue DateTimeDifference(const HDateTime& a, const HDateTime& b);
HValue DateDifference(const HDate& a, const HDate& b);
HValue DateDateTimeDifference(const HDate& a, const HDateTime& b);
HValue DateTimeDateDifference(const HDateTime& a, const HDate& b);
HValue TimeDifference(const HTime& a, const HTime& b);

// The whole years, or years and months, between two valid moments, packed as a date span. A start
// at midnight counts its own day, so that the first to the last day of a year is one year.
struct MonthCounting {
  bool round_up;
  bool with_months;
};
int32_t MonthsBetween(const HDateTime& later, const HDateTime& earlier, MonthCounting counting);

}  // namespace dbapp
