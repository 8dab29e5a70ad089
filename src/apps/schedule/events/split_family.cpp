/*
 * Keeps track of which events were split off which series, and finds the event that now stands for
 * a day of a series. Parents and children are joined by a relation that forms a tree. When an
 * event is to go, ReparentSplitEvents hangs its children elsewhere and notes the lost ancestors on
 * them, so that an old id still leads to its descendants. LocateEvent builds on both: it asks the
 * calendar first, then goes down the tree, and for an id that is gone it starts from the heirs.
 */
#include "apps/schedule/events/split_family.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "foundation/error_codes.h"
#include "objectdb/model/record.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

constexpr char kSplitEvents[] = "SplitEvents";
constexpr char kSplitParent[] = "SplitParent";
constexpr char kDeletedParents[] = "DeletedSplitParents";
// The day of the series that a split-off event replaces. The event keeps it even when it is moved
// to another date.
constexpr char kSplitDay[] = "SplitDate";

using Found = std::optional<ScheduledEvent>;

// Collects the ids first, so a caller may change the relation while it goes through them, as
// ReparentSplitEvents does.
Ids ListSplitEvents(HCalendarEvent& parent) {
  Ids ids;
  HListWalk children(FindRelated<HCollection>(&parent, kSplitEvents));
  while (HObject* child = children.Next()) ids.push_back(child->GetOID());
  return ids;
}

HDate GetSplitDay(HCalendarEvent& event) { return event.GetProperty(kSplitDay).GetDate(); }

// Without a day, the whole calendar is searched.
Found FindAnywhere(HCalendarEvent& event) {
  // The split day is tried first, and the search by id helps when the event has moved away from
  // it. The day in the answer is then set to where the entry really begins.
  Found found = FindEvent(GetSplitDay(event), event.GetOID());
  if (!found) found = FindEventById(event.GetOID());
  if (found) found->day = found->entry.GetFirstDay();
  return found;
}

// The day as that event has it, or one that was split off it.
Found FindDayWithin(HCalendarEvent& event, const HDate& day) {
  const HDate split_day = GetSplitDay(event);
  if (split_day == day) return FindAnywhere(event);
  // An event with a split day stands for that day alone, so only one without it is asked for other
  // days. The search then goes on through its children, depth first.
  if (!split_day.IsValid()) {
    if (const Found found = FindEvent(day, event.GetOID())) return found;
  }
  for (const uint32_t id : ListSplitEvents(event)) {
    if (const Found found = FindDayWithin(*FindStoredEvent(id), day)) return found;
  }
  return std::nullopt;
}

// The events that descend from a series which is gone: those of the day, and the series from then
// on.
std::vector<HCalendarEvent*> ListHeirs(const HDate& day, uint32_t series_id) {
  if (!day.IsValid() || series_id == 0) return {};
  std::vector<HCalendarItem> entries;
  const auto collect = [&](const HCalendarItem& entry) {
    entries.push_back(entry);
    return false;
  };
  HSharedCalendarMap& calendar = GetSharedCalendarMap();
  calendar.GetSeries().VisitSpan(day, kLastDate, collect);
  calendar.GetSpots().VisitSpan(day, day, collect);
  std::vector<HCalendarEvent*> heirs;
  for (const HCalendarItem& entry : entries) {
    HCalendarEvent* event = FindStoredEvent(entry.oid);
    // The list of parents includes deleted ones, which is how the id of a vanished series is
    // recognized.
    if (event && HasId(ListSplitParents(event), series_id)) heirs.push_back(event);
  }
  return heirs;
}

// The event left out is only skipped itself; the events split off it are still collected.
void CollectFamily(HCalendarEvent& event, uint32_t without_id, std::vector<HCalendarItem>& family) {
  if (event.GetOID() != without_id) {
    if (const Found found = FindAnywhere(event)) family.push_back(found->entry);
  }
  for (const uint32_t id : ListSplitEvents(event)) {
    CollectFamily(*FindStoredEvent(id), without_id, family);
  }
}

}  // namespace

bool LinkSplitEvent(uint32_t parent_id, uint32_t child_id) {
  HCalendarEvent* parent = FindStoredEvent(parent_id);
  HCalendarEvent* child = FindStoredEvent(child_id);
  if (!parent || !child) return false;
  HObject* children =
      GetOrCreateRelation(parent, kSplitEvents, kOneToMany, kSplitParent, HRelationSet::kClassName);
  return AsCollection(children)->Add(child);
}

bool LinkSplitDay(uint32_t series_id, const HDate& day, uint32_t event_id) {
  if (!LinkSplitEvent(series_id, event_id)) return false;
  // The link has just succeeded, so the event is known to exist.
  FindStoredEvent(event_id)->SetPropertyDate(kSplitDay, day);
  return true;
}

// To be called while the event still exists, as its children, its parent and its own list of lost
// ancestors are read from it.
bool ReparentSplitEvents(uint32_t event_id, uint32_t successor_id) {
  HCalendarEvent* event = FindStoredEvent(event_id);
  if (!event) return false;
  const HObject* parent = event->GetRelation(kSplitParent);
  const uint32_t parent_id = parent ? parent->GetOID() : 0;
  // The list grows with each generation: when A goes, its child B notes A; when B goes, its child
  // C notes A and B.
  Ids ancestors = ListIds(event->GetObject(kDeletedParents));
  ancestors.push_back(event_id);
  for (const uint32_t child_id : ListSplitEvents(*event)) {
    HVector& deleted = GetOrCreateValues(*FindStoredEvent(child_id), kDeletedParents);
    for (const uint32_t id : ancestors) deleted.Add(id);
    FindRelated<HCollection>(event, kSplitEvents)->RemoveByOID(child_id);
    // The successor may itself be one of the children and cannot be its own parent, so it moves up
    // to the parent of the event. The same holds for all children when there is no successor.
    const bool has_new_parent = successor_id != 0 && child_id != successor_id;
    LinkSplitEvent(has_new_parent ? successor_id : parent_id, child_id);
  }
  return true;
}

// Climbs from the event upwards, so nearer ancestors come first. At each step the deleted ones
// noted there precede the living parent.
Ids ListSplitParents(HObject* event) {
  Ids parents;
  for (HCalendarEvent* child = AsEvent(event); child;) {
    for (const uint32_t id : ListIds(child->GetObject(kDeletedParents))) parents.push_back(id);
    child = AsEvent(child->GetRelation(kSplitParent));
    if (child) parents.push_back(child->GetOID());
  }
  return parents;
}

// The first id in the order of ListSplitParents for which the record has a value, or 0 when there
// is no record or no such id.
uint32_t FindMarkedSplitParent(HObject* event, HRecord* record) {
  if (!record) return 0;
  const Ids parents = ListSplitParents(event);
  const auto marked =
      std::ranges::find_if(parents, [&](uint32_t id) { return record->HasValueAt(id); });
  return marked == parents.end() ? 0 : *marked;
}

std::optional<ScheduledEvent> LocateEvent(const HDate& day, uint32_t event_id) {
  if (const Found found = FindEvent(day, event_id)) return found;
  if (HCalendarEvent* event = FindStoredEvent(event_id)) {
    const Found found = FindAnywhere(*event);
    // A single event is the answer even if it now lies on another day. For a series, the day may
    // belong to an event that was split off it.
    return found && !found->entry.IsRegular() ? found : FindDayWithin(*event, day);
  }
  for (HCalendarEvent* heir : ListHeirs(day, event_id)) {
    if (const Found found = FindDayWithin(*heir, day)) return found;
  }
  return std::nullopt;
}

ScheduledEvent LocateEventOrThrow(const HDate& day, uint32_t event_id) {
  const Found found = LocateEvent(day, event_id);
  if (!found) throw HServerException(kErrorObjectMissing);
  return *found;
}

// Answers 0 as long as the series exists. Among its heirs only one that is itself a series counts,
// so single days that were split off are passed over.
uint32_t FindSuccessor(const HDate& day, uint32_t series_id) {
  if (FindStoredEvent(series_id)) return 0;
  for (const HCalendarEvent* heir : ListHeirs(day, series_id)) {
    if (GetSharedCalendarMap().GetSeries().Find(HDate(), heir->GetOID())) return heir->GetOID();
  }
  return 0;
}

std::vector<HCalendarItem> ListSplitFamily(HCalendarEvent& series) {
  // Goes up to the topmost parent that still exists, so that brothers and their descendants are
  // found as well as the event's own.
  HCalendarEvent* eldest = &series;
  while (HCalendarEvent* parent = AsEvent(eldest->GetRelation(kSplitParent))) eldest = parent;
  std::vector<HCalendarItem> family;
  CollectFamily(*eldest, series.GetOID(), family);
  // The latest first day comes first; entries with the same day stay in the order of the tree.
  std::ranges::stable_sort(family, std::greater(), &HCalendarItem::GetFirstDay);
  return family;
}

}  // namespace CalendarLogic
