#include "apps/schedule/events/deleting.h"

#include <algorithm>

#include "apps/schedule/access.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/notices/event_alerts.h"
#include "apps/schedule/notices/read_marks.h"
#include "server/stored.h"

using namespace schedule;

namespace {

using Event = HCalendarEvent;

void (*set_no_event_hook)(uint32_t report_id) = nullptr;

bool IsClosedToAll(Event& event) {
  return event.IsPrivate() && !IsUser(event.GetCreatorId()) &&
         std::ranges::none_of(GetEventUserIds(event), IsUserOrGroup);
}

void DeleteCandidate(Event& candidate) {
  CalendarLogic::DeleteEvent(candidate.GetProperty(Event::kCandidateDate).GetDate(),
                             candidate.GetOID());
}

}  // namespace

void schedule::SetNoEventHook(void (*set_no_event)(uint32_t)) { set_no_event_hook = set_no_event; }

void schedule::DetachReport(HCalendarEvent& event) {
  const uint32_t report_id = event.GetNumber(Event::kReportId);
  if (report_id != 0 && set_no_event_hook) set_no_event_hook(report_id);
}

namespace CalendarLogic {

bool RemoveEntry(const HCalendarItem& entry, HCalendarEvent& event) {
  DetachReport(event);
  ReleaseBelongings(event);
  HSharedCalendarMap& calendar = GetSharedCalendarMap();
  if (!entry.IsRegular()) return calendar.GetSpots().Remove(entry.GetKey(), entry.oid);
  ReparentSplitEvents(entry.oid);
  return calendar.GetSeries().Remove(entry.GetKey(), entry.oid);
}

bool DeleteEvent(const HDate& day, uint32_t event_id, Deletion deletion) {
  const std::optional<ScheduledEvent> found = FindEvent(day, event_id);
  if (!found) {
    GetSharedCalendarMap().Remove(day, event_id);
    return false;
  }
  Event& event = *found->event;
  CalendarLogicAccess::CheckDelete(event);
  if (deletion == Deletion::kAnnounced) NotifyEventDeletion(*found, GetEventUserIds(event));
  DetachReport(event);
  ReleaseBelongings(event);
  if (found->entry.IsRegular()) ReparentSplitEvents(event_id);
  if (!GetSharedCalendarMap().Remove(day, event_id)) return false;
  RemoveEventReadTimes(day, event_id);
  return true;
}

void DeleteEventOccurrences(const HDate& day, uint32_t event_id, ApplyMode mode,
                            Deletion deletion) {
  if (mode == ApplyMode::kAll || !GetEvent(day, event_id).entry.IsRegular()) {
    DeleteEvent(day, event_id);
    return;
  }
  const ScheduledEvent series = GetEvent(day, event_id);
  CalendarLogicAccess::CheckDelete(*series.event);
  series->StampChange();
  if (deletion == Deletion::kAnnounced) {
    NotifyEventDeletion(GetDaysOfSeries(series, mode), GetEventUserIds(*series.event));
  }
  DetachReport(*series.event);
  CutSeries(series, mode);
}

void DeleteTemporaryEvents(const HDate& day, uint32_t event_id, const HString& which) {
  if (!FindEventList()) throw HServerException(kErrorObjectMissing);
  Event& event = *GetEvent(day, event_id).event;
  if (!event.FindList(Event::kCandidates)) throw HQXException(kErrorNoCandidates);
  const uint32_t chosen_id = HValue(which).GetDWord();
  for (Event* candidate : GetTemporaryEvents(event)) {
    if (chosen_id == 0 || candidate->GetOID() == chosen_id) {
      DeleteCandidate(*candidate);
    } else {
      candidate->SetProperty(Event::kVersion, GetNow());
      GetOrCreateValues(*candidate, Event::kCandidates).Remove(chosen_id);
    }
  }
}

void RemoveClosedEvents() {
  HSharedCalendarMap& calendar = GetSharedCalendarMap();
  std::vector<HCalendarItem> closed;
  const auto look = [&](const HCalendarItem& entry) {
    bool newly_loaded = false;
    HPersist* object = calendar.GetDatabase()->GetObject(entry.oid, &newly_loaded);
    auto* event = dynamic_cast<Event*>(object);
    if (event && IsClosedToAll(*event)) closed.push_back(entry);
    if (object && newly_loaded) object->Unload();
    return false;
  };
  calendar.GetSpots().VisitSpan(HDate(), kLastDate, look);
  calendar.GetSeries().VisitSpan(HDate(), kLastDate, look);
  for (const HCalendarItem& entry : closed) RemoveEntry(entry, *FindStoredEvent(entry.oid));
}

bool PurgeDateEntries(const HDate& day, uint32_t event_id) {
  HSharedCalendarMap& calendar = GetSharedCalendarMap();
  if (event_id != 0) {
    if (!FindEvent(day, event_id)) calendar.Remove(day, event_id);
    return true;
  }
  for (const HCalendarItem& entry : calendar.ListDay(day)) {
    if (!calendar.GetDatabase()->GetObject(entry.oid)) calendar.Remove(day, entry.oid);
  }
  return day.IsValid();
}

}  // namespace CalendarLogic
