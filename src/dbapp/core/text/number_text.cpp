#include "dbapp/core/text/number_text.h"

#include <algorithm>
#include <charconv>

#include "dbapp/core/fields/calculator.h"
#include "dbapp/core/fields/field.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/named_table.h"

namespace {

constexpr size_t kMaxDigits = 15;

struct NegativeStyle {
  const char* before;
  const char* after;
};
constexpr Named<NegativeStyle> kNegativeStyles[] = {
    {"Parentheses", {"(", ")"}},
    {"Triangle1", {"△", ""}},
    {"Triangle2", {"▲", ""}},
};

double ReadDouble(std::string_view text) {
  double number = 0;
  std::from_chars(text.begin(), text.end(), number);
  return number;
}

bool IsPlainNumber(std::string_view text, int32_t max_decimals) {
  const bool is_negative = text.starts_with('-');
  if (is_negative) text.remove_prefix(1);
  const size_t point = text.find('.');
  const std::string_view whole = text.substr(0, point);
  const bool is_whole_plain = IsDigits(whole) && whole[0] != '0';
  if (point == text.npos) {
    return is_whole_plain ? whole.size() <= kMaxDigits : whole == "0" && !is_negative;
  }
  const std::string_view fraction = text.substr(point + 1);
  if (!IsDigits(fraction) || std::cmp_greater(fraction.size(), max_decimals)) return false;
  if (is_whole_plain) return whole.size() + fraction.size() <= kMaxDigits;
  return (whole == "0" || (whole.empty() && !is_negative)) && fraction.size() <= kMaxDigits;
}

}  // namespace

HString DBFormatValueText(const HValue& value, int32_t decimals) {
  switch (value.GetType()) {
    case HValue::kLong:
    case HValue::kString:
      return value.GetString();
    case HValue::kDouble:
      return FormatRounded(value.GetDouble(), decimals, NumberRounding::kNearest);
    default:
      return HString();
  }
}

HString DBFormatNumberText(const HValue& value, int32_t decimals, bool grouping,
                           const HValue& negative_style) {
  HString text = DBFormatValueText(value, decimals);
  if (grouping) DBInsertDigitGrouping(text);
  const NegativeStyle* style = FindNamed(kNegativeStyles, negative_style.View());
  if (!style || text.GetFirstChar() != '-') return text;
  return HString(style->before) + text.MidFrom(1) + style->after;
}

void DBInsertDigitGrouping(HString& text) {
  const int point = text.ReverseFindChar('.');
  const int end = point < 0 ? text.GetLength() : point;
  int first = end;
  while (first > 0 && IsAsciiDigit(text[first - 1])) --first;
  for (int place = end - 3; place > first; place -= 3) text.InsertChar(place, ',');
}

HString DBRemoveDigitGrouping(const HString& text) {
  const auto is_digit = [&text](int place) {
    return place >= 0 && place < text.GetLength() && IsAsciiDigit(text[place]);
  };
  HString plain;
  for (int i = 0; i < text.GetLength(); ++i) {
    if (text[i] == ',' && is_digit(i - 1) && is_digit(i + 1)) continue;
    plain += text[i];
  }
  return plain;
}

HString dbapp::ToPlainNumber(const HString& typed) {
  const HString text = NarrowTypedText(typed.View());
  const HString plain = DBRemoveDigitGrouping(text);
  HString grouped = plain;
  DBInsertDigitGrouping(grouped);
  return grouped == text ? plain : text;
}

HString DBFormatGroupedLong(int32_t number) {
  return DBFormatNumberText(number, 0, true, HValue());
}

std::optional<double> DBParseNumberText(std::string_view text, int32_t max_decimals) {
  if (!IsPlainNumber(text, max_decimals)) return std::nullopt;
  return ReadDouble(text);
}

std::optional<double> DBValueToDouble(const HValue& value, int32_t max_decimals) {
  if (value.GetType() == HValue::kLong || value.GetType() == HValue::kDouble) {
    return value.GetDouble();
  }
  return DBParseNumberText(NarrowTypedText(value.View()), max_decimals);
}

double DBRoundNumber(double number, int32_t decimals, NumberRounding rounding) {
  return RoundNumber(number, decimals, rounding);
}

double DBRoundFieldNumber(double number, HDBField& field) {
  HDBCalculator* calculator =
      field.GetTypeCode() == HDBFieldType::kCalc ? GetFieldCalculator(field) : nullptr;
  const bool cuts = calculator && calculator->RoundsDown();
  return DBRoundNumber(number, field.GetDecimals(),
                       cuts ? NumberRounding::kTowardZero : NumberRounding::kNearest);
}
