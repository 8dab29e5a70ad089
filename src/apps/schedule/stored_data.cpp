#include "apps/schedule/stored_data.h"

#include <algorithm>

#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/login_user.h"
#include "system/personal_logic.h"
#include "system/stamps.h"

using namespace schedule;

namespace {

// The store, and the child in each personal store.
constexpr char kCalendar[] = "Calendar";
constexpr char kPersonal[] = "Personal";
constexpr char kUsers[] = "Users";
constexpr char kEventList[] = "EventList";
constexpr int32_t kPatience = 10;  // seconds

ScheduledEvent RequireFound(const std::optional<ScheduledEvent>& found) {
  if (!found) throw HServerException(kErrorObjectMissing);
  return *found;
}

}  // namespace

namespace CalendarLogic {

HTarget& GetCalendarRoot() {
  return *AsTarget(GetOrCreateObject(&GetCurrentSystem(), kCalendar, HInterfaceKind::kTarget));
}

HSharedCalendarMap& GetSharedCalendarMap() {
  return GetOrCreateChild<HSharedCalendarMap>(GetCalendarRoot(), "SharedCalendar");
}

std::optional<ScheduledEvent> FindEvent(const HDate& day, uint32_t event_id) {
  HCalendarEvent* event = FindStoredEvent(event_id);
  const auto entry = event ? GetSharedCalendarMap().FindEntry(day, event_id) : std::nullopt;
  return entry ? std::optional<ScheduledEvent>({*entry, day, event}) : std::nullopt;
}

ScheduledEvent GetEvent(const HDate& day, uint32_t event_id) {
  return RequireFound(FindEvent(day, event_id));
}

std::optional<ScheduledEvent> FindEventById(uint32_t event_id) {
  return FindEvent(HDate(), event_id);
}

ScheduledEvent GetEventByIdOrThrow(uint32_t event_id) {
  return RequireFound(FindEventById(event_id));
}

HCalendarEvent* FindStoredEvent(uint32_t event_id) {
  return LoadEvent(*GetCalendarRoot().GetDatabase(), event_id);
}

HCollection* FindEventList() { return FindRelated<HCollection>(&GetCalendarRoot(), kEventList); }

void AddToEventList(HCalendarEvent& event) {
  HObject* list = GetOrCreateRelation(&GetCalendarRoot(), kEventList, kOneToMany, kCalendar,
                                      HRelationSet::kClassName);
  if (!AsCollection(list)->Add(&event)) throw HServerException(kErrorCannotMakeObject);
}

HCalendarEvent* FindListedEvent(uint32_t event_id) {
  HCollection* list = FindEventList();
  return list ? AsEvent(list->GetByOID(event_id)) : nullptr;
}

std::vector<HCalendarEvent*> GetTemporaryEvents(HCalendarEvent& event, CandidateOrder order) {
  if (!event.IsTemporary()) return {};
  Ids ids = ListIds(event.GetObject(HCalendarEvent::kCandidates));
  if (order == CandidateOrder::kLatestIdFirst) std::ranges::sort(ids, std::greater());
  std::vector<HCalendarEvent*> candidates;
  for (const uint32_t id : ids) {
    if (HCalendarEvent* candidate = FindListedEvent(id)) candidates.push_back(candidate);
  }
  return candidates;
}

HMap& GetUsersMap() { return GetOrCreateChild<HDWordMap>(GetCalendarRoot(), kUsers); }

HTarget& GetOrCreateUserEntry(HMap& map, uint32_t id) {
  if (HTarget* entry = FindEntry(&map, id)) return *entry;
  HTarget& entry = AddEntry(map, id);
  entry.SetPropertyDWord("UID", id);
  return entry;
}

HTarget& GetUserObject(uint32_t id) { return GetOrCreateUserEntry(GetUsersMap(), id); }

HTarget* FindUserObject(uint32_t id) {
  return FindEntry(AsMap(GetCalendarRoot().GetObject(kUsers)), id);
}

bool StoreUserAccess(uint32_t id, const HProperties& settings) {
  if (id != 0) StoreAccessSettings(&GetUserObject(id), settings);
  return id != 0;
}

HTarget& GetPersonalCalendar() {
  return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), kCalendar);
}

HObject* FindPersonalChild(const char* name) {
  HObject* root = GetCurrentSystem().GetObject(kPersonal);
  HObject* calendar = root ? root->GetObject(kCalendar) : nullptr;
  return calendar ? calendar->GetObject(name) : nullptr;
}

HTarget* GetUserPersonalCalendar(uint32_t user_id, HSQLiteDatabase& store) {
  if (user_id == FindLoginId()) return &GetPersonalCalendar();
  const StoreFileOptions options = {
      .mode = HDatabaseEntry::kWrite, .id = user_id, .busy_seconds = kPatience};
  if (!store.IsOpen() && !GetCurrentSystem().OpenDatabaseFile(store, kPersonal, options)) {
    return nullptr;
  }
  return &GetOrCreateChild(Require(store.GetNamedObject(kPersonal)), kCalendar);
}

}  // namespace CalendarLogic

namespace schedule {

HDate GetToday() { return GetCurrentSystem().GetRequestDate(); }

}  // namespace schedule
