#include "dbapp/search/conditions/any_field_conditions.h"

#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/text/date_text.h"
#include "dbapp/schema/text/number_text.h"
#include "dbapp/search/conditions/condition_sets.h"
#include "dbapp/search/conditions/date_conditions.h"
#include "dbapp/search/conditions/number_conditions.h"
#include "dbapp/search/conditions/text_conditions.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

// All that a text can be taken for.
struct Readings {
  Readings(const HString& typed, const Comparison& comparison)
      : text(PrepareText(typed, comparison.matching)) {
    const HString operand = comparison.PrepareOperand(typed);
    number = DBParseNumberText(operand, kMaxDecimals);
    date = DBParseDateText(operand);
    time = DBParseTimeText(operand, &has_seconds);
    if (!time) {
      moment = DBParseDateTimeText(comparison.PrepareDateTimeOperand(typed), TimeOfDay::kRequired,
                                   &has_seconds);
    }
    time_span = DBParseTimeSpanText(operand);
    date_span = DBParseDateSpanText(operand);
  }

  HString text;
  std::optional<double> number;
  std::optional<HDate> date;
  std::optional<HTime> time;
  std::optional<HDateTime> moment;
  bool has_seconds = false;
  std::optional<int32_t> time_span;
  std::optional<int32_t> date_span;
};

class AnyFieldBuilder {
 public:
  // Texts are compared in the first way, all other values by the operator.
  AnyFieldBuilder(const Readings& readings, const Comparison& texts, HDBSearchOperator values)
      : readings_(readings), texts_(texts), operator_(values) {}

  Condition CreateFor(const SearchScope& scope) const;

 private:
  Condition CreateAnyFieldValueCondition(const SearchedField& searched) const;
  // These are null without a reading that fits.
  Condition CreateTyped(HDBFieldType kind, HDBValueGetter& getter) const;
  Condition CreateNumber(std::optional<double> number, HDBValueGetter& getter) const;
  Condition CreateMoment(HDBValueGetter& getter) const;

  const Readings& readings_;
  Comparison texts_;
  HDBSearchOperator operator_;
};

Condition AnyFieldBuilder::CreateFor(const SearchScope& scope) const {
  auto any = std::make_unique<HDBOrSearchConditionSet>();
  for (const auto name : {HDBRecordInfo::kCreator, HDBRecordInfo::kModifier}) {
    any->Add(texts_.WithText(MakeInfoGetter(name), readings_.text));
  }
  any->Add(CreateNumber(readings_.number, MakeInfoGetter(HDBRecordInfo::kNumber)));
  for (const auto time : {HDBRecordInfo::kCreationTime, HDBRecordInfo::kChangeTime}) {
    any->Add(CreateMoment(MakeInfoGetter(time)));
  }
  for (HDBField* field : ListFields(scope.root)) {
    if (scope.HasField(*field)) any->Add(CreateAnyFieldValueCondition(SearchedField(*field)));
  }
  // Last, since comments must be loaded first.
  if (scope.HasComments()) {
    any->Add(CreateMoment(MakeInfoGetter(HDBRecordInfo::kCommentTime)));
    any->Add(texts_.WithComments(readings_.text));
  }
  return any;
}

Condition AnyFieldBuilder::CreateAnyFieldValueCondition(const SearchedField& searched) const {
  switch (const HDBFieldType kind = searched.GetKind()) {
    case kNumber:
    case kCalc:
    case kDate:
    case kTime:
    case kDateTime:
    case kTimeSpan:
    case kDateSpan:
      if (readings_.text.IsEmpty()) return texts_.WithEmptiness(searched.MakeGetter());
      return CreateTyped(kind, searched.MakeGetter());
    case kCountButton:
      if (!readings_.number) return nullptr;
      return Create<HDBCountButtonSearchCondition>(operator_, searched.MakeGetter(),
                                                   *readings_.number);
    case kNumbering:
    case kCheckBoxList:
      return texts_.WithText(searched.MakeGetter(), readings_.text);
    default:
      return texts_.WithFieldText(searched, readings_.text);
  }
}

Condition AnyFieldBuilder::CreateTyped(HDBFieldType kind, HDBValueGetter& getter) const {
  switch (kind) {
    case kDate:
      return readings_.date ? CreateMoment(getter) : nullptr;
    case kTime:
      return readings_.time ? CreateMoment(getter) : nullptr;
    case kDateTime:
      return CreateMoment(getter);
    case kTimeSpan:
      return CreateNumber(readings_.time_span, getter);
    case kDateSpan:
      return CreateNumber(readings_.date_span, getter);
    default:
      return CreateNumber(readings_.number, getter);
  }
}

Condition AnyFieldBuilder::CreateNumber(std::optional<double> number,
                                        HDBValueGetter& getter) const {
  return number ? Create<HDBNumberSearchCondition>(operator_, getter, *number) : nullptr;
}

Condition AnyFieldBuilder::CreateMoment(HDBValueGetter& getter) const {
  if (readings_.date) return Create<HDBDateSearchCondition>(operator_, getter, *readings_.date);
  if (readings_.time) {
    return Create<HDBTimeSearchCondition>(operator_, getter, *readings_.time,
                                          readings_.has_seconds);
  }
  if (!readings_.moment) return nullptr;
  return Create<HDBDateTimeSearchCondition>(operator_, getter, *readings_.moment,
                                            readings_.has_seconds);
}

}  // namespace

Condition dbapp::CreateAnyFieldCondition(const SearchScope& scope, const HString& text,
                                         const Comparison& comparison) {
  const Readings readings(text, comparison);
  return AnyFieldBuilder(readings, comparison, comparison.search_operator).CreateFor(scope);
}

Condition dbapp::CreateSimpleTextCondition(const SearchScope& scope, const HString& text) {
  const Comparison contains{HDBSearchOperator::kContains};
  Readings readings(text, contains);
  readings.moment.reset();  // a quick search takes a date and a time as two words
  return AnyFieldBuilder(readings, contains, HDBSearchOperator::kEquals).CreateFor(scope);
}
