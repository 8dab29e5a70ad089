#pragma once

#include <cstdint>

#include "apps/schedule/exchange/vcalendar_event.h"

// The text of an event of the calendar, with its users as attendees, as that user sends it.
// kErrorObjectMissing when it does not take place on that day; kErrorNoRight when it is hidden from
// the login user, kErrorNoMembers when it has no members.
HString MakeEventVCalendar(uint32_t user_id, uint32_t event_id, const HDate& day);

HString WriteVCalendar(const HVCalendarEvent& event);

// Each CR LF as a backslash and an "n", for texts that are not written as quoted-printable.
HString EscapeLineBreaks(HString text);
