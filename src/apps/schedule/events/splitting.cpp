#include "apps/schedule/events/splitting.h"

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/belongings.h"
#include "apps/users/membership.h"
#include "objectdb/model/record.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"

using namespace schedule;

namespace {

constexpr char kSplitEvents[] = "SplitEvents";
constexpr char kSplitParent[] = "SplitParent";
constexpr char kDeletedParents[] = "DeletedSplitParents";

Ids ListSplitEvents(HCalendarEvent& parent) {
  Ids ids;
  HListWalk children(FindRelated<HCollection>(&parent, kSplitEvents));
  while (HObject* child = children.Next()) ids.push_back(child->GetOID());
  return ids;
}

void EndSeriesBefore(const ScheduledEvent& series) {
  HSharedCalendarMap& calendar = CalendarLogic::GetSharedCalendarMap();
  const HDate limit = DayBefore(series.day);
  if (calendar.EndsBeforeItOccurs(series.entry, limit)) {
    ReleaseBelongings(*series.event);
    CalendarLogic::ReparentSplitEvents(series.GetId());
  }
  calendar.SetObject(HCalendarEvent::kFacilities, series->GetObject(HCalendarEvent::kFacilities));
  calendar.SetRepeatLimit(series.day, series.GetId(), limit);
}

}  // namespace

namespace CalendarLogic {

ApplyMode ParseApplyMode(std::string_view text) {
  if (IsSameName(text, "this")) return ApplyMode::kThisDay;
  return IsSameName(text, "after") ? ApplyMode::kFromThisDay : ApplyMode::kAll;
}

uint32_t SplitOffOccurrence(const HDate& day, uint32_t event_id) {
  const std::optional<ScheduledEvent> series = FindEvent(day, event_id);
  if (!series || !series->entry.IsRegular()) return 0;
  return SplitSeries(*series, ApplyMode::kThisDay,
                     {.when = GetTimesFrom(series->entry, day, ApplyMode::kThisDay),
                      .content = ReadEventContent(*series->event),
                      .announcement = Announcement::kNone});
}

bool LinkSplitEvent(uint32_t parent_id, uint32_t child_id) {
  HCalendarEvent* parent = FindStoredEvent(parent_id);
  HCalendarEvent* child = FindStoredEvent(child_id);
  if (!parent || !child) return false;
  HObject* children =
      GetOrCreateRelation(parent, kSplitEvents, kOneToMany, kSplitParent, HRelationSet::kClassName);
  return AsCollection(children)->Add(child);
}

bool ReparentSplitEvents(uint32_t event_id) {
  HCalendarEvent* event = FindStoredEvent(event_id);
  if (!event) return false;
  const HObject* parent = event->GetRelation(kSplitParent);
  Ids ancestors = ListIds(event->GetObject(kDeletedParents));
  ancestors.push_back(event_id);
  for (const uint32_t child_id : ListSplitEvents(*event)) {
    HVector& deleted = GetOrCreateValues(*FindStoredEvent(child_id), kDeletedParents);
    for (const uint32_t id : ancestors) deleted.Add(id);
    FindRelated<HCollection>(event, kSplitEvents)->RemoveByOID(child_id);
    if (parent) LinkSplitEvent(parent->GetOID(), child_id);
  }
  return true;
}

Ids ListSplitParents(HObject* event) {
  Ids parents;
  for (HCalendarEvent* child = AsEvent(event); child;) {
    for (const uint32_t id : ListIds(child->GetObject(kDeletedParents))) parents.push_back(id);
    child = AsEvent(child->GetRelation(kSplitParent));
    if (child) parents.push_back(child->GetOID());
  }
  return parents;
}

uint32_t FindMarkedSplitParent(HObject* event, HRecord* record) {
  if (!record) return 0;
  const Ids parents = ListSplitParents(event);
  const auto marked =
      std::ranges::find_if(parents, [&](uint32_t id) { return record->HasValueAt(id); });
  return marked == parents.end() ? 0 : *marked;
}

}  // namespace CalendarLogic

namespace schedule {

void CutSeries(const ScheduledEvent& series, ApplyMode mode) {
  if (!series.day.IsValid()) throw HServerException(kErrorBadDate);
  if (mode == ApplyMode::kFromThisDay) return EndSeriesBefore(series);
  CalendarLogic::GetSharedCalendarMap().AddExceptionDate(series.day, series.GetId(), series.day);
}

uint32_t SplitSeries(const ScheduledEvent& series, ApplyMode mode, NewEvent successor) {
  HSharedCalendarMap& calendar = CalendarLogic::GetSharedCalendarMap();
  const uint32_t series_id = series.GetId();
  const bool hands_over = mode == ApplyMode::kFromThisDay;
  series->StampChange();
  if (hands_over) {
    successor.exception_dates = calendar.GetDatabase()->NewObject<HValues>();
    calendar.CopyExceptionDates(series.day, series_id, series.day, HDate(),
                                successor.exception_dates);
  }
  CutSeries(series, mode);
  // The series has just lost the day under which it was found.
  if (hands_over) calendar.PruneExceptionDates(HDate(), series_id);
  const uint32_t successor_id = CalendarLogic::CreateEvent(successor);
  CalendarLogic::LinkSplitEvent(series_id, successor_id);
  return successor_id;
}

EventTimes GetTimesFrom(const EventTimes& series, const HDate& day, ApplyMode mode) {
  if (mode == ApplyMode::kThisDay)
    return EventTimes::OnDay(day, series.start.time, series.end.time);
  EventTimes rest = series;
  rest.series.value().first = day;
  return rest;
}

ScheduledEvent GetDaysOfSeries(ScheduledEvent series, ApplyMode mode) {
  static_cast<EventTimes&>(series.entry) = GetTimesFrom(series.entry, series.day, mode);
  return series;
}

}  // namespace schedule
