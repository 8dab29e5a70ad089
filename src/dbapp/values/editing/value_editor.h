#pragma once

#include <cstdint>

#include "foundation/values/value.h"

class HDBField;
class HDBRecord;

// Whether a change is about the field, or leaves it out.
enum class FieldPart { kLeftOut, kTakesPart };

// Gives one field of one record its value, within a RecordUpdate. A subclass tells which input its
// type accepts and what its default is. A field takes input only when it takes part in the change
// and the visitor may write it.
class HDBRecordValueEditor {
 public:
  explicit HDBRecordValueEditor(HDBField& field) : field_(field) {}
  virtual ~HDBRecordValueEditor() = default;

  // The first value of a new record: the input, else the default.
  virtual void AddValue(HDBRecord& record, FieldPart part);
  // The input, else the value stays; it also stays as it is when the input is just what the form
  // has shown of it. True when it has changed in a way that the user can see.
  virtual bool EditValue(HDBRecord& record, FieldPart part);
  // The first value of a record that is made from another: the input, else the source's value, or
  // the default where the field is marked "NotReuse".
  virtual void AddValueFrom(HDBRecord& record, HDBRecord& source, FieldPart part);
  // Before the record is deleted.
  virtual void RemoveFromIndex(HDBRecord& record);

  HDBField& GetField() const { return field_; }
  uint32_t GetFieldId() const;

 protected:
  // How the three changes take their input. Unless a type says otherwise they do it alike.
  virtual void ApplyOnAdd(HDBRecord& record) { ApplyRequestValue(record); }
  virtual void ApplyOnEdit(HDBRecord& record) { ApplyRequestValue(record); }
  virtual void ApplyOnAddFrom(HDBRecord& record, HDBRecord&) { ApplyRequestValue(record); }
  // Checks the input, and sets or removes the value.
  virtual void ApplyRequestValue(HDBRecord& record) = 0;
  virtual void CopyValueFrom(HDBRecord& record, HDBRecord& source);
  virtual void SetDefaultValue(HDBRecord& record) = 0;

  // Whether the input of an edit is what the form has shown of the old value. Each type asks this
  // with IsAsShown.
  virtual bool IsUntouched() { return false; }
  bool IsAsShown(const HValue& input) const;

  virtual void KeepOldValue(HDBRecord& record) { old_value_ = GetValue(record); }
  const HValue& GetOldValue() const { return old_value_; }
  // Whether the value differs from the kept one as the field shows it.
  virtual bool IsChanged(HDBRecord& record);

  HValue GetValue(HDBRecord& record) const;
  // Nothing as a value removes it.
  void SetValue(HDBRecord& record, const HValue& value) const;
  // For a missing input: kErrorBlankText when the field is required.
  void CheckNotNecessary() const;
  // The same, and then the record has no value.
  void ApplyNoInput(HDBRecord& record) const;

 private:
  bool TakesInput(FieldPart part) const;

  HDBField& field_;
  HValue old_value_;
};

// For a field that stores nothing.
class HDBRecordNullValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  void ApplyRequestValue(HDBRecord& record) override { SetValue(record, HValue()); }
  void SetDefaultValue(HDBRecord& record) override { SetValue(record, HValue()); }
};
