#include "apps/mail/accounts/accounts.h"

#include "apps/mail/accounts/mail_servers.h"
#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mailer/blacklist.h"
#include "apps/mailer/errors.h"
#include "apps/mailer/servers.h"
#include "apps/mailer/trials.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "foundation/values/properties.h"
#include "mailnet/pop3_client.h"
#include "objectdb/model/relation.h"
#include "server/input.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/secrets.h"

using namespace mail;
using namespace mailer;

namespace {

constexpr int32_t kLongestName = 100;
constexpr int32_t kLongestPassword = 64;
constexpr int32_t kLongestLeave = 100;
constexpr int32_t kMaskLength = 15;
constexpr char kDefaultSignature[] = "DefaultSignature";

// Refuses a longer text instead of cutting it: with a limit of 100, a length of 100 passes and 101
// throws.
HString ReadField(const HProperties& form, const char* name, int32_t longest) {
  const HString text = form.GetValue(name).GetString();
  if (text.GetLength() > longest) throw HServerException(kErrorBadValue);
  return text;
}

void StoreLogins(HObject& account, const HProperties& form) {
  struct Login {
    const char* name;
    const char* password_field;
    const char* password_key;
  };
  const HString mask = form.GetValue("Code").GetString();
  for (const Login& login : {Login{kSmtpName, "SMTPPassword", kSmtpPassword},
                             Login{kLoginName, "Password", kPassword}}) {
    account.SetProperty(login.name, ReadField(form, login.name, kLongestName));
    const HString password = ReadField(form, login.password_field, kLongestPassword);
    // One mask serves for both passwords. If "Code" and "Password" are equal but "SMTPPassword"
    // differs, only the SMTP password is replaced. Without a mask both are stored as sent, even
    // when empty.
    if (mask.IsEmpty() || mask != password) {
      account.SetProperty(login.password_key, SealSecret(password));
    }
  }
}

void TryPop3Login(const Pop3Mailbox& mailbox) {
  HMailLogic::AssertMailServerAllowed(mailbox.host, mailbox.port);
  // The blacklist is asked even for a mailbox without a user; the log-in is then left out.
  if (mailbox.user.IsEmpty()) return;
  CPOP3Client client;
  SetUpClient(client, mailbox);
  // A failed call counts as a refusal only if the client also reports an error.
  if (client.CheckLogin(mailbox.apop) || client.GetLastError() == kMailNoError) return;
  // The server's answer has to be noted before the throw, which leaves the function.
  HMailLogic::SetReplyString(client.GetLastReply());
  HMailLogic::ThrowPop3Error(client.GetLastError(), kErrorPop3Unreachable);
}

void TrySmtpLogin(const SmtpServer& server) {
  HMailLogic::AssertSmtpServerAllowed(server.host, server.port);
  CSMTPClient client;
  SetUpClient(client, server);
  if (client.CheckConnection() || client.GetLastError() == kMailNoError) return;
  HMailLogic::SetReplyString(client.GetLastReply());
  HMailLogic::ThrowSmtpError(client.GetLastError(), kErrorSmtpUnreachable);
}

template <class Server>
void NoteLogin(const Server& server, void (*try_login)(const Server&)) {
  // The lambda holds its own copy of the server, since callers pass temporaries and locals.
  TryBeforeStoring(DescribeTrial(server), [server, try_login] { try_login(server); });
}

void CheckPersonalAccount(HObject& account) {
  // An account without a login name may be saved unfinished: neither a server nor a log-in is
  // asked for.
  if (!HasValue(account, kLoginName)) return;
  const uint32_t server_id = account.GetProperty(kServerId).GetDWord();
  if (server_id == 0) throw HServerException(kErrorBlankText);
  HObject* server = HMailLogic::GetMailServer(server_id);
  if (!server) throw HServerException(kErrorObjectMissing);
  // A suspended account is not tried at POP3, but its SMTP log-in below still is.
  if (!HasFlag(account, kSuspend)) NoteLogin(ReadPop3Mailbox(*server, account), TryPop3Login);
  const SmtpServer smtp = ReadSmtpServer(*server, account);
  if (smtp.auth.enabled) NoteLogin(smtp, TrySmtpLogin);
}

void CheckSystemAccount(HObject& settings) {
  // The system's settings are server and account in one object, hence the same argument twice.
  const SmtpServer smtp = ReadSmtpServer(settings, settings);
  if (smtp.pop_before) NoteLogin(*smtp.pop_before, TryPop3Login);
  if (!smtp.host.IsEmpty()) NoteLogin(smtp, TrySmtpLogin);
}

void StoreSignature(HObject& signature, const HString& name, const HString& text) {
  CheckUtf8Text(name);
  signature.SetProperty("Name", name);
  signature.SetProperty(kData, text);
}

}  // namespace

namespace HMailLogic {

void SetAccountValues(HObject& account, const HProperties& form, AccountKind kind) {
  const bool is_system = kind == AccountKind::kSystem;
  // A personal address has no limit of its own here; the system's may have 100.
  account.SetProperty(kAddress, ReadField(form, kAddress, is_system ? kLongestName : INT32_MAX));
  SetLeave(account, form);
  account.SetProperty(kSuspend, form.GetValue(kSuspend));
  StoreLogins(account, form);
  if (is_system) {
    StoreServerFields(account, form);
    CheckSystemAccount(account);
  } else {
    // The server id must be stored before the check, which reads it from the account.
    account.SetPropertyLong(kServerId, form.GetValue(kServerId).GetLong());
    account.SetProperty(kVersion, notify::GetNow());
    CheckPersonalAccount(account);
  }
}

void SetLeave(HObject& account, const HProperties& form) {
  const bool leave = form.GetValue(kLeave).GetLong() != 0;
  SetFlag(account, kLeave, leave);
  // Switching it off leaves the stored number of days as it was.
  if (!leave) return;
  const int32_t days = form.GetValue(kLeaveSpan).GetLong();
  // Both ends are allowed: 0 and 100 pass, -1 and 101 are refused.
  if (days < 0 || days > kLongestLeave) throw HServerException(kErrorBadValue);
  account.SetPropertyLong(kLeaveSpan, days);
}

uint32_t AddMailAccount(uint32_t user_id, const HProperties& form) {
  // The empty account has to exist first, because ModifyMailAccount finds it by its id among the
  // user's accounts.
  const uint32_t id = CreateMailAccount(user_id);
  ModifyMailAccount(user_id, id, form);
  return id;
}

uint32_t CreateMailAccount(uint32_t user_id) {
  return AddMember(GetUserMailAccounts(user_id)).GetOID();
}

void ModifyMailAccount(uint32_t user_id, uint32_t account_id, const HProperties& form) {
  HObject* account = GetUserMailAccounts(user_id).GetByOID(account_id);
  if (account) SetAccountValues(*account, form, AccountKind::kPersonal);
}

bool RemoveMailAccount(uint32_t user_id, uint32_t account_id) {
  return GetUserMailAccounts(user_id).RemoveByOID(account_id);
}

void SetAccountOptions(const HProperties& form) {
  const uint32_t user_id = RequireLoginId();
  uint32_t id = form.GetValue(kAccountId).GetDWord();
  if (id == 0) id = CreateMailAccount(user_id);
  // A user without this right still gets the leave setting, where it is not denied, and "Suspend"
  // from the lines below.
  if (CanModifyAccount()) ModifyMailAccount(user_id, id, form);
  HObject& account = GetLoginMailAccount(id);
  if (!HasFlag(GetConfig(), kDenyMailLeave)) SetLeave(account, form);
  account.SetProperty(kSuspend, form.GetValue(kSuspend));
  account.SetProperty(kVersion, notify::GetNow());
}

void SetAccountAddress(HObject& account, const HString& address) {
  account.SetProperty(kAddress, address);
  account.SetProperty(kVersion, notify::GetNow());
}

void SetAccountTitle(uint32_t account_id, const HString& title) {
  GetLoginMailAccount(account_id).SetProperty(kTitle, title);
}

void SetDefaultSignature(uint32_t account_id, uint32_t signature_id) {
  constexpr char kAccounts[] = "MailAccounts";
  HTarget* account = AsTarget(FindLoginMailAccount(account_id));
  if (!account) return;
  if (signature_id == 0) account->RemoveRelation(kDefaultSignature);
  HObject* signature = GetLoginSignatures().GetByOID(signature_id);
  // An id other than 0 that is not among the user's signatures returns here, so the present
  // default stays.
  if (!signature) return;
  // One signature can be the default of several accounts, so its side of the relation is a list,
  // which has to exist before the account is joined to it.
  GetOrCreateRelation(signature, kAccounts, kOneToMany, kDefaultSignature,
                      HRelationList::kClassName);
  account->CreateRelation(kDefaultSignature, signature, kAccounts, kMemberOfList);
}

HString GetPasswordMask(uint32_t user_id, uint32_t account_id) {
  HObject* account = GetUserMailAccounts(user_id ? user_id : RequireLoginId()).GetByOID(account_id);
  const HString password = account ? OpenSecret(GetText(*account, kPassword)) : HString();
  // The mask can never equal the stored password. '-' is code 45, odd, and '*' is 42, even: a
  // password that begins with '*' gets fifteen '-', and one that begins with '-' gets fifteen '*'.
  // An empty password or an unknown account gets '*' as well.
  const bool is_even = !password.IsEmpty() && password.GetCodePointAt(0) % 2 == 0;
  return std::string(kMaskLength, is_even ? '-' : '*');
}

uint32_t AddSignature(const HString& name, const HString& text) {
  HTarget& signature = AddMember(GetLoginSignatures());
  StoreSignature(signature, name, text);
  return signature.GetOID();
}

void ModifySignature(uint32_t signature_id, const HString& name, const HString& text) {
  StoreSignature(GetSignature(signature_id), name, text);
}

void RemoveSignature(uint32_t signature_id) { GetLoginSignatures().RemoveByOID(signature_id); }

HObject& GetSignature(uint32_t signature_id) {
  HObject* signature = GetLoginSignatures().GetByOID(signature_id);
  if (!signature) throw HServerException(kErrorObjectMissing);
  return *signature;
}

}  // namespace HMailLogic
