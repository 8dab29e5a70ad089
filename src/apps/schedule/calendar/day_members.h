#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "apps/schedule/calendar/event_trees.h"
#include "apps/schedule/members.h"

class HCalendarMap;

namespace schedule {

// Lists the days of some members of a calendar. Only the events tell who takes part, and to look
// for one member would load those of the whole company. So what they tell is kept, in a file of the
// temp folder for each day, as long as the store does not change; without the file it is found
// again.
class DayMembers {
 public:
  explicit DayMembers(HCalendarMap& calendar) : calendar_(calendar) {}

  // The day's entries without most of those in which none of the members takes part. All are there
  // when they are few, and in a store that is being written.
  std::vector<HCalendarItem> ListDay(const HDate& day, const Ids& members);
  // How many events these lists have taken so far.
  int32_t CountLoaded() const { return loaded_; }

 private:
  // For each event its id, how many take part, and their ids; in the order of the entries.
  using Lists = std::vector<uint32_t>;
  struct Day {
    std::vector<HCalendarItem> entries;
    Lists lists;
  };

  Lists FindLists(const HDate& day, const std::vector<HCalendarItem>& entries);
  Lists MakeLists(const std::vector<HCalendarItem>& entries) const;

  HCalendarMap& calendar_;
  // Only while the store cannot change.
  std::map<HDate, Day> days_;
  int32_t loaded_ = 0;
};

}  // namespace schedule
