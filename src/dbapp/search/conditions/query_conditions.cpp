/*
 * Turns one stored condition into a leaf of the search tree. The constructor of LeafBuilder reads
 * the operator, the text and the login mark, then CreateFor picks a path by what the condition is
 * about: comments, record information, one field or any field. Fields with ordered values go on to
 * CreateParsedCondition, which parses the text by the kind of operand. Null at any step means that
 * the condition cannot be tested, and the group that asked for it then takes it as one that never
 * holds.
 */
#include "dbapp/search/conditions/query_conditions.h"

#include <limits>

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/search/conditions/any_field_conditions.h"
#include "dbapp/search/conditions/date_conditions.h"
#include "dbapp/search/conditions/number_conditions.h"
#include "dbapp/values/getters/getter_factory.h"
#include "foundation/text/text_checks.h"
#include "server/system.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr char kCommentsWord[] = "RComment";

// Serves a single condition. It keeps a reference to the scope, so it must not outlive it.
class LeafBuilder {
 public:
  LeafBuilder(const SearchScope& scope, HObject& condition, TextMatching matching)
      : scope_(scope),
        operator_(GetSearchOperatorCode(condition.GetProperty(HDBQuery::kOperator).GetString())),
        comparison_(Comparison::Read(condition, operator_, matching)),
        operand_(condition.GetProperty(HDBQuery::kText)),
        text_(operand_.GetString()),
        means_login_(!condition.GetProperty(HDBQuery::kLogin).IsEmpty()) {}

  Condition CreateFor(const HValue& subject) const;

 private:
  Condition CreateFieldCondition(HDBField& field) const;
  Condition CreateRecordInfoCondition(HDBRecordInfo::Code info) const;
  Condition CreateLatestCommentCondition() const;
  Condition CreateCommentCondition() const;

  Condition CreateParsedCondition(const SearchedField& searched) const;
  template <class Leaf>
  Condition CreateNumberCondition(HDBValueGetter& getter) const;
  Condition CreateNumberingCondition(HDBField& field) const;
  Condition CreateDateCondition(HDBValueGetter& getter) const;
  Condition CreateTimeCondition(HDBValueGetter& getter) const;
  Condition CreateDateTimeCondition(HDBValueGetter& getter) const;
  Condition CreateTimeSpanCondition(const SearchedField& searched) const;
  Condition CreateDateSpanCondition(const SearchedField& searched) const;

  HTarget* FindMeantUser() const {
    return scope_.user != 0 ? FindUser(scope_.user) : GetCurrentLoginUser();
  }
  // An operand that is no number differs from every value, and satisfies nothing else.
  HDBSearchOperator DiffersOr(HDBSearchOperator never) const {
    return operator_ == HDBSearchOperator::kDiffers ? operator_ : never;
  }

  const SearchScope& scope_;
  // Members are initialized in the order of their declaration: operator_ must stay before
  // comparison_, and operand_ before text_, as the later one is made from the earlier.
  HDBSearchOperator operator_;
  Comparison comparison_;
  HValue operand_;
  HString text_;
  // Whether the login entry has a value at all; what that value is does not matter.
  bool means_login_;
};

Condition LeafBuilder::CreateFor(const HValue& subject) const {
  // An empty string and the id 0 match neither branch, and end at the search over any field.
  if (subject.GetType() == HValue::kString && !subject.IsEmpty()) {
    if (IsSameName(subject.View(), kCommentsWord)) return CreateCommentCondition();
    return CreateRecordInfoCondition(HDBRecordInfo::GetInfoCode(subject.View()));
  }
  if (subject.GetType() == HValue::kLong && subject.GetDWord() != 0) {
    HDBField* field = FindLibraryField(scope_.root, subject.GetDWord());
    // A field that is missing or hidden gives null. Falling through to the search over any field
    // would find more than was asked for.
    return field && scope_.HasField(*field) ? CreateFieldCondition(*field) : nullptr;
  }
  return CreateAnyFieldCondition(scope_, text_, comparison_);
}

Condition LeafBuilder::CreateFieldCondition(HDBField& field) const {
  const SearchedField searched(field);
  if (searched.type == kUser && means_login_) {
    HTarget* user = field.GetTypeCode() == kRelation ? GetCurrentLoginUser() : FindMeantUser();
    return comparison_.WithNameOf(searched.MakeGetter(), user);
  }
  // Values without an order are compared as text, even with an empty operand. What follows is for
  // ordered ones only.
  if (!searched.IsOrdered()) return comparison_.WithFieldText(searched, text_);
  // A button that nobody has pressed counts as 0.
  if (text_.IsEmpty() && searched.type != kCountButton) {
    // Empty text cannot be parsed into an operand, so it asks about the emptiness of the field
    // instead.
    return comparison_.WithEmptiness(searched.MakeGetter());
  }
  return CreateParsedCondition(searched);
}

Condition LeafBuilder::CreateRecordInfoCondition(HDBRecordInfo::Code info) const {
  switch (info) {
    case HDBRecordInfo::kNumber:
      // Without this check an empty text would be compared as a number that nobody has entered.
      if (text_.IsEmpty()) return nullptr;
      return Create<HDBNumberSearchCondition>(
          operator_, MakeInfoGetter(info),
          PrepareNumber(operand_, comparison_.matching).GetDouble());
    case HDBRecordInfo::kCreator:
    case HDBRecordInfo::kModifier:
      if (!means_login_) return comparison_.WithText(MakeInfoGetter(info), text_);
      // There is no user to compare with, so the condition fails for every record, even when the
      // operator is "differs".
      if (!IsCurrentUserLoggedIn()) return nullptr;
      return comparison_.WithNameOf(MakeInfoGetter(info), FindMeantUser());
    case HDBRecordInfo::kCreationTime:
    case HDBRecordInfo::kChangeTime:
      return CreateDateTimeCondition(MakeInfoGetter(info));
    case HDBRecordInfo::kCommentTime:
      return CreateLatestCommentCondition();
    default:
      return nullptr;
  }
}

Condition LeafBuilder::CreateLatestCommentCondition() const {
  // Once comments are known to be within the scope, the time of the latest one is compared like
  // any other time stamp.
  if (!scope_.HasComments()) return nullptr;
  return CreateDateTimeCondition(MakeInfoGetter(HDBRecordInfo::kCommentTime));
}

Condition LeafBuilder::CreateCommentCondition() const {
  return scope_.HasComments() ? comparison_.WithComments(text_) : nullptr;
}

// CreateFieldCondition has already dealt with empty text, except for count buttons, and with
// values that have no order. The switch has no default, which lets a compiler point out a kind of
// operand that it does not cover.
Condition LeafBuilder::CreateParsedCondition(const SearchedField& searched) const {
  switch (searched.GetOperand()) {
    case Operand::kNone:
    case Operand::kText:
    case Operand::kChoices:
      break;
    case Operand::kNumber:
      return CreateNumberCondition<HDBNumberSearchCondition>(searched.MakeGetter());
    case Operand::kRunningNumber:
      return CreateNumberingCondition(searched.field);
    case Operand::kCount:
      return CreateNumberCondition<HDBCountButtonSearchCondition>(searched.MakeGetter());
    case Operand::kDate:
      return CreateDateCondition(searched.MakeGetter());
    case Operand::kTime:
      return CreateTimeCondition(searched.MakeGetter());
    case Operand::kDateTime:
      return CreateDateTimeCondition(searched.MakeGetter());
    case Operand::kTimeSpan:
      return CreateTimeSpanCondition(searched);
    case Operand::kDateSpan:
      return CreateDateSpanCondition(searched);
  }
  return nullptr;
}

template <class Leaf>
Condition LeafBuilder::CreateNumberCondition(HDBValueGetter& getter) const {
  const HValue number = PrepareNumber(operand_, comparison_.matching);
  // The types are tested first, so a value that is a number already is never checked as text.
  if (number.GetType() == HValue::kLong || number.GetType() == HValue::kDouble ||
      IsNumberText(number.View()) || DBParseNumberText(number.View(), kMaxDecimals)) {
    return Create<Leaf>(operator_, getter, number.GetDouble(), comparison_.matching);
  }
  // No number is greater than the largest double, and every smaller one differs from it. So "less
  // than abc" becomes "greater than the maximum" and finds nothing, while "differs from abc" holds
  // for each ordinary number.
  return Create<Leaf>(DiffersOr(HDBSearchOperator::kGreater), getter,
                      std::numeric_limits<double>::max());
}

Condition LeafBuilder::CreateNumberingCondition(HDBField& field) const {
  auto& getter = HDBValueGetterFactory::GetInstance().CreateNumberingGetter(field);
  const HString digits = comparison_.PrepareOperand(text_);
  if (!IsDigits(digits)) {
    // This relies on running numbers not being negative: none equals -1, and all differ from it.
    // An operand with a prefix, such as "A-12", ends here, because only digits pass.
    return Create<HDBNumberingSearchCondition>(DiffersOr(HDBSearchOperator::kEquals), getter, -1);
  }
  return Create<HDBNumberingSearchCondition>(operator_, getter, HValue(digits).GetLong());
}

Condition LeafBuilder::CreateDateCondition(HDBValueGetter& getter) const {
  const HString text = comparison_.PrepareOperand(text_);
  const std::optional<HDate> date = DBParseDateText(text);
  // Text that is no date may still be a relative one, so it gets a second chance before the
  // condition counts as untestable.
  return date ? Create<HDBDateSearchCondition>(operator_, getter, *date)
              : comparison_.WithRelativeDate(getter, text);
}

Condition LeafBuilder::CreateTimeCondition(HDBValueGetter& getter) const {
  bool has_seconds = false;
  // For "10:30" has_seconds stays false, and the condition then equals all times from 10:30:00 to
  // 10:30:59.
  const auto time = DBParseTimeText(comparison_.PrepareOperand(text_), &has_seconds);
  // Unlike dates, times have no relative form to fall back on.
  return time ? Create<HDBTimeSearchCondition>(operator_, getter, *time, has_seconds) : nullptr;
}

Condition LeafBuilder::CreateDateTimeCondition(HDBValueGetter& getter) const {
  const HString text = comparison_.PrepareDateTimeOperand(text_);
  bool has_seconds = false;
  const auto moment = DBParseDateTimeText(text, TimeOfDay::kOptional, &has_seconds);
  if (!moment) return comparison_.WithRelativeDate(getter, text);
  // A date alone is accepted too, and leaves the time invalid. The plain date condition then
  // equals every moment of that day, where a date and time condition would need a time to compare.
  if (!moment->IsTimeValid())
    return Create<HDBDateSearchCondition>(operator_, getter, moment->date);
  return Create<HDBDateTimeSearchCondition>(operator_, getter, *moment, has_seconds);
}

Condition LeafBuilder::CreateTimeSpanCondition(const SearchedField& searched) const {
  // The text is read as seconds, and the units come from the field that is shown, so operand and
  // values are rounded to what the user sees there.
  const std::optional<int32_t> seconds = DBParseTimeSpanText(comparison_.PrepareOperand(text_));
  if (!seconds) return nullptr;
  return Create<HDBTimeSpanSearchCondition>(operator_, searched.MakeGetter(), *seconds,
                                            TimeSpanUnits::Of(*searched.shown),
                                            comparison_.matching);
}

Condition LeafBuilder::CreateDateSpanCondition(const SearchedField& searched) const {
  const auto span = ParseDateSpanOperand(comparison_.PrepareOperand(text_), *searched.shown);
  // The operand becomes a plain number here, so the ordinary number condition can do the
  // comparison. Text that does not fit the shown field gives null.
  return span ? Create<HDBNumberSearchCondition>(operator_, searched.MakeGetter(), *span) : nullptr;
}

}  // namespace

Condition dbapp::CreateQueryCondition(const SearchScope& scope, HObject& condition,
                                      TextMatching matching) {
  // The builder is a temporary that ends with this statement; only the finished leaf is passed on.
  return LeafBuilder(scope, condition, matching).CreateFor(condition.GetProperty(HDBQuery::kField));
}
