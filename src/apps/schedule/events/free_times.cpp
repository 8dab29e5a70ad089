/*
 * Finds common free times by marking busy slots in a grid of equal time units and reading the free
 * runs from it. The people's events and their break are marked once; the facilities are then added
 * either all to one grid or each to a copy of its own. The grid has one more day at both ends, so
 * index 0 is the day before the search and the first searched day has index 1. Results go into the
 * login user's drafts as a flat list of values, from which GetFreeTimes puts them together again.
 */
#include "apps/schedule/events/free_times.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/holidays.h"
#include "apps/schedule/stored_data.h"
#include "server/stored.h"
#include "system/personal_logic.h"

using namespace schedule;

namespace {

// The facility, the date, the start and the end.
constexpr int32_t kValuesPerResult = 4;

// Rounds up for minutes that are not negative: 31 minutes in units of 15 are (31 + 14) / 15 = 3
// slots.
int32_t DivideUp(int32_t minutes, int32_t unit) { return (minutes + unit - 1) / unit; }

// A unit has to divide the hour so that hours begin at whole slots. 15 is kept, while 25 or 0 is
// left to RoundUnit.
int32_t ChooseUnit(int32_t wish) {
  return wish >= 1 && kMinutesPerHour % wish == 0 ? wish : HCalendarCollection::RoundUnit(wish);
}

// Hour 9 in units of 30 is slot 18. Hour 24 gives 48, one behind the last slot, which suits the
// end of a span.
int32_t HourToSlot(int32_t hour, const SlotGrid& grid) {
  return std::clamp(hour, 0, kHoursPerDay) * kMinutesPerHour / grid.GetUnit();
}

Days GetGridDays(const FreeTimeSearch& search) {
  return Days(DayBefore(search.first_day), DayAfter(search.last_day));
}

// Any value other than the two named here searches every day. The comparison of two truth values
// lets a working day pass for kWorkingDays and a day off for kDaysOff.
bool IsSearched(const HDate& day, FreeTimeSearch::Days days) {
  if (days != FreeTimeSearch::kWorkingDays && days != FreeTimeSearch::kDaysOff) return true;
  return CalendarLogic::IsWorkingDay(day) == (days == FreeTimeSearch::kWorkingDays);
}

// The slots that the entry touches on that day, as the first and the one behind the last.
std::pair<int32_t, int32_t> GetSlots(const HCalendarItem& entry, const HDate& day, int32_t unit) {
  // The start is rounded down and the end up, so a slot touched in part is taken whole: 9:10 to
  // 9:40 in units of 30 gives 18 and 20. An entry from an earlier day begins at slot 0.
  const HDateTime start = entry.GetStartOn(day);
  const HDateTime end = entry.GetEndOn(day);
  const int32_t first = start.date == day ? ToMinutes(start.time) / unit : 0;
  if (end.date != day) return {first, kMinutesPerDay / unit};
  const int32_t behind = end.IsTimeValid() ? DivideUp(ToMinutes(end.time), unit) : 0;
  // An entry that starts on this day takes at least one slot, even without an end time or with no
  // length. One that began earlier and ends here at midnight takes none.
  return {first, start.date == day ? std::max(behind, first + 1) : behind};
}

bool HasEnough(const std::vector<FreeTime>& results, const FreeTimeSearch& search) {
  return search.most_results > 0 && std::ssize(results) >= search.most_results;
}

HVector& GetResultList() {
  return GetOrCreateValues(GetOrCreateChild(HPersonalLogic::GetPersonalDraft(), "Calendar"),
                           "FreeTimes");
}

void StoreResults(const std::vector<FreeTime>& results) {
  HVector& list = GetResultList();
  list.RemoveAll();
  for (const auto& [facility_id, day, start, end] : results) {
    // The order of these four values is the one in which GetFreeTimes reads them, and their number
    // is kValuesPerResult.
    for (const HValue& value : {HValue(facility_id), HValue(day), HValue(start), HValue(end)}) {
      list.Add(value);
    }
  }
}

}  // namespace

namespace schedule {

std::vector<FreeTime> GetFreeTimes() {
  const HVector& list = GetResultList();
  std::vector<FreeTime> results;
  // An incomplete group at the end is passed over: 7 values give one result.
  for (int32_t i = 0; i + kValuesPerResult <= list.GetCount(); i += kValuesPerResult) {
    results.push_back({list.GetAt(i).GetDWord(), list.GetAt(i + 1).GetDate(),
                       list.GetAt(i + 2).GetTime(), list.GetAt(i + 3).GetTime()});
  }
  return results;
}

// slots_per_day_ is computed from unit_, so unit_ must stay declared before it in the class. All
// slots begin as free; a search of one day in units of 30 has 3 * 48 = 144 of them.
SlotGrid::SlotGrid(const FreeTimeSearch& search)
    : unit_(ChooseUnit(search.unit)), slots_per_day_(kMinutesPerDay / unit_) {
  size_t days = 0;
  for ([[maybe_unused]] const HDate day : GetGridDays(search)) ++days;
  is_busy_.resize(days * static_cast<size_t>(slots_per_day_));
}

// The days lie one behind the other, so a slot outside the day falls into its neighbour: with 48
// slots a day, slot -2 of day 1 is slot 46 of day 0. What lies outside the whole grid is cut off,
// and an end that is not behind the start marks nothing.
void SlotGrid::MarkBusy(int32_t day, int32_t first_slot, int32_t end_slot) {
  const int64_t midnight = int64_t{day} * slots_per_day_;
  const int64_t end = std::min<int64_t>(midnight + end_slot, std::ssize(is_busy_));
  for (int64_t slot = std::max<int64_t>(midnight + first_slot, 0); slot < end; ++slot) {
    is_busy_[static_cast<size_t>(slot)] = true;
  }
}

bool SlotGrid::IsBusy(int32_t day, int32_t slot) const {
  return is_busy_.at(static_cast<size_t>(int64_t{day} * slots_per_day_ + slot));
}

}  // namespace schedule

namespace CalendarLogic {

void SearchFreeTimes(const FreeTimeSearch& search) {
  const auto& [users, facilities] = search.members;
  if (users.empty() && facilities.empty()) throw HQXException(kErrorNoMembers);
  if (search.end_hour <= search.start_hour) throw HServerException(kErrorBadEndTime);
  if (!search.first_day.IsValid() || !search.last_day.IsValid()) {
    throw HServerException(kErrorBadDate);
  }

  SlotGrid grid(search);
  // Only people get the margin; facilities are marked below with the default of 0.
  for (const uint32_t id : users) MarkBusySlots(grid, search, id, search.margin);
  if (!users.empty()) {
    int32_t index = 0;
    for ([[maybe_unused]] const HDate day : GetGridDays(search)) {
      grid.MarkBusy(index++, HourToSlot(search.break_start_hour, grid),
                    HourToSlot(search.break_end_hour, grid));
    }
  }
  // With no facility to choose from, the search takes the other path, which then reads the
  // people's grid alone and gives the facility as 0.
  const bool takes_any = search.facilities == FreeTimeSearch::kAnyFacility && !facilities.empty();
  StoreResults(takes_any ? FindFreeTimesAnyFacility(grid, search)
                         : FindFreeTimesAllFacilities(grid, search));
}

void MarkBusySlots(SlotGrid& grid, const FreeTimeSearch& search, uint32_t member_id,
                   int32_t margin) {
  // Rounded up to whole slots, 20 minutes in units of 30 being one. The limit of one day matches
  // the single extra day at each end of the grid.
  const int32_t margin_slots = DivideUp(std::clamp(margin, 0, kMinutesPerDay), grid.GetUnit());
  int32_t index = 0;
  for (const HDate day : GetGridDays(search)) {
    // For a day that is not searched the opening is hour 24, which marks all its slots. Its events
    // are still walked, because their margins can reach into a searched day.
    const int32_t opening = IsSearched(day, search.days) ? search.start_hour : kHoursPerDay;
    grid.MarkBusy(index, 0, HourToSlot(opening, grid));
    grid.MarkBusy(index, HourToSlot(search.end_hour, grid), grid.GetSlotsPerDay());
    for (const HCalendarItem& entry : GetSharedCalendarMap().ListDay(day, {.member = member_id})) {
      if (!entry.HasStartTime()) continue;
      const auto [first, behind] = GetSlots(entry, day, grid.GetUnit());
      grid.MarkBusy(index, first - margin_slots, behind + margin_slots);
    }
    ++index;
  }
}

void CollectFreeTimes(const SlotGrid& grid, const FreeTimeSearch& search, uint32_t facility_id,
                      std::vector<FreeTime>& results) {
  const int32_t unit = grid.GetUnit();
  // Rounded down but never below one slot: 45 minutes in units of 30 need 1 slot, and 60 need 2.
  const int32_t needed = std::max(search.duration / unit, 1);
  int32_t index = 1;
  for (const HDate day : Days(search.first_day, search.last_day)) {
    // Counts anew each day, so no result runs across midnight.
    int32_t run = 0;
    for (int32_t slot = 0; slot < grid.GetSlotsPerDay() && !HasEnough(results, search); ++slot) {
      run = grid.IsBusy(index, slot) ? 0 : run + 1;
      if (run < needed) continue;
      // The run ends with this slot. In units of 30, a run of 2 that ends with slot 19 goes from
      // (19 + 1 - 2) * 30 = 540 to 600 minutes, which is 9:00 to 10:00.
      results.push_back(
          {facility_id, day, FromMinutes((slot + 1 - run) * unit), FromMinutes((slot + 1) * unit)});
      // The next result starts behind this one, so results for one facility do not overlap.
      run = 0;
    }
    ++index;
  }
}

// The grid is passed by value, so these marks do not reach the caller's.
std::vector<FreeTime> FindFreeTimesAllFacilities(SlotGrid grid, const FreeTimeSearch& search) {
  for (const uint32_t id : search.members.facilities) MarkBusySlots(grid, search, id);
  std::vector<FreeTime> results;
  CollectFreeTimes(grid, search, 0, results);
  return results;
}

std::vector<FreeTime> FindFreeTimesAnyFacility(const SlotGrid& grid, const FreeTimeSearch& search) {
  std::vector<FreeTime> results;
  for (const uint32_t id : search.members.facilities) {
    if (HasEnough(results, search)) break;
    // A fresh copy for each facility, or the bookings of one would block the next. The limit
    // counts across facilities, so the earlier ones in the list can use it up.
    SlotGrid with_facility = grid;
    MarkBusySlots(with_facility, search, id);
    CollectFreeTimes(with_facility, search, id, results);
  }
  return results;
}

SlotSpan ExtendSpanByMargin(const SlotSpan& span, int32_t margin, const SlotWindow& window) {
  const int32_t unit = ChooseUnit(window.unit);
  const int32_t slots_per_hour = kMinutesPerHour / unit;
  const int32_t extra = DivideUp(std::max(margin, 0), unit);
  // Slots from the start of the window. With a window from 8:00 in units of 30, an event at 9:00
  // starts at 2; a margin of 30 minutes moves it to 1, and 2 slots become 4, from 8:30 on.
  const int32_t own_start =
      (span.start.hour - window.start_hour) * slots_per_hour + DivideUp(span.start.minute, unit);
  const int32_t start = std::max(own_start - extra, 0);
  // In front only as much margin is added as fits between the window's start and the event; an
  // event at the very start gains none there.
  const int32_t slots = span.slots + std::clamp(own_start, 0, extra) + extra;
  return {FromMinutes(window.start_hour * kMinutesPerHour + start * unit),
          std::min(slots, window.slots - start)};
}

}  // namespace CalendarLogic
