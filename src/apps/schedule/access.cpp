/*
 * Decides who may see, enter, change, follow and delete events. The answers are put together from
 * three tests: AreTargetsOpen asks the "Access" of the members, IsLetIn asks about privacy, and
 * IsProtected asks the setting. The Check functions raise the caller's error at the first test
 * that fails, while the bool functions combine the tests they need and return the result. A
 * refusal by AreTargetsOpen can also leave "ErrorUID" arguments in the request, so the choice of
 * Report matters even where nothing is thrown.
 */
#include "apps/schedule/access.h"

#include <algorithm>

#include "apps/address/card_access.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/limits.h"
#include "apps/schedule/stored_data.h"
#include "server/arguments.h"
#include "system/general_system.h"
#include "system/login_user.h"

using namespace schedule;

namespace CalendarLogicAccess {
namespace {

uint32_t OrLoginId(uint32_t user_id) { return user_id != 0 ? user_id : FindLoginId(); }

Ids GetAllMembers(HCalendarEvent& event) {
  Ids ids = GetEventUserIds(event);
  for (const uint32_t id : GetEventFacilityIds(event)) ids.push_back(id);
  return ids;
}

bool IsClosed(uint32_t id, int32_t level, uint32_t user_id) {
  if (id == OrLoginId(user_id)) return false;
  HTarget* owner = CalendarLogic::FindUserObject(id);
  // Without an owner object or its "Access" there is nothing that denies, and the schedule counts
  // as open.
  auto* access = owner ? dynamic_cast<HAccess*>(owner->GetObject("Access")) : nullptr;
  return access && access->IsDenied(level, user_id);
}

bool AreTargetsOpen(const Ids& ids, const TargetRule& rule) {
  Ids refused;
  for (const uint32_t id : ids) {
    if (!IsUserOrGroup(id) && !IsFacility(id)) continue;
    if (IsClosed(id, rule.level, rule.user_id)) {
      refused.push_back(id);
    } else if (rule.demand == TargetRule::kAnyOpen) {
      // One open target settles kAnyOpen, and refusals found so far are not reported. If 3 is
      // closed and 4 is open, kAnyOpen answers true in silence, while kAllOpen reports 3 and
      // answers false.
      return true;
    }
  }
  if (rule.report == Report::kRefusedIds) {
    for (const uint32_t id : refused) HCGIArgs::GetInstance().AddValue("ErrorUID", id);
  }
  // Under kAnyOpen an open target has already returned, so a refused id here means that no target
  // was open. An empty list, or one whose ids all name nothing any more, answers true under both
  // demands.
  return refused.empty();
}

bool HasLostItsMembers(HCalendarEvent& event) {
  const Ids ids = GetAllMembers(event);
  // An event that has no members at all has not lost any, so it is not treated as closed.
  return !ids.empty() &&
         std::ranges::none_of(ids, [](uint32_t id) { return IsUserOrGroup(id) || IsFacility(id); });
}

bool IsLetIn(HCalendarEvent& event, uint32_t user_id) {
  if (event.GetCreatorId() == user_id) return true;
  // AreTargetsOpen passes over members that are gone and would let everybody through, so an event
  // that has lost all of them is handled like a private one.
  if (!event.IsPrivate() && !HasLostItsMembers(event)) return true;
  return std::ranges::any_of(GetEventUserIds(event),
                             [&](uint32_t id) { return id == user_id || IsInGroup(id, user_id); });
}

bool IsOrphaned(HCalendarEvent& event) {
  // Asks only the creator and the users; a facility that still exists does not count here, though
  // it does in HasLostItsMembers.
  return !IsUser(event.GetCreatorId()) && std::ranges::none_of(GetEventUserIds(event), IsUser);
}

bool IsReachable(HCalendarEvent& event, const TargetRule& rule) {
  return AreTargetsOpen(GetAllMembers(event), rule) && IsLetIn(event, OrLoginId(rule.user_id));
}

bool IsProtected(HCalendarEvent& event) {
  const uint32_t user_id = FindLoginId();
  const bool is_involved = event.GetCreatorId() == user_id || event.HasUser(user_id);
  // An orphaned event is exempt, since nobody would be left whom the setting allows to change it.
  return !is_involved && GetSetting(kProtectsEvents) >= 1 && !IsOrphaned(event);
}

void CheckMayTouch(HCalendarEvent& event, int32_t error) {
  // One open member is enough to touch an event, whereas CheckDelete demands that all are open.
  CheckTargets(GetAllMembers(event), {.error = error, .demand = TargetRule::kAnyOpen});
  CheckProtected(event, error);
  CheckPrivate(event, Allowance::kNone, error);
}

// Only the difference is checked. With 1, 2, 3 present and 2, 3, 4 wanted, 4 must be open to be
// added and 1 to be removed, while 2 and 3 are not asked about.
void CheckExchange(const Ids& present, const Ids& wanted) {
  CheckTargets(Without(wanted, present), {.error = kErrorMayNotAddMember});
  CheckTargets(Without(present, wanted), {.error = kErrorMayNotRemoveMember});
}

void CheckAllOpen(const Members& members, int32_t error) {
  // A refusal among the users throws before the facilities are asked, so "ErrorUID" then names no
  // facility.
  CheckTargets(members.users, {.error = error});
  CheckTargets(members.facilities, {.error = error});
}

}  // namespace

void CheckTargets(const Ids& ids, const TargetRule& rule) {
  if (!AreTargetsOpen(ids, rule)) throw HQXException(rule.error);
}

void CheckProtected(HCalendarEvent& event, int32_t error) {
  if (IsProtected(event)) throw HQXException(error);
}

void CheckPrivate(HCalendarEvent& event, Allowance allowance, int32_t error, uint32_t user_id) {
  if (IsLetIn(event, OrLoginId(user_id))) return;
  // The administrator's way in needs both the caller's allowance, which CheckDelete gives, and an
  // orphaned event. While the creator or a user of the event still exists, an administrator who is
  // not let in is refused like others.
  const bool administers = allowance == Allowance::kAdministrator &&
                           GetCurrentGeneralSystem().GetLoginAdministrator() != nullptr;
  if (!administers || !IsOrphaned(event)) throw HQXException(error);
}

void CheckEntryTargets(const Members& members) { CheckAllOpen(members, kErrorMayNotEnter); }

void CheckChange(HCalendarEvent& event, const Members& new_members) {
  // Reads the present members from the event, so this check has to run before the new ones are
  // stored.
  CheckMayTouch(event, kErrorMayNotChange);
  CheckExchange(GetEventUserIds(event), new_members.users);
  CheckExchange(GetEventFacilityIds(event), new_members.facilities);
}

void CheckFollow(HCalendarEvent& event) {
  // Comes first, so that a request without a login gets its own error and not kErrorMayNotChange.
  RequireLoginId();
  CheckMayTouch(event, kErrorMayNotChange);
}

void CheckFollowDelete(HCalendarEvent& event, HObject& follow) {
  const uint32_t user_id = RequireLoginId();
  CheckMayTouch(event, kErrorMayNotDeleteFollow);
  // Holds for the event's creator too: nobody deletes the follow of another user.
  if (follow.GetProperty("UID").GetDWord() != user_id) throw HQXException(kErrorMayNotDeleteFollow);
}

void CheckDelete(HCalendarEvent& event) {
  // Deleting takes the event from all its members, so each of their schedules must be open.
  CheckAllOpen(event.GetMembers(), kErrorMayNotDelete);
  CheckProtected(event, kErrorMayNotDelete);
  CheckPrivate(event, Allowance::kAdministrator, kErrorMayNotDelete);
}

bool MaySeeSchedule(uint32_t id) {
  // What has left the company has no schedule to show: its events may be closed ones of others.
  return (IsUserOrGroup(id) || IsFacility(id)) && !IsClosed(id, kReads, 0);
}

bool IsHiddenFrom(HCalendarEvent& event, uint32_t user_id, Report report) {
  return !IsReachable(
      event,
      {.demand = TargetRule::kAnyOpen, .level = kReads, .user_id = user_id, .report = report});
}

bool MayBeTold(HCalendarEvent& event, Detail detail, uint32_t user_id) {
  // Those who take part skip the test of visibility, so a closed schedule does not keep the texts
  // from them.
  if (!event.HasUser(OrLoginId(user_id)) && IsHiddenFrom(event, user_id)) return false;
  HTarget* card = detail == Detail::kCompany ? FindCompanyCard(event) : nullptr;
  // For kCompany the right to read the card decides, even for those who take part. With kTexts, or
  // without a card, nothing more is asked.
  return !card || AddressLogic::MayReadCard(*card, user_id);
}

bool MayChange(HCalendarEvent& event) {
  // Asks the tests of CheckMayTouch without throwing, and reports nothing, so that drawing a page
  // leaves no "ErrorUID" behind. CheckChange also examines members who come or go, so it can still
  // refuse.
  return !IsProtected(event) &&
         IsReachable(event, {.demand = TargetRule::kAnyOpen, .report = Report::kNothing});
}

bool MayDelete(HCalendarEvent& event) {
  // The default demand kAllOpen matches CheckDelete. The administrator's allowance is not
  // considered here, so false does not prove that CheckDelete would throw.
  return !IsProtected(event) && IsReachable(event, {.report = Report::kNothing});
}

bool IsChangeDenied(HCalendarEvent& event) {
  // The rule's default report stays in force, so a refusal by the targets adds "ErrorUID"
  // arguments to the request.
  return !IsReachable(event, {.demand = TargetRule::kAnyOpen});
}

}  // namespace CalendarLogicAccess
