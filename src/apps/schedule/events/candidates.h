#pragma once

#include <cstdint>
#include <vector>

#include "apps/schedule/events/event_menus.h"

// A temporary event is a set of single events, its candidates, that keep their times free until one
// of them is fixed as the date.
namespace schedule {

struct FreeTimeChoice {
  // Places among the results of the login user's last search for free times.
  std::vector<int32_t> results = {};
  EventTexts texts = {};
  // A result that was found for one facility books that one in place of these.
  Members members = {};
  // The results become the candidates of one event, and not an event each.
  bool is_temporary = false;
  // The search went facility by facility.
  bool is_by_facility = false;
};

enum class Fixing { kSilent, kAnnounced };

}  // namespace schedule

namespace CalendarLogic {

// Enters the chosen results and answers the id of the first, whose day becomes the argument
// "FirstDate". kErrorNoFreeTimeChosen when none is chosen or one does not exist, and the errors of
// entering.
uint32_t EntryFromFreeTimes(const schedule::FreeTimeChoice& choice);

// Makes the candidate an ordinary event and removes the others. kErrorObjectMissing for an unknown
// event, kErrorNoCandidates for one without candidates, and what CheckChange raises.
void FixTempEvent(uint32_t event_id, schedule::Fixing fixing = schedule::Fixing::kAnnounced);

}  // namespace CalendarLogic
