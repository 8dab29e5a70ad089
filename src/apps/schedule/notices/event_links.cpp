/*
 * Turns a day of an event that a link names into one that the login user can open. FollowEventLink
 * runs through several lookups and passes each result through IfOpen, so a later lookup is used
 * only when the earlier ones gave nothing he may see. GoesOn asks the same search for coming days
 * whether anything is left.
 */
#include "apps/schedule/notices/event_links.h"

#include "apps/schedule/access.h"
#include "apps/schedule/events/split_family.h"
#include "apps/schedule/notices/follow_notice_list.h"
#include "apps/schedule/notices/follow_notices.h"
#include "apps/schedule/notices/read_marks.h"
#include "system/login_user.h"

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

// Others may still have the day that was deleted for him.
bool HasUnreadDeletion(const HDate& day, uint32_t event_id) {
  HObject* notice = FindFollowNotice(event_id, day);
  return notice && HasType(*notice, kDeleteType) && HCalendarFollowNotifyList::IsUnread(*notice);
}

}  // namespace

std::optional<ScheduledEvent> FollowEventLink(const HDate& day, uint32_t event_id) {
  Found found = IfOpen(FindEvent(day, event_id));
  // HasUnreadNews leaves deletions out, so they are asked for separately, and only for this very
  // day.
  if (!found && (HasUnreadNews(event_id) || HasUnreadDeletion(day, event_id))) {
    found = IfOpen(FindComingDay(event_id));
  }
  if (!found) found = IfOpen(LocateEvent(day, event_id));
  // Reached when LocateEvent gives nothing either.
  if (!found) found = IfOpen(FindComingDay(event_id));
  if (!found) found = IfOpen(FindComingDay(FindSuccessor(day, event_id)));
  if (found) SetFirstDate(found->day);
  return found;
}

bool GoesOn(uint32_t event_id) {
  HCalendarEvent* event = FindStoredEvent(event_id);
  return event && event->HasUser(FindLoginId()) && FindComingDay(event_id);
}

}  // namespace CalendarLogic
