#pragma once

#include <cstdint>

#include "apps/schedule/events/splitting.h"

namespace schedule {

// Whether the users of an event hear that it is deleted.
enum class Deletion { kSilent, kAnnounced };

// The reports say at start-up how a report learns that its event is gone.
void SetNoEventHook(void (*set_no_event)(uint32_t report_id));
// Tells the event's report, if it has one.
void DetachReport(HCalendarEvent& event);

}  // namespace schedule

// Deleting raises what CalendarLogicAccess::CheckDelete raises.
namespace CalendarLogic {

// Removes an event with its files and comments. False when it does not take place on that day; an
// entry whose event is lost is removed all the same.
bool DeleteEvent(const HDate& day, uint32_t event_id,
                 schedule::Deletion deletion = schedule::Deletion::kAnnounced);
// Removes days of a series. kErrorObjectMissing when it does not take place on that one.
void DeleteEventOccurrences(const HDate& day, uint32_t event_id, ApplyMode mode,
                            schedule::Deletion deletion = schedule::Deletion::kAnnounced);
// Removes the candidate whose id `which` begins with, or all for any other text ("all").
// kErrorObjectMissing for an unknown event, kErrorNoCandidates for one without candidates.
void DeleteTemporaryEvents(const HDate& day, uint32_t event_id, const HString& which);

// Removes an event with all that it has, asks no right and tells nobody. False when the calendar
// has no such entry.
bool RemoveEntry(const HCalendarItem& entry, HCalendarEvent& event);
// Removes the private events whose creators, users and groups have all left: nobody could open
// them, and they would keep their facilities for ever. It looks at every event.
void RemoveClosedEvents();

// Removes the entry of that id if its event is lost; for id 0, all such entries of the day. False
// when that is no day.
bool PurgeDateEntries(const HDate& day, uint32_t event_id = 0);

}  // namespace CalendarLogic
