#include "dbapp/values/editing/value_editor.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/shown_value.h"
#include "dbapp/core/text/value_text.h"
#include "foundation/exception.h"

using namespace dbapp;

void HDBRecordValueEditor::AddValue(HDBRecord& record, FieldPart part) {
  if (TakesInput(part)) {
    ApplyOnAdd(record);
  } else {
    SetDefaultValue(record);
  }
}

bool HDBRecordValueEditor::EditValue(HDBRecord& record, FieldPart part) {
  KeepOldValue(record);
  if (!TakesInput(part) || IsUntouched()) return false;
  ApplyOnEdit(record);
  return IsChanged(record);
}

void HDBRecordValueEditor::AddValueFrom(HDBRecord& record, HDBRecord& source, FieldPart part) {
  if (TakesInput(part)) {
    ApplyOnAddFrom(record, source);
  } else if (field_.GetProperty("NotReuse").IsEmpty()) {
    CopyValueFrom(record, source);
  } else {
    SetDefaultValue(record);
  }
}

void HDBRecordValueEditor::RemoveFromIndex(HDBRecord& record) {
  if (field_.HasSortIndex()) field_.RemoveFromIndex(record);
}

uint32_t HDBRecordValueEditor::GetFieldId() const { return field_.GetOID(); }

void HDBRecordValueEditor::CopyValueFrom(HDBRecord& record, HDBRecord& source) {
  SetValue(record, GetValue(source));
}

bool HDBRecordValueEditor::IsAsShown(const HValue& input) const {
  return !old_value_.IsEmpty() && GetShownValue(field_, input) == GetShownValue(field_, old_value_);
}

bool HDBRecordValueEditor::IsChanged(HDBRecord& record) {
  return DBCompareFieldValues(old_value_, field_, GetValue(record), field_) != 0;
}

HValue HDBRecordValueEditor::GetValue(HDBRecord& record) const {
  return record.GetValueAt(GetFieldId());
}

void HDBRecordValueEditor::SetValue(HDBRecord& record, const HValue& value) const {
  record.SetValueAt(GetFieldId(), value);
}

void HDBRecordValueEditor::CheckNotNecessary() const {
  if (field_.IsNecessary()) throw HServerException(kErrorBlankText);
}

void HDBRecordValueEditor::ApplyNoInput(HDBRecord& record) const {
  CheckNotNecessary();
  SetValue(record, HValue());
}

bool HDBRecordValueEditor::TakesInput(FieldPart part) const {
  return part == FieldPart::kTakesPart && IsWritePermitted(field_);
}
