/*
 * Places the date or time of a record before, at or after the operand of a condition. Place reads
 * the value and hands it to PlaceMoment, which each kind of condition overrides for its own part
 * of the value.
 */
#include "dbapp/search/conditions/date_conditions.h"

#include "server/system.h"

namespace {

HDate GetToday() { return GetCurrentSystem().GetRequestDate(); }

}  // namespace

std::partial_ordering dbapp::MomentCondition::Place(HRecord* record) {
  const HValue value = GetValue(record);
  // Unordered is neither before, at nor after the operand, so an empty value does not pass for a
  // very early date.
  if (value.IsEmpty()) return std::partial_ordering::unordered;
  return PlaceMoment(value);
}

std::strong_ordering HDBDateSearchCondition::PlaceMoment(const HValue& value) const {
  return value.GetDate() <=> date_;
}

std::strong_ordering HDBTimeSearchCondition::PlaceMoment(const HValue& value) const {
  // Both sides are cut alike: for an operand of 10:30 without seconds, 10:30:45 becomes 10:30:00
  // and is equal, while 10:31:00 is later.
  const auto cut = [this](const HTime& time) {
    return HTime(time.hour, time.minute, with_seconds_ ? time.second : 0);
  };
  return cut(value.GetTime()) <=> cut(time_);
}

std::strong_ordering HDBDateTimeSearchCondition::PlaceMoment(const HValue& value) const {
  const HDateTime moment = value.GetDateTime();
  // The time counts only when the days are the same.
  if (moment.date != date_) return moment.date <=> date_;
  return HDBTimeSearchCondition::PlaceMoment(moment.time);
}

// The range is worked out once, so one condition measures all records against the same today.
HDBDateExprSearchCondition::HDBDateExprSearchCondition(HDBSearchOperator search_operator,
                                                       HDBValueGetter& getter, HDBRelativeDate word,
                                                       int32_t day)
    : MomentCondition(search_operator, getter),
      range_(GetDateSearch().GetRange(word, day, GetToday())) {}

std::strong_ordering HDBDateExprSearchCondition::PlaceMoment(const HValue& value) const {
  const HDate date = value.GetDate();
  if (date < range_.first) return std::strong_ordering::less;
  return date > range_.last ? std::strong_ordering::greater : std::strong_ordering::equal;
}

HDBDateDaySpanSearchCondition::HDBDateDaySpanSearchCondition(HDBSearchOperator search_operator,
                                                             HDBValueGetter& getter, int32_t count,
                                                             HDBRelativeDateUnit unit)
    : HDBDateSearchCondition(search_operator, getter,
                             GetDateSearch().GetDaySpanTarget(count, unit, GetToday())) {}
