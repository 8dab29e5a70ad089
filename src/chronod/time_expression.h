#pragma once

// When something repeats: minute, hour, day of the month, month and day of the week, as in
// "0,30 9-17 * * 1-5" or "*/10 * * * *".

#include <array>
#include <cstdint>
#include <string_view>

class XN_TimeExpression {
 public:
  // Reads five fields that blanks separate. A field is a list of numbers, ranges ("1-5"), "*", and
  // ranges with a step ("*/15", "10-20/5"). False for a syntax error, but for one among the
  // weekdays: those before it count. Errors are logged.
  bool parse(std::string_view text);

  // Months count from 1, weekdays from 0, which is Sunday. When both the days of the month and the
  // weekdays are restricted, either may match; when one begins with "*", both must.
  bool matches(int minute, int hour, int day, int month, int weekday) const;

 private:
  std::array<std::uint64_t, 5> bits_ = {};  // the lowest bit is the field's lowest number
  bool any_day_ = false;
  bool any_weekday_ = false;
};
