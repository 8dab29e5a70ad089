#include "dbapp/schema/fields/settings_form.h"

#include <optional>

#include "dbapp/core/errors.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/span_text.h"
#include "server/stored.h"

namespace dbapp {

void SettingsForm::CopyTo(HObject& target, std::initializer_list<const char*> keys) const {
  for (const char* key : keys) target.SetProperty(key, Get(key));
}

void SettingsForm::CopyTexts(std::initializer_list<const char*> keys) const {
  for (const char* key : keys) field.SetProperty(key, GetText(key));
}

HVector& SettingsForm::FillList(HObject& owner, const char* key, std::string_view name) const {
  auto& list = GetOrCreateChild<HValues>(owner, key);
  list.RemoveAll();
  for (const HProperty& argument : arguments) {
    if (IsSameName(argument.name, name) && !argument.value.IsEmpty()) list.Add(argument.value);
  }
  return list;
}

HValue SettingsForm::GetSpan(const char* prefix, const HString& suffix) const {
  std::optional<int64_t> seconds;
  for (const TimeUnit& unit : kTimeUnits) {
    const HValue part = Get(HString(prefix) + unit.name + suffix);
    if (part.IsEmpty()) continue;
    if (part.GetType() != HValue::kLong) throw HQXException(kErrorInvalidSpanConstant);
    seconds = seconds.value_or(0) + int64_t{part.GetLong()} * unit.seconds;
  }
  if (!seconds) return HValue();
  HValue span = ToSpanValue(*seconds);
  if (span.IsEmpty()) throw HQXException(kErrorInvalidSpanConstant);
  return span;
}

void RemoveProperties(HObject& object, std::initializer_list<const char*> keys) {
  for (const char* key : keys) object.RemoveProperty(key);
}

void ApplyNumberLook(const SettingsForm& form) {
  const int32_t decimals = form.Get("Decimal").GetLong();
  if (decimals < 0 || decimals > kMaxDecimals) throw HQXException(kErrorInvalidDecimals);
  form.Copy({"Decimal", "UnitPos", "Comma", "Minus"});
  form.field.SetProperty("Unit", form.GetText(form.Get("Unit").IsEmpty() ? "UnitText" : "Unit"));
}

}  // namespace dbapp
