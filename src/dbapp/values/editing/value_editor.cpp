#include "dbapp/values/editing/value_editor.h"

#include "dbapp/schema/access/rights.h"
#include "dbapp/schema/errors.h"
#include "dbapp/schema/fields/field.h"
#include "dbapp/schema/indexes/field_value_map.h"
#include "dbapp/schema/records/record.h"
#include "dbapp/schema/text/value_text.h"
#include "foundation/exception.h"

void HDBRecordValueEditor::AddValue(HDBRecord& record, FieldPart part) {
  if (TakesInput(part)) {
    ApplyOnAdd(record);
  } else {
    SetDefaultValue(record);
  }
  AddToIndex(record);
}

bool HDBRecordValueEditor::EditValue(HDBRecord& record, FieldPart part, FieldValueMap& before) {
  KeepOldValue(record);
  if (!TakesInput(part)) return false;
  ApplyOnEdit(record);
  return FinishEdit(record, before);
}

void HDBRecordValueEditor::AddValueFrom(HDBRecord& record, HDBRecord& source, FieldPart part) {
  if (TakesInput(part)) {
    ApplyOnAddFrom(record, source);
  } else if (field_.GetProperty("NotReuse").IsEmpty()) {
    CopyValueFrom(record, source);
  } else {
    SetDefaultValue(record);
  }
  AddToIndex(record);
}

void HDBRecordValueEditor::RemoveFromIndex(HDBRecord& record) {
  if (field_.HasSortIndex()) field_.RemoveFromIndex(record);
}

uint32_t HDBRecordValueEditor::GetFieldId() const { return field_.GetOID(); }

void HDBRecordValueEditor::CopyValueFrom(HDBRecord& record, HDBRecord& source) {
  SetValue(record, GetValue(source));
}

bool HDBRecordValueEditor::IsChanged(HDBRecord& record) {
  return DBCompareFieldValues(old_value_, field_, GetValue(record), field_) != 0;
}

bool HDBRecordValueEditor::IsChangedNumber(HDBRecord& record) {
  return DBCompareFieldValues(old_value_, field_, GetValue(record), field_,
                              NumberPrecision::kExact) != 0;
}

HValue HDBRecordValueEditor::GetValue(HDBRecord& record) const {
  return record.GetValueAt(GetFieldId());
}

void HDBRecordValueEditor::SetValue(HDBRecord& record, const HValue& value) const {
  record.SetValueAt(GetFieldId(), value);
}

void HDBRecordValueEditor::CheckNotNecessary() const {
  if (field_.IsNecessary()) throw HServerException(dbapp::kErrorInvalidInput);
}

void HDBRecordValueEditor::ApplyNoInput(HDBRecord& record) const {
  CheckNotNecessary();
  SetValue(record, HValue());
}

void HDBRecordValueEditor::AddToIndex(HDBRecord& record) const {
  if (field_.HasSortIndex()) field_.UpdateIndex(record);
}

bool HDBRecordValueEditor::FinishEdit(HDBRecord& record, FieldValueMap& before) {
  // An index finds a record by the very value that is stored. So it also follows what is no change
  // to the user: a decimal that is not shown, or another kind of line break.
  const HValue value = GetValue(record);
  if (IsChangedNumber(record) || (!value.IsEmpty() && value != old_value_)) {
    if (field_.HasSortIndex()) field_.UpdateIndexFrom(record, old_value_);
    before.InsertIfAbsent(GetFieldId(), old_value_);
  }
  return IsChanged(record);
}

bool HDBRecordValueEditor::TakesInput(FieldPart part) const {
  return part == FieldPart::kTakesPart && IsWritePermitted(field_);
}
