#include "dbapp/search/conditions/value_condition.h"

#include "foundation/values/by_enum.h"
#include "objectdb/model/record.h"

bool HDBValueSearchCondition::Evaluate(HObject* record) {
  using Self = HDBValueSearchCondition;
  static constexpr ByEnum<HDBSearchOperator, bool (Self::*)(HRecord*)> kTests({
      {HDBSearchOperator::kContains, &Self::Contains},
      {HDBSearchOperator::kContainsNot, &Self::NotContains},
      {HDBSearchOperator::kStartsWith, &Self::StartsWith},
      {HDBSearchOperator::kStartsNotWith, &Self::NotStartsWith},
      {HDBSearchOperator::kEndsWith, &Self::EndsWith},
      {HDBSearchOperator::kEndsNotWith, &Self::NotEndsWith},
      {HDBSearchOperator::kEquals, &Self::Equals},
      {HDBSearchOperator::kDiffers, &Self::NotEquals},
      {HDBSearchOperator::kOnOrAfter, &Self::AfterOrEqual},
      {HDBSearchOperator::kOnOrBefore, &Self::BeforeOrEqual},
      {HDBSearchOperator::kGreater, &Self::Greater},
      {HDBSearchOperator::kAtLeast, &Self::GreaterOrEqual},
      {HDBSearchOperator::kLess, &Self::Less},
      {HDBSearchOperator::kAtMost, &Self::LessOrEqual},
      {HDBSearchOperator::kOn, &Self::IsOn},
      {HDBSearchOperator::kOff, &Self::IsOff},
      {HDBSearchOperator::kIncludes, &Self::Contains},
      {HDBSearchOperator::kIncludesNot, &Self::NotContains},
      {HDBSearchOperator::kContainsAll, &Self::ContainsAll},
  });
  const auto* test = kTests.Find(operator_);
  return test && (this->**test)(AsRecord(record));
}
