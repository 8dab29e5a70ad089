// What the builders of conditions share: those for the fields of a query, for a text that may stand
// in any field, and for the rules of formats and notifications.
#pragma once

#include <cstdint>
#include <string_view>

#include "dbapp/core/fields/field_type.h"
#include "dbapp/search/conditions/value_condition.h"

class HTarget;

// Whether a search keeps away from the fields and the comments that the visitor may not read.
enum class FieldRights { kIgnore, kCheck };

namespace dbapp {

// The library that is searched, and what may be looked at in it.
struct SearchScope {
  HTarget& root;
  FieldRights rights;
  // Whom "Login" means; 0 is the visitor.
  uint32_t user = 0;

  bool HasField(HDBField& field) const;
  // The library takes comments, and they may be read.
  bool HasComments() const;
};

// What a value is compared with.
enum class Operand {
  kNone,  // nothing can be: there is no such value
  kText,
  kChoices,
  // These have an order.
  kNumber,
  kRunningNumber,
  kCount,  // of those who have pressed a button
  kDate,
  kTime,
  kDateTime,
  kTimeSpan,
  kDateSpan,
};

// A field as a search sees it.
struct SearchedField {
  explicit SearchedField(HDBField& own_field);

  // For a calculation with times that of its result.
  Operand GetOperand() const;
  // Whether it holds a number, a date, a time or a span, and so takes no operand as a text.
  bool IsOrdered() const;
  // A new getter of its value.
  HDBFieldValueGetter& MakeGetter() const;

  HDBField& field;
  // The field that has type and settings: for a Relation field the one that it shows. Null, and
  // kUnknown, when the visitor cannot see that.
  HDBField* shown;
  HDBFieldType type;
};

HDBRecordInfoGetter& MakeInfoGetter(HDBRecordInfo::Code info);

// How a value is compared with an operand. Each operation answers null when the operator does not
// go with that kind of value.
struct Comparison {
  // With the details of relative dates that a query's condition, or a rule, holds.
  static Comparison Read(HObject& source, HDBSearchOperator search_operator, TextMatching matching);

  Condition WithEmptiness(HDBValueGetter& getter) const;
  // An empty text asks for emptiness.
  Condition WithText(HDBValueGetter& getter, const HString& text) const;
  // Null without a user.
  Condition WithNameOf(HDBValueGetter& getter, HTarget* user) const;
  // Null for a word that names no relative date.
  Condition WithRelativeDate(HDBValueGetter& getter, std::string_view word) const;
  // An empty text asks whether there are any.
  Condition WithComments(const HString& text) const;
  // For a field that is not ordered; null for any other.
  Condition WithFieldText(const SearchedField& searched, const HString& text) const;

  // A typed number, date, time or span as its parser takes it: unless exact, in ASCII, and when
  // fuzzy without blanks, but for the one between a date and its time.
  HString PrepareOperand(const HString& text) const;
  HString PrepareDateTimeOperand(const HString& text) const;

  HDBSearchOperator search_operator;
  TextMatching matching = TextMatching::kExact;
  int32_t day_span = 0;
  HDBRelativeDateUnit day_span_unit = HDBRelativeDateUnit::kDaysAfter;
  int32_t day = 0;
};

// The years and months of a text such as "1,6,0" as a date span of that field, which may count in
// years alone; nothing for another text.
std::optional<double> ParseDateSpanOperand(std::string_view text, HDBField& field);

}  // namespace dbapp
