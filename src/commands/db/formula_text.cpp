#include "commands/db/formula_text.h"

#include "dbapp/core/fields/calculator.h"
#include "dbapp/core/fields/date_arithmetic.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/span_text.h"
#include "server/stored.h"

namespace dbapp {
namespace {

using enum HDBFieldType;

// Here and below the empty text means that the operand cannot be told.
HString NameField(HTarget& root, uint32_t id, FieldTrait wanted) {
  HDBField* field = FindLibraryField(root, id);
  const bool counts = field && HasTrait(field->GetTypeCode(), wanted);
  return counts ? field->GetProperty("Name").GetString() : "";
}

HString DescribeTimeConstant(std::string_view word, const HValue& constant) {
  if (IsSameName(word, HDBTimeCalculator::kNow)) return "現在日時";
  const auto is = [&, kind = GetConstKind(word)](HDBFieldType wanted, HValue::Type type) {
    return kind == wanted && constant.GetType() == type;
  };
  if (is(kDate, HValue::kDate)) return DBFormatDateText(constant.GetDate());
  if (is(kTime, HValue::kTime)) return DBFormatTimeText(constant.GetTime(), false);
  if (is(kDateTime, HValue::kDateTime)) return DBFormatDateTimeText(constant.GetDateTime(), false);
  if (is(kTimeSpan, HValue::kLong)) {
    return DBFormatTimeSpanText(constant.GetLong(),
                                {.day = true, .hour = true, .minute = true, .second = true});
  }
  const auto span =
      is(kDateSpan, HValue::kString) ? ParseNumberTriple(constant.View()) : std::nullopt;
  return span ? HString::Formatted("%ld年%ld月%ld日", span->years, span->months, span->days) : "";
}

HString DescribeOperand(HTarget& root, HDBField& field, Formula& formula, size_t side) {
  const HValue operand = formula.GetOperand(side);
  if (field.GetTypeCode() == kCalc) {
    return operand.IsEmpty() ? formula.GetProperty(HDBCalculator::kConstants[side]).GetString()
                             : NameField(root, operand.GetDWord(), FieldTrait::kIsNumber);
  }
  if (operand.GetType() != HValue::kString) {
    return NameField(root, operand.GetDWord(), FieldTrait::kIsTime);
  }
  return DescribeTimeConstant(operand.View(),
                              formula.GetProperty(HDBTimeCalculator::kConstants[side]));
}

std::optional<HString> DescribeOperation(HTarget& root, HDBField& field, Formula& formula) {
  const HString first = DescribeOperand(root, field, formula, 0);
  const HString second = DescribeOperand(root, field, formula, 1);
  const char* sign = GetOperatorSymbol(formula.GetProperty(Formula::kOperator).GetString().View());
  if (first.IsEmpty() || second.IsEmpty() || (!sign && field.GetTypeCode() != kCalc)) return {};
  return HString::Formatted("(%s) %s (%s)", first, sign ? sign : "", second);
}

bool MayBeSummed(HTarget& root, HDBField& sum, HDBField& term) {
  if (sum.GetTypeCode() == kCalc) return HasTrait(term.GetTypeCode(), FieldTrait::kIsNumber);
  return HasTrait(term.GetTypeCode(), FieldTrait::kIsTime) &&
         GetFieldValueKind(root, term) == kTimeSpan;
}

std::optional<HString> DescribeSum(HTarget& root, HDBField& field, Formula& formula) {
  HObject* terms = formula.GetObject(Formula::kSumFields);
  if (!terms) return {};
  HString text;
  for (const uint32_t id : ListIds(terms)) {
    HDBField* term = FindLibraryField(root, id);
    if (!term || !MayBeSummed(root, field, *term)) return {};
    if (!text.IsEmpty()) text += " ＋ ";
    text += HString::Formatted("(%s)", term->GetProperty("Name").GetString());
  }
  return text;
}

}  // namespace

std::optional<HString> DescribeFormula(HDBField& field) {
  HTarget* root = GetLibraryRootOf(field);
  Formula* formula = FindFormula(field);
  if (!root || !formula) return {};
  switch (formula->GetKind()) {
    case Formula::Kind::kOperation:
      return DescribeOperation(*root, field, *formula);
    case Formula::Kind::kSum:
      return DescribeSum(*root, field, *formula);
    default:
      return HString();
  }
}

}  // namespace dbapp
