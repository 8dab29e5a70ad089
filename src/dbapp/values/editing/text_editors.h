// The rules of the types whose value is a text. Where the input comes from is left to subclasses.
// No input for a required field is kErrorBlankText.
#pragma once

#include "dbapp/values/editing/value_editor.h"

// String, Text, Radio, Select and CheckBoxList. An empty text is stored too. A Text field keeps the
// markup of a formatted input as its hidden value, until a plain input changes the text.
class HDBRecordStringValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  virtual HValue GetRequestValue() = 0;
  // Whether the input is formatted, and then its harmless markup.
  virtual bool IsRichTextRequest() { return false; }
  virtual HString GetRequestHtml() { return HString(); }

  bool IsUntouched() override;
  void ApplyRequestValue(HDBRecord& record) override;
  void SetDefaultValue(HDBRecord& record) override;
};

// The address of an image. kErrorExtensionNotAllowed for an extension that the field does not
// allow.
class HDBRecordImageValueEditor : public HDBRecordStringValueEditor {
 public:
  using HDBRecordStringValueEditor::HDBRecordStringValueEditor;

 protected:
  void ApplyRequestValue(HDBRecord& record) override;
};

// A user's name. The field's "Default" is a user's id, or "login" for the visitor.
class HDBRecordUserValueEditor : public HDBRecordStringValueEditor {
 public:
  using HDBRecordStringValueEditor::HDBRecordStringValueEditor;

 protected:
  void SetDefaultValue(HDBRecord& record) override;
};

// A link, with the text that stands for it as the hidden value. kErrorSchemeNotAllowed for a scheme
// that is not allowed here.
class HDBRecordURLValueEditor : public HDBRecordStringValueEditor {
 public:
  using HDBRecordStringValueEditor::HDBRecordStringValueEditor;

 protected:
  virtual HString GetRequestAlias() = 0;
  const HString& GetKeptAlias() const { return kept_alias_; }

  bool IsUntouched() override;
  void ApplyRequestValue(HDBRecord& record) override;
  void CopyValueFrom(HDBRecord& record, HDBRecord& source) override;
  void SetDefaultValue(HDBRecord& record) override;
  void KeepOldValue(HDBRecord& record) override;
  bool IsChanged(HDBRecord& record) override;

 private:
  bool HasAliases() const;
  // Empty for a field that shows none.
  HString GetAlias(HDBRecord& record) const;
  void SetAlias(HDBRecord& record, const HString& alias) const;

  HString kept_alias_;
};
