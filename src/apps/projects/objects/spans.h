#pragma once

#include <cstdint>

#include "foundation/values/value.h"

namespace projects {

// From one day to another, both included.
struct Period {
  HDate first;
  HDate last;

  bool operator==(const Period&) const = default;
};

// So many months, at least one, from that of the day on. No dates without a day.
Period GetViewedPeriod(const HDate& day, int32_t months);

// One row of a bar chart, in days: the gap before the bar, the bar, and the gap behind it. A part
// that the view does not show is empty.
struct Spans {
  HValue before{};
  HValue bar{};
  HValue behind{};
};
Spans MeasureSpans(const Period& period, const Period& view);
// The row of something that has not begun.
Spans MeasureEmptyRow(const Period& view);

}  // namespace projects
