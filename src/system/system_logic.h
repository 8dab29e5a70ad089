#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HObject;
class HProperties;

// The installation's own rules and settings, which lie in "Config" of the main store.
class HSystemLogic {
 public:
  HSystemLogic() = delete;

  // The rules for passwords: "MinLength" (in characters), "ExpirationDays", "AlertDays",
  // "DenyModify" and "MTime". Null when there are none.
  static HObject* GetPasswordConstraint();
  static bool CheckPasswordLength(const HString& password);
  static bool IsPasswordChangeDenied();

  // The state of a password that was last changed at `time_stamp` (0: when the rules were made).
  // With `respect`, passwords that nobody may change do not expire.
  static bool IsPasswordExpired(int32_t time_stamp, bool respect);
  static bool IsPasswordInAlertPeriod(int32_t time_stamp, bool respect);
  // 0 when it has expired, -1 when it never does.
  static int32_t GetPasswordDaysLeft(int32_t time_stamp, bool respect);

  // How the system itself sends mail and which addresses its mails name; made when missing.
  static HObject* GetMailConfig();
  static HString GetMailConfigURL();
  // Where users reach the system from outside.
  static HString GetRemoteURL();

  // The first user or group of that name, blanks around it and the case of ASCII letters aside. 0
  // for none and for an empty name.
  static uint32_t FindUserIdByName(const HString& name);
  static uint32_t FindGroupIdByName(const HString& name);

  // Whether a link may lead there: relative addresses, and those with one of the common schemes.
  // The installation can allow further schemes for places that ask for them.
  static bool IsAllowedURLScheme(const HString& address, bool use_extra_list);
  // Fills in a link of a list from a form: "Name", "URL" and "Memo", or with the "LinkType"
  // "Separator" only "Type". kErrorBlankText for a blank name or address, kErrorLinkScheme for one
  // that no link may have.
  static void SetLinkFields(HObject& link, const HProperties& form);
};

// What a log tells about a changed setting: "(label)[old]new", without the part that is empty.
// Empty when nothing changed.
HString BuildChangeLogText(const HString& label, const HString& old_text, const HString& new_text);

// Tells installations apart; empty for one that hides it.
HString GetInstallationId();
