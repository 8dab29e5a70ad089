#pragma once

#include "foundation/text/string.h"
#include "platform/random.h"

// A new key that nobody can guess, for public addresses and the files behind them: 40 lower-case
// hexadecimal digits.
inline HString MakeRandomHexId() { return platform::RandomHex(20); }
