#include "apps/mailer/system_mail.h"

#include "apps/mailer/errors.h"
#include "apps/mailer/outbox.h"
#include "apps/mailer/settings.h"
#include "apps/objects/users.h"
#include "foundation/values/named_table.h"
#include "server/mime_types.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/smart_logic.h"
#include "system/system_logic.h"

using namespace mailer;

namespace {

void Attach(COutgoingMessage& message, const SystemMail& mail) {
  const HString name = mail.attachment_name.IsEmpty() ? "notitle" : mail.attachment_name;
  HMIMEFile file;
  file.SetFileName(name);
  message.AddAttachment(std::string(mail.attachment_text.View()), file.GetType(), name);
}

HString GetPhoneAddress(uint32_t user_id) {
  HString address;
  HObject* user = AsCollection(GetUsersObject())->GetByOID(user_id);
  if (SmartLogic::GetLoginURL(user, address)) return address;
  // The settings for phones need not name an address: they reach the program where all others do.
  const HString base = GetCurrentServer().GetOwnURL();
  HString parameter;
  if (base.IsEmpty() || !SmartLogic::GetLoginAccountParameter(user, parameter)) return HString();
  return HString::Formatted("%s?sa=%s", base, parameter);
}

HString GetProgramAddress(Access access) {
  const HServer& server = GetCurrentServer();
  const bool is_outside = access == Access::kOutside;
  HString base = is_outside ? HSystemLogic::GetRemoteURL() : HSystemLogic::GetMailConfigURL();
  if (base.IsEmpty() && !is_outside) base = server.GetOwnURL();
  if (base.IsEmpty()) return base;
  // The slashes of "http://host" end no directory.
  const int slash = base.ReverseFindChar('/');
  const bool has_path = slash > base.Find("://") + 2;
  return (has_path ? base.Left(slash) : base) + "/" + server.GetProgramName();
}

}  // namespace

HString mailer::GetSystemSender() {
  return HSystemLogic::GetMailConfig()->GetProperty(kAddress).GetString();
}

COutgoingMessage mailer::BuildSystemMail(const SystemMail& mail) {
  COutgoingMessage message;
  message.SetCharset(kMailCharset);
  if (!message.SetFrom(mail.from)) throw HQXException(kErrorNoSender);
  if (!mail.reply_to.IsEmpty()) message.SetReplyTo(mail.reply_to);
  // The address that one user has mistyped must not cost the others their mail.
  const bool has_to = message.AddTo(mail.to);
  const bool has_bcc = message.AddBcc(mail.bcc);
  if (!has_to && !has_bcc) throw HQXException(kErrorNoRecipient);
  message.SetSubject(mail.subject);
  message.SetBody(mail.body, "text/plain");
  message.SetMailer(kMailerName);
  if (!mail.attachment_text.IsEmpty()) Attach(message, mail);
  return message;
}

namespace HMailLogic {

bool IsSystemMailConfigured() {
  HObject& settings = *HSystemLogic::GetMailConfig();
  const auto has = [&settings](const char* key) { return HasValue(settings, key); };
  return has(kSmtpHost) && has(kAddress) &&
         (!HasFlag(settings, kPopBeforeSmtp) || (has(kLoginName) && has(kPop3Host)));
}

std::optional<SmtpServer> PrepareSystemSmtpServer() {
  HObject& settings = *HSystemLogic::GetMailConfig();
  if (!HasValue(settings, kSmtpHost)) return std::nullopt;
  return ReadSmtpServer(settings, settings);
}

std::optional<SmtpServer> PrepareAccountSmtpServer(HObject& user) {
  HObject& account = GetMailAccountOrThrow(user);
  auto server = PrepareSmtpServer(account, Strictness::kStrict);
  return !HasValue(account, kLoginName) ? std::nullopt : server;
}

NotifyAddress ResolveNotifyAddress(HObject& settings, HObject& user, const ForwardKeys& keys) {
  if (!HasFlag(settings, keys.enabled)) return {};
  if (IsSameName(settings.GetProperty(keys.type).GetString(), "Other")) {
    return {settings.GetProperty(keys.address).GetString()};
  }
  if (IsNotifySmart(user)) return {SmartLogic::GetUserMobileMail(&user).GetString(), true};
  return {user.GetProperty("Mail").GetString()};
}

HString BuildAccessUrl(const HString& query, Access access, uint32_t phone_user_id) {
  const HString base = phone_user_id ? GetPhoneAddress(phone_user_id) : GetProgramAddress(access);
  if (base.IsEmpty()) return base;
  HString rest = query.MidFrom(std::max(query.ReverseFindChar('?'), 0));
  if (phone_user_id) rest.ReplaceChar('?', '&');  // that address has a query already
  return base + rest;
}

bool SendSystemMail(const SmtpServer& server, const SystemMail& mail) {
  try {
    QueueMail(server, BuildSystemMail(mail));
    return true;
  } catch (const HQXException& error) {
    LogUnsentMail(error.GetCode());
    return false;
  }
}

}  // namespace HMailLogic
