#include "apps/schedule/people/presence.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/limits.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"
#include "system/presence.h"

using namespace schedule;

namespace CalendarLogic {
namespace {

void StorePlace(uint32_t user_id, const HString& place, const HString& detail) {
  HTarget& where = GetOrCreateChild(GetUserObject(user_id), "Where");
  where.SetPropertyString("Place", place);
  where.SetPropertyString("Detail", detail);
  where.SetProperty("MTime", GetNow());
}

HDateTime GetEndOn(const HDate& day, const EventTimes& times) {
  const HDateTime end = times.GetEndOn(day);
  if (end.IsTimeValid()) return end;
  const HDateTime start = times.GetStartOn(day);
  const int32_t unit = std::clamp(GetSetting(kTimeUnit), 0, kMinutesPerDay);
  return {start.date, FromMinutes(ToMinutes(start.time) + unit)};
}

bool IsGoingOn(const HCalendarItem& entry, const HDateTime& moment) {
  return entry.GetStartOn(moment.date) <= moment && moment < GetEndOn(moment.date, entry);
}

}  // namespace

void SetContactMemo(uint32_t user_id, const Whereabouts& whereabouts) {
  GetUserObject(user_id).SetPropertyString("Contact", whereabouts.contact);
  StorePlace(user_id, whereabouts.place, whereabouts.detail);
}

void SetUserPlace(uint32_t user_id, const HString& place) { StorePlace(user_id, place, ""); }

HString GetTimeCardStatus(uint32_t user_id) {
  HGeneralSystem& system = GetCurrentGeneralSystem();
  const auto [word, moment] = HTimeCardStatusFileManager::GetInstance().GetStatus(
      user_id, system.GetRequestDateTime(), system.GetDayChangeHour());
  if (moment.IsTimeValid()) HCGIArgs::GetInstance().SetValue("CardTime", moment.time);
  return word;
}

HString GetPresenceStatus(uint32_t user_id) {
  const auto [word, moment] = HWhereStatusFileManager::GetInstance().GetStatus(user_id);
  HCGIArgs::GetInstance().SetValue(
      "StatusTime", moment.IsValid() ? HValue::TimeStamp(moment.GetTime()) : HValue());
  return word;
}

void ClearPresenceStatus(uint32_t user_id) {
  // Without an id the folder would be that of all users.
  if (user_id != 0) HWhereStatusFileManager::GetInstance().RemoveMarkers(user_id);
}

HString GetStoredTimeCardStatus(HObject& personal_root) {
  HObject* calendar = personal_root.GetObject("Calendar");
  HMap* days = calendar ? AsMap(calendar->GetObject("TimeCard")) : nullptr;
  HGeneralSystem& system = GetCurrentGeneralSystem();
  const HDate today = GetTimeCardDate(system.GetRequestDateTime(), system.GetDayChangeHour());
  HObject* day = days ? days->Seek(today) : nullptr;
  const auto has = [&](const char* stamp) { return day && !day->GetProperty(stamp).IsEmpty(); };
  if (!has("PIn")) return "Pre";
  if (has("POut")) return "Quit";
  return has("Out") && !has("In") ? "Out" : "Come";
}

bool IsOver(const EventTimes& times, const HDateTime& moment) {
  return times.HasStartTime() && GetEndOn(moment.date, times) <= moment;
}

std::optional<ScheduledEvent> GetCurrentEvent(uint32_t user_id, const HDateTime& moment,
                                              const CurrentEventRule& rule) {
  if (!moment.IsValid()) return std::nullopt;
  HSharedCalendarMap::Selection selection = {.member = user_id};
  if (rule.hides_private) selection = {user_id, FindLoginId(), /*hides_private=*/true};

  std::optional<ScheduledEvent> untimed, banner;
  for (const HCalendarItem& entry : GetSharedCalendarMap().ListDay(moment.date, selection)) {
    const ScheduledEvent event = {entry, moment.date, FindStoredEvent(entry.oid)};
    if (event->IsBanner()) {
      if (rule.takes_banner && !banner) banner = event;
    } else if (entry.HasStartTime()) {
      if (IsGoingOn(entry, moment)) return event;
    } else if (rule.takes_untimed && !untimed &&
               (!event->IsPrivate() || user_id == FindLoginId())) {
      untimed = event;
    }
  }
  return untimed ? untimed : banner;
}

}  // namespace CalendarLogic
