#include "dbapp/search/conditions/rule_conditions.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/schema/formats/condition_formats.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/search/conditions/comparison.h"
#include "dbapp/search/conditions/date_conditions.h"
#include "dbapp/search/conditions/number_conditions.h"
#include "dbapp/values/getters/getter_factory.h"
#include "server/system.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

class RuleBuilder {
 public:
  template <class Part>
  explicit RuleBuilder(ValueTest<Part>& rule)
      : operator_(rule.GetOperator()),
        comparison_(Comparison::Read(rule, operator_, TextMatching::kExact)),
        value_(rule.GetValue()) {}

  // The visitor's name takes the place of the value where a user is tested.
  void UseVisitorName(bool use) { means_login_ = use; }

  Condition BuildRecordInfoCondition(HDBRecordInfo::Code info) const;
  Condition BuildFieldCondition(const SearchedField& searched, Operand operand) const;

 private:
  Condition BuildOrderedCondition(const SearchedField& searched, Operand operand) const;
  Condition BuildUserCondition(HDBValueGetter& getter) const;
  Condition BuildDateCondition(HDBValueGetter& getter) const;
  Condition BuildDateTimeCondition(HDBValueGetter& getter, bool with_seconds) const;
  Condition BuildDistanceCondition(const SearchedField& searched) const;

  HDBSearchOperator operator_;
  Comparison comparison_;
  HValue value_;
  bool means_login_ = false;
};

Condition RuleBuilder::BuildRecordInfoCondition(HDBRecordInfo::Code info) const {
  HDBValueGetter& getter = MakeInfoGetter(info);
  switch (info) {
    case HDBRecordInfo::kNumber:
      if (value_.IsEmpty()) return nullptr;
      return Create<HDBNumberSearchCondition>(operator_, getter, value_.GetDouble());
    case HDBRecordInfo::kCreationTime:
    case HDBRecordInfo::kChangeTime:
      if (value_.GetType() == HValue::kDate) return BuildDateCondition(getter);
      return BuildDateTimeCondition(getter, /*with_seconds=*/false);
    case HDBRecordInfo::kCreator:
    case HDBRecordInfo::kModifier:
      return BuildUserCondition(getter);
    default:
      return nullptr;
  }
}

Condition RuleBuilder::BuildFieldCondition(const SearchedField& searched, Operand operand) const {
  if (searched.type == kCurTimeCalc) return BuildDistanceCondition(searched);
  if (searched.type == kUser) return BuildUserCondition(searched.MakeGetter());
  if (!searched.IsOrdered()) return comparison_.WithFieldText(searched, value_.GetString());
  if (operand == Operand::kNone) return nullptr;
  // A button that nobody has pressed counts as 0.
  if (value_.IsEmpty() && operand != Operand::kCount) {
    return comparison_.WithEmptiness(searched.MakeGetter());
  }
  return BuildOrderedCondition(searched, operand);
}

Condition RuleBuilder::BuildOrderedCondition(const SearchedField& searched, Operand operand) const {
  const bool with_seconds = HasFlag(*searched.shown, "Second");
  switch (operand) {
    case Operand::kNone:
    case Operand::kText:
    case Operand::kChoices:
    case Operand::kDateSpan:  // only of a distance from now
      break;
    case Operand::kRunningNumber:
      return Create<HDBNumberingSearchCondition>(
          operator_, HDBValueGetterFactory::GetInstance().CreateNumberingGetter(searched.field),
          value_.GetLong());
    case Operand::kCount:
      return Create<HDBCountButtonSearchCondition>(operator_, searched.MakeGetter(),
                                                   value_.GetDouble());
    case Operand::kDate:
      return BuildDateCondition(searched.MakeGetter());
    case Operand::kTime:
      if (value_.GetType() != HValue::kTime) return nullptr;
      return Create<HDBTimeSearchCondition>(operator_, searched.MakeGetter(), value_.GetTime(),
                                            with_seconds);
    case Operand::kDateTime:
      return BuildDateTimeCondition(searched.MakeGetter(), with_seconds);
    case Operand::kTimeSpan:
      return Create<HDBTimeSpanSearchCondition>(operator_, searched.MakeGetter(), value_.GetLong(),
                                                TimeSpanUnits::Of(*searched.shown));
    case Operand::kNumber:
      return Create<HDBNumberSearchCondition>(operator_, searched.MakeGetter(), value_.GetDouble());
  }
  return nullptr;
}

Condition RuleBuilder::BuildUserCondition(HDBValueGetter& getter) const {
  return means_login_ ? comparison_.WithNameOf(getter, GetCurrentLoginUser())
                      : comparison_.WithText(getter, value_.GetString());
}

Condition RuleBuilder::BuildDateCondition(HDBValueGetter& getter) const {
  if (value_.GetType() != HValue::kDate) return comparison_.WithRelativeDate(getter, value_.View());
  return Create<HDBDateSearchCondition>(operator_, getter, value_.GetDate());
}

Condition RuleBuilder::BuildDateTimeCondition(HDBValueGetter& getter, bool with_seconds) const {
  if (value_.GetType() != HValue::kDateTime) {
    return comparison_.WithRelativeDate(getter, value_.View());
  }
  return Create<HDBDateTimeSearchCondition>(operator_, getter, value_.GetDateTime(), with_seconds);
}

// A distance from now is given in seconds or as the text "1,6,0". Any other value asks for
// emptiness.
Condition RuleBuilder::BuildDistanceCondition(const SearchedField& searched) const {
  const Operand operand = searched.GetOperand();
  std::optional<double> distance;
  if (operand == Operand::kDateSpan) {
    distance = ParseDateSpanOperand(value_.View(), *searched.shown);
  } else if (operand == Operand::kTimeSpan && !value_.IsEmpty() &&
             value_.GetType() != HValue::kString) {
    distance = RoundSpanDown(value_.GetLong(), TimeSpanUnits::Of(*searched.shown));
  }
  if (!distance) return comparison_.WithEmptiness(searched.MakeGetter());
  return Create<HDBNumberSearchCondition>(operator_, searched.MakeGetter(), *distance);
}

}  // namespace

Condition dbapp::BuildFormatCondition(HTarget& root, HDBConditionFormat& format) {
  RuleBuilder builder(format);
  builder.UseVisitorName(format.GetLogin());
  const HValue subject = format.GetFieldIdValue();
  if (subject.GetType() == HValue::kString) {
    return builder.BuildRecordInfoCondition(HDBRecordInfo::GetInfoCode(subject.View()));
  }
  HDBField* field = FindLibraryField(root, subject.GetDWord());
  if (!field) return nullptr;
  const SearchedField searched(*field);
  return builder.BuildFieldCondition(searched, searched.GetOperand());
}

Condition dbapp::BuildSearchCondition(HTarget& root, HDBNotificationCondition& rule) {
  HDBField* field = FindLibraryField(root, rule.GetFieldId());
  if (!field || FieldTypes{kRelation, kCurTimeCalc}.Has(field->GetTypeCode())) return nullptr;
  const SearchedField searched(*field);
  const Operand operand = searched.GetOperand();
  // Here spans are not rounded, and a button that nobody has pressed is empty.
  const bool is_plain_number = operand == Operand::kTimeSpan || operand == Operand::kCount;
  return RuleBuilder(rule).BuildFieldCondition(searched,
                                               is_plain_number ? Operand::kNumber : operand);
}
