#include "dbapp/search/notices/settings.h"

#include "dbapp/core/library.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "server/input.h"
#include "server/stored.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kHasLinkKey[] = "NotifyURL";
constexpr char kLinkKey[] = "NotifyURLString";

HTarget& GetLinkSetting() { return GetOrCreateChild<HTarget>(GetDBStore(), "MailNotifyURL"); }

bool IsLibraryMailAvailable() {
  HObject* settings = HSystemLogic::GetMailConfig();
  const HValue available = settings ? settings->GetProperty("AvailableLibraryMail") : HValue();
  return available.IsEmpty() || available.GetLong() != 0;
}

}  // namespace

bool IsNotificationMailEnabled(HTarget& root) {
  HObject* settings = root.GetObject(kNotificationKey);
  return settings && !settings->GetProperty(kSendsMailKey).IsEmpty() && IsLibraryMailAvailable();
}

void SetNotifyURL(const HString& text) {
  CheckUtf8Text(text.View());
  HString link = text;
  link.Trim();
  HTarget& setting = GetLinkSetting();
  setting.SetPropertyDWord(kHasLinkKey, 1);
  setting.SetPropertyString(kLinkKey, link);
}

void ClearNotifyURL() {
  HTarget& setting = GetLinkSetting();
  setting.SetPropertyDWord(kHasLinkKey, 0);
  setting.RemoveProperty(kLinkKey);
}
