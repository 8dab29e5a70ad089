#include "system/system_logic.h"

#include <algorithm>
#include <optional>

#include "objectdb/object.h"
#include "server/system.h"

namespace {

constexpr int64_t kDay = 86400;

HObject* GetConfig() { return GetCurrentSystem().GetObject("Config"); }

HValue GetRule(const char* name) {
  HObject* rules = HSystemLogic::GetPasswordConstraint();
  return rules ? rules->GetProperty(name) : HValue();
}

// The seconds until the password expires; nothing when it never does.
std::optional<int64_t> GetSecondsLeft(int32_t time_stamp, bool respect) {
  const int32_t days = GetRule("ExpirationDays").GetLong();
  const int64_t changed = time_stamp ? time_stamp : GetRule("MTime").GetLong();
  if (days <= 0 || changed == 0 || (respect && HSystemLogic::IsPasswordChangeDenied())) return {};
  return changed + days * kDay - GetCurrentSystem().GetRequestTime();
}

}  // namespace

HObject* HSystemLogic::GetPasswordConstraint() {
  HObject* config = GetConfig();
  return config ? config->GetObject("PasswordConstraint") : nullptr;
}

bool HSystemLogic::CheckPasswordLength(const HString& password) {
  HValue minimum = GetRule("MinLength");
  if (minimum.IsEmpty()) {
    HObject* config = GetConfig();
    if (config) minimum = config->GetProperty("PasswordLength");
  }
  const auto characters = std::count_if(password.begin(), password.end(),
                                        [](char byte) { return (byte & 0xC0) != 0x80; });
  return characters >= minimum.GetLong();
}

bool HSystemLogic::IsPasswordChangeDenied() { return GetRule("DenyModify").GetLong() != 0; }

bool HSystemLogic::IsPasswordExpired(int32_t time_stamp, bool respect) {
  const auto left = GetSecondsLeft(time_stamp, respect);
  return left && *left < 0;
}

bool HSystemLogic::IsPasswordInAlertPeriod(int32_t time_stamp, bool respect) {
  const auto left = GetSecondsLeft(time_stamp, respect);
  return left && *left < GetRule("AlertDays").GetLong() * kDay;
}

int32_t HSystemLogic::GetPasswordDaysLeft(int32_t time_stamp, bool respect) {
  const auto left = GetSecondsLeft(time_stamp, respect);
  if (!left) return -1;
  return *left < 0 ? 0 : static_cast<int32_t>(*left / kDay) + 1;
}

HString BuildChangeLogText(const HString& label, const HString& old_text, const HString& new_text) {
  if (old_text == new_text) return HString();
  if (old_text.IsEmpty()) return HString::Formatted("(%s)%s", label, new_text);
  return HString::Formatted("(%s)[%s]%s", label, old_text, new_text);
}

HString GetInstallationId() {
  HObject* config = GetConfig();
  if (!config || config->GetProperty("HideBiz").GetLong() != 0) return HString();
  return config->GetProperty("SystemID").GetString();
}
