/*
 * Keeps the links between reports and their events true, and finds an event again after it has
 * moved. SearchScheduleDate hands the date a report was written for to FindEventOccurrence, which
 * tries that day and then the windows from ListWindows in order. The event found must name the
 * report in return, or BreakLink marks the report. Apart from that, exceptions are kept in a map
 * by day, which SetException fills and prunes and IsException reads.
 */
#include "apps/reports/event_links.h"

#include <algorithm>

#include "apps/reports/saved_drafts.h"
#include "apps/schedule/events/split_family.h"
#include "foundation/text/text_checks.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/time_maps.h"
#include "server/stored.h"

using namespace reports;
using HReportLogic::EventWindow;

namespace {

constexpr char kExceptionDay[] = "Date";
constexpr int32_t kDaysOfExceptions = 14;

enum class Direction { kEarlier, kLater };

HDate StepDay(HDate day, Direction direction) {
  direction == Direction::kEarlier ? day.PrevDay() : day.NextDay();
  return day;
}

// The same day of the neighbouring month; where that has none, the nearest one beyond.
HDate StepMonth(HDate day, Direction direction) {
  // A failed try moves the start by one day in the same direction. Going later, 31 January becomes
  // 1 February and ends at 1 March; going earlier, 31 March ends at 28 February, or at 29 in a
  // leap year.
  for (; day.IsValid(); day = StepDay(day, direction)) {
    HDate bound = day;
    if (direction == Direction::kEarlier ? bound.PrevMonth(day.day) : bound.NextMonth(day.day)) {
      return bound;
    }
  }
  return day;
}

// For 10 May with today 20 June these are 9 May back to 9 April, 11 May to 11 June, all up to 9
// April, and all from 11 June. With today 20 May the second window stops at 20 May and the last is
// left out.
std::vector<EventWindow> ListWindows(const HDate& day) {
  const HDate before = StepDay(day, Direction::kEarlier);
  const HDate after = StepDay(day, Direction::kLater);
  const HDate month_before = StepMonth(before, Direction::kEarlier);
  const HDate month_after = StepMonth(after, Direction::kLater);
  if (!month_before.IsValid() || !month_after.IsValid()) return {};
  const HDate today = schedule::GetToday();
  std::vector<EventWindow> windows = {
      {before, month_before}, {after, std::min(month_after, today)}, {.from = month_before}};
  if (month_after <= today) windows.push_back({.to = month_after});
  return windows;
}

// The open windows are tested first, because an invalid date must not reach the min and max below.
bool Contains(const EventWindow& window, const HDate& day) {
  if (!window.to.IsValid()) return day <= window.from;
  if (!window.from.IsValid()) return day >= window.to;
  return std::min(window.from, window.to) <= day && day <= std::max(window.from, window.to);
}

enum class EventKind { kSingle, kSeries };

// Tests just the first day of the event, so a series that began outside the window is not found,
// even if it has occurrences inside.
std::optional<HDate> Scan(EventKind kind, const EventWindow& window, uint32_t event_id) {
  const std::optional<ScheduledEvent> event = CalendarLogic::FindEventById(event_id);
  if (!event || event->entry.IsRegular() != (kind == EventKind::kSeries)) return std::nullopt;
  const HDate day = event->entry.GetFirstDay();
  return Contains(window, day) ? std::optional(day) : std::nullopt;
}

std::nullopt_t BreakLink(HReport& report) {
  report.SetProperty(kNoEvent, 1);
  if (IsSavedDraft(report)) UnfileFromEvent(report);
  return std::nullopt;
}

void DropOldExceptions(HDateMap& exceptions) {
  HDate limit = schedule::GetToday();
  for (int32_t i = 0; i < kDaysOfExceptions; ++i) limit.PrevDay();
  for (HMapWalk walk(&exceptions, HWalkOrder::kOldestFirst); HObject* entry = walk.Next();) {
    const HDate day = entry->GetProperty(kExceptionDay).GetDate();
    // Oldest first, so the first day within the limit ends the walk. With today 20 May the limit
    // is 6 May: 5 May goes, 6 May stays.
    if (day >= limit) break;
    exceptions.Remove(day, entry->GetOID());
  }
}

}  // namespace

namespace HReportLogic {

void SetNoEvent(uint32_t report_id) {
  if (HReport* report = report_id != 0 ? FindReport(report_id) : nullptr) BreakLink(*report);
}

std::optional<HDate> SearchScheduleDate(HReport& report) {
  const HDate written_for = report.GetProperty(kDate).GetDate();
  if (!HasValue(report, kEventId) || !written_for.IsValid()) return std::nullopt;
  const uint32_t event_id = report.GetProperty(kEventId).GetDWord();
  // An event names finished reports, not saved drafts, so the link of a draft holds as long as the
  // event names no report.
  const uint32_t expected = IsSavedDraft(report) ? 0 : report.GetOID();
  const auto is_linked = [expected](const ScheduledEvent& event) {
    return event.event->GetNumber(HCalendarEvent::kReportId) == expected;
  };
  const std::optional<HDate> day = FindEventOccurrence(written_for, event_id);
  if (!day) {
    // The windows do not reach every day, for instance one far in the future, so the id alone gets
    // a last try. A saved draft cannot use it, having no id that the event could name in return.
    const std::optional<ScheduledEvent> moved = CalendarLogic::FindEventById(event_id);
    if (expected == 0 || !moved || !is_linked(*moved)) return BreakLink(report);
    return moved->entry.GetFirstDay();
  }
  const std::optional<ScheduledEvent> event = FindOccurrence(*day, event_id);
  if (!event) return std::nullopt;
  return is_linked(*event) ? day : BreakLink(report);
}

std::optional<HDate> FindEventOccurrence(const HDate& day, uint32_t event_id) {
  if (!CalendarLogic::FindStoredEvent(event_id)) return std::nullopt;
  if (const auto event = FindOccurrence(day, event_id)) return event->entry.GetStartOn(day).date;
  for (const EventWindow& window : ListWindows(day)) {
    if (const auto found = ScanSpotEvents(window, event_id)) return found;
    if (const auto found = ScanRegularEvents(window, event_id)) return found;
  }
  return std::nullopt;
}

std::optional<HDate> ScanSpotEvents(const EventWindow& window, uint32_t event_id) {
  return Scan(EventKind::kSingle, window, event_id);
}

std::optional<HDate> ScanRegularEvents(const EventWindow& window, uint32_t event_id) {
  return Scan(EventKind::kSeries, window, event_id);
}

HDateMap& GetExceptions() { return GetOrCreateChild<HDateMap>(GetPersonalReport(), "Exceptions"); }

void SetException(const HProperties& form) {
  HDateMap& exceptions = GetExceptions();
  for (const auto& [name, value] : form) {
    const uint32_t event_id = IsDigits(name.View()) ? HValue(name).GetDWord() : 0;
    const HDate day = value.GetDate();
    // IsException also sees what this loop has already added, so a repeated field makes one entry.
    if (event_id == 0 || !day.IsValid() || IsException(day, event_id)) continue;
    HTarget& entry = AddEntry(exceptions, day);
    entry.SetProperty(kExceptionDay, day);
    entry.SetProperty(kEventId, event_id);
  }
  // Runs after the adding, so a day from the form that is already too old goes again at once.
  DropOldExceptions(exceptions);
}

bool IsException(const HDate& day, uint32_t event_id) {
  // An event split off a series has an id of its own, while the exception may still be noted under
  // the series, so the ids it was split from count too.
  std::vector<uint32_t> ids =
      CalendarLogic::ListSplitParents(CalendarLogic::FindStoredEvent(event_id));
  ids.push_back(event_id);
  HDateMap& exceptions = GetExceptions();
  return std::ranges::any_of(exceptions.ListKey(day), [&](const HDateItem& item) {
    HObject* entry = exceptions.GetItemObject(item);
    return entry && HasId(ids, entry->GetProperty(kEventId).GetDWord());
  });
}

}  // namespace HReportLogic

namespace reports {

std::optional<ScheduledEvent> FindOccurrence(const HDate& day, uint32_t event_id) {
  std::optional<ScheduledEvent> event = CalendarLogic::FindEvent(day, event_id);
  if (event && event->entry.IsRegular() && !day.IsValid()) return std::nullopt;
  return event;
}

ScheduledEvent GetOccurrence(const HDate& day, uint32_t event_id) {
  const std::optional<ScheduledEvent> event = CalendarLogic::LocateEvent(day, event_id);
  if (!event) throw HQXException(kErrorEventMissing);
  return *event;
}

void CheckUnreported(const ScheduledEvent& event) {
  if (HasValue(*event.event, HCalendarEvent::kReportId)) throw HQXException(kErrorEventReported);
}

void ReleaseEvent(HReport& report) {
  if (!HasValue(report, kEventId)) return;
  HCalendarEvent* event = CalendarLogic::FindStoredEvent(report.GetProperty(kEventId).GetDWord());
  if (event && event->GetNumber(HCalendarEvent::kReportId) == report.GetOID()) {
    // Clears just the event's side; the report keeps its kEventId.
    event->RemoveProperty(HCalendarEvent::kReportId);
  }
}

}  // namespace reports
