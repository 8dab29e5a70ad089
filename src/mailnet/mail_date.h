#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/string.h"

// Reads the date of a mail, "Wed, 06 Nov 2019 10:20:30 +0900", with or without week day, seconds
// and time zone, which may be a name. False, with the time stamp unchanged, when it is none from
// 1970 to 2038.
bool ParseRfc822Date(int32_t& time_stamp, std::string_view text);

// Such a date with week day and seconds, in a time zone that many seconds east of Greenwich.
HString FormatRfc822Date(int32_t time_stamp, int32_t zone_offset);
// The same in this installation's time zone.
HString FormatRfc822Date(int32_t time_stamp);

// The offset of this installation's standard time, "+09:00", as events and cards in mails tell it.
// Summer time does not count.
HString FormatStandardTimeOffset();

// What dates are read with. The number of a month by its English name of three letters, 0 for any
// other text.
int32_t MonthFromName(std::string_view name);
// Cuts off what stands before a character, and the blanks behind it. False, with nothing changed,
// when the text has none.
bool SplitAt(std::string_view& text, char character, std::string_view& head);
// The same with the number that the head begins with; 0 for none.
bool SplitNumberAt(std::string_view& text, char character, int32_t& number);
