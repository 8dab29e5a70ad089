/*
 * Finds out which fields a calculation draws on and which calculations depend on a field.
 * ListOperandFields is the base of both: IsCircular follows it from formula to formula, and
 * CollectDependentCalcFields uses it to get from a changed field to those that need it. The
 * position in the library's list of fields decides what may be calculated before what.
 */
#include "dbapp/core/fields/formula.h"

#include <algorithm>
#include <set>

#include "dbapp/core/fields/calculator.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/time_calculator.h"
#include "foundation/values/by_enum.h"
#include "foundation/values/named_table.h"
#include "server/stored.h"

namespace dbapp {

namespace {

struct OperatorNames {
  const char* name;
  const char* symbol;
};

constexpr ByEnum<CalcOperator, OperatorNames> kOperators({
    {CalcOperator::kPlus, {"Plus", "＋"}},
    {CalcOperator::kMinus, {"Minus", "－"}},
    {CalcOperator::kMultiply, {"Multi", "×"}},
    {CalcOperator::kDivide, {"Div", "÷"}},
});

}  // namespace

CalcOperator GetOperatorIndex(std::string_view name) {
  return kOperators.FindMember(
      [name](const OperatorNames& names) { return IsSameName(names.name, name); },
      CalcOperator::kUnknown);
}

const char* GetOperatorName(CalcOperator calc_operator) {
  const OperatorNames* names = kOperators.Find(calc_operator);
  return names ? names->name : nullptr;
}

const char* GetOperatorSymbol(std::string_view name) {
  const OperatorNames* names = kOperators.Find(GetOperatorIndex(name));
  return names ? names->symbol : nullptr;
}

HValue Formula::GetProperty(const char* name) {
  return name && IsSameName(name, "IsValid") ? TrueOrEmpty(IsValid()) : HTarget::GetProperty(name);
}

Formula::Kind Formula::GetKind() {
  static constexpr Named<Kind> kKinds[] = {{"Operation", Kind::kOperation}, {"Sum", Kind::kSum}};
  const Kind* kind = FindNamed(kKinds, GetProperty(kCalcType).GetString().View());
  return kind ? *kind : Kind::kUnknown;
}

CalcOperator Formula::GetOperator() { return GetOperatorIndex(GetProperty(kOperator).GetString()); }

// An operation drops ids of zero, which name no field: operands 12 and 0 give {12}. An unknown
// kind gives an empty list.
std::vector<uint32_t> Formula::ListOperandFields() {
  const Kind kind = GetKind();
  if (kind == Kind::kSum) return ListIds(GetObject(kSumFields));
  std::vector<uint32_t> fields;
  if (kind == Kind::kOperation) fields = {GetOperand(0).GetDWord(), GetOperand(1).GetDWord()};
  std::erase(fields, 0);
  return fields;
}

// Walks through the operands with a stack. For 5 = 6 + 1 and 6 = 5 + 2, the formula of 5 starts
// with {6, 1}, finds no formula in 1, adds 5 and 2 from 6, and stops with true at 5.
bool Formula::IsCircular(HTarget& root) {
  std::set<uint32_t> seen;
  for (std::vector<uint32_t> open = ListOperandFields(); !open.empty();) {
    const uint32_t id = open.back();
    open.pop_back();
    // Each id is followed once, so the walk also ends when other formulas form a loop without this
    // one.
    HDBField* field = seen.insert(id).second ? FindLibraryField(root, id) : nullptr;
    Formula* formula = field ? FindFormula(*field) : nullptr;
    if (formula == this) return true;
    if (formula) std::ranges::copy(formula->ListOperandFields(), std::back_inserter(open));
  }
  return false;
}

Formula* FindFormula(HDBField& field) {
  switch (field.GetTypeCode()) {
    case HDBFieldType::kCalc:
      return GetFieldCalculator(field);
    case HDBFieldType::kTimeCalc:
    case HDBFieldType::kCurTimeCalc:
      return GetFieldTimeCalculator(field);
    default:
      return nullptr;
  }
}

}  // namespace dbapp

int32_t GetFieldPosition(HTarget& root, uint32_t field) {
  auto* fields = FindChild<HContainerList>(root, dbapp::kFieldsKey);
  if (!fields) return 0;
  const std::span<HCollectionItem> items = fields->GetItems();
  // An unknown id gets the count as its position, so IsFieldBefore is false for an operand that is
  // gone.
  return static_cast<int32_t>(std::ranges::find(items, field, &HCollectionItem::GetOID) -
                              items.begin());
}

bool IsFieldBefore(HTarget& root, uint32_t operand, uint32_t calculated) {
  return GetFieldPosition(root, operand) < GetFieldPosition(root, calculated);
}

bool CalcUsesAnyField(dbapp::Formula& formula, std::span<const uint32_t> fields) {
  const std::vector<uint32_t> operands = formula.ListOperandFields();
  return std::ranges::find_first_of(operands, fields) != operands.end();
}

std::vector<uint32_t> CollectDependentCalcFields(HTarget& root, uint32_t field) {
  std::vector<uint32_t> ids = {field};
  for (HDBField* each : dbapp::ListFields(root, {HDBFieldType::kCalc, HDBFieldType::kTimeCalc})) {
    dbapp::Formula* formula = dbapp::FindFormula(*each);
    // The list grows as it is searched, which finds indirect use. With 5 = 3 + 4 and 7 = 5 - 4, a
    // change of 3 makes it {3}, {3, 5} and {3, 5, 7}, and the result is {5, 7}.
    if (formula && IsFieldBefore(root, field, each->GetOID()) && CalcUsesAnyField(*formula, ids)) {
      ids.push_back(each->GetOID());
    }
  }
  ids.erase(ids.begin());
  return ids;
}
