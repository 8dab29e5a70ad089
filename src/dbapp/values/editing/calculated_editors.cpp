/*
 * Fills the fields whose values come from a formula or a running number instead of input. For
 * calculated fields, adding and editing both end in RecalculateValue, which each kind of formula
 * overrides to store its result. Running numbers are given out on adding only.
 */
#include "dbapp/values/editing/calculated_editors.h"

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/calculator.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/fields/numbering.h"
#include "dbapp/core/fields/time_calculator.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/record.h"
#include "server/stored.h"

using namespace dbapp;

void HDBRecordCalcValueEditor::AddValue(HDBRecord& record, FieldPart) { RecalculateValue(record); }

bool HDBRecordCalcValueEditor::EditValue(HDBRecord& record, FieldPart) {
  // Has to come before the recalculation, which overwrites the value that is kept here.
  KeepOldValue(record);
  RecalculateValue(record);
  return IsChanged(record);
}

void HDBRecordNumberCalcValueEditor::RecalculateValue(HDBRecord& record) {
  HDBCalculator* formula = GetFieldCalculator(GetField());
  if (!formula) throw HQXException(kErrorSumFieldsMissing);
  SetValue(record, formula->Calculate(Require(GetLibraryRootOf(record)), record, GetFieldId()));
}

void HDBRecordTimeCalcValueEditor::RecalculateValue(HDBRecord& record) {
  HDBTimeCalculator* formula = GetFieldTimeCalculator(GetField());
  if (!formula) throw HQXException(kErrorSumFieldsMissing);
  // Stands after the test for the formula, so a kCurTimeCalc field without one still throws,
  // although it stores nothing.
  if (GetField().GetTypeCode() == HDBFieldType::kCurTimeCalc) return;
  HTarget& root = Require(GetLibraryRootOf(record));
  SetValue(record, formula->CalculateValue(root, record, GetFieldId()));
}

void HDBRecordNumberingValueEditor::AddValue(HDBRecord& record, FieldPart) {
  AssignRecordNumber(record, GetField(), Renumbering::kNewNumbers);
}
