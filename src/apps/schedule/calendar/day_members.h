#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "apps/schedule/calendar/event_trees.h"
#include "apps/schedule/members.h"

class HCalendarMap;

namespace schedule {

// Lists the days of some members of a calendar. Only the events tell who takes part, and to look
// for one member would load those of the whole company. So what they tell is kept, in a file of the
// temp folder for each day, with the records that told it. What a commit has changed in the store
// is found again, and all of it when that is not known.
class DayMembers {
 public:
  explicit DayMembers(HCalendarMap& calendar) : calendar_(calendar) {}

  // The day's entries without most of those in which none of the members takes part. All are there
  // when they are few, and in a store that is being written.
  std::vector<HCalendarItem> ListDay(const HDate& day, const Ids& members);
  // How many events these lists have taken so far.
  int32_t CountLoaded() const { return loaded_; }

 private:
  // Of each event, in the order of the entries: its id, those of its two lists of members, how many
  // take part, and their ids.
  using Lists = std::vector<uint32_t>;
  struct Day {
    std::vector<HCalendarItem> entries;
    Lists lists;
  };

  Lists FindLists(const HDate& day, const std::vector<HCalendarItem>& entries);
  // Takes over from the old lists what none of these records can have changed.
  Lists MakeLists(const std::vector<HCalendarItem>& entries, const Lists& old,
                  const std::set<uint32_t>& changed);

  HCalendarMap& calendar_;
  // Only while the store cannot change.
  std::map<HDate, Day> days_;
  int32_t loaded_ = 0;
};

// From now on each commit notes which records of the calendar's store it has changed.
void KeepCalendarChanges();

}  // namespace schedule
