#pragma once

#include <cstdint>

#include "apps/schedule/stored_data.h"

class HRecord;

// A user's own short marks on events, in the child "EventMark" of his personal schedule:
//
//   DateMap    for each day a record of marks by event id: single events, and days of series
//   EventMap   for each single event its "Mark" and "Date", so that the mark follows when it moves
//   Record     by event id the marks of banners, as "da.2024.5.1:MARK"
namespace schedule {

enum class MarkedKind { kSingle, kSeries, kBanner };
enum class IfMissing { kNull, kCreate };

}  // namespace schedule

namespace CalendarLogic {

// An empty mark clears it. kErrorObjectMissing without a day or an id.
void SetEventMark(const HDate& day, uint32_t event_id, schedule::MarkedKind kind,
                  const HString& mark);
// The mark of the event on the day under which it was found; empty without one. Reading moves a
// mark to where its event is now: to another day, or to the event that was split off its series.
HString GetEventMark(const ScheduledEvent& event);
// Removes the marks of that day and all before it.
void PurgeEventMarks(const HDate& last_day);

HTarget& GetEventMarkObject();
HObject& GetEventMarkDateMap();
HObject& GetEventMarkEventMap();
HRecord& GetEventMarkRecord();
HRecord* GetDateMarkRecord(const HDate& day, schedule::IfMissing if_missing);
HObject* GetEventMarkEntry(uint32_t event_id, schedule::IfMissing if_missing);

}  // namespace CalendarLogic
