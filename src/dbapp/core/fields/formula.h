// What the calculations of numbers and of times have in common.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "objectdb/model/target.h"

class HDBField;

namespace dbapp {

// "Plus", "Minus", "Multi" and "Div".
enum class CalcOperator : int32_t { kUnknown = -1, kPlus, kMinus, kMultiply, kDivide, kEnd };

CalcOperator GetOperatorIndex(std::string_view name);
// Both are null for what is no operator.
const char* GetOperatorName(CalcOperator calc_operator);
const char* GetOperatorSymbol(std::string_view name);

// The child of a calculated field that says how: "Operand1", "Operator" and "Operand2", or the sum
// of the fields in the list "SumFields". An operand that is a number is the id of a field.
class Formula : public HTarget {
 public:
  static constexpr char kCalcType[] = "CalcType";
  static constexpr char kOperator[] = "Operator";
  static constexpr const char* kOperands[] = {"Operand1", "Operand2"};
  static constexpr char kSumFields[] = "SumFields";

  enum class Kind { kUnknown, kOperation, kSum };

  using HTarget::HTarget;
  // Pages also read "IsValid".
  HValue GetProperty(const char* name) override;

  virtual bool IsValid() = 0;

  Kind GetKind();
  CalcOperator GetOperator();
  // The side is 0 or 1.
  HValue GetOperand(size_t side) { return GetProperty(kOperands[side]); }
  // The ids of the fields that it uses.
  std::vector<uint32_t> ListOperandFields();
  // Whether these lead back to its own field, also through other calculations.
  bool IsCircular(HTarget& root);
};

// The formula that goes with the field's present type, or null.
Formula* FindFormula(HDBField& field);

}  // namespace dbapp

// The number of fields before this one; their count when it is none.
int32_t GetFieldPosition(HTarget& root, uint32_t field);
// A calculation may only use fields that stand before its own.
bool IsFieldBefore(HTarget& root, uint32_t operand, uint32_t calculated);

bool CalcUsesAnyField(dbapp::Formula& formula, std::span<const uint32_t> fields);
// The Calc and TimeCalc fields whose values follow from that field, also through one another, in
// the order in which they must be calculated. The field itself is not among them.
std::vector<uint32_t> CollectDependentCalcFields(HTarget& root, uint32_t field);
