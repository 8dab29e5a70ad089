/*
 * Calculates with dates, times and spans. The kinds of the operands are settled first, from the
 * type of a field or from the word for a constant, and GetTimeCalcResultKind tells what comes out,
 * or kUnknown; only then are values read. CalculateValue works from a record's values and hands
 * over to Sum or Operate, while Calculate measures a distance that may have the present moment at
 * one end. The table kShifts serves both the check and the calculation, so a new row extends the
 * two together.
 */
#include "dbapp/core/fields/time_calculator.h"

#include <algorithm>

#include "dbapp/core/fields/date_arithmetic.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/text/span_text.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/record.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;
using enum HDBFieldType;

namespace {

constexpr char kCalculator[] = "TimeCalc";
// The two may be mixed in a difference, as both are read with GetDateTime.
constexpr FieldTypes kDays = {kDate, kDateTime};

// What can be added and subtracted. The sign is 1 or -1.
struct Operation {
  HDBFieldType first;
  HDBFieldType second;
  HValue (*apply)(const HValue& a, const HValue& b, int64_t sign);
};

// The result has the kind of the first operand. The order of a pair counts: Date and TimeSpan are
// found, TimeSpan and Date are not.
constexpr Operation kShifts[] = {
    {kDate, kTimeSpan,
     [](auto& a, auto& b, int64_t sign) {
       // The sign has 64 bits, so that the product cannot overflow, even for the lowest 32-bit
       // number.
       return AddSecondsToDate(a.GetDate(), sign * b.GetLong());
     }},
    {kTime, kTimeSpan,
     [](auto& a, auto& b, int64_t sign) {
       return AddSecondsToTime(a.GetTime(), sign * b.GetLong());
     }},
    {kDateTime, kTimeSpan,
     [](auto& a, auto& b, int64_t sign) {
       return AddSecondsToDateTime(a.GetDateTime(), sign * b.GetLong());
     }},
    {kTimeSpan, kTimeSpan,
     [](auto& a, auto& b, int64_t sign) { return ToSpanValue(a.GetLong() + sign * b.GetLong()); }},
    {kDate, kDateSpan,
     [](auto& a, auto& b, int64_t sign) {
       // Years, months and days come as text, which cannot be multiplied by a sign, so the sign
       // picks one of two functions.
       return (sign > 0 ? AddYMDToDate : SubtractYMDFromDate)(a.GetDate(), b.View());
     }},
    {kDateTime, kDateSpan,
     [](auto& a, auto& b, int64_t sign) {
       return (sign > 0 ? AddYMDToDateTime : SubtractYMDFromDateTime)(a.GetDateTime(), b.View());
     }},
};

const Operation* FindShift(HDBFieldType first, HDBFieldType second) {
  const auto shift = std::ranges::find_if(
      kShifts, [&](const Operation& each) { return each.first == first && each.second == second; });
  return shift != std::end(kShifts) ? shift : nullptr;
}

// Empty for a field that is gone or does not count as a time. CurTimeCalc is among these, as it
// lacks kIsTime, so a calculation from stored values gets nothing from it.
HValue GetFieldValue(HTarget& root, HRecord& record, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  const HDBFieldType type = field ? field->GetTypeCode() : kUnknown;
  const HValue value = record.GetValueAt(id);
  if (type == kTimeSpan) return value.GetLong();
  return HasTrait(type, FieldTrait::kIsTime) ? value : HValue();
}

HDBFieldType GetOperationKind(HTarget& root, HDBTimeCalculator& calculator, HDBFieldType distance) {
  // This has to come first. Finding the kind of an operand that is itself a calculation leads back
  // into this function, and a circle of formulas would never end.
  if (calculator.IsCircular(root)) return kUnknown;
  return GetTimeCalcResultKind(root, calculator.GetOperand(0), calculator.GetOperand(1),
                               calculator.GetOperator(), distance);
}

}  // namespace

// Asks with TimeSpan as the distance, also where the field counts in months. That makes no
// difference, since the distance only decides which kind is returned, not whether there is one.
bool HDBTimeCalculator::IsValid() {
  HTarget* root = GetLibraryRootOf(*this);
  return root && GetCalcResultKind(*root, *this) != kUnknown;
}

HValue HDBTimeCalculator::CalculateValue(HTarget& root, HRecord& record, uint32_t field) {
  const auto is_before = [&](uint32_t operand) { return IsFieldBefore(root, operand, field); };
  // An operand that stands after the field, or is gone, has no value yet that can be relied on, so
  // the result is empty.
  if (GetTimeCalcValueKindById(root, field) == kUnknown ||
      !std::ranges::all_of(ListOperandFields(), is_before)) {
    return HValue();
  }
  return GetKind() == Kind::kSum ? Sum(root, record) : Operate(root, record);
}

HValue HDBTimeCalculator::Sum(HTarget& root, HRecord& record) {
  int64_t total = 0;
  for (const uint32_t operand : ListOperandFields()) {
    const HValue span = GetFieldValue(root, record, operand);
    // One empty operand empties the whole sum; it is not counted as zero.
    if (span.IsEmpty()) return HValue();
    total += span.GetLong();
  }
  return ToSpanValue(total);
}

HValue HDBTimeCalculator::Operate(HTarget& root, HRecord& record) {
  const HValue a = GetOperandValue(root, record, 0);
  const HValue b = GetOperandValue(root, record, 1);
  if (a.IsEmpty() || b.IsEmpty()) return HValue();
  const HDBFieldType first = GetOperandKind(root, GetOperand(0));
  // CalculateValue has checked the operation, so a pair in the table is either added or
  // subtracted, and a sign of -1 can only mean minus.
  if (const Operation* shift = FindShift(first, GetOperandKind(root, GetOperand(1)))) {
    return shift->apply(a, b, GetOperator() == CalcOperator::kPlus ? 1 : -1);
  }
  // Every other valid operation is a distance.
  return first == kTime ? TimeDifference(a.GetTime(), b.GetTime())
                        : DateTimeDifference(a.GetDateTime(), b.GetDateTime());
}

// A number is the id of a field. A string is a word for the kind of a constant, whose value is
// kept in a property for that side.
HValue HDBTimeCalculator::GetOperandValue(HTarget& root, HRecord& record, size_t side) {
  const HValue operand = GetOperand(side);
  if (operand.GetType() != HValue::kString) return GetFieldValue(root, record, operand.GetDWord());
  // There is no stored value for the present moment, so Operate gives an empty result with it.
  // Calculate fills it in before it gets here.
  return IsSameName(operand.View(), kNow) ? HValue() : GetProperty(kConstants[side]);
}

HValue HDBTimeCalculator::Calculate(HDBField& field, HRecord& record) {
  HTarget* root = GetLibraryRootOf(field);
  if (!root || GetTimeCalcValueKind(*root, field) == kUnknown) return HValue();
  HDateTime moments[2];
  for (size_t side = 0; side < std::size(moments); ++side) {
    const HValue operand = GetOperand(side);
    const HValue value = IsSameName(operand.View(), kNow) ? GetCurrentSystem().GetRequestDateTime()
                                                          : GetOperandValue(*root, record, side);
    // A shift such as Date minus TimeSpan passes the check above, but it is no distance between
    // two days and ends here.
    if (value.IsEmpty() || !kDays.Has(GetOperandKind(*root, operand))) return HValue();
    moments[side] = value.GetDateTime();
  }
  return Difference(field, moments[0], moments[1]);
}

// Gives a span of seconds, or a number of months when the field has units of years or months. If
// the seconds cannot be told, the first counts as 0 and the second is empty.
HValue HDBTimeCalculator::Difference(HDBField& field, const HDateTime& a, const HDateTime& b) {
  const auto seconds = SecondsBetween(a, b);
  if (!HasYearMonthUnits(field))
    return ToSpanValue(DBRoundFieldTimeSpan(seconds.value_or(0), field));
  if (!seconds) return HValue();
  const DateSpanUnits units = DateSpanUnits::Of(field);
  // MonthsBetween gets the two moments in the order that makes the distance positive. Negating the
  // result turns the direction of rounding, so it is reversed beforehand: for -2.5 months rounded
  // up, 2.5 is rounded down to 2, and the result is -2, not -3.
  return *seconds >= 0 ? MonthsBetween(a, b, {units.round_up, units.month})
                       : -MonthsBetween(b, a, {!units.round_up, units.month});
}

HDBTimeCalculator* GetFieldTimeCalculator(HDBField& field) {
  return FindChild<HDBTimeCalculator>(field, kCalculator);
}

HDBTimeCalculator& GetOrCreateFieldTimeCalculator(HDBField& field) {
  return GetOrCreateChild<HDBTimeCalculator>(field, kCalculator);
}

HDBTimeCalculator* FindFieldTimeCalculator(HTarget& root, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  return field ? GetFieldTimeCalculator(*field) : nullptr;
}

HDBTimeCalculator& GetOrCreateFieldTimeCalculatorById(HTarget& root, uint32_t field) {
  return GetOrCreateFieldTimeCalculator(GetField(root, field));
}

// The first operand that names a field, whichever side it is on; null for other types and when no
// operand names one.
HDBField* GetCurTimeCalcOperandField(HTarget& root, HDBField& field) {
  Formula* formula = field.GetTypeCode() == kCurTimeCalc ? FindFormula(field) : nullptr;
  const auto operands = formula ? formula->ListOperandFields() : std::vector<uint32_t>();
  return operands.empty() ? nullptr : FindLibraryField(root, operands.front());
}

// The present moment counts as a DateTime, so it can be subtracted from a Date or DateTime field,
// or the other way round.
HDBFieldType GetConstKind(std::string_view word) {
  static constexpr Named<HDBFieldType> kWords[] = {
      {"date", kDate},         {"time", kTime},         {"datetime", kDateTime},
      {"timespan", kTimeSpan}, {"datespan", kDateSpan}, {HDBTimeCalculator::kNow, kDateTime},
  };
  const HDBFieldType* kind = FindNamed(kWords, word);
  return kind ? *kind : kUnknown;
}

// The four plain types are their own kind. A calculated field has the kind of its result, so
// calculations can build on one another, and other types come to kUnknown.
HDBFieldType GetFieldValueKind(HTarget& root, HDBField& field) {
  const HDBFieldType type = field.GetTypeCode();
  if (FieldTypes{kDate, kTime, kDateTime, kTimeSpan}.Has(type)) return type;
  return GetTimeCalcValueKind(root, field);
}

HDBFieldType GetFieldValueKindById(HTarget& root, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  return field ? GetFieldValueKind(root, *field) : kUnknown;
}

HDBFieldType GetOperandKind(HTarget& root, const HValue& operand) {
  return operand.GetType() == HValue::kString ? GetConstKind(operand.View())
                                              : GetFieldValueKindById(root, operand.GetDWord());
}

HDBFieldType GetTimeCalcValueKind(HTarget& root, HDBField& field) {
  if (field.GetTypeCode() == kCurTimeCalc) return GetCurTimeCalcResultKind(root, field);
  auto* calculator = field.GetTypeCode() == kTimeCalc ? GetFieldTimeCalculator(field) : nullptr;
  return calculator ? GetCalcResultKind(root, *calculator) : kUnknown;
}

HDBFieldType GetTimeCalcValueKindOf(HDBField& field) {
  HTarget* root = GetLibraryRootOf(field);
  return root ? GetTimeCalcValueKind(*root, field) : kUnknown;
}

HDBFieldType GetTimeCalcValueKindById(HTarget& root, uint32_t id) {
  HDBField* field = FindLibraryField(root, id);
  return field ? GetTimeCalcValueKind(root, *field) : kUnknown;
}

HDBFieldType GetCalcResultKind(HTarget& root, HDBTimeCalculator& calculator) {
  switch (calculator.GetKind()) {
    case Formula::Kind::kSum:
      // A sum adds seconds, so its kind is known without a look at its operands.
      return calculator.IsCircular(root) ? kUnknown : kTimeSpan;
    case Formula::Kind::kOperation:
      return GetOperationKind(root, calculator, kTimeSpan);
    default:
      return kUnknown;
  }
}

// Only an operation will do here; a sum has no distance from the present moment.
HDBFieldType GetCurTimeCalcResultKind(HTarget& root, HDBField& field) {
  HDBTimeCalculator* calculator = GetFieldTimeCalculator(field);
  if (!calculator || calculator->GetKind() != Formula::Kind::kOperation) return kUnknown;
  return GetOperationKind(root, *calculator, HasYearMonthUnits(field) ? kDateSpan : kTimeSpan);
}

bool HasYearMonthUnits(HDBField& field) {
  const DateSpanUnits units = DateSpanUnits::Of(field);
  return units.year || units.month;
}

// Date plus TimeSpan gives Date, Time minus Time gives TimeSpan, and DateTime minus Date gives the
// kind passed as the distance. Date plus Date is kUnknown, as two moments can only be subtracted.
HDBFieldType GetTimeCalcResultKind(HTarget& root, const HValue& first, const HValue& second,
                                   CalcOperator calc_operator, HDBFieldType distance) {
  const bool subtracts = calc_operator == CalcOperator::kMinus;
  if (!subtracts && calc_operator != CalcOperator::kPlus) return kUnknown;
  const HDBFieldType a = GetOperandKind(root, first);
  const HDBFieldType b = GetOperandKind(root, second);
  // Every pair in the table allows both plus and minus, so the operator need not be asked again.
  if (FindShift(a, b)) return a;
  if (subtracts && a == kTime && b == kTime) return kTimeSpan;
  return subtracts && kDays.Has(a) && kDays.Has(b) ? distance : kUnknown;
}

bool IsValidTimeCalcOperation(HTarget& root, const HValue& first, const HValue& second,
                              CalcOperator calc_operator) {
  return GetTimeCalcResultKind(root, first, second, calc_operator) != kUnknown;
}

// For calculated fields this may be kUnknown, or kDateSpan for a CurTimeCalc field in years or
// months, which is no type that a field can have.
HDBFieldType dbapp::GetTypeOfValues(HDBField& field) {
  const HDBFieldType type = field.GetTypeCode();
  return type == kTimeCalc || type == kCurTimeCalc ? GetTimeCalcValueKindOf(field) : type;
}
