/*
 * Works out the calendar days that relative words and counted spans stand for. A word picks a
 * function and a distance from kRanges, a span picks a part of the date and a direction from
 * kSpanUnits. Today is passed in by the caller, so the results depend on the arguments alone; only
 * IsDaySpanValid asks for the day of the request itself.
 */
#include "dbapp/search/conditions/relative_dates.h"

#include <algorithm>

#include "dbapp/core/fields/date_arithmetic.h"
#include "foundation/values/by_enum.h"
#include "server/system.h"

using namespace dbapp;

namespace {

using Range = HDBDateSearch::Range;

constexpr int32_t kDaysPerWeek = 7;
constexpr int32_t kLastSpanYear = 32766;

// The span holds the size of the step and the sign of count picks the function: -3 with days
// subtracts a span of 3 days.
HDate Move(const HDate& date, int32_t NumberTriple::*unit, int32_t count) {
  NumberTriple span;
  span.*unit = std::abs(count);
  const auto move = count < 0 ? SubtractYMDFromDate : AddYMDToDate;
  return move(date, FormatNumberTriple(span)).GetDate();
}

Range GetDay(const HDate& today, int32_t distance, int32_t) {
  const HDate day = Move(today, &NumberTriple::days, distance);
  return {day, day};
}

Range GetWeek(const HDate& today, int32_t distance, int32_t) {
  // Counts on GetWeekDay being 0 on a Sunday. On Wednesday the 15th, last week is -7 - 3 = -10
  // days, which gives Sunday the 5th, and the range ends on Saturday the 11th.
  const HDate sunday =
      Move(today, &NumberTriple::days, distance * kDaysPerWeek - today.GetWeekDay());
  return {sunday, Move(sunday, &NumberTriple::days, kDaysPerWeek - 1)};
}

Range GetMonth(const HDate& today, int32_t distance, int32_t day) {
  // Moving from the first of the month avoids days that the other month lacks, as when going from
  // March 31 to February.
  const HDate first = Move({today.year, today.month, 1}, &NumberTriple::months, distance);
  const int32_t length = first.GetDaysInMonth();
  // A day of 0 or less asks for the whole month.
  if (day <= 0) return {first, {first.year, first.month, length}};
  // A day past the end becomes the last one: 31 gives April 30.
  const HDate only(first.year, first.month, std::min(day, length));
  return {only, only};
}

Range GetYear(const HDate& today, int32_t distance, int32_t) {
  return {{today.year + distance, 1, 1}, {today.year + distance, 12, 31}};
}

// In the order of HDBRelativeDate.
constexpr struct {
  // The entries must keep the order of the enum, because GetRange uses the word as an index.
  Range (*get)(const HDate& today, int32_t distance, int32_t day);
  int32_t distance;
} kRanges[] = {
    {GetDay, 0},   {GetDay, -1},   {GetDay, 1},   {GetWeek, 0}, {GetWeek, -1}, {GetWeek, 1},
    {GetMonth, 0}, {GetMonth, -1}, {GetMonth, 1}, {GetYear, 0}, {GetYear, -1}, {GetYear, 1},
};

struct SpanUnit {
  int32_t NumberTriple::*unit;
  int32_t direction;
};

constexpr ByEnum<HDBRelativeDateUnit, SpanUnit> kSpanUnits({
    {HDBRelativeDateUnit::kDaysAfter, {&NumberTriple::days, 1}},
    {HDBRelativeDateUnit::kDaysBefore, {&NumberTriple::days, -1}},
    {HDBRelativeDateUnit::kMonthsAfter, {&NumberTriple::months, 1}},
    {HDBRelativeDateUnit::kMonthsBefore, {&NumberTriple::months, -1}},
    {HDBRelativeDateUnit::kYearsAfter, {&NumberTriple::years, 1}},
    {HDBRelativeDateUnit::kYearsBefore, {&NumberTriple::years, -1}},
});

}  // namespace

Range HDBDateSearch::GetRange(HDBRelativeDate word, int32_t day, const HDate& today) const {
  const auto code = static_cast<size_t>(word);
  // A word outside the table counts as today. A negative code would turn into a huge index and end
  // here too.
  if (code >= std::size(kRanges)) return {today, today};
  return kRanges[code].get(today, kRanges[code].distance, day);
}

HDate HDBDateSearch::GetDaySpanTarget(int32_t count, HDBRelativeDateUnit unit,
                                      const HDate& today) const {
  const SpanUnit* span = kSpanUnits.Find(unit);
  // Today is also the answer for a count or unit that cannot be used, so the result alone does not
  // tell whether the span was valid.
  if (count <= 0 || !span) return today;
  // Two months before gives 2 * -1 = -2, which Move subtracts.
  return Move(today, span->unit, count * span->direction);
}

const HDBDateSearch& GetDateSearch() {
  static constexpr HDBDateSearch kDateSearch;
  return kDateSearch;
}

bool IsDaySpanValid(int32_t count, HDBRelativeDateUnit unit) {
  const HDate target =
      GetDateSearch().GetDaySpanTarget(count, unit, GetCurrentSystem().GetRequestDate());
  // The count needs its own test, since a count of 0 gives today as its target, and that year
  // would pass.
  return count > 0 && target.year >= 1 && target.year <= kLastSpanYear;
}
