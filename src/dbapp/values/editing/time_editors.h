// The rules of dates, times and spans of time. Where the input comes from is left to subclasses. No
// input for a required field is kErrorBlankText.
#pragma once

#include "dbapp/core/records/request_values.h"
#include "dbapp/values/editing/value_editor.h"

// An input that is neither valid nor blank is kErrorBadDate, kErrorBadTime or
// kErrorInvalidDateTime. A field with "Current" has the time of the request as its default.
class HDBRecordDateTimeBaseValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  virtual HValue GetRequestDateTime() = 0;
  virtual MomentInput ValidateDateTimeValue(const HValue& value) = 0;
  // What the type keeps of a moment.
  virtual HValue ToValue(const HDateTime& moment) = 0;

  bool IsUntouched() override { return IsAsShown(GetRequestDateTime()); }
  void ApplyRequestValue(HDBRecord& record) override;
  void SetDefaultValue(HDBRecord& record) override;
};

class HDBRecordDateValueEditor : public HDBRecordDateTimeBaseValueEditor {
 public:
  using HDBRecordDateTimeBaseValueEditor::HDBRecordDateTimeBaseValueEditor;

 protected:
  MomentInput ValidateDateTimeValue(const HValue& value) override { return CheckDateValue(value); }
  HValue ToValue(const HDateTime& moment) override { return moment.date; }
};

class HDBRecordTimeValueEditor : public HDBRecordDateTimeBaseValueEditor {
 public:
  using HDBRecordDateTimeBaseValueEditor::HDBRecordDateTimeBaseValueEditor;

 protected:
  MomentInput ValidateDateTimeValue(const HValue& value) override { return CheckTimeValue(value); }
  HValue ToValue(const HDateTime& moment) override { return moment.time; }
};

class HDBRecordDateTimeValueEditor : public HDBRecordDateTimeBaseValueEditor {
 public:
  using HDBRecordDateTimeBaseValueEditor::HDBRecordDateTimeBaseValueEditor;

 protected:
  MomentInput ValidateDateTimeValue(const HValue& value) override {
    return CheckDateTimeValue(value);
  }
  HValue ToValue(const HDateTime& moment) override { return moment; }
};

// Seconds, entered in the units that the field offers. A required field needs every one of them.
class HDBRecordTimeSpanValueEditor : public HDBRecordValueEditor {
 public:
  using HDBRecordValueEditor::HDBRecordValueEditor;

 protected:
  // Whether "Day", "Hour", "Minute" or "Second" is filled in.
  virtual bool HasRequestUnit(const char* unit) = 0;
  // Their sum; empty when none is. kErrorInvalidSpan for anything but digits, and for too much.
  virtual HValue GetRequestValue() = 0;

  bool IsUntouched() override { return IsAsShown(GetRequestValue()); }
  void ApplyRequestValue(HDBRecord& record) override;
  void SetDefaultValue(HDBRecord& record) override;
};
