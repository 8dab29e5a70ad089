#pragma once

#include <cstdint>

#include "apps/schedule/events/entering.h"
#include "apps/schedule/events/splitting.h"

namespace schedule {

// What an event is to become.
struct EventChange {
  // The event, and a day on which it takes place now.
  HDate day;
  uint32_t event_id = 0;
  EventTimes when;
  EventContent content;
  // Ids of its attached files.
  Ids removed_files = {};
  bool is_announced = true;
};

}  // namespace schedule

// Changes keep the kind of an event. Each raises kErrorObjectMissing for an event that does not
// take place on the day, what CalendarLogicAccess::CheckChange raises, and what entering such an
// event would.
namespace CalendarLogic {

// What the next three share. kErrorIsTemporary for a temporary event. The company is noted under
// another key than the one that is read, so an event keeps the one that it was entered with.
void StoreEventChanges(const schedule::EventChange& change, bool is_banner);
void StoreBannerEvent(schedule::EventChange change);
void StoreNormalEvent(const schedule::EventChange& change);
// Answers the id of the event that holds the change. One day of the series moves to `new_day`; the
// days from one on keep that one as their first.
uint32_t StoreRegularEvent(schedule::EventChange change, ApplyMode mode, const HDate& new_day);

// Gives all candidates these texts, partners and company; their members stay. kErrorNoCandidates
// for an event without candidates. The argument "FirstDate" becomes the day.
void StoreTemporaryEventChanges(const HDate& day, uint32_t event_id,
                                const schedule::EventContent& content);

// Adds the login user, unless he takes part already. Both answer the event that he is in then.
uint32_t JoinEvent(const HDate& day, uint32_t event_id);
uint32_t JoinEventOccurrences(const HDate& day, uint32_t event_id, ApplyMode mode);

}  // namespace CalendarLogic
