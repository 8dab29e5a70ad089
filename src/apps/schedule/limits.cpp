#include "apps/schedule/limits.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/shared_calendar.h"
#include "apps/schedule/errors.h"
#include "apps/schedule/stored_data.h"
#include "server/server.h"

using namespace schedule;

int32_t schedule::GetSetting(const char* name) {
  return CalendarLogic::GetCalendarRoot().GetProperty(name).GetLong();
}

namespace CalendarLogic {
namespace {

constexpr int32_t kMostAdvanceMonths = 6;
constexpr int32_t kUsualSeriesMonths = 3;
constexpr int32_t kUsualSaveMonths = 12;

// The same day in another month; where that has no such day, the first of the month after it.
HDate MoveOrCarry(const HValue& date, int32_t months) {
  const HDate moved = MoveByMonths(date.IsEmpty() ? GetToday() : date.GetDate(), months);
  return moved.IsValid() ? moved : DayAfter(ClampToMonth(moved));
}

// One look at a wrong clock would remove what nobody can bring back.
bool IsPurgeDay() {
  const HDate today = GetToday();
  const HDate tomorrow = DayAfter(today);
  const HDate last = GetCalendarRoot().GetProperty(kPurgeDay).GetDate();
  if (last == tomorrow) return false;
  const bool is_plausible = last <= today && last >= ClampToMonth(MoveByMonths(today, -1));
  if (last != today) GetCalendarRoot().SetPropertyDate(kPurgeDay, is_plausible ? today : tomorrow);
  return is_plausible;
}

}  // namespace

void CheckPrivateAllowed() {
  if (GetSetting(kAllowsPrivate) == 0) throw HQXException(kErrorNoPrivateEvents);
}

void CheckRepeatedBookingAllowed() {
  if (GetSetting(kAllowsRepeatedBookings) == 0) throw HQXException(kErrorNoRepeatedBookings);
}

void CheckScheduleLimit() {
  if (GetSharedCalendarMap().GetCount() >= GetCurrentGeneralServer().GetLimit("ScheduleCount")) {
    throw HQXException(kErrorTooManyEvents);
  }
}

void CheckAdvanceLimit(const HDate& date) {
  const int32_t months = GetSetting(kAdvanceMonths);
  if (months == 0) return;
  const HDate limit =
      ClampToMonth(MoveByMonths(GetToday(), std::clamp(months, 0, kMostAdvanceMonths)));
  if (!date.IsValid() || date > limit) throw HQXException(kErrorTooFarAhead);
}

HDate GetDefaultLimitDate(const HDate& start, int32_t months) {
  if (!start.IsValid() || months < 0) return start;
  return ClampToMonth(MoveByMonths(start, months == 0 ? kUsualSeriesMonths : months));
}

HDate MonthsBefore(const HValue& date, int32_t months) { return MoveOrCarry(date, -months); }

HDate MonthsAfterEnd(const HValue& date, int32_t months) {
  return DayBefore(MoveOrCarry(date, months));
}

void PurgeOldEvents() {
  const HValue setting = GetCalendarRoot().GetProperty(kSaveMonths);
  const int32_t months = setting.IsEmpty() ? kUsualSaveMonths : setting.GetLong();
  if (months < 1 || !IsPurgeDay()) return;
  GetSharedCalendarMap().RemoveEndedBefore(ClampToMonth(MoveByMonths(GetToday(), -months)));
}

void RecountSharedCalendar() {
  auto* calendar = dynamic_cast<HCalendarMap*>(GetCalendarRoot().GetObject("SharedCalendar"));
  if (calendar) calendar->RecountItems();
}

}  // namespace CalendarLogic
