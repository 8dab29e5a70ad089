#include "dbapp/core/text/date_text.h"

#include <charconv>

#include "dbapp/core/errors.h"
#include "foundation/text/scanning.h"
#include "foundation/text/text_checks.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

template <class T>
std::optional<HValue> ToValue(const std::optional<T>& parsed, int32_t error, OnBadText failure) {
  if (parsed) return HValue(*parsed);
  if (failure == OnBadText::kRaise) throw HServerException(error);
  return std::nullopt;
}

}  // namespace

HString DBFormatDateText(const HDate& date) {
  return HString::Formatted("%d/%d/%d", date.year, date.month, date.day);
}

HString DBFormatTimeText(const HTime& time, bool with_seconds) {
  HString text = HString::Formatted("%d:%02d", time.hour, time.minute);
  if (with_seconds) text.AppendFormat(":%02d", time.second);
  return text;
}

HString DBFormatDateTimeText(const HDateTime& moment, bool with_seconds) {
  return DBFormatDateText(moment.date) + " " + DBFormatTimeText(moment.time, with_seconds);
}

HString DBFormatFieldTimeText(const HTime& time, HObject& field) {
  return DBFormatTimeText(time, HasFlag(field, "Second"));
}

HString DBFormatFieldDateTimeText(const HDateTime& moment, HObject& field) {
  return DBFormatDateTimeText(moment, HasFlag(field, "Second"));
}

HString DBFormatNowText(bool with_seconds) {
  return DBFormatDateTimeText(GetCurrentSystem().GetRequestDateTime(), with_seconds);
}

std::optional<int32_t> DBDateTimeToTimeStamp(const HDateTime& moment) {
  const HDateTime local(moment.date, moment.IsTimeValid() ? moment.time : HTime(0, 0));
  int32_t stamp = 0;
  if (!local.IsValid() || !HTimeStamp::SetDateTime(stamp, local)) return std::nullopt;
  return stamp;
}

std::optional<int32_t> dbapp::ParseDigits(std::string_view text, int32_t limit) {
  int32_t number = 0;
  if (!IsDigits(text) || std::from_chars(text.begin(), text.end(), number).ec != std::errc() ||
      number > limit) {
    return std::nullopt;
  }
  return number;
}

std::optional<HDate> DBParseDateText(std::string_view text) {
  const auto year = ParseDigits(TakeUntil(text, '/'), INT16_MAX);
  const auto month = ParseDigits(TakeUntil(text, '/'), 12);
  const auto day = ParseDigits(text, 31);
  HDate date;
  if (!year || !month || !day || !date.Set(*year, *month, *day)) return std::nullopt;
  return date;
}

std::optional<HTime> DBParseTimeText(std::string_view text, bool* has_seconds) {
  const auto hour = ParseDigits(TakeUntil(text, ':'), 23);
  if (has_seconds) *has_seconds = text.find(':') != text.npos;
  const auto minute = ParseDigits(TakeUntil(text, ':'), 59);
  const auto second = text.empty() ? 0 : ParseDigits(text, 59);
  if (!hour || !minute || !second) return std::nullopt;
  return HTime(*hour, *minute, *second);
}

std::optional<HDateTime> DBParseDateTimeText(std::string_view text, TimeOfDay time_of_day,
                                             bool* has_seconds) {
  if (has_seconds) *has_seconds = false;
  if (text.starts_with(' ')) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  }
  const bool has_time = text.find(' ') != text.npos;
  const auto date = DBParseDateText(TakeUntil(text, ' '));
  if (!date) return std::nullopt;
  if (!has_time && time_of_day == TimeOfDay::kOptional) return HDateTime(*date, HTime());
  const auto time = DBParseTimeText(text, has_seconds);
  if (!time) return std::nullopt;
  return HDateTime(*date, *time);
}

std::optional<HValue> DBValueFromText(std::string_view text, HDBFieldType type, OnBadText failure) {
  if (text.empty()) return HValue();
  switch (type) {
    case HDBFieldType::kDate:
      return ToValue(DBParseDateText(text), kErrorBadDate, failure);
    case HDBFieldType::kTime:
      return ToValue(DBParseTimeText(text), kErrorBadTime, failure);
    case HDBFieldType::kDateTime:
      return ToValue(DBParseDateTimeText(text, TimeOfDay::kRequired), kErrorInvalidDateTime,
                     failure);
    default:
      return ToValue<HValue>(std::nullopt, kErrorInternal, failure);
  }
}
