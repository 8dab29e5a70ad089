/*
 * Converts, compares and adds the values that pages reckon with. Texts are read by ReadNumber,
 * whole results are narrowed to a long or widened to a double by MakeNumber, and ToNumber turns
 * any value into one of the two. AddNumbers builds on these, with a separate path for dates, which
 * move by days.
 */
#include "script/numbers.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <limits>

#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"

namespace {

// Also small enough for an int32_t, so the cast in MoveDate is defined.
constexpr double kFarthestDay = 1e9;  // beyond every date

size_t SkipDigits(std::string_view text, size_t at) {
  while (at < text.size() && IsAsciiDigit(text[at])) ++at;
  return at;
}

bool IsNumber(const HValue& value) {
  return value.GetType() == HValue::kLong || value.GetType() == HValue::kDouble;
}

// The long that a text of digits stands for; nothing for any other text.
std::optional<int32_t> ReadWholeNumber(std::string_view text) {
  int32_t number = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  // The whole text must be used up: "12a" stops early, and "3000000000" is out of range, so both
  // give nothing.
  if (text.empty() || stop != end || error != std::errc()) return std::nullopt;
  return number;
}

HValue MoveDate(const HDate& date, double days) {
  using std::chrono::sys_days, std::chrono::year_month_day, std::chrono::year;
  constexpr sys_days kFirst{year::min() / 1 / 1};
  constexpr sys_days kLast{year::max() / 12 / 31};
  // Written as a negated "less than" so that NaN is refused too. Fractions are cut off below: 1.9
  // days move the date by 1.
  if (!date.IsValid() || !(std::abs(days) < kFarthestDay)) return HValue();
  const sys_days moved = sys_days(year(date.year) / date.month / date.day) +
                         std::chrono::days(static_cast<int32_t>(days));
  // Must precede the conversion, since chrono years hold only -32767 to 32767.
  if (moved < kFirst || moved > kLast) return HValue();
  const year_month_day result(moved);
  return HDate(int(result.year()), static_cast<int32_t>(unsigned(result.month())),
               static_cast<int32_t>(unsigned(result.day())));
}

}  // namespace

HValue MakeNumber(int64_t number) {
  // A number that does not survive the round trip is too big for a long: 3000000000 narrows to
  // -1294967296 and so becomes a double.
  const auto fitting = static_cast<int32_t>(number);
  return fitting == number ? HValue(fitting) : HValue(static_cast<double>(number));
}

std::optional<HValue> ReadNumber(std::string_view text, size_t* length) {
  const size_t digits = text.starts_with('-') ? 1 : 0;
  size_t end = SkipDigits(text, digits);
  if (end == digits) return std::nullopt;
  bool is_whole = true;
  // A point counts only with a digit after it: "-12.5kg" is read up to length 5, but "12." only up
  // to 2.
  if (end + 1 < text.size() && text[end] == '.' && IsAsciiDigit(text[end + 1])) {
    end = SkipDigits(text, end + 1);
    is_whole = false;
  }
  if (length) *length = end;
  const std::string_view number = text.substr(0, end);
  if (is_whole) {
    // Whole numbers too big for a long fall through and are read as doubles.
    if (const auto whole = ReadWholeNumber(number)) return HValue(*whole);
  }
  double result = 0;
  const auto error = std::from_chars(number.data(), number.data() + end, result).ec;
  if (error != std::errc()) return std::nullopt;
  return HValue(result);
}

HValue ToNumber(const HValue& value) {
  switch (value.GetType()) {
    case HValue::kLong:
    case HValue::kDouble:
      return value;
    case HValue::kTimeStamp:
      return value.GetLong();
    case HValue::kString: {
      // Only leading space is skipped, and what follows the number is ignored: " 12abc" gives 12,
      // "abc" gives 0.
      std::string_view text = value.View();
      while (!text.empty() && StrIsSpace(text.front())) text.remove_prefix(1);
      return ReadNumber(text).value_or(HValue(0));
    }
    default:
      return 0;
  }
}

bool IsTrue(const HValue& value) {
  // The zero test covers longs alone; a text "0" does not fail it.
  return !value.IsEmpty() && !(value.GetType() == HValue::kLong && value.GetLong() == 0);
}

int32_t CompareValues(const HValue& a, const HValue& b) {
  if (a.GetType() == b.GetType()) return a.Compare(b);
  if (IsNumber(a) && IsNumber(b)) return HValue(a.GetDouble()).Compare(HValue(b.GetDouble()));
  if (a.GetType() == HValue::kLong && b.GetType() == HValue::kString) {
    if (const auto number = ReadWholeNumber(b.View())) return a.Compare(HValue(*number));
  }
  // Swaps the pair so that the branch above handles it, and negates the answer to restore the
  // order. It recurses only once.
  if (a.GetType() == HValue::kString && b.GetType() == HValue::kLong) return -CompareValues(b, a);
  return a.Compare(b);
}

HValue AddNumbers(const HValue& a, const HValue& b, int32_t sign) {
  const HValue right = ToNumber(b);
  // Must come before ToNumber, which would turn the date into 0.
  if (a.GetType() == HValue::kDate) return MoveDate(a.GetDate(), sign * right.GetDouble());
  const HValue left = ToNumber(a);
  if (left.GetType() == HValue::kLong && right.GetType() == HValue::kLong) {
    // The 64-bit sum cannot overflow: 2147483647 plus 1 becomes the double 2147483648.
    return MakeNumber(int64_t{left.GetLong()} + sign * int64_t{right.GetLong()});
  }
  return left.GetDouble() + sign * right.GetDouble();
}
