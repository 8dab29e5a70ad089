// The editors of the fields that take no input. They give a value whether or not the field takes
// part in the change, and whoever makes it.
#pragma once

#include "dbapp/values/editing/value_editor.h"

// Calculates the value at every change, from the fields before it. kErrorSumFieldsMissing for a
// field without its formula.
class HDBRecordCalcValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

  void AddValue(HDBRecord& record, FieldPart part) override;
  bool EditValue(HDBRecord& record, FieldPart part) override;
  void AddValueFrom(HDBRecord& record, HDBRecord&, FieldPart part) override {
    AddValue(record, part);
  }

 protected:
  virtual void RecalculateValue(HDBRecord& record) = 0;
  void ApplyRequestValue(HDBRecord&) override {}
  void SetDefaultValue(HDBRecord&) override {}
};

class HDBRecordNumberCalcValueEditor : public HDBRecordCalcValueEditor {
 public:
  using HDBRecordCalcValueEditor::HDBRecordCalcValueEditor;

 protected:
  void RecalculateValue(HDBRecord& record) override;
};

// For a CurTimeCalc field it stores nothing: that is calculated when it is read.
class HDBRecordTimeCalcValueEditor : public HDBRecordCalcValueEditor {
 public:
  using HDBRecordCalcValueEditor::HDBRecordCalcValueEditor;

 protected:
  void RecalculateValue(HDBRecord& record) override;
};

// A new record takes the field's next running number and keeps it for life.
// kErrorOutOfRunningNumbers when they are used up.
class HDBRecordNumberingValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

  void AddValue(HDBRecord& record, FieldPart part) override;
  bool EditValue(HDBRecord&, FieldPart) override { return false; }
  void AddValueFrom(HDBRecord& record, HDBRecord&, FieldPart part) override {
    AddValue(record, part);
  }

 protected:
  void ApplyRequestValue(HDBRecord&) override {}
  void SetDefaultValue(HDBRecord&) override {}
};
