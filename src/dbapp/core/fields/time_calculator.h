// Calculations with dates and times. Their values are of the kinds kDate, kTime, kDateTime,
// kTimeSpan and kDateSpan; kUnknown stands for what cannot be calculated.
#pragma once

#include <cstdint>
#include <string_view>

#include "dbapp/core/fields/field_type.h"
#include "dbapp/core/fields/formula.h"

// The formula of a TimeCalc or CurTimeCalc field. An operand that is a word tells the kind of the
// constant "Const1" or "Const2": "date", "time", "datetime", "timespan" or "datespan". The word
// "current" is the time of the request.
class HDBTimeCalculator : public dbapp::Formula {
 public:
  static constexpr char kClassName[] = "DBTimeCalculator";
  static constexpr const char* kConstants[] = {"Const1", "Const2"};
  static constexpr char kNow[] = "current";

  using Formula::Formula;
  const char* GetClassName() const override { return kClassName; }

  // Whether its result has a kind.
  bool IsValid() override;

  // The record's value of the TimeCalc field that has this formula. An empty TimeSpan counts as 0.
  // Empty when an operand is gone, empty otherwise or stands behind the field, and for a span that
  // is too long.
  HValue CalculateValue(HTarget& root, HRecord& record, uint32_t field);
  // Its present value of the CurTimeCalc field that has this formula.
  HValue Calculate(HDBField& field, HRecord& record);

  // From b to a in the field's units: a date span when these are years or months, else seconds.
  static HValue Difference(HDBField& field, const HDateTime& a, const HDateTime& b);

 private:
  HValue GetOperandValue(HTarget& root, HRecord& record, size_t side);
  HValue Sum(HTarget& root, HRecord& record);
  HValue Operate(HTarget& root, HRecord& record);
};

// The field's child "TimeCalc". Making it for an unknown id is kErrorObjectMissing.
HDBTimeCalculator* GetFieldTimeCalculator(HDBField& field);
HDBTimeCalculator& GetOrCreateFieldTimeCalculator(HDBField& field);
HDBTimeCalculator* FindFieldTimeCalculator(HTarget& root, uint32_t field);
HDBTimeCalculator& GetOrCreateFieldTimeCalculatorById(HTarget& root, uint32_t field);
// The field whose distance from now a CurTimeCalc field tells; null for any other field.
HDBField* GetCurTimeCalcOperandField(HTarget& root, HDBField& field);

// The kind of a word, of a field's values, and of an operand, which is either.
HDBFieldType GetConstKind(std::string_view word);
HDBFieldType GetFieldValueKind(HTarget& root, HDBField& field);
HDBFieldType GetFieldValueKindById(HTarget& root, uint32_t field);
HDBFieldType GetOperandKind(HTarget& root, const HValue& operand);

// The kind of what a TimeCalc or CurTimeCalc field calculates; kUnknown for any other field.
HDBFieldType GetTimeCalcValueKind(HTarget& root, HDBField& field);
HDBFieldType GetTimeCalcValueKindOf(HDBField& field);
HDBFieldType GetTimeCalcValueKindById(HTarget& root, uint32_t field);
HDBFieldType GetCalcResultKind(HTarget& root, HDBTimeCalculator& calculator);
HDBFieldType GetCurTimeCalcResultKind(HTarget& root, HDBField& field);
bool HasYearMonthUnits(HDBField& field);

// The kind of one operation's result. The distance of two dates is of the kind that is given.
HDBFieldType GetTimeCalcResultKind(HTarget& root, const HValue& first, const HValue& second,
                                   dbapp::CalcOperator calc_operator,
                                   HDBFieldType distance = HDBFieldType::kTimeSpan);
bool IsValidTimeCalcOperation(HTarget& root, const HValue& first, const HValue& second,
                              dbapp::CalcOperator calc_operator);

namespace dbapp {

// The type of a field, or the kind of what it calculates with times.
HDBFieldType GetTypeOfValues(HDBField& field);

}  // namespace dbapp
