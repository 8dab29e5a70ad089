#include "dbapp/core/fields/calculator.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/number_text.h"
#include "foundation/text/text_keys.h"
#include "objectdb/model/record.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kCalculator[] = "Calc";

std::optional<double> GetNumericOperandValue(HTarget& root, HRecord& record, uint32_t operand,
                                             uint32_t calculated) {
  HDBField* field = FindLibraryField(root, operand);
  if (!field || !IsFieldBefore(root, operand, calculated)) return std::nullopt;
  const HValue value = record.GetValueAt(operand);
  const HDBFieldType type = field->GetTypeCode();
  if (!HasTrait(type, FieldTrait::kIsNumber)) return std::nullopt;
  if (type == HDBFieldType::kCalc && value.IsEmpty()) return std::nullopt;
  return DBRoundFieldNumber(value.GetDouble(), *field);
}

}  // namespace

bool HDBCalculator::IsValid() {
  HTarget* root = GetLibraryRootOf(*this);
  if (!root) return false;
  // Each formula that it builds on is checked once, however many of the others use it.
  std::vector<HDBCalculator*> formulas = {this};
  for (size_t place = 0; place < formulas.size(); ++place) {
    HDBCalculator& formula = *formulas[place];
    if (!formula.IsComplete() || formula.IsCircular(*root)) return false;
    for (const uint32_t id : formula.ListOperandFields()) {
      HDBField* field = FindLibraryField(*root, id);
      if (!field || !HasTrait(field->GetTypeCode(), FieldTrait::kIsNumber)) return false;
      if (field->GetTypeCode() != HDBFieldType::kCalc) continue;
      HDBCalculator* used = GetFieldCalculator(*field);
      if (!used) return false;
      if (std::ranges::find(formulas, used) == formulas.end()) formulas.push_back(used);
    }
  }
  return true;
}

bool HDBCalculator::IsComplete() {
  const auto has_operand = [this](size_t side) {
    const HValue operand = GetOperand(side);
    return operand.IsEmpty() ? !GetProperty(kConstants[side]).IsEmpty() : operand.GetDWord() != 0;
  };
  switch (GetKind()) {
    case Kind::kOperation:
      return has_operand(0) && has_operand(1);
    case Kind::kSum:
      return GetObject(kSumFields) != nullptr;
    default:
      return false;
  }
}

bool HDBCalculator::RoundsDown() {
  const HValue setting = GetProperty("RoundDown");
  return !setting.IsEmpty() && setting != HValue(0);
}

HValue HDBCalculator::Calculate(HTarget& root, HRecord& record, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  const Kind kind = GetKind();
  if (!field || kind == Kind::kUnknown) return HValue();
  const auto result = kind == Kind::kSum ? Sum(root, record, id) : Operate(root, record, id);
  if (!result || !std::isfinite(*result)) return HValue();
  return DBRoundFieldNumber(*result, *field);
}

std::optional<double> HDBCalculator::Sum(HTarget& root, HRecord& record, uint32_t field) {
  if (!GetObject(kSumFields)) throw HQXException(kErrorSumFieldsMissing);
  double total = 0;
  for (const uint32_t operand : ListOperandFields()) {
    const auto value = GetNumericOperandValue(root, record, operand, field);
    if (!value) return std::nullopt;
    total = AddExactly(total, *value);
  }
  return total;
}

std::optional<double> HDBCalculator::Operate(HTarget& root, HRecord& record, uint32_t field) {
  const auto a = GetOperandValue(root, record, field, 0);
  const auto b = GetOperandValue(root, record, field, 1);
  if (!a || !b) return std::nullopt;
  switch (GetOperator()) {
    case CalcOperator::kPlus:
      return AddExactly(*a, *b);
    case CalcOperator::kMinus:
      return AddExactly(*a, -*b);
    case CalcOperator::kMultiply:
      return *a * *b;
    case CalcOperator::kDivide:
      return *b != 0 ? std::optional(*a / *b) : std::nullopt;
    default:
      return std::nullopt;
  }
}

std::optional<double> HDBCalculator::GetOperandValue(HTarget& root, HRecord& record, uint32_t field,
                                                     size_t side) {
  if (const HValue operand = GetOperand(side); !operand.IsEmpty()) {
    return GetNumericOperandValue(root, record, operand.GetDWord(), field);
  }
  const HValue constant = GetProperty(kConstants[side]);
  if (constant.IsEmpty()) return std::nullopt;
  // Older formulas hold what was typed, in any width.
  if (constant.GetType() != HValue::kString) return constant.GetDouble();
  return HValue(NarrowTypedText(constant.View())).GetDouble();
}

HDBCalculator* GetFieldCalculator(HDBField& field) {
  return FindChild<HDBCalculator>(field, kCalculator);
}

HDBCalculator& GetOrCreateFieldCalculator(HDBField& field) {
  return GetOrCreateChild<HDBCalculator>(field, kCalculator);
}

HDBCalculator* FindFieldCalculator(HTarget& root, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  return field ? GetFieldCalculator(*field) : nullptr;
}

HDBCalculator& GetOrCreateFieldCalculatorById(HTarget& root, uint32_t field) {
  return GetOrCreateFieldCalculator(GetField(root, field));
}

bool IsNumericField(HDBField& field) {
  if (!HasTrait(field.GetTypeCode(), FieldTrait::kIsNumber)) return false;
  if (field.GetTypeCode() != HDBFieldType::kCalc) return true;
  HDBCalculator* calculator = GetFieldCalculator(field);
  return calculator && calculator->IsValid();
}
