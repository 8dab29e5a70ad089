#include "dbapp/search/conditions/comparison.h"

#include "dbapp/schema/access/rights.h"
#include "dbapp/schema/fields/date_arithmetic.h"
#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/fields/time_calculator.h"
#include "dbapp/schema/records/records.h"
#include "dbapp/schema/text/span_text.h"
#include "dbapp/schema/views/query.h"
#include "dbapp/search/conditions/comment_conditions.h"
#include "dbapp/search/conditions/date_conditions.h"
#include "dbapp/values/comments/comment_settings.h"
#include "dbapp/values/getters/getter_factory.h"
#include "foundation/text/text_keys.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

HDBValueGetterFactory& Getters() { return HDBValueGetterFactory::GetInstance(); }

bool StartsWithMinus(std::string_view text) {
  return text.starts_with('-') || text.starts_with("−") || text.starts_with("－");
}

}  // namespace

bool SearchScope::HasField(HDBField& field) const {
  return rights == FieldRights::kIgnore || IsReadPermitted(field, user);
}

bool SearchScope::HasComments() const {
  return IsRecordCommentEnabled(root) &&
         (rights == FieldRights::kIgnore || CanReadRecordComments(root, user));
}

SearchedField::SearchedField(HDBField& own_field)
    : field(own_field),
      shown(FindShownField(field)),
      type(shown ? shown->GetTypeCode() : kUnknown) {}

HDBFieldType SearchedField::GetKind() const {
  return type == kTimeCalc || type == kCurTimeCalc ? GetTimeCalcValueKindOf(*shown) : type;
}

bool SearchedField::IsOrdered() const {
  constexpr FieldTypes kOrdered = {kNumber, kCalc,     kNumbering, kCountButton, kDate,
                                   kTime,   kDateTime, kTimeSpan,  kTimeCalc,    kCurTimeCalc};
  return kOrdered.Has(type);
}

HDBFieldValueGetter& SearchedField::MakeGetter() const {
  return Getters().CreateFieldGetter(field);
}

HDBRecordInfoGetter& dbapp::MakeInfoGetter(HDBRecordInfo::Code info) {
  return Getters().CreateRecordInfoGetter(info);
}

Comparison Comparison::Read(HObject& source, HDBSearchOperator search_operator,
                            TextMatching matching) {
  return {
      .search_operator = search_operator,
      .matching = matching,
      .day_span = source.GetProperty(HDBQuery::kDaySpanValue).GetLong(),
      .day_span_unit = GetDateUnitCode(source.GetProperty(HDBQuery::kDaySpanUnit).GetString()),
      .day = source.GetProperty(HDBQuery::kDayValue).GetLong(),
  };
}

Condition Comparison::WithEmptiness(HDBValueGetter& getter) const {
  return Create<HDBEmptySearchCondition>(search_operator, getter);
}

Condition Comparison::WithText(HDBValueGetter& getter, const HString& text) const {
  if (text.IsEmpty()) return WithEmptiness(getter);
  return Create<HDBStringSearchCondition>(search_operator, getter, text, matching);
}

Condition Comparison::WithNameOf(HDBValueGetter& getter, HTarget* user) const {
  if (!user) return nullptr;
  return Create<HDBStringSearchCondition>(search_operator, getter,
                                          user->GetProperty("Name").GetString(), matching);
}

Condition Comparison::WithRelativeDate(HDBValueGetter& getter, std::string_view word) const {
  switch (const HDBRelativeDate code = GetDateSearch().GetRelativeDateCode(word)) {
    case HDBRelativeDate::kDaySpan:
      return Create<HDBDateDaySpanSearchCondition>(search_operator, getter, day_span,
                                                   day_span_unit);
    case HDBRelativeDate::kDay:
    case HDBRelativeDate::kNone:
      return nullptr;
    default:
      return Create<HDBDateExprSearchCondition>(search_operator, getter, code, day);
  }
}

Condition Comparison::WithComments(const HString& text) const {
  if (text.IsEmpty()) return Create<HDBEmptyRecordCommentSearchCondition>(search_operator);
  return Create<HDBRecordCommentSearchCondition>(search_operator, text, matching);
}

Condition Comparison::WithFieldText(const SearchedField& searched, const HString& text) const {
  switch (searched.type) {
    case kString:
    case kText:
    case kRadio:
    case kSelect:
    case kUser:
    case kFile:
    case kImage:
      return WithText(searched.MakeGetter(), text);
    case kURL:
      return Create<HDBURLSearchCondition>(
          search_operator, Getters().CreateURLGetter(searched.field), text, matching);
    case kBoolean:
      return Create<HDBBooleanSearchCondition>(search_operator, searched.MakeGetter());
    case kAppAddress:
    case kAppFile:
      return Create<HDBApplicationSearchCondition>(
          search_operator, Getters().CreateApplicationGetter(searched.field), text, matching);
    case kCheckBoxList:
      return Create<HDBCheckBoxListSearchCondition>(search_operator, searched.MakeGetter(), text,
                                                    matching);
    default:
      return nullptr;
  }
}

HString Comparison::PrepareOperand(const HString& text) const {
  if (matching == TextMatching::kExact) return text;
  // Hyphens vanish from search keys, but a number keeps its sign.
  return StartsWithMinus(text) ? "-" + MakeSearchKey(text) : MakeSearchKey(text);
}

HString Comparison::PrepareDateTimeOperand(const HString& text) const {
  HString operand = text;
  if (matching == TextMatching::kFuzzy) NormalizeNameKey(operand);
  return operand;
}

std::optional<double> dbapp::ParseDateSpanOperand(std::string_view text, HDBField& field) {
  const std::optional<NumberTriple> span = ParseNumberTriple(text);
  if (!span) return std::nullopt;
  const double months = DateSpanUnits::Of(field).month ? span->months : 0;
  return static_cast<double>(span->years) * kSpanYear + months * kSpanMonth;
}
