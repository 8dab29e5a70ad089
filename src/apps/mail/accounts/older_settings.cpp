/*
 * Moves a user's former single account, his signatures and the ids of his received messages to
 * where the other modules look for them. ConvertPersonalMailSettings copies first and removes the
 * old objects last, and that removal is what makes a second run find nothing. The new account is
 * written directly, without SetAccountValues, so no server is asked.
 */
#include "apps/mail/accounts/older_settings.h"

#include "apps/mail/accounts/accounts.h"
#include "apps/mail/accounts/mail_servers.h"
#include "apps/mail/layout.h"
#include "apps/mail/receiving/receive_context.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/secrets.h"

using namespace mail;
using namespace mailer;

namespace {

constexpr char kOldAccount[] = "MailAccount";
constexpr char kSignatures[] = "Signatures";

HString SealUnlessSealed(const HString& stored) {
  // A text that opens to itself was not sealed: a plain "abc" comes back as "abc" and is sealed
  // now, while a sealed one opens to something else and is kept. This prevents sealing twice.
  return OpenSecret(stored) == stored ? SealSecret(stored) : stored;
}

// Address, server and login name are all needed; an account that lacks one is not carried over,
// but its old object is removed all the same.
bool IsComplete(HObject& user, HObject& old_account) {
  return HasValue(user, kAddress) && HasFlag(old_account, kServerId) &&
         HasValue(old_account, kLoginName);
}

void ConvertAccount(HTarget& user, HObject& old_account, HTarget& mailbox) {
  HTarget& account = AddMember(HMailLogic::GetMailAccounts(user));
  account.SetProperty(kAddress, user.GetProperty(kAddress));
  for (const char* key : {kServerId, kVersion, kSmtpName, kLoginName, kLeave}) {
    account.SetProperty(key, old_account.GetProperty(key));
  }
  for (const char* key : {kSmtpPassword, kPassword}) {
    account.SetProperty(key, SealUnlessSealed(GetText(old_account, key)));
  }
  account.SetProperty(kTitle, mailbox.GetProperty(kTitle));
  account.SetPropertyLong(kSuspend, 0);
  user.SetPropertyDWord(kOldAccountId, account.GetOID());

  // The ids of messages already received go to the new account's own state, and must be copied
  // before the caller removes the old list.
  const HVector* old_uids = AsVector(mailbox.GetObject(kKnownUids));
  if (!old_uids) return;
  HVector& uids = GetOrCreateValues(HMailLogic::GetAccountState(account.GetOID()), kKnownUids);
  for (int32_t i = 0; i < old_uids->GetCount(); ++i) uids.Add(old_uids->GetAt(i));
}

}  // namespace

void HMailLogic::ConvertPersonalMailSettings() {
  HTarget& user = RequireLoginUser();
  HTarget& mailbox = HMailLogic::GetPersonalMail();
  if (HObject* old_account = user.GetObject(kOldAccount)) {
    if (IsComplete(user, *old_account)) ConvertAccount(user, *old_account, mailbox);
    // The settings for checking mail belong to the mailbox, so they are copied even when the
    // account is not converted.
    for (const char* key : {kMailCheck, kMailCheckInterval}) {
      mailbox.SetProperty(key, old_account->GetProperty(key));
    }
  }
  for (HListWalk old(AsCollection(mailbox.GetObject(kSignatures))); HObject* each = old.Next();) {
    HMailLogic::AddSignature(GetText(*each, "Name"), GetText(*each, kData));
  }
  user.RemoveObject(kOldAccount);
  mailbox.RemoveProperty(kTitle);
  mailbox.RemoveObject(kSignatures);
  mailbox.RemoveObject(kKnownUids);
}
