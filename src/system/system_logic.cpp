#include "system/system_logic.h"

#include <algorithm>
#include <optional>

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/target.h"
#include "server/input.h"
#include "server/named_objects.h"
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
  return days * kDay - SecondsSince(changed, GetCurrentSystem().GetRequestTime());
}

uint32_t FindIdByName(const char* table, HString name) {
  name.Trim();
  if (name.IsEmpty()) return 0;
  HListWalk objects(AsCollection(GetCurrentSystem().GetObject(table)));
  while (HObject* object = objects.Next()) {
    if (IsSameName(object->GetProperty("Name").GetString().View(), name.View())) {
      return object->GetOID();
    }
  }
  return 0;
}

// The scheme as browsers read it, who overlook blanks before it and control characters anywhere.
std::string GetScheme(std::string_view address) {
  std::string scheme;
  for (const char c : address) {
    if (c == ':') return IsUrlScheme(scheme) ? scheme : std::string();
    const bool is_overlooked = (c >= 0 && c < ' ') || c == 127 || (c == ' ' && scheme.empty());
    if (!is_overlooked) scheme += c;
  }
  return std::string();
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
  return CountCharacters(password) >= minimum.GetLong();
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

HObject* HSystemLogic::GetMailConfig() {
  HObject* config = GetOrCreateObject(&GetCurrentSystem(), "Config", kAnyView, HTarget::kClassName);
  return GetOrCreateObject(config, "MailConfig", kAnyView, HTarget::kClassName);
}

HString HSystemLogic::GetMailConfigURL() { return GetMailConfig()->GetProperty("URL").GetString(); }

HString HSystemLogic::GetRemoteURL() {
  return GetMailConfig()->GetProperty("RemoteURL").GetString();
}

uint32_t HSystemLogic::FindUserIdByName(const HString& name) { return FindIdByName("Users", name); }

uint32_t HSystemLogic::FindGroupIdByName(const HString& name) {
  return FindIdByName("Groups", name);
}

bool HSystemLogic::IsAllowedURLScheme(const HString& address, bool use_extra_list) {
  constexpr std::string_view kSchemes[] = {"file", "ftp", "http", "https", "mailto"};
  const std::string scheme = GetScheme(address.View());
  const auto is_scheme = [&scheme](std::string_view name) { return IsSameName(name, scheme); };
  if (scheme.empty() || std::ranges::any_of(kSchemes, is_scheme)) return true;

  HObject* config = use_extra_list ? GetConfig() : nullptr;
  HListWalk extra(config ? AsCollection(config->GetObject("ExtraWhiteList")) : nullptr);
  while (HObject* allowed = extra.Next()) {
    if (is_scheme(allowed->GetProperty("Name").GetString().SpanExcluding(":").View())) return true;
  }
  return false;
}

void HSystemLogic::SetLinkFields(HObject& link, const HProperties& form) {
  const HString type = form.GetValue("LinkType").GetString();
  if (IsSameName(type.View(), "Separator")) {
    link.SetProperty("Type", type);
    return;
  }
  const HString name = form.GetValue("Name").GetString();
  RequireNonBlankText(name.View());
  HString address = form.GetValue("URL").GetString();
  if (!IsAllowedURLScheme(address, false)) throw HQXException(kErrorLinkScheme);
  address.Trim();
  RequireNonBlankText(address.View());
  link.SetProperty("Name", name);
  link.SetProperty("URL", address);
  link.SetProperty("Memo", form.GetValue("Memo"));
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
