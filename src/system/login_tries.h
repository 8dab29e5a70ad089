#pragma once

#include <cstdint>

#include "foundation/text/string.h"

// Guards passwords against guessing. Tries are counted for an account and the visitor's address
// together: by the account alone, anybody could lock a colleague out.

inline constexpr int32_t kErrorTooManyTries = 10105;

// Counts a try, before its password is checked, so that many at once are counted too. False, and
// not counted, for a minute after ten that failed.
bool CountLoginTry(const HString& account);
// The password was right: its tries are forgotten.
void ForgetLoginTries(const HString& account);
// Names the account and the visitor's address in the error log.
void LogRefusedPassword(const HString& account);
