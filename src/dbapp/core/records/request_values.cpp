#include "dbapp/core/records/request_values.h"

#include <algorithm>
#include <optional>

#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/records/record.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/span_text.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/arrays.h"
#include "foundation/values/properties.h"
#include "script/script.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

void Store(HDBRecord& record, uint32_t field, const HValue& value, ValueNeed need) {
  if (value.IsEmpty() && need == ValueNeed::kRequired) throw HServerException(kErrorBlankText);
  record.SetValueAt(field, value);
}

HValue AsText(const HValue& value) { return value.IsEmpty() ? value : HValue(value.GetString()); }

template <class Moment>
MomentInput CheckMoment(const HValue& value, HValue::Type type, const Moment& moment,
                        int32_t error) {
  if (value.GetType() == type && moment.IsValid()) return MomentInput::kValid;
  if (value.GetType() == type && moment == Moment()) return MomentInput::kBlank;
  throw HServerException(error);
}

// The form of a field without seconds sends none.
HValue CompleteSeconds(const HValue& value, HDBField& field) {
  const HTime time = value.GetTime();
  if (time.hour < 0 || time.second >= 0 || HasFlag(field, "Second")) return value;
  const HTime whole(time.hour, time.minute);
  return value.GetType() == HValue::kTime ? HValue(whole) : HDateTime(value.GetDate(), whole);
}

// Only a check box list holds several. A default that is no text stands for none by name.
std::vector<HString> SplitChoices(HDBField& field, const HValue& stored) {
  if (stored.IsEmpty() || stored.GetType() != HValue::kString) return {};
  if (field.GetTypeCode() != HDBFieldType::kCheckBoxList) return {stored.GetString()};
  HStringArray choices;
  choices.AddSplit(stored.View(), ',');
  return {choices.begin(), choices.end()};
}

MomentInput CheckInput(const HValue& value, HDBFieldType type) {
  switch (type) {
    case HDBFieldType::kDate:
      return CheckDateValue(value);
    case HDBFieldType::kTime:
      return CheckTimeValue(value);
    case HDBFieldType::kDateTime:
      return CheckDateTimeValue(value);
    default:
      return MomentInput::kValid;
  }
}

}  // namespace

void SetRecordValueFromRequest(HDBRecord& record, uint32_t field, const HProperties& arguments,
                               ValueNeed need) {
  Store(record, field, AsText(arguments.GetValueByNumber(field)), need);
}

void SetRecordValueAndAliasFromRequest(HDBRecord& record, uint32_t field,
                                       const HProperties& arguments, ValueNeed need) {
  SetRecordValueFromRequest(record, field, arguments, need);
  const HValue alias = arguments.GetValue(HString::Formatted("%lu_Alias", field));
  if (alias.IsEmpty()) {
    RemoveHiddenFieldValue(record, field);
  } else {
    SetHiddenFieldValue(record, field, AsText(alias));
  }
}

void SetEditModeValueFromRequest(HDBRecord& record, uint32_t field, const HProperties& arguments) {
  const bool is_hidden =
      arguments.GetValue(HString::Formatted("EditMode%lu", field)).GetLong() != 0;
  const HValue text = AsText(arguments.GetValueByNumber(field));
  record.SetValueAt(field, is_hidden ? "" : text);
  SetHiddenFieldValue(record, field, is_hidden ? text : "");
}

void SetDateTimeValueFromRequest(HDBRecord& record, HDBField& field, const HProperties& arguments,
                                 ValueNeed need) {
  Store(record, field.GetOID(), ReadMomentArgument(field, arguments), need);
}

void SetTimeSpanValueFromRequest(HDBRecord& record, HDBField& field, const HProperties& arguments) {
  record.SetValueAt(field.GetOID(), ReadTimeSpanArguments(field, arguments));
}

void SetCheckBoxListValueFromRequest(HDBRecord& record, HDBField& field,
                                     const HProperties& arguments) {
  const HValue stored = record.GetValueAt(field.GetOID());
  record.SetValueAt(field.GetOID(), ReadCheckBoxArguments(field, arguments, stored));
}

MomentInput CheckDateValue(const HValue& value) {
  return CheckMoment(value, HValue::kDate, value.GetDate(), kErrorBadDate);
}

MomentInput CheckTimeValue(const HValue& value) {
  return CheckMoment(value, HValue::kTime, value.GetTime(), kErrorBadTime);
}

MomentInput CheckDateTimeValue(const HValue& value) {
  return CheckMoment(value, HValue::kDateTime, value.GetDateTime(), kErrorInvalidDateTime);
}

HValue dbapp::ReadMomentArgument(HDBField& field, const HProperties& arguments) {
  const HString name = HValue(field.GetOID()).GetString();
  if (const HProperty* typed = arguments.Find(HString("Text") + name)) {
    return *DBValueFromText(NarrowTypedText(typed->value.GetString()), field.GetTypeCode(),
                            OnBadText::kRaise);
  }
  const HValue value = CompleteSeconds(HScript::GetValue(name), field);
  const bool is_blank =
      value.IsEmpty() || CheckInput(value, field.GetTypeCode()) == MomentInput::kBlank;
  return is_blank ? HValue() : value;
}

HValue dbapp::ReadTimeSpanArguments(HDBField& field, const HProperties& arguments) {
  const TimeSpanUnits offered = TimeSpanUnits::Of(field);
  std::optional<int64_t> seconds;
  for (const TimeUnit& unit : kTimeUnits) {
    const HValue part = arguments.GetValue(HString::Formatted("%lu_%s", field.GetOID(), unit.name));
    if (part.IsEmpty() || !(offered.*unit.is_chosen)) continue;
    const auto number = ParseDigits(NarrowTypedText(part.GetString()));
    if (!number) throw HQXException(kErrorInvalidSpan);
    seconds = seconds.value_or(0) + int64_t{*number} * unit.seconds;
  }
  if (seconds > INT32_MAX) throw HQXException(kErrorInvalidSpan);
  return seconds ? ToSpanValue(*seconds) : HValue();
}

std::vector<HValue> dbapp::ListOfferedChoices(HDBField& field, const HValue& stored) {
  std::vector<HValue> choices = ListValues(field.GetObject(HDBField::kOptions));
  for (const HString& choice : SplitChoices(field, stored)) {
    if (std::ranges::find(choices, choice, &HValue::GetString) == choices.end()) {
      choices.push_back(choice);
    }
  }
  return choices;
}

HValue dbapp::ReadCheckBoxArguments(HDBField& field, const HProperties& arguments,
                                    const HValue& stored) {
  // The form may have been made before an option was removed, so each stored choice counts.
  const size_t boxes = ListOfferedChoices(field, {}).size() + SplitChoices(field, stored).size();
  HString chosen;
  for (size_t number = 1; number <= boxes; ++number) {
    const HValue entry = arguments.GetValue(HString::Formatted("%lu-%lu", field.GetOID(), number));
    if (entry.IsEmpty()) continue;
    if (!chosen.IsEmpty()) chosen += ',';
    chosen += entry.GetString();
  }
  return chosen.IsEmpty() ? HValue() : chosen;
}
