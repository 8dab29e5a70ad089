/*
 * Compares the numbers, counts, time spans and running numbers of records with an operand. Place
 * takes its value from the virtual GetNumber, so a derived condition can convert the value and
 * leave the comparison alone. Only the condition on running numbers has a Place of its own.
 */
#include "dbapp/search/conditions/number_conditions.h"

#include "foundation/text/text_keys.h"

using namespace dbapp;

HValue dbapp::PrepareNumber(HValue value, TextMatching matching) {
  // A number would lose digits on its way through a text.
  if (matching == TextMatching::kFuzzy && value.GetType() == HValue::kString) {
    NormalizeNumericValue(value);
  }
  return value;
}

double dbapp::RoundSpanDown(int32_t seconds, const TimeSpanUnits& units) {
  return static_cast<double>(DBRoundTimeSpan(seconds, units, SpanRounding::kDown));
}

std::partial_ordering HDBNumberSearchCondition::Place(HRecord* record) {
  const HValue number = GetNumber(record);
  return number.IsEmpty() ? std::partial_ordering::unordered : number.GetDouble() <=> operand_;
}

HValue HDBNumberSearchCondition::GetNumber(HRecord* record) {
  return PrepareNumber(GetValue(record), matching_);
}

HValue HDBCountButtonSearchCondition::GetNumber(HRecord* record) {
  // Going through a double turns the empty value into 0, so Place never finds this number empty.
  return HDBNumberSearchCondition::GetNumber(record).GetDouble();
}

// The operand is rounded once here, the value of each record in GetNumber, both by the same units.
// With minutes as the smallest unit, 3659 seconds become 3600 and equal an operand of one hour.
HDBTimeSpanSearchCondition::HDBTimeSpanSearchCondition(HDBSearchOperator search_operator,
                                                       HDBValueGetter& getter, int32_t seconds,
                                                       const TimeSpanUnits& units,
                                                       TextMatching matching)
    : HDBNumberSearchCondition(search_operator, getter, RoundSpanDown(seconds, units), matching),
      units_(units) {}

HValue HDBTimeSpanSearchCondition::GetNumber(HRecord* record) {
  const HValue span = HDBNumberSearchCondition::GetNumber(record);
  // An empty span is passed on as it is, for Place to leave unordered. Rounding would make a
  // number of it.
  return span.IsEmpty() ? span : RoundSpanDown(span.GetLong(), units_);
}

std::partial_ordering HDBNumberingSearchCondition::Place(HRecord* record) {
  const HValue number = getter_.GetHiddenValue(record);
  if (number.IsEmpty()) return std::partial_ordering::unordered;
  return number.GetLong() <=> operand_;
}
