#include "dbapp/core/text/span_text.h"

#include <array>
#include <cstdlib>
#include <utility>

#include "dbapp/core/text/date_text.h"
#include "foundation/values/named_table.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

// What follows the number of each unit.
struct UnitWords {
  std::array<const char*, std::size(kTimeUnits)> time;
  const char* year;
  const char* month;
};
constexpr Named<UnitWords> kUnitWords[] = {
    {"jp", {{"日", "時間", "分", "秒"}, "年", "ヶ月"}},
    {"en", {{"d", "h", "m", "s"}, "y", "m"}},
};

int32_t GetSmallestUnit(const TimeSpanUnits& units) {
  int32_t smallest = 0;
  for (const TimeUnit& unit : kTimeUnits) {
    if (units.*unit.is_chosen) smallest = unit.seconds;
  }
  if (smallest == 0) throw HServerException(kErrorInternal);
  return smallest;
}

bool Assign(HValue& value, std::optional<int32_t> span) {
  if (span) value = *span;
  return span.has_value();
}

std::optional<int32_t> Narrow(int64_t span) {
  if (!std::in_range<int32_t>(span)) return std::nullopt;
  return static_cast<int32_t>(span);
}

}  // namespace

TimeSpanUnits TimeSpanUnits::Of(HObject& field) {
  return {HasFlag(field, "UnitDay"), HasFlag(field, "UnitHour"), HasFlag(field, "UnitMinute"),
          HasFlag(field, "UnitSecond")};
}

DateSpanUnits DateSpanUnits::Of(HObject& field) {
  return {HasFlag(field, "UnitYear"), HasFlag(field, "UnitMonth"), HasFlag(field, "RoundUp")};
}

HValue dbapp::ToSpanValue(int64_t seconds) {
  HValue value;
  Assign(value, Narrow(seconds));
  return value;
}

int64_t DBRoundTimeSpan(int64_t seconds, const TimeSpanUnits& units, SpanRounding rounding) {
  const int64_t unit = GetSmallestUnit(units);
  const int64_t rest = (seconds % unit + unit) % unit;
  return seconds - rest + (rest != 0 && rounding == SpanRounding::kUp ? unit : 0);
}

int64_t DBRoundFieldTimeSpan(int64_t seconds, HObject& field) {
  return DBRoundTimeSpan(seconds, TimeSpanUnits::Of(field),
                         HasFlag(field, "RoundUp") ? SpanRounding::kUp : SpanRounding::kDown);
}

HString DBFormatTimeSpanViewText(int32_t seconds, std::string_view format,
                                 const TimeSpanUnits& units) {
  const UnitWords* words = FindNamed(kUnitWords, format);
  const int64_t rounded = DBRoundTimeSpan(seconds, units, SpanRounding::kDown);
  int64_t rest = std::abs(rounded);
  HString text;
  for (size_t i = 0; i < std::size(kTimeUnits); ++i) {
    const TimeUnit& unit = kTimeUnits[i];
    if (!(units.*unit.is_chosen)) continue;
    if (words) {
      text.AppendFormat("%ld%s", rest / unit.seconds, words->time[i]);
    } else {
      if (!text.IsEmpty()) text += ':';
      text.AppendFormat(unit.seconds == kSecondsPerDay ? "%ld" : "%02ld", rest / unit.seconds);
    }
    rest %= unit.seconds;
  }
  return rounded < 0 ? HString("-") + text : text;
}

HString DBFormatTimeSpanText(int32_t seconds, const TimeSpanUnits& units) {
  return DBFormatTimeSpanViewText(seconds, "", units);
}

HString DBFormatFieldTimeSpanText(int32_t seconds, HObject& field) {
  return DBFormatTimeSpanText(seconds, TimeSpanUnits::Of(field));
}

HString DBFormatDateSpanViewText(int32_t span, std::string_view format,
                                 const DateSpanUnits& units) {
  const int64_t magnitude = std::abs(int64_t{span});
  int64_t years = magnitude / kSpanYear;
  int64_t months = magnitude % kSpanYear / kSpanMonth;
  if (units.round_up && magnitude % kSpanMonth > 0 && ++months == 12) {
    months = 0;
    ++years;
  }
  if (units.round_up && !units.month && months > 0) ++years;

  const UnitWords* words = FindNamed(kUnitWords, format);
  HString text = span < 0 ? "-" : "";
  if (units.year) text.AppendFormat("%ld%s", years, words ? words->year : units.month ? "," : "");
  if (units.month) text.AppendFormat("%ld%s", months, words ? words->month : "");
  return text;
}

HString DBFormatDateSpanText(int32_t span, const DateSpanUnits& units) {
  return DBFormatDateSpanViewText(span, "", units);
}

HString DBFormatFieldDateSpanText(int32_t span, HObject& field) {
  return DBFormatDateSpanText(span, DateSpanUnits::Of(field));
}

std::optional<int32_t> DBParseTimeSpanText(std::string_view text) {
  int64_t seconds = 0;
  for (auto unit = std::rbegin(kTimeUnits); unit != std::rend(kTimeUnits); ++unit) {
    const size_t colon = text.rfind(':');
    const auto number = ParseDigits(colon == text.npos ? text : text.substr(colon + 1));
    if (!number) break;
    seconds += int64_t{*number} * unit->seconds;
    if (colon == text.npos) return Narrow(seconds);
    text = text.substr(0, colon);
  }
  return std::nullopt;
}

std::optional<int32_t> DBParseDateSpanText(std::string_view text) {
  const size_t comma = text.find(',');
  const auto years = ParseDigits(text.substr(0, comma));
  const auto months = comma == text.npos ? 0 : ParseDigits(text.substr(comma + 1), kSpanMonth - 1);
  if (!years || !months) return std::nullopt;
  return Narrow(int64_t{*years} * kSpanYear + *months * kSpanMonth);
}

bool DBTimeSpanValueFromText(std::string_view text, HValue& value) {
  return Assign(value, DBParseTimeSpanText(text));
}

bool DBDateSpanValueFromText(std::string_view text, HValue& value) {
  return Assign(value, DBParseDateSpanText(text));
}
