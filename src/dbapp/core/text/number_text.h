// Numbers of records as text, and back; and their rounding.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/values/decimals.h"
#include "foundation/values/value.h"

class HDBField;

namespace dbapp {
// The most decimals that a field can have.
inline constexpr int32_t kMaxDecimals = 10;

// A number as it was typed, in any width (NarrowTypedText), without the "," between its thousands.
// Any other "," stays: "1,2" may be two numbers.
HString ToPlainNumber(const HString& typed);
}  // namespace dbapp

// A double rounded to that many decimals, a whole number or a text as it is; empty for anything
// else.
HString DBFormatValueText(const HValue& value, int32_t decimals);
// The same with "," between the thousands on request. The style of negative numbers is
// "Parentheses" for (5), "Triangle1" for △5 and "Triangle2" for ▲5; any other keeps the minus.
HString DBFormatNumberText(const HValue& value, int32_t decimals, bool grouping,
                           const HValue& negative_style);
void DBInsertDigitGrouping(HString& text);
// The text without the "," that stand between two digits.
HString DBRemoveDigitGrouping(const HString& text);
HString DBFormatGroupedLong(int32_t number);

// A plain decimal number of at most 15 digits: "0", "-0.5", ".5". No "+", blanks, grouping,
// exponent or leading zeros, and no more decimals than allowed.
std::optional<double> DBParseNumberText(std::string_view text, int32_t max_decimals);
// A number as it is, a text by that rule, but in any width (NarrowTypedText).
std::optional<double> DBValueToDouble(const HValue& value, int32_t max_decimals);

double DBRoundNumber(double number, int32_t decimals, NumberRounding rounding);
// To the field's "Decimal"; toward zero for a calculation with "RoundDown".
double DBRoundFieldNumber(double number, HDBField& field);
