// Conditions on dates and times. They also take time stamps, in local time, and each looks only at
// its own part of a value.
#pragma once

#include "dbapp/search/conditions/relative_dates.h"
#include "dbapp/search/conditions/value_condition.h"

namespace dbapp {

// To contain a moment is to equal it.
class MomentCondition : public HDBValueSearchCondition {
 public:
  static constexpr Operators kOperators = {kContains, kContainsNot, kEquals,
                                           kDiffers,  kOnOrAfter,   kOnOrBefore};

  using HDBValueSearchCondition::HDBValueSearchCondition;

 protected:
  bool Contains(HRecord* record) override { return Equals(record); }
  std::partial_ordering Place(HRecord* record) final;
  virtual std::strong_ordering PlaceMoment(const HValue& value) const = 0;
};

}  // namespace dbapp

class HDBDateSearchCondition : public dbapp::MomentCondition {
 public:
  HDBDateSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                         const HDate& date)
      : MomentCondition(search_operator, getter), date_(date) {}

 protected:
  std::strong_ordering PlaceMoment(const HValue& value) const override;

 private:
  HDate date_;
};

// Without seconds a time stands for its whole minute.
class HDBTimeSearchCondition : public dbapp::MomentCondition {
 public:
  HDBTimeSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                         const HTime& time, bool with_seconds)
      : MomentCondition(search_operator, getter), time_(time), with_seconds_(with_seconds) {}

 protected:
  std::strong_ordering PlaceMoment(const HValue& value) const override;

 private:
  HTime time_;
  bool with_seconds_;
};

class HDBDateTimeSearchCondition : public HDBTimeSearchCondition {
 public:
  HDBDateTimeSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                             const HDateTime& moment, bool with_seconds)
      : HDBTimeSearchCondition(search_operator, getter, moment.time, with_seconds),
        date_(moment.date) {}

 protected:
  std::strong_ordering PlaceMoment(const HValue& value) const override;

 private:
  HDate date_;
};

// Every day of a relative week, month or year equals it (HDBDateSearch::GetRange). Today is the day
// of the request.
class HDBDateExprSearchCondition : public dbapp::MomentCondition {
 public:
  HDBDateExprSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                             HDBRelativeDate word, int32_t day);

 protected:
  std::strong_ordering PlaceMoment(const HValue& value) const override;

 private:
  HDBDateSearch::Range range_;
};

// The day that lies so many days, months or years from today. It takes "CO" and "NC", but neither
// ever holds.
class HDBDateDaySpanSearchCondition : public HDBDateSearchCondition {
 public:
  HDBDateDaySpanSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                                int32_t count, HDBRelativeDateUnit unit);

 protected:
  bool Contains(HRecord*) override { return false; }
  bool NotContains(HRecord*) override { return false; }
};
