// Doubles as the decimal numbers that they stand for. A double holds 15 digits, and what it has
// beyond them is noise: 170000 * 0.7 is 118999.99999999999.
#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// How many decimals a number has within its 15 digits.
int32_t CountTrueDecimals(double number);

// As people round: halves go away from zero.
enum class NumberRounding { kNearest, kTowardZero };
double RoundNumber(double number, int32_t decimals, NumberRounding rounding);
// The same as a text with that many decimals. A zero has no sign.
HString FormatRounded(double number, int32_t decimals, NumberRounding rounding);

// The sum without the noise of its terms, which is that of the larger one, however small the sum
// is.
double AddExactly(double a, double b);
