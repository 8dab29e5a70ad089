// The days that words such as "NextWeek", and distances such as "three months ago", stand for.
#pragma once

#include <cstdint>
#include <string_view>

#include "dbapp/core/text/keywords.h"
#include "foundation/values/date_time.h"

class HDBDateSearch {
 public:
  // Both days belong to it.
  struct Range {
    HDate first;
    HDate last;
  };

  HDBRelativeDate GetRelativeDateCode(std::string_view word) const {
    return ::GetRelativeDateCode(word);
  }

  // A week runs from Sunday to Saturday. A `day` above 0 narrows a month to that day, or to its
  // last one when it is shorter. A word that names no range gives today.
  Range GetRange(HDBRelativeDate word, int32_t day, const HDate& today) const;
  // So many units from today, in a shorter month its last day; today for a count of 0 or less. It
  // stops at the ends of the calendar.
  HDate GetDaySpanTarget(int32_t count, HDBRelativeDateUnit unit, const HDate& today) const;
};

const HDBDateSearch& GetDateSearch();

// Whether the count is above 0 and leads from the request's day to one of the years 1 to 32766.
bool IsDaySpanValid(int32_t count, HDBRelativeDateUnit unit);
