#pragma once

#include <cstdint>

#include "apps/objects/access.h"
#include "apps/schedule/calendar/event.h"

// Who may see, enter, change, delete and comment on events. Three things decide:
//
// - The "Access" that a user, a group or a facility may have in the schedule: with level 10 others
//   see that schedule, with level 100 they enter and change events in it. One's own is always open.
// - A private event is open only to its creator, its users and the members of its groups, and so is
//   one whose members have all left the company: nobody's schedule is left that could be open.
// - With the setting "Protected" only the creator and the users of an event change it, for as long
//   as one of them is still a user.
//
// A check returns or raises HQXException. User 0 is the login user.
namespace CalendarLogicAccess {

// Whether each refused id becomes an argument "ErrorUID" of the request, for the error page.
enum class Report { kNothing, kRefusedIds };

struct TargetRule {
  enum Demand { kAllOpen, kAnyOpen };

  int32_t error = 0;
  Demand demand = kAllOpen;
  int32_t level = kManages;
  uint32_t user_id = 0;
  Report report = Report::kRefusedIds;
};

// Ids that name nobody and nothing any more are passed over.
void CheckTargets(const schedule::Ids& ids, const TargetRule& rule);
void CheckProtected(HCalendarEvent& event, int32_t error);
// With the allowance an administrator reaches an event whose people have all left the company.
enum class Allowance { kNone, kAdministrator };
void CheckPrivate(HCalendarEvent& event, Allowance allowance, int32_t error, uint32_t user_id = 0);

// kErrorMayNotEnter.
void CheckEntryTargets(const schedule::Members& members);
// kErrorMayNotChange for the event, kErrorMayNotAddMember for a member who is to come,
// kErrorMayNotRemoveMember for one who is to go.
void CheckChange(HCalendarEvent& event, const schedule::Members& new_members);
// kErrorMayNotChange, and kErrorMayNotDeleteFollow also for somebody else's follow.
// kErrorNobodyLoggedIn for nobody.
void CheckFollow(HCalendarEvent& event);
void CheckFollowDelete(HCalendarEvent& event, HObject& follow);
// kErrorMayNotDelete.
void CheckDelete(HCalendarEvent& event);

// Whether the login user may see the schedule of that user, group or facility.
bool MaySeeSchedule(uint32_t id);
// An event is seen by whoever may see the schedule of one of its members, unless it is private.
bool IsHiddenFrom(HCalendarEvent& event, uint32_t user_id = 0, Report report = Report::kNothing);
// What mails, alerts, notices and histories may tell a user of an event: its texts, which those who
// take part always hear, and the company that it is about.
enum class Detail { kTexts, kCompany };
bool MayBeTold(HCalendarEvent& event, Detail detail, uint32_t user_id = 0);
// The same as IsHiddenFrom for changing, and with a report. It does not ask the setting
// "Protected".
bool IsChangeDenied(HCalendarEvent& event);
// Whether the login user can change the event and comment on it, and whether he can delete it, so
// that pages offer no more than that.
bool MayChange(HCalendarEvent& event);
bool MayDelete(HCalendarEvent& event);

}  // namespace CalendarLogicAccess
