#pragma once

#include <string_view>

#include "foundation/values/date_time.h"

// What people type into forms and lists, checked and read.

// kErrorBlankText for a text that is not valid UTF-8.
void CheckUtf8Text(std::string_view text);
// kErrorBlankText for a text that is empty or only white space.
void RequireNonBlankText(std::string_view text);

// "2024/5/1", "9:05" or "9:05:30", and both with a blank between them. False, with the unset value,
// for anything else and for days and times that do not exist; 24:00 does.
bool ParseSlashDate(std::string_view text, HDate& date);
bool ParseColonTime(std::string_view text, HTime& time);
bool ParseDateTimeText(std::string_view text, HDateTime& moment);
