#pragma once

#include <cstdint>
#include <optional>

#include "apps/schedule/stored_data.h"

// Where people are and how they are reached, as the board shows it.
namespace schedule {

// Kept in a user's object: "Contact", and the child "Where" with "Place", "Detail" and "MTime".
struct Whereabouts {
  HString place = {};
  HString detail = {};
  HString contact = {};
};

// Which events can be the one that somebody is in.
struct CurrentEventRule {
  // His private events count only where the login user has a part in them.
  bool hides_private = false;
  // Without an event at that time: one of the day that has no time, and then a banner.
  bool takes_untimed = false;
  bool takes_banner = false;
};

}  // namespace schedule

namespace CalendarLogic {

void SetContactMemo(uint32_t user_id, const schedule::Whereabouts& whereabouts);
// Clears the detail, and leaves the contact.
void SetUserPlace(uint32_t user_id, const HString& place);

// The words are those of system/presence.h. Each also tells the page when that was: as the time
// "CardTime", which stays as it is without one, and as the time stamp "StatusTime".
HString GetTimeCardStatus(uint32_t user_id);
HString GetPresenceStatus(uint32_t user_id);
void ClearPresenceStatus(uint32_t user_id);
// The first of them by the time card in a personal store.
HString GetStoredTimeCardStatus(HObject& personal_root);

// Whether an event of that moment's day has ended. One without an end lasts for the setting "Unit",
// and one without a start time all day.
bool IsOver(const EventTimes& times, const HDateTime& moment);
// The first of the user's events that has begun and not ended at that moment. Nobody is asked
// whether the login user may see it.
std::optional<ScheduledEvent> GetCurrentEvent(uint32_t user_id, const HDateTime& moment,
                                              const schedule::CurrentEventRule& rule);

}  // namespace CalendarLogic
