#pragma once

#include <cstdint>

#include "apps/schedule/exchange/vcalendar_event.h"

// The text of an event of the calendar on that day, with its users as attendees: iCalendar 2.0, as
// all calendars read it, and lines of this system's own for the entry of the event menu and the
// rule of a series. kErrorObjectMissing when it does not take place on that day; kErrorNoRight when
// it is hidden from the login user, kErrorNoMembers when it has no members.
HString MakeEventVCalendar(uint32_t event_id, const HDate& day);

HString WriteVCalendar(const HVCalendarEvent& event);
