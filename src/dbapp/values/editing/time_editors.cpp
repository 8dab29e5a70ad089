#include "dbapp/values/editing/time_editors.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/text/span_text.h"
#include "server/stored.h"
#include "server/system.h"

using namespace dbapp;

namespace {

bool AreInSameMinute(const HValue& a, const HValue& b) {
  const auto cut = [](const HTime& time) { return HTime(time.hour, time.minute); };
  return a.GetType() == b.GetType() && a.GetDate() == b.GetDate() &&
         cut(a.GetTime()) == cut(b.GetTime());
}

}  // namespace

void HDBRecordDateTimeBaseValueEditor::ApplyOnEdit(HDBRecord& record) {
  const bool hides_seconds = !HasFlag(GetField(), "Second");
  const bool is_untouched = hides_seconds && !GetOldValue().IsEmpty() &&
                            AreInSameMinute(GetRequestDateTime(), GetOldValue());
  if (!is_untouched) ApplyRequestValue(record);
}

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

void HDBRecordTimeSpanValueEditor::ApplyOnEdit(HDBRecord& record) {
  const HValue input = GetRequestValue();
  const bool is_untouched =
      !input.IsEmpty() && !GetOldValue().IsEmpty() &&
      input.GetLong() == DBRoundTimeSpan(GetOldValue().GetLong(), TimeSpanUnits::Of(GetField()),
                                         SpanRounding::kDown);
  if (!is_untouched) ApplyRequestValue(record);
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
