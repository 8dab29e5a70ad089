#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "apps/schedule/stored_data.h"

class HRecord;

// A series and the events that were split off it. The series keeps them in its relation
// "SplitEvents", and they know it as their "SplitParent". When it is deleted they pass to its own
// parent, and note its id in their "DeletedSplitParents". A single event also notes the day that it
// had in the series ("SplitDate"); older ones do not, and have that day unless they were moved.
namespace CalendarLogic {

// False unless both exist.
bool LinkSplitEvent(uint32_t parent_id, uint32_t child_id);
// The same for the event that a day of the series has become.
bool LinkSplitDay(uint32_t series_id, const HDate& day, uint32_t event_id);
// For a series that is about to go. One of the events that were split off it may take its place:
// the others then pass to that one. False when the series does not exist.
bool ReparentSplitEvents(uint32_t event_id, uint32_t successor_id = 0);

// The series that the event was split off, and those that they were, deleted or not; the nearest
// first.
std::vector<uint32_t> ListSplitParents(HObject* event);
// The first of them under whose id the record has a value; or 0.
uint32_t FindMarkedSplitParent(HObject* event, HRecord* record);

// Where a day of an event is now that people still know by the event's id: a page that somebody has
// left open, a notice, a link. A day of a series may have become an event of its own, or belong to
// another series, also when the first one is gone. A single event is found on whatever day it takes
// place. Nothing for a day that was deleted.
std::optional<ScheduledEvent> LocateEvent(const HDate& day, uint32_t event_id);
// kErrorObjectMissing for nothing.
ScheduledEvent LocateEventOrThrow(const HDate& day, uint32_t event_id);
// The id of the series that has taken the place of one that is gone, from that day on; or 0.
uint32_t FindSuccessor(const HDate& day, uint32_t series_id);

// What a change to all days of the series leaves out: the events that were split off it, and the
// series that it was split off, with theirs. The latest comes first.
std::vector<HCalendarItem> ListSplitFamily(HCalendarEvent& series);

}  // namespace CalendarLogic
