#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/string.h"

// Reads the date of a mail, "Wed, 06 Nov 2019 10:20:30 +0900", with or without week day, seconds
// and time zone, which may be a name. False, with the time stamp unchanged, when it is none from
// 1970 to 2038.
bool ParseRfc822Date(int32_t& time_stamp, std::string_view text);

// Such a date with week day and seconds, in a time zone that many seconds east of Greenwich.
HString FormatRfc822Date(int32_t time_stamp, int32_t zone_offset);
// The same in this installation's time zone.
HString FormatRfc822Date(int32_t time_stamp);
