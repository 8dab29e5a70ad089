#include "apps/schedule/notices/event_links.h"

#include "apps/schedule/access.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

using Found = std::optional<ScheduledEvent>;

Found IfOpen(const Found& found) {
  return found && !CalendarLogicAccess::IsHiddenFrom(*found->event) ? found : std::nullopt;
}

Found FindComingDay(uint32_t event_id) {
  const Found found = FindEventById(event_id);
  return found ? FindFirstOccurrence(event_id, found->entry) : std::nullopt;
}

}  // namespace

std::optional<ScheduledEvent> FollowEventLink(const HDate& day, uint32_t event_id) {
  Found found = IfOpen(FindEvent(day, event_id));
  if (!found && HasUnreadNews(event_id)) found = IfOpen(FindComingDay(event_id));
  if (!found) found = IfOpen(LocateEvent(day, event_id));
  if (!found) found = IfOpen(FindComingDay(event_id));
  if (!found) found = IfOpen(FindComingDay(FindSuccessor(day, event_id)));
  if (found) SetFirstDate(found->day);
  return found;
}

}  // namespace CalendarLogic
