#pragma once

#include <cstdint>
#include <vector>

#include "apps/schedule/members.h"
#include "foundation/values/date_time.h"

namespace schedule {

// A search for times at which all members are free. Events without a start time keep nobody busy.
struct FreeTimeSearch {
  enum Days : int32_t { kWorkingDays = 0, kAllDays = 1, kDaysOff = 2 };
  enum Facilities { kAllFacilities, kAnyFacility };

  HDate first_day;
  HDate last_day;
  Days days = kWorkingDays;
  int32_t start_hour = 0;
  int32_t end_hour = 0;
  // In minutes. Results begin at multiples of the unit, and last for whole units, at least one.
  int32_t unit = 0;
  int32_t duration = 0;
  Members members = {};
  Facilities facilities = kAllFacilities;
  // 0 for any number.
  int32_t most_results = 0;
  // The minutes that people need around their events, and the hours of their break.
  int32_t margin = 0;
  int32_t break_start_hour = 0;
  int32_t break_end_hour = 0;
};

struct FreeTime {
  // The one facility for which it was found; 0 when it holds for all.
  uint32_t facility_id = 0;
  HDate day;
  HTime start;
  HTime end;

  bool operator==(const FreeTime&) const = default;
};

// The results of the login user's last search, which his drafts keep.
std::vector<FreeTime> GetFreeTimes();

// Which slots of the searched days are busy, and of one more day at each end, whose events reach in
// with their margins.
class SlotGrid {
 public:
  explicit SlotGrid(const FreeTimeSearch& search);

  int32_t GetUnit() const { return unit_; }
  int32_t GetSlotsPerDay() const { return slots_per_day_; }
  // The slots of the day with that index, 0 being the day before the first. Slots before 0 and
  // beyond the day's last lie in the days beside it.
  void MarkBusy(int32_t day, int32_t first_slot, int32_t end_slot);
  bool IsBusy(int32_t day, int32_t slot) const;

 private:
  int32_t unit_;
  int32_t slots_per_day_;
  std::vector<bool> is_busy_;
};

// Where an event lies in a table of a day.
struct SlotSpan {
  HTime start;
  int32_t slots = 0;

  bool operator==(const SlotSpan&) const = default;
};
struct SlotWindow {
  int32_t start_hour = 0;
  int32_t slots = 0;
  int32_t unit = 0;
};

}  // namespace schedule

namespace CalendarLogic {

// Replaces the login user's free times. kErrorNoMembers without members; kErrorBadEndTime unless
// the hours rise, kErrorBadDate for a day that is none.
void SearchFreeTimes(const schedule::FreeTimeSearch& search);

// The steps of that search.
//
// Marks the events of a member with that margin, and the days and hours that are not searched.
void MarkBusySlots(schedule::SlotGrid& grid, const schedule::FreeTimeSearch& search,
                   uint32_t member_id, int32_t margin = 0);
// Appends the runs of free slots one after the other, until there are enough results.
void CollectFreeTimes(const schedule::SlotGrid& grid, const schedule::FreeTimeSearch& search,
                      uint32_t facility_id, std::vector<schedule::FreeTime>& results);
// Both begin with the grid of the people.
std::vector<schedule::FreeTime> FindFreeTimesAllFacilities(schedule::SlotGrid grid,
                                                           const schedule::FreeTimeSearch& search);
std::vector<schedule::FreeTime> FindFreeTimesAnyFacility(const schedule::SlotGrid& grid,
                                                         const schedule::FreeTimeSearch& search);

// The span with a margin of that many minutes on both sides, as far as the window reaches.
schedule::SlotSpan ExtendSpanByMargin(const schedule::SlotSpan& span, int32_t margin,
                                      const schedule::SlotWindow& window);

}  // namespace CalendarLogic
