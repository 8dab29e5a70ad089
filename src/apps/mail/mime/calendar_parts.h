#pragma once

#include <cstdint>

#include "apps/schedule/exchange/vcalendar_reader.h"
#include "server/arguments.h"

// Events that come by mail, on their way into the schedule.

namespace HMailLogic {

// The reader of that part of one of the user's mails. It has no values when the part tells none.
// kErrorObjectMissing for anything but a calendar part of a received mail.
HVCalendar ReadCalendarPart(uint32_t element_id, const HString& path);

}  // namespace HMailLogic

namespace mail {

// Gives the fields of the schedule's entry form the event's values. The fields of a series stay as
// they are for an event that is none.
void FillEntryForm(HCGIArgs& form, const HVCalendarEvent& event);

}  // namespace mail
