/*
 * Derives a user's mail account from his address, keeps his flag for notification by phone, and
 * registers the persistent classes that the applications share.
 */
#include "apps/objects/users.h"

#include "apps/objects/access.h"
#include "apps/objects/desktop_objects.h"
#include "apps/objects/my_folder.h"
#include "apps/objects/personal_groups.h"
#include "apps/objects/time_card.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/class_registry.h"
#include "server/stored.h"

HValue HUser::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "MailAccount")) return HTarget::GetProperty(name);
  const HValue mail = HTarget::GetProperty("Mail");
  // "ann@host" gives "ann"; without an "@" the whole text is the answer.
  return mail.IsEmpty() ? HValue() : HValue(mail.GetString().SpanExcluding("@"));
}

bool IsNotifySmart(HObject& user) { return HasFlag(user, "NotifySmart"); }

void SetNotifySmart(HObject& user, bool notify) { user.SetPropertyLong("NotifySmart", notify); }

void RegisterCommonClasses() {
  RegisterClasses<HUser, HGroup, HUsers, HGroups, HMyGroup, HMyGroups, HAccess, HTimeCard,
                  HTimeCardMap>();
  RegisterClasses<HAgent, HDBWexPortlet, HDBWexPortlets, HDBAppLink, HDBAppLinks>();
  // HMyFolderCollection is not among them: it lives as a member inside its HMyFolderRelation.
  RegisterClasses<HMyFolder, HMyFolderElement, HMyFolderMap, HMyFolderRelation>();
}
