#pragma once

#include <cstdint>

#include "foundation/string.h"

class HObject;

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
};

// What a log tells about a changed setting: "(label)[old]new", without the part that is empty.
// Empty when nothing changed.
HString BuildChangeLogText(const HString& label, const HString& old_text, const HString& new_text);

// Tells installations apart; empty for one that hides it.
HString GetInstallationId();
