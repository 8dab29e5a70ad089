#pragma once

#include <cstdint>
#include <optional>

#include "apps/schedule/stored_data.h"

namespace CalendarLogic {

// Where a link or a notice leads the login user that names a day of an event: to that day, wherever
// it is now (see LocateEvent). Where it is gone, and also while he has unread news of the series
// that the day has left, it is the event's first day from today on, or that of its successor. The
// day becomes the argument "FirstDate". Nothing for an event that is gone or hidden from him.
std::optional<ScheduledEvent> FollowEventLink(const HDate& day, uint32_t event_id);

// Whether the event has a day left and the login user takes part in it. A notice of a deletion then
// tells only of days of a series. It sets "FirstDate" too.
bool GoesOn(uint32_t event_id);

}  // namespace CalendarLogic
