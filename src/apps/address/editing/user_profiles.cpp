#include "apps/address/editing/user_profiles.h"

#include "apps/address/editing/card_files.h"
#include "apps/mailer/settings.h"
#include "apps/users/membership.h"
#include "apps/users/profile_checks.h"
#include "objectdb/model/record.h"
#include "server/named_objects.h"
#include "server/server.h"
#include "server/system.h"
#include "system/stamps.h"

namespace AddressLogic {

namespace {

void SetStandardFields(HTarget& user, const HProperties& arguments) {
  const HValue reading = arguments.GetValue("Yomi");
  users::RequireReading(reading.GetString());
  const HString url = users::RequireWebAddress(arguments.GetValue("URL").GetString());
  user.SetProperty("Yomi", reading);
  if (&user != GetCurrentLoginUser() || HMailLogic::CanModifyAccount()) {
    user.SetProperty("Mail", arguments.GetValue("Mail"));
  }
  user.SetProperty("URL", url);
  user.SetProperty("Tel", arguments.GetValue("Tel"));
}

}  // namespace

bool UpdateUserProfile(uint32_t user_id, const CardForm& form) {
  HTarget* user = users::FindUser(user_id);
  if (!user) return false;
  if (!GetCurrentServer().IsHosted()) SetStandardFields(*user, form.arguments);
  HRecord& values =
      *AsRecord(GetOrCreateObject(user, "Items", HInterfaceKind::kRecord, HRecord::kClassName));
  address::RemoveProfileFiles(*user, values, form.arguments);
  for (HObject* item : address::ListValueItems(ItemKind::kUserProfile)) {
    SetCardItemValue(values, *item, form.arguments.GetValueByNumber(item->GetOID()));
  }
  address::StoreProfileUploads(*user, values, form);
  StampModifier(*user);
  return true;
}

}  // namespace AddressLogic
