// Conditions on numbers, and on what is kept as one.
#pragma once

#include "dbapp/core/text/span_text.h"
#include "dbapp/search/conditions/value_condition.h"

// To contain a number is to equal it.
class HDBNumberSearchCondition : public HDBValueSearchCondition {
 public:
  static constexpr dbapp::Operators kOperators = {kContains, kContainsNot, kEquals, kDiffers,
                                                  kGreater,  kAtLeast,     kLess,   kAtMost};

  HDBNumberSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                           double operand, TextMatching matching = TextMatching::kExact)
      : HDBValueSearchCondition(search_operator, getter), operand_(operand), matching_(matching) {}

 protected:
  bool Contains(HRecord* record) override { return Equals(record); }
  std::partial_ordering Place(HRecord* record) override;
  // The value that is compared.
  virtual HValue GetNumber(HRecord* record);

 private:
  double operand_;
  TextMatching matching_;
};

// A button that nobody has pressed has no value, and counts as 0.
class HDBCountButtonSearchCondition : public HDBNumberSearchCondition {
 public:
  using HDBNumberSearchCondition::HDBNumberSearchCondition;

 protected:
  HValue GetNumber(HRecord* record) override;
};

// Both spans count in seconds, rounded down to the smallest of the units. kErrorInternal without
// any.
class HDBTimeSpanSearchCondition : public HDBNumberSearchCondition {
 public:
  HDBTimeSpanSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                             int32_t seconds, const TimeSpanUnits& units,
                             TextMatching matching = TextMatching::kExact);

 protected:
  HValue GetNumber(HRecord* record) override;

 private:
  TimeSpanUnits units_;
};

// Compares the running number itself, without its prefix and suffix.
class HDBNumberingSearchCondition : public HDBValueSearchCondition {
 public:
  static constexpr dbapp::Operators kOperators = {kEquals,  kDiffers, kGreater,
                                                  kAtLeast, kLess,    kAtMost};

  HDBNumberingSearchCondition(HDBSearchOperator search_operator, HDBNumberingValueGetter& getter,
                              int32_t operand)
      : HDBValueSearchCondition(search_operator, getter), getter_(getter), operand_(operand) {}

 protected:
  std::partial_ordering Place(HRecord* record) override;

 private:
  HDBNumberingValueGetter& getter_;
  int32_t operand_;
};

namespace dbapp {

// With fuzzy matching, the number that a text spells in whatever width, or the empty value. Any
// other value stays as it is.
HValue PrepareNumber(HValue value, TextMatching matching);

// A span of seconds rounded down to the smallest of the units.
double RoundSpanDown(int32_t seconds, const TimeSpanUnits& units);

}  // namespace dbapp
