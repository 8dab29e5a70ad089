#pragma once

#include <cstdint>
#include <optional>

#include "apps/reports/store.h"
#include "apps/schedule/stored_data.h"

class HDateMap;

// A report that is written for an event names it in "SID", and the event names the report in
// "ReportID". Events move and go; a link that is found broken marks the report with "NoEvent".
namespace HReportLogic {

// For the schedule, when the event of that report is deleted.
void SetNoEvent(uint32_t report_id);

// The day on which the event of a report or of a saved draft now takes place. Nothing when it has
// none; a broken link is marked then, and a saved draft is no longer found by its event. An event
// that names the report is its event on whatever day.
std::optional<HDate> SearchScheduleDate(HReport& report);

// Where an event is now that was once on that day: there, in the month before, in the month after,
// earlier, or later. Once the month after reaches today, nothing later is looked at.
std::optional<HDate> FindEventOccurrence(const HDate& day, uint32_t event_id);

// Days in either order, both included. Without `to` it is all before `from`, and without `from` all
// after `to`.
struct EventWindow {
  HDate from{};
  HDate to{};
};
// The first day of the event, if it is a single one, or a series, and begins in the window.
std::optional<HDate> ScanSpotEvents(const EventWindow& window, uint32_t event_id);
std::optional<HDate> ScanRegularEvents(const EventWindow& window, uint32_t event_id);

// The events for which the login user means to write no report, by day.
HDateMap& GetExceptions();
// Adds each field of the form that has an event's id as its name and a day as its value, and drops
// what is older than two weeks.
void SetException(const HProperties& form);
// Also for a day that has left its series since.
bool IsException(const HDate& day, uint32_t event_id);

}  // namespace HReportLogic

namespace reports {

// The event, if it takes place on that day. Only a single event is found without a day.
std::optional<ScheduledEvent> FindOccurrence(const HDate& day, uint32_t event_id);
// The same wherever that day is now: see LocateEvent. kErrorEventMissing without it.
ScheduledEvent GetOccurrence(const HDate& day, uint32_t event_id);
// kErrorEventReported when it has a report.
void CheckUnreported(const ScheduledEvent& event);
// Frees the report's event for another one, unless it has another already.
void ReleaseEvent(HReport& report);

}  // namespace reports
