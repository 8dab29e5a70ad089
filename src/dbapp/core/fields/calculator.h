#pragma once

#include <cstdint>
#include <optional>

#include "dbapp/core/fields/formula.h"

// The formula of a Calc field. Where an operand is absent, "Number1" or "Number2" is a constant.
class HDBCalculator : public dbapp::Formula {
 public:
  static constexpr char kClassName[] = "DBCalculator";
  static constexpr const char* kConstants[] = {"Number1", "Number2"};

  using Formula::Formula;
  const char* GetClassName() const override { return kClassName; }

  // Whether every operand is a constant or a numeric field, and none leads back here.
  bool IsValid() override;
  // Whether results are cut to the field's decimals instead of rounded.
  bool RoundsDown();

  // The record's value of the field that has this formula. Operands count as their fields show
  // them, an empty Number as 0. Empty when one is gone, empty otherwise or stands behind the field,
  // and for a division by 0. kErrorSumFieldsMissing for a sum without its list.
  HValue Calculate(HTarget& root, HRecord& record, uint32_t field);

 private:
  // Whether it names every operand, be it a constant or a field.
  bool IsComplete();
  std::optional<double> Sum(HTarget& root, HRecord& record, uint32_t field);
  std::optional<double> Operate(HTarget& root, HRecord& record, uint32_t field);
  std::optional<double> GetOperandValue(HTarget& root, HRecord& record, uint32_t field,
                                        size_t side);
};

// The field's child "Calc". Making it for an unknown id is kErrorObjectMissing.
HDBCalculator* GetFieldCalculator(HDBField& field);
HDBCalculator& GetOrCreateFieldCalculator(HDBField& field);
HDBCalculator* FindFieldCalculator(HTarget& root, uint32_t field);
HDBCalculator& GetOrCreateFieldCalculatorById(HTarget& root, uint32_t field);

// A Number field, or a Calc field with a valid formula.
bool IsNumericField(HDBField& field);
