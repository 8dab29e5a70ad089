#include "apps/users/profile_checks.h"

#include "apps/users/errors.h"
#include "foundation/exception.h"
#include "foundation/text/text_keys.h"
#include "system/system_logic.h"

namespace users {

void RequireReading(const HString& reading) {
  if (!IsPhoneticReading(reading)) throw HQXException(kErrorNotAReading);
}

HString RequireWebAddress(HString url) {
  if (!HSystemLogic::IsAllowedURLScheme(url, false)) throw HQXException(kErrorLinkScheme);
  url.Trim();
  return url;
}

}  // namespace users
