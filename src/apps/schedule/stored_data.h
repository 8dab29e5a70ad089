#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "apps/notify/stamps.h"
#include "apps/schedule/calendar/event.h"
#include "apps/schedule/calendar/event_times.h"
#include "server/stored.h"

class HProperties;
class HSharedCalendarMap;
class HSQLiteDatabase;

// An event with its entry in the shared calendar. It is a copy of that moment: unlike the wrapper
// that pages get, it stays as it is when other events are looked up.
struct ScheduledEvent {
  HCalendarItem entry;
  // The day under which it was sought.
  HDate day;
  HCalendarEvent* event = nullptr;

  uint32_t GetId() const { return entry.oid; }
  HCalendarEvent* operator->() const { return event; }
};

// Where the data of the schedule lies; schedule.h tells the layout. "Get" makes what is missing,
// with the errors of server/named_objects.h. "Find" answers null and makes nothing.
namespace CalendarLogic {

HTarget& GetCalendarRoot();
HSharedCalendarMap& GetSharedCalendarMap();

// The event of that id if it takes place on that day; the unset date stands for any. "Get" raises
// kErrorObjectMissing without it.
std::optional<ScheduledEvent> FindEvent(const HDate& day, uint32_t event_id);
ScheduledEvent GetEvent(const HDate& day, uint32_t event_id);
// These search the whole calendar. Who needs no dates takes FindStoredEvent.
std::optional<ScheduledEvent> FindEventById(uint32_t event_id);
ScheduledEvent GetEventByIdOrThrow(uint32_t event_id);
HCalendarEvent* FindStoredEvent(uint32_t event_id);

// The relation "EventList", which has all single events but banners; null before the first.
HCollection* FindEventList();
void AddToEventList(HCalendarEvent& event);
HCalendarEvent* FindListedEvent(uint32_t event_id);
// The candidates of a temporary event that are left, itself among them; none for any other event.
enum class CandidateOrder { kAsEntered, kLatestIdFirst };
std::vector<HCalendarEvent*> GetTemporaryEvents(HCalendarEvent& event,
                                                CandidateOrder order = CandidateOrder::kAsEntered);

// What the schedule keeps for a user, a group or a facility in its own store.
HMap& GetUsersMap();
HTarget& GetOrCreateUserEntry(HMap& map, uint32_t id);
HTarget& GetUserObject(uint32_t id);
HTarget* FindUserObject(uint32_t id);
// Says who may see (level 10) and change (100) that schedule. False for id 0.
bool StoreUserAccess(uint32_t id, const HProperties& settings);

// What it keeps in the personal store of the login user.
HTarget& GetPersonalCalendar();
HObject* FindPersonalChild(const char* name);
// The same of any user. For another one than the login user his store is opened as `store`, which
// the caller commits; null when he has none.
HTarget* GetUserPersonalCalendar(uint32_t user_id, HSQLiteDatabase& store);

}  // namespace CalendarLogic

namespace schedule {

// Of the request.
HDate GetToday();
using notify::GetNow;

}  // namespace schedule
