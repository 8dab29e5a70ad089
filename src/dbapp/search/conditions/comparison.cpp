#include "dbapp/search/conditions/comparison.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/fields/date_arithmetic.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/records/records.h"
#include "dbapp/core/text/span_text.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/search/conditions/comment_conditions.h"
#include "dbapp/search/conditions/date_conditions.h"
#include "dbapp/values/comments/comment_settings.h"
#include "dbapp/values/getters/getter_factory.h"
#include "foundation/text/text_keys.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

HDBValueGetterFactory& Getters() { return HDBValueGetterFactory::GetInstance(); }

// The sign that a negative number begins with, in any width; empty without one.
std::string_view FindMinus(std::string_view text) {
  for (const std::string_view minus : {"-", "−", "－"}) {
    if (text.starts_with(minus)) return minus;
  }
  return {};
}

using TextCondition = Condition (*)(const Comparison& comparison, HDBField& field,
                                    const HString& text);

Condition MakeTextCondition(const Comparison& comparison, HDBField& field, const HString& text) {
  return comparison.WithText(Getters().CreateFieldGetter(field), text);
}

Condition MakeURLCondition(const Comparison& comparison, HDBField& field, const HString& text) {
  return Create<HDBURLSearchCondition>(comparison.search_operator, Getters().CreateURLGetter(field),
                                       text, comparison.matching);
}

Condition MakeBooleanCondition(const Comparison& comparison, HDBField& field, const HString&) {
  return Create<HDBBooleanSearchCondition>(comparison.search_operator,
                                           Getters().CreateFieldGetter(field));
}

Condition MakeItemCondition(const Comparison& comparison, HDBField& field, const HString& text) {
  return Create<HDBApplicationSearchCondition>(comparison.search_operator,
                                               Getters().CreateApplicationGetter(field), text,
                                               comparison.matching);
}

Condition MakeChoicesCondition(const Comparison& comparison, HDBField& field, const HString& text) {
  return Create<HDBCheckBoxListSearchCondition>(
      comparison.search_operator, Getters().CreateFieldGetter(field), text, comparison.matching);
}

struct SearchRules {
  Operand operand;
  TextCondition make_text_condition = nullptr;  // unless it has an order
};

constexpr SearchRules kAsText = {Operand::kText, MakeTextCondition};
constexpr SearchRules kAsItem = {Operand::kText, MakeItemCondition};

constexpr ByFieldType<SearchRules> kSearchRules({
    {kString, kAsText},
    {kText, kAsText},
    {kNumber, {Operand::kNumber}},
    {kURL, {Operand::kText, MakeURLCondition}},
    {kBoolean, {Operand::kText, MakeBooleanCondition}},
    {kRadio, kAsText},
    {kSelect, kAsText},
    {kUser, kAsText},
    {kDate, {Operand::kDate}},
    {kTime, {Operand::kTime}},
    {kDateTime, {Operand::kDateTime}},
    {kFile, kAsText},
    {kImage, kAsText},
    {kCalc, {Operand::kNumber}},
    {kNumbering, {Operand::kRunningNumber}},
    {kTimeSpan, {Operand::kTimeSpan}},
    {kTimeCalc, {Operand::kNone}},  // until it is known what it calculates
    {kRelation, {Operand::kNone}},  // the field behind it is searched
    {kAppAddress, kAsItem},
    {kAppFile, kAsItem},
    {kCountButton, {Operand::kCount}},
    {kCurTimeCalc, {Operand::kNone}},  // as a TimeCalc field
    {kCheckBoxList, {Operand::kChoices, MakeChoicesCondition}},
});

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

Operand SearchedField::GetOperand() const {
  const HDBFieldType kind = shown ? GetTypeOfValues(*shown) : kUnknown;
  const SearchRules* rules = kSearchRules.Find(kind);
  return rules ? rules->operand : kind == kDateSpan ? Operand::kDateSpan : Operand::kNone;
}

bool SearchedField::IsOrdered() const {
  if (type == kTimeCalc || type == kCurTimeCalc) return true;
  return GetOperand() >= Operand::kNumber;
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
  const SearchRules* rules = kSearchRules.Find(searched.type);
  const bool takes_text = rules && rules->make_text_condition;
  return takes_text ? rules->make_text_condition(*this, searched.field, text) : nullptr;
}

HString Comparison::PrepareOperand(const HString& text) const {
  if (matching == TextMatching::kExact) return text;
  if (matching == TextMatching::kSearchBox) return NarrowTypedText(text.View());
  // Search keys drop some hyphens and keep others, but a number has one sign.
  const std::string_view minus = FindMinus(text);
  const HString key = MakeSearchKey(text.View().substr(minus.size()));
  return minus.empty() ? key : "-" + key;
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
