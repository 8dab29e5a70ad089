#include "apps/schedule/stored_data.h"

#include <algorithm>

#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "objectdb/stores/database_manager.h"
#include "objectdb/trees/number_maps.h"
#include "server/named_objects.h"
#include "server/system.h"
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

template <class T>
T Require(std::optional<T> found) {
  if (!found) ThrowMissing();
  return *found;
}

}  // namespace

namespace CalendarLogic {

HTarget& GetCalendarRoot() {
  return *AsTarget(GetOrCreateObject(&GetCurrentSystem(), kCalendar, HInterfaceKind::kTarget));
}

HSharedCalendarMap& GetSharedCalendarMap() {
  return GetChild<HSharedCalendarMap>(GetCalendarRoot(), "SharedCalendar");
}

std::optional<ScheduledEvent> FindEvent(const HDate& day, uint32_t event_id) {
  HCalendarEvent* event = FindStoredEvent(event_id);
  const auto entry = event ? GetSharedCalendarMap().FindEntry(day, event_id) : std::nullopt;
  return entry ? std::optional<ScheduledEvent>({*entry, day, event}) : std::nullopt;
}

ScheduledEvent GetEvent(const HDate& day, uint32_t event_id) {
  return Require(FindEvent(day, event_id));
}

std::optional<ScheduledEvent> FindEventById(uint32_t event_id) {
  return FindEvent(HDate(), event_id);
}

ScheduledEvent GetEventByIdOrThrow(uint32_t event_id) { return Require(FindEventById(event_id)); }

HCalendarEvent* FindStoredEvent(uint32_t event_id) {
  return LoadEvent(*GetCalendarRoot().GetDatabase(), event_id);
}

HCollection* FindEventList() { return users::FindRelated(&GetCalendarRoot(), kEventList); }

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
  Ids ids = ReadIds(event.FindList(HCalendarEvent::kCandidates));
  if (order == CandidateOrder::kLatestIdFirst) std::ranges::sort(ids, std::greater());
  std::vector<HCalendarEvent*> candidates;
  for (const uint32_t id : ids) {
    if (HCalendarEvent* candidate = FindListedEvent(id)) candidates.push_back(candidate);
  }
  return candidates;
}

HMap& GetUsersMap() { return GetChild<HDWordMap>(GetCalendarRoot(), kUsers); }

HTarget& GetOrCreateUserEntry(HObject& map, uint32_t id) {
  if (!AsMap(&map)) ThrowMissing();
  if (HTarget* entry = AsTarget(AsMap(&map)->Seek(id))) return *entry;
  HTarget& entry = AddToMap(map, id);
  entry.SetPropertyDWord("UID", id);
  return entry;
}

HTarget& GetUserObject(uint32_t id) {
  return GetOrCreateUserEntry(GetChild<HDWordMap>(GetCalendarRoot(), kUsers), id);
}

HTarget* FindUserObject(uint32_t id) {
  HMap* users = AsMap(GetCalendarRoot().GetObject(kUsers));
  return users ? AsTarget(users->Seek(id)) : nullptr;
}

bool StoreUserAccess(uint32_t id, const HProperties& settings) {
  if (id != 0) StoreAccessSettings(&GetUserObject(id), settings);
  return id != 0;
}

HTarget& GetPersonalCalendar() {
  return GetChild<HTarget>(HPersonalLogic::GetPersonalRoot(), kCalendar);
}

HObject* FindPersonalChild(const char* name) {
  HObject* root = GetCurrentSystem().GetObject(kPersonal);
  HObject* calendar = root ? root->GetObject(kCalendar) : nullptr;
  return calendar ? calendar->GetObject(name) : nullptr;
}

HTarget* GetUserPersonalCalendar(uint32_t user_id, HSQLiteDatabase& store) {
  if (user_id == GetLoginId()) return &GetPersonalCalendar();
  const StoreFileOptions options = {
      .mode = HDatabaseEntry::kWrite, .id = user_id, .busy_seconds = kPatience};
  if (!store.IsOpen() && !GetCurrentSystem().OpenDatabaseFile(store, kPersonal, options)) {
    return nullptr;
  }
  HObject* root = store.GetNamedObject(kPersonal);
  if (!root) ThrowMissing();
  return &GetChild<HTarget>(*root, kCalendar);
}

}  // namespace CalendarLogic

namespace schedule {

HTarget& AddToList(HObject& list) {
  HTarget* object = AsTarget(NewObjectLike(HTarget::kClassName, &list));
  if (!AsCollection(&list)->Add(object)) throw HServerException(kErrorCannotMakeObject);
  return *object;
}

HTarget& AddToMap(HObject& map, const HValue& key, const char* class_name) {
  HTarget* object = AsTarget(NewObjectLike(class_name, &map));
  if (!AsMap(&map)->Add(key, object)) throw HServerException(kErrorCannotMakeObject);
  return *object;
}

HDate GetToday() { return GetCurrentSystem().GetRequestDate(); }

void ThrowMissing() { throw HServerException(kErrorObjectMissing); }

}  // namespace schedule
