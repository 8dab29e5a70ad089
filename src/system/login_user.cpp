#include "system/login_user.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "system/general_system.h"

HTarget& RequireLoginUser() {
  if (HTarget* user = GetCurrentLoginUser()) return *user;
  throw HServerException(kErrorNobodyLoggedIn);
}

uint32_t RequireLoginUserId() { return RequireLoginUser().GetOID(); }

uint32_t FindLoginUserId() {
  const HTarget* user = GetCurrentLoginUser();
  return user ? user->GetOID() : 0;
}

uint32_t RequireLoginId() {
  if (const uint32_t id = FindLoginId()) return id;
  throw HServerException(kErrorNobodyLoggedIn);
}

uint32_t FindLoginId() { return GetCurrentGeneralSystem().GetLoginUserId(); }
