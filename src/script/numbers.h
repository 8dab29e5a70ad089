#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "foundation/values/value.h"

// How pages reckon: with longs, and with doubles where a long cannot hold the result.

// A long, or a double when the number does not fit one.
HValue MakeNumber(int64_t number);

// The number that a text begins with, digits with or without decimals; nothing when it begins with
// none or none that a double can hold. `length` learns how much of the text it is.
std::optional<HValue> ReadNumber(std::string_view text, size_t* length = nullptr);

// The value as a number, for every type: seconds for a time stamp, 0 for what is none.
HValue ToNumber(const HValue& value);

// No value, the empty text and the long 0 are false.
bool IsTrue(const HValue& value);

// Below, equal or above 0. Longs and doubles compare as numbers, and so do longs and the texts of
// whole numbers, since a request's "12" may come as either. Other types are never equal.
int32_t CompareValues(const HValue& a, const HValue& b);

// The sum, or the difference for a sign of -1. A date moves by days: nothing for an invalid date,
// and beyond the years that dates have.
HValue AddNumbers(const HValue& a, const HValue& b, int32_t sign);
