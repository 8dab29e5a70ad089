#include "dbapp/search/conditions/value_condition.h"

#include "objectdb/model/record.h"

bool HDBValueSearchCondition::Evaluate(HObject* record) {
  using Self = HDBValueSearchCondition;
  // In the order of HDBSearchOperator.
  static constexpr bool (Self::*kTests[])(HRecord*) = {
      &Self::Contains,     &Self::NotContains,   &Self::StartsWith,  &Self::NotStartsWith,
      &Self::EndsWith,     &Self::NotEndsWith,   &Self::Equals,      &Self::NotEquals,
      &Self::AfterOrEqual, &Self::BeforeOrEqual, &Self::Greater,     &Self::GreaterOrEqual,
      &Self::Less,         &Self::LessOrEqual,   &Self::IsOn,        &Self::IsOff,
      &Self::Contains,     &Self::NotContains,   &Self::ContainsAll,
  };
  const auto code = static_cast<size_t>(operator_);
  return code < std::size(kTests) && (this->*kTests[code])(AsRecord(record));
}
