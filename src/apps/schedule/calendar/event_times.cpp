#include "apps/schedule/calendar/event_times.h"

#include <algorithm>

#include "apps/schedule/calendar/days.h"
#include "apps/schedule/errors.h"
#include "foundation/exception.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

using namespace schedule;

namespace {

const HValue& Require(const HValue& value, HValue::Type type, int32_t error) {
  if (value.GetType() != type) throw HServerException(error);
  return value;
}

EventTimes ReadSeries(const HArgs& values) {
  const HDate first = Require(values[0], HValue::kDate, kErrorBadStartDate).GetDate();
  const HDate limit = values[1].GetType() == HValue::kDate ? values[1].GetDate() : HDate();
  const HTime start = Require(values[2], HValue::kTime, kErrorBadStartTime).GetTime();
  const HTime end = Require(values[3], HValue::kTime, kErrorBadEndTime).GetTime();
  const HValue& type = Require(values[4], HValue::kString, kErrorBadRepeatType);
  const int32_t day = Require(values[5], HValue::kLong, kErrorBadRepeatDay).GetLong();
  return EventTimes::Repeating({first, limit, {RepeatTypeFromName(type.View()), day}}, start, end);
}

EventTimes ReadOneDay(const HArgs& values) {
  const HDate day = Require(values[0], HValue::kDate, kErrorBadDate).GetDate();
  const HTime start = Require(values[1], HValue::kTime, kErrorBadStartTime).GetTime();
  return EventTimes::OnDay(day, start,
                           Require(values[2], HValue::kTime, kErrorBadEndTime).GetTime());
}

template <class DateOrTime>
void UnsetIfInvalid(DateOrTime& value) {
  if (!value.IsValid()) value = {};
}

}  // namespace

HDate EventTimes::Series::GetLastDay() const { return limit.IsValid() ? limit : kLastDate; }

std::optional<EventTimes> EventTimes::FromValues(const HArgs& values) {
  if (values.GetCount() >= 6) return ReadSeries(values);
  if (values.GetCount() >= 3) return ReadOneDay(values);
  if (values.GetCount() < 2) return std::nullopt;
  return EventTimes{Require(values[0], HValue::kDateTime, kErrorBadStart).GetDateTime(),
                    Require(values[1], HValue::kDateTime, kErrorBadEnd).GetDateTime()};
}

bool EventTimes::OverlapsOn(const HDate& day, const EventTimes& other) const {
  if (!HasStartTime() || !other.HasStartTime()) return false;
  if (other.GetStartOn(day) < GetStartOn(day)) return other.OverlapsOn(day, *this);
  return other.GetStartOn(day) == GetStartOn(day) ||
         (end.IsTimeValid() && other.GetStartOn(day) < GetEndOn(day));
}

bool EventTimes::OccursOn(const HDate& day, HObject* event) const {
  if (day < GetFirstDay() || day > GetLastDay()) return false;
  return !series || (series->rule.MatchesDate(day) && !IsExceptionDate(event, day));
}

HDate EventTimes::FindDayFrom(const HDate& day, HObject* event) const {
  // No rule skips more days than two months have, but one may never match.
  constexpr int32_t kLongestGap = 62;
  int32_t skipped = 0;
  for (const HDate candidate : Days(std::max(day, GetFirstDay()), GetLastDay())) {
    if (OccursOn(candidate, event)) return candidate;
    skipped = series->rule.MatchesDate(candidate) ? 0 : skipped + 1;
    if (skipped > kLongestGap) break;
  }
  return {};
}

EventTimes EventTimes::Checked() const {
  EventTimes times = *this;
  UnsetIfInvalid(times.start.time);
  UnsetIfInvalid(times.end.time);
  if (series) {
    UnsetIfInvalid(times.series->first);
    UnsetIfInvalid(times.series->limit);
    if (times.GetFirstDay() > times.GetLastDay()) throw HServerException(kErrorBadDate);
  } else if (!start.IsDateValid() || !end.IsDateValid()) {
    throw HServerException(kErrorBadDate);
  }
  const bool is_reversed =
      end.IsTimeValid() ? !start.IsTimeValid() || start > end : start.date > end.date;
  if (is_reversed) throw HServerException(kErrorEndBeforeStart);
  if (series && !series->rule.IsValid()) throw HServerException(kErrorBadDate);
  return times;
}

bool schedule::IsExceptionDate(HObject* event, const HDate& day) {
  const HVector* dates = event ? AsVector(event->GetObject(kExceptionDates)) : nullptr;
  return dates && dates->Contains(day);
}
