#include "dbapp/values/editing/time_editors.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/span_text.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

void HDBRecordDateTimeBaseValueEditor::ApplyRequestValue(HDBRecord& record) {
  const HValue input = GetRequestDateTime();
  if (input.IsEmpty() || ValidateDateTimeValue(input) == MomentInput::kBlank) {
    return ApplyNoInput(record);
  }
  SetValue(record, input);
}

void HDBRecordDateTimeBaseValueEditor::SetDefaultValue(HDBRecord& record) {
  if (!HasFlag(GetField(), "Current")) return;
  SetValue(record, ToValue(GetCurrentSystem().GetRequestDateTime()));
}

void HDBRecordTimeSpanValueEditor::ApplyRequestValue(HDBRecord& record) {
  const TimeSpanUnits offered = TimeSpanUnits::Of(GetField());
  for (const TimeUnit& unit : kTimeUnits) {
    if (offered.*unit.is_chosen && !HasRequestUnit(unit.name)) CheckNotNecessary();
  }
  SetValue(record, GetRequestValue());
}

void HDBRecordTimeSpanValueEditor::SetDefaultValue(HDBRecord& record) {
  const HValue seconds = GetField().GetProperty("Default");
  if (seconds.GetType() == HValue::kLong) SetValue(record, seconds);
}
