#include "apps/schedule/calendar/facility_check.h"

#include <algorithm>

#include "apps/schedule/calendar/calendar_map.h"
#include "apps/schedule/calendar/days.h"
#include "apps/schedule/calendar/event.h"
#include "server/arguments.h"

namespace schedule {
namespace {

bool TakesTime(const EventTimes& times) {
  return times.start.IsTimeValid() && times.end.IsTimeValid() && times.start < times.end;
}

bool OverlapOn(const EventTimes& a, const EventTimes& b, const HDate& day) {
  return a.GetStartOn(day) < b.GetEndOn(day) && b.GetStartOn(day) < a.GetEndOn(day);
}

bool IsOpenSeries(const EventTimes& times) {
  return times.series && !times.series->limit.IsValid();
}

// Asks the rules before the lists of exceptions, for which events must be loaded.
bool Collides(const Booking& booking, const HCalendarItem& other, HDatabase& store) {
  const EventTimes& planned = booking.times;
  const HDate first = std::max(planned.GetFirstDay(), other.GetFirstDay());
  if (planned.IsRegular() == other.IsRegular()) {
    if (!OverlapOn(planned, other, first)) return false;
    if (!planned.IsRegular()) return true;
    if (IsOpenSeries(planned) && IsOpenSeries(other)) {
      return other.series->rule.CanMeet(planned.series->rule);
    }
    if (!other.series->rule.CanMeet(planned.series->rule)) return false;
  }
  for (const HDate day : Days(first, std::min(planned.GetLastDay(), other.GetLastDay()))) {
    if (OverlapOn(planned, other, day) && planned.OccursOn(day, booking.event) &&
        other.OccursOn(day, nullptr) && !IsExceptionDate(store.GetObject(other.oid), day)) {
      return true;
    }
  }
  return false;
}

bool UsesFacility(HCalendarEvent* event, const Ids& facilities) {
  for (const uint32_t id : facilities) {
    if (!event || !event->HasFacility(id)) continue;
    HCGIArgs::GetInstance().SetValue("ErrorFID", id);
    return true;
  }
  return false;
}

// Whether anything at all, with times or without, lies on a day that the event fills.
bool HasEntryOnInnerDay(HCalendarMap& calendar, const EventTimes& times) {
  for (const HDate day : Days(DayAfter(times.start.date), DayBefore(times.end.date))) {
    if (calendar.ContainsKey(day)) return true;
  }
  return false;
}

}  // namespace

bool IsBookedAlready(HCalendarMap& calendar, const Booking& booking) {
  const EventTimes& times = booking.times;
  if (booking.facilities && booking.facilities->empty()) return false;
  if (!booking.facilities && !times.IsRegular() && HasEntryOnInnerDay(calendar, times)) return true;

  HDatabase& store = *calendar.GetDatabase();
  const uint32_t own_id = booking.event ? booking.event->GetOID() : 0;
  const auto stands_in_the_way = [&](const HCalendarItem& other) {
    if (other.oid == own_id || !TakesTime(other) || !Collides(booking, other, store)) return false;
    return !booking.facilities || UsesFacility(LoadEvent(store, other.oid), *booking.facilities);
  };
  const HDate first = times.GetFirstDay();
  const HDate last = times.GetLastDay();
  return calendar.GetSpots().VisitSpan(first, last, stands_in_the_way) ||
         calendar.GetSeries().VisitSpan(first, last, stands_in_the_way);
}

}  // namespace schedule
