#pragma once

#include <optional>

#include "apps/schedule/calendar/event_times.h"
#include "apps/schedule/members.h"

class HCalendarMap;

namespace schedule {

// What somebody wants to book.
struct Booking {
  EventTimes times;
  // Without a list, every event is taken to use the facility that is meant.
  std::optional<Ids> facilities = {};
  // The event that is being filed, if it exists: it does not collide with itself, and the days that
  // its series leaves out are free.
  HObject* event = nullptr;
};

// Whether an event of the calendar has one of the facilities at some moment of the booking. The
// request's argument "ErrorFID" then names it. Events without both times book nothing.
bool IsBookedAlready(HCalendarMap& calendar, const Booking& booking);

}  // namespace schedule
