#pragma once

#include <chrono>
#include <cstdint>

#include "foundation/values/value.h"

namespace schedule {

// How far the removal of a user's events has come. The caller keeps it from one call to the next.
struct RemovalCursor {
  enum Phase : int32_t { kSingleEvents = 0, kSeries = 1 };

  Phase phase = kSingleEvents;
  // The last event that was kept, with its start or its first day; 0 before the first.
  uint32_t event_id = 0;
  HValue key = {};
};

}  // namespace schedule

namespace CalendarLogic {

// For a user who is about to leave: removes the events in which no other user or group takes part,
// with their files and comments and his notices of them. Nobody is told. True when the time ran out
// and it must be called again.
//
// It commits the request after each hundred events, so stored objects do not outlive the call.
// kErrorNoSuchUser for an unknown user.
bool RemoveUserEvents(uint32_t user_id, schedule::RemovalCursor& cursor,
                      std::chrono::seconds time_allowed = std::chrono::minutes(3));

}  // namespace CalendarLogic
