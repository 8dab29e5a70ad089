// Spans of time as text, and back. A time span is a number of seconds; a date span packs years,
// months and days as years × 10000 + months × 100 + days. Both may be negative.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/values/value.h"

// The units in which a time span is shown.
struct TimeSpanUnits {
  bool day = false;
  bool hour = false;
  bool minute = false;
  bool second = false;

  // "UnitDay", "UnitHour", "UnitMinute" and "UnitSecond" of a field.
  static TimeSpanUnits Of(HObject& field);
};

// The same for a date span, whose days are left out or rounded up.
struct DateSpanUnits {
  bool year = false;
  bool month = false;
  bool round_up = false;

  // "UnitYear", "UnitMonth" and "RoundUp" of a field.
  static DateSpanUnits Of(HObject& field);
};

// Toward minus or plus infinity.
enum class SpanRounding { kDown, kUp };

// To the smallest of the units. kErrorInternal without any, also where a span is written.
int64_t DBRoundTimeSpan(int64_t seconds, const TimeSpanUnits& units, SpanRounding rounding);
// With the field's units and its "RoundUp".
int64_t DBRoundFieldTimeSpan(int64_t seconds, HObject& field);

// "1:02:03:04", rounded down; the largest unit takes all that is above it.
HString DBFormatTimeSpanText(int32_t seconds, const TimeSpanUnits& units);
HString DBFormatFieldTimeSpanText(int32_t seconds, HObject& field);
// The format "jp" gives "1日2時間3分4秒", "en" gives "1d2h3m4s", any other the form above.
HString DBFormatTimeSpanViewText(int32_t seconds, std::string_view format,
                                 const TimeSpanUnits& units);

// "2,3" for two years and three months; with months alone the years are left out.
HString DBFormatDateSpanText(int32_t span, const DateSpanUnits& units);
HString DBFormatFieldDateSpanText(int32_t span, HObject& field);
// The format "jp" gives "2年3ヶ月", "en" gives "2y3m".
HString DBFormatDateSpanViewText(int32_t span, std::string_view format, const DateSpanUnits& units);

// One to four numbers between colons, the last one being seconds; years, or years, "," and months.
// Nothing for any other text and for a span that does not fit.
std::optional<int32_t> DBParseTimeSpanText(std::string_view text);
std::optional<int32_t> DBParseDateSpanText(std::string_view text);
// The same into a value, which stays as it is when they answer false.
bool DBTimeSpanValueFromText(std::string_view text, HValue& value);
bool DBDateSpanValueFromText(std::string_view text, HValue& value);

namespace dbapp {

inline constexpr int32_t kSecondsPerDay = 86400;
// The places of a date span.
inline constexpr int32_t kSpanYear = 10000;
inline constexpr int32_t kSpanMonth = 100;

// The units of a time span from the largest down, with the words that keys and arguments use.
struct TimeUnit {
  const char* name;
  int32_t seconds;
  bool TimeSpanUnits::*is_chosen;
};
inline constexpr TimeUnit kTimeUnits[] = {
    {"Day", kSecondsPerDay, &TimeSpanUnits::day},
    {"Hour", 3600, &TimeSpanUnits::hour},
    {"Minute", 60, &TimeSpanUnits::minute},
    {"Second", 1, &TimeSpanUnits::second},
};

// The span as records keep it; the empty value when it is too long for that, about 68 years.
HValue ToSpanValue(int64_t seconds);

}  // namespace dbapp
