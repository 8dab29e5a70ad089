/*
 * Decides whether a field's value meets one search condition. Match picks a test by the
 * operation's number and hands both values to a helper for text, moments or numbers. The comparing
 * helpers answer a partial ordering, so that a pair that cannot be compared comes out unordered
 * and fails each test made on it. ParseNumericValue prepares typed text for the number tests.
 */
#include "foundation/values/search_condition.h"

#include <compare>

#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/date_time.h"

namespace {

// Cuts a time stamp to its local minute, so that 10:15:07 and 10:15:59 count as the same moment.
HDateTime GetMinute(const HValue& time_stamp) {
  HDateTime moment = time_stamp.GetDateTime();
  moment.time.second = 0;
  return moment;
}

bool IsMoment(const HValue& value) {
  return value.GetType() == HValue::kDate || value.GetType() == HValue::kTimeStamp;
}

// How the candidate lies to a date or time stamp; unordered, and so neither less, equal nor
// greater, when they cannot be compared.
std::partial_ordering CompareMoments(const HValue& candidate, const HValue& moment) {
  if (moment.GetType() == HValue::kTimeStamp && candidate.GetType() == HValue::kTimeStamp) {
    return GetMinute(candidate) <=> GetMinute(moment);
  }
  // This works one way only: a time stamp has a day to set against a date, but a date has no
  // minute to set against a time stamp.
  if (moment.GetType() == HValue::kDate && IsMoment(candidate)) {
    return candidate.GetDate() <=> moment.GetDate();
  }
  return std::partial_ordering::unordered;
}

std::partial_ordering CompareNumbers(const HValue& candidate, const HValue& number) {
  const HValue parsed = ParseNumericValue(candidate);
  // Two integers are compared exactly. In other pairings a candidate that is no number, such as
  // "abc", is unordered instead of counting as 0.
  if (parsed.GetType() == HValue::kLong && number.GetType() == HValue::kLong) {
    return parsed.GetLong() <=> number.GetLong();
  }
  if (parsed.GetType() != HValue::kLong && parsed.GetType() != HValue::kDouble) {
    return std::partial_ordering::unordered;
  }
  return parsed.GetDouble() <=> number.GetDouble();
}

// Dates and time stamps by their time, everything else as text.
std::partial_ordering CompareContents(const HValue& candidate, const HValue& value) {
  if (IsMoment(value)) return CompareMoments(candidate, value);
  return candidate.GetString().CompareNoCase(value.GetString()) <=> 0;
}

bool ContainsText(const HValue& candidate, const HValue& part) {
  const HString text = candidate.GetString();
  const HString wanted = part.GetString();
  return wanted.IsEmpty() ? text.IsEmpty() : ContainsWord(text, wanted);
}

}  // namespace

bool HSearchCondition::Match(const HValue& candidate) const {
  switch (operation) {
    case kContains:
      return ContainsText(candidate, value);
    case kContainsNot:
      return !ContainsText(candidate, value);
    case kEquals:
      return CompareContents(candidate, value) == 0;
    case kDiffers: {
      const std::partial_ordering order = CompareContents(candidate, value);
      // Not written as order != 0, which is also true for unordered: a text would then differ from
      // every date.
      return order < 0 || order > 0;
    }
    case kOnOrAfter:
      return CompareMoments(candidate, value) >= 0;
    case kOnOrBefore:
      return CompareMoments(candidate, value) <= 0;
    case kGreater:
      return CompareNumbers(candidate, value) > 0;
    case kAtLeast:
      return CompareNumbers(candidate, value) >= 0;
    case kLess:
      return CompareNumbers(candidate, value) < 0;
    case kAtMost:
      return CompareNumbers(candidate, value) <= 0;
    case kIsSet:
      return candidate.GetLong() != 0;
    case kIsNotSet:
      return candidate.GetLong() == 0;
    default:
      return false;
  }
}

HValue ParseNumericValue(const HValue& value) {
  if (value.GetType() != HValue::kString) return value;
  // FromText takes "007" for text, so the zeros go first: "007" becomes "7" and an integer,
  // "001.50" becomes "1.50" and then a double. "0.5" keeps its zero because no digit follows it.
  std::string_view text = value.View();
  while (text.size() > 1 && text[0] == '0' && IsAsciiDigit(text[1])) text.remove_prefix(1);
  HValue number = HValue::FromText(text);
  number.ConvertToDouble();
  return number;
}
