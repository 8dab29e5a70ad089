#include "system/login_user.h"

#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/charset.h"
#include "objectdb/model/container_list.h"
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

HString FindOwnGroupName(const HString& sent) {
  HTarget* user = GetCurrentLoginUser();
  if (!user || sent.IsEmpty()) return HString();
  const auto to_phone = [](const HString& name) {
    HByteString bytes;
    ConvertToCharset(name, GetShiftJisConverter(), bytes, false);
    return bytes;
  };
  const HByteString wanted = to_phone(sent);
  for (HListWalk groups(AsCollection(user->GetRelation("Groups")));
       HObject* group = groups.Next();) {
    const HString name = group->GetProperty("Name").GetString();
    if (to_phone(name) == wanted) return name;
  }
  return HString();
}

uint32_t RequireLoginId() {
  if (const uint32_t id = FindLoginId()) return id;
  throw HServerException(kErrorNobodyLoggedIn);
}

uint32_t FindLoginId() { return GetCurrentGeneralSystem().GetLoginUserId(); }
