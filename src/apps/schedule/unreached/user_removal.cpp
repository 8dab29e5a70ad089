/*
 * Goes through the shared calendar in batches, first the single events and then the series, and
 * removes what concerns only this user. The cursor names the last event that stayed, and each
 * batch begins behind it; removed events need no note, as the next batch no longer meets them. A
 * commit follows each batch that is worked through, and the clock is read after each event, so a
 * later call can go on from the cursor.
 */
#include "apps/schedule/unreached/user_removal.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/events/belongings.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/notices/read_marks.h"
#include "objectdb/stores/database_manager.h"
#include "system/data_system.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

using Clock = std::chrono::steady_clock;

constexpr size_t kBatchSize = 101;

// Used both to set the cursor and to find its event again, so both sides compare the same kind of
// value: the first day of a series, the start of a single event.
HValue GetCursorKey(const HCalendarItem& entry) {
  return entry.IsRegular() ? HValue(entry.GetFirstDay()) : HValue(entry.start);
}

// The entries behind the cursor. Where its event has been moved or deleted meanwhile, the phase
// begins again, which does no harm.
std::vector<HCalendarItem> ListBatch(const RemovalCursor& cursor) {
  std::vector<HCalendarItem> batch;
  // While no event has been kept, the whole phase lies behind the cursor.
  bool is_behind = cursor.event_id == 0;
  const auto collect = [&](const HCalendarItem& entry) {
    if (is_behind) batch.push_back(entry);
    // Comes after the push, so the kept event itself stays out of the batch.
    is_behind = is_behind || (entry.oid == cursor.event_id && GetCursorKey(entry) == cursor.key);
    return batch.size() == kBatchSize;
  };
  if (cursor.phase == RemovalCursor::kSingleEvents) {
    // Single events are visited from the day of the kept one on; series are gone through from the
    // beginning each time.
    GetSharedCalendarMap().GetSpots().VisitSpan(cursor.key.GetDate(), kLastDate, collect);
  } else {
    GetSharedCalendarMap().GetSeries().VisitSpan(HDate(), kLastDate, collect);
  }
  // The new cursor has event 0, so the second pass starts behind it and cannot recurse again.
  return is_behind ? batch : ListBatch({cursor.phase});
}

bool ConcernsOnly(HCalendarEvent& event, uint32_t user_id) {
  return event.HasUser(user_id) &&
         std::ranges::none_of(Without(GetEventUserIds(event), {user_id}), IsUserOrGroup);
}

// False for an event that stays.
bool RemoveIfOwn(const HCalendarItem& entry, uint32_t user_id) {
  HCalendarEvent* event = FindStoredEvent(entry.oid);
  if (!event || !ConcernsOnly(*event, user_id)) return false;
  HSQLiteDatabase unused;  // he is the acting user, so his store is the request's own
  ClearUserEventNotices(user_id, entry.oid, unused);
  return RemoveEntry(entry, *event);
}

}  // namespace

bool RemoveUserEvents(uint32_t user_id, RemovalCursor& cursor, std::chrono::seconds time_allowed) {
  if (!IsUser(user_id)) throw HQXException(kErrorNoSuchUser);
  const Clock::time_point deadline = Clock::now() + time_allowed;
  HQXDataSystem& system = HQXDataSystem::GetInstance();
  system.CommitAndClose();
  // Acting as the user lets his personal store commit together with the calendar.
  const HGeneralSystem::ActingUser acting(system, user_id);
  for (const char* store : {"Personal", "Calendar", "Message", "Report"}) {
    system.SetStoreMode(store, HDatabaseEntry::kWrite);
  }

  for (bool has_time = true; has_time;) {
    const std::vector<HCalendarItem> batch = ListBatch(cursor);
    if (batch.empty()) {
      // An empty batch ends a phase: after the single events the series follow, after the series
      // all is done.
      const bool is_finished = cursor.phase == RemovalCursor::kSeries;
      cursor = {RemovalCursor::kSeries};
      if (is_finished) return false;
    }
    for (auto entry = batch.begin(); entry != batch.end() && has_time; ++entry) {
      // If A stays and B and C are removed, the cursor still names A, and the next batch begins
      // with D.
      if (!RemoveIfOwn(*entry, user_id)) cursor = {cursor.phase, entry->oid, GetCursorKey(*entry)};
      // Read after the work, so even a call without any time handles one event and gets further.
      has_time = Clock::now() < deadline;
    }
    system.CommitAndClose();
  }
  return true;
}

}  // namespace CalendarLogic
