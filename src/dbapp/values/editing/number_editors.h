// The rules of the types whose value is a number, be it a count or an id. Where the input comes
// from is left to subclasses. No input for a required field is kErrorBlankText.
#pragma once

#include "dbapp/values/editing/value_editor.h"

// kErrorInvalidNumber for what is no number, has too many decimals, or lies outside "Min" and
// "Max".
class HDBRecordNumberValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  virtual HValue GetRequestValue() = 0;
  bool IsUntouched() override { return IsAsShown(GetRequestValue()); }
  void ApplyRequestValue(HDBRecord& record) override;
  void SetDefaultValue(HDBRecord& record) override;
};

// Yes is stored as 1, and no as no value. It is never required.
class HDBRecordBooleanValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  virtual HValue GetRequestValue() = 0;
  void ApplyRequestValue(HDBRecord& record) override;
  void SetDefaultValue(HDBRecord& record) override;
};

// The id of a company of the address book, or of a shared file. One that is gone counts as no
// input; kErrorInvalidLink for what is no id.
class HDBRecordApplicationValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  virtual HValue GetRequestValue() = 0;
  void ApplyRequestValue(HDBRecord& record) override;
  void CopyValueFrom(HDBRecord& record, HDBRecord& source) override;
  void SetDefaultValue(HDBRecord&) override {}

 private:
  bool IsLinkAlive(const HValue& id) const;
};

// How many have pressed the button. The input "on" counts the visitor in, once, and "off" counts
// him out. A record that is made from another starts without presses.
class HDBRecordCountButtonValueEditor : public HDBRecordValueEditor {
 public:
  static constexpr char kPress[] = "on";
  static constexpr char kRelease[] = "off";

  using HDBRecordValueEditor::HDBRecordValueEditor;
  void AddValueFrom(HDBRecord&, HDBRecord&, FieldPart) override {}

 protected:
  virtual HValue GetRequestValue() = 0;
  void ApplyRequestValue(HDBRecord& record) override;
  void SetDefaultValue(HDBRecord&) override {}
};
