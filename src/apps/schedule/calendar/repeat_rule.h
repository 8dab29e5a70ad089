#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/values/date_time.h"

// On which days a series takes place. Nothing of a series is stored by date: the rule is asked.
struct CalendarRepeatRule {
  // The numbers are stored.
  enum Type : int32_t {
    kUnknown = -1,
    kDaily = 0,
    kWeekly = 1,
    kFortnightly = 2,  // can be stored, but never occurs
    kFirstWeek = 3,    // a weekday among the days 1 to 7 of each month, and so on
    kSecondWeek = 4,
    kThirdWeek = 5,
    kFourthWeek = 6,
    kLastWeek = 7,
    kMonthly = 8,
    kWorkingDays = 9,  // Monday to Friday
    kNever = 10,
  };
  // As the day of a monthly rule.
  static constexpr int32_t kLastDayOfMonth = 0;

  int32_t type = kDaily;
  // The weekday from 0 (Sunday) to 6, or the day of the month, where the type needs one.
  int32_t day = 0;

  bool operator==(const CalendarRepeatRule&) const = default;

  // Whether the type is known and the day is one that it can have.
  bool IsValid() const;
  // A monthly day that a month does not have is left out in that month.
  bool MatchesDate(const HDate& date) const;
  // Whether a series of the planned rule would some day fall on a day of this one.
  bool CanMeet(const CalendarRepeatRule& planned) const;

  // "week" and "w"; null for a type without a name.
  const char* GetTypeName() const;
  const char* GetTypeCode() const;
};

// The type of a name or of a one-letter code, in any ASCII case; -1 for an unknown one.
int32_t RepeatTypeFromName(std::string_view name);
int32_t RepeatTypeFromCode(std::string_view code);
