#include "apps/schedule/events/candidates.h"

#include "apps/schedule/access.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/entering.h"
#include "apps/schedule/events/free_times.h"
#include "apps/schedule/notices/event_alerts.h"
#include "apps/schedule/notices/event_mail.h"
#include "apps/schedule/notices/read_marks.h"
#include "server/stored.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

using Event = HCalendarEvent;

HDate GetCandidateDay(Event& candidate) {
  return candidate.GetProperty(Event::kCandidateDate).GetDate();
}

ScheduledEvent EnterFreeTime(const FreeTime& time, const FreeTimeChoice& choice) {
  EventContent content = {choice.texts, choice.members};
  if (time.facility_id != 0) {
    content.members.facilities = {time.facility_id};
    CalendarLogicAccess::CheckEntryTargets(content.members);
  }
  const uint32_t id = CreateEvent(
      {.when = EventTimes::OnDay(time.day, time.start, time.end),
       .content = content,
       .announcement = choice.is_temporary ? Announcement::kNone : Announcement::kEntry});
  return GetEvent(time.day, id);
}

// They are announced once, when all of them can be named.
void MakeCandidates(const std::vector<ScheduledEvent>& events, const FreeTimeChoice& choice) {
  for (const ScheduledEvent& candidate : events) {
    candidate->SetPropertyLong(Event::kTemporary, 1);
    candidate->SetPropertyDate(Event::kCandidateDate, candidate.day);
    HVector& ids = GetOrCreateValues(*candidate.event, Event::kCandidates);
    for (const ScheduledEvent& each : events) ids.Add(each.GetId());
    if (choice.is_by_facility && !choice.members.facilities.empty()) {
      candidate->SetPropertyText(Event::kSearchType, Event::kByFacility);
    }
  }
  const ScheduledEvent& first = events.front();
  NotifyEventEntry(first.GetId(), first.entry, {.is_mailed = false});
  SendEventMailByCompany(choice.members.users, first,
                         {.type = EventMailType::kEntered,
                          .lists_candidates = true,
                          .has_facility_per_candidate = choice.is_by_facility});
}

}  // namespace

uint32_t EntryFromFreeTimes(const FreeTimeChoice& choice) {
  if (choice.results.empty()) throw HQXException(kErrorNoFreeTimeChosen);
  CalendarLogicAccess::CheckEntryTargets(choice.members);
  const std::vector<FreeTime> times = GetFreeTimes();
  std::vector<ScheduledEvent> events;
  for (const int32_t index : choice.results) {
    if (index < 0 || index >= std::ssize(times)) throw HQXException(kErrorNoFreeTimeChosen);
    events.push_back(EnterFreeTime(times[static_cast<size_t>(index)], choice));
  }
  if (choice.is_temporary) MakeCandidates(events, choice);
  SetFirstDate(events.front().day);
  return events.front().GetId();
}

void FixTempEvent(uint32_t event_id, Fixing fixing) {
  Event& event = Require(FindListedEvent(event_id));
  if (!event.FindList(Event::kCandidates)) throw HQXException(kErrorNoCandidates);
  CalendarLogicAccess::CheckChange(event, event.GetMembers());

  const Ids candidate_ids = ListIds(event.GetObject(Event::kCandidates));
  for (Event* candidate : GetTemporaryEvents(event)) {
    if (candidate == &event) continue;
    DetachReport(*candidate);
    GetSharedCalendarMap().Remove(GetCandidateDay(*candidate), candidate->GetOID());
  }
  event.RemoveProperty(Event::kTemporary);
  event.RemoveObject(Event::kCandidates);
  event.StampChange();
  const ScheduledEvent fixed = GetEvent(GetCandidateDay(event), event_id);
  if (fixing == Fixing::kAnnounced) NotifyTemporaryEventFixed(event_id, fixed.entry, candidate_ids);
}

}  // namespace CalendarLogic
