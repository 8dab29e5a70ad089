/*
 * Turns dates into the day counts of a bar chart. GetViewedPeriod widens a day to whole months,
 * and MeasureSpans cuts a period against that view. Both ends count, so the parts of a row add up
 * to the length of the view.
 */
#include "apps/projects/objects/spans.h"

#include <algorithm>
#include <chrono>

namespace projects {
namespace {

constexpr int64_t kMonthsPerYear = 12;
constexpr int64_t kLastYear = 32767;

std::chrono::sys_days ToDays(const HDate& date) {
  return std::chrono::year(date.year) / date.month / date.day;
}

// Without the second day itself; 0 unless both are dates, in their order.
int32_t CountDaysUntil(const HDate& from, const HDate& to) {
  if (!from.IsValid() || !to.IsValid() || to < from) return 0;
  return static_cast<int32_t>((ToDays(to) - ToDays(from)).count());
}

int32_t CountDays(const Period& period) {
  if (!period.first.IsValid() || period.last < period.first) return 0;
  return CountDaysUntil(period.first, period.last) + 1;
}

}  // namespace

Period GetViewedPeriod(const HDate& day, int32_t months) {
  if (!day.IsValid()) return {};
  // Counts months from January of year 0, in 64 bits so that a huge count cannot overflow before
  // the cap. November 2024 with 3 months gives 24288 + 11 - 2 + 3 = 24300, which is month 1 of
  // 2025.
  const int64_t end = std::min(day.year * kMonthsPerYear + day.month - 2 + std::max(months, 1),
                               kLastYear * kMonthsPerYear + kMonthsPerYear - 1);
  const auto year = static_cast<int32_t>(end / kMonthsPerYear);
  const auto month = static_cast<int32_t>(end % kMonthsPerYear) + 1;
  return {HDate(day.year, day.month, 1), HDate(year, month, HDate::GetDaysInMonth(year, month))};
}

Spans MeasureSpans(const Period& period, const Period& view) {
  const auto [first, last] = period;
  Spans spans;
  // In a view of 1 to 31 January, a period from the 10th to the 20th gives 9, 11 and 11 days.
  if (first > view.first) {
    spans.before = first <= view.last ? CountDaysUntil(view.first, first) : CountDays(view);
  }
  if (last >= view.first && first <= view.last) {
    spans.bar = CountDays({std::max(view.first, first), std::min(view.last, last)});
  }
  if (last < view.last) {
    spans.behind = last >= view.first ? CountDaysUntil(last, view.last) : CountDays(view);
  }
  return spans;
}

Spans MeasureEmptyRow(const Period& view) { return {.before = CountDays(view)}; }

}  // namespace projects
