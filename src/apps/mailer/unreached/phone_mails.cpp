#include "apps/mailer/unreached/phone_mails.h"

#include <functional>

#include "apps/mailer/errors.h"
#include "apps/mailer/settings.h"
#include "apps/mailer/system_mail.h"
#include "foundation/error_codes.h"
#include "foundation/files/file.h"
#include "foundation/text/text_functions.h"
#include "server/paths.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/smart_logic.h"
#include "system/system_logic.h"

using namespace mailer;

namespace {

// Fills in what the mail says to one user.
using Writer = std::function<void(HObject& user, SystemMail& mail)>;

HString GetPhoneAddress(HObject& user) {
  if (!SmartLogic::GetUserSettings(&user)) throw HServerException(kErrorObjectMissing);
  const HString address = SmartLogic::GetUserMobileMail(&user).GetString();
  if (address.IsEmpty()) throw HSmartException(kErrorNoPhoneAddress);
  return address;
}

// `permission` is the setting that lets the system's own account send this kind of mail.
void SendToEach(std::span<const uint32_t> user_ids, const char* permission, const Writer& write) {
  const bool as_system =
      HasFlag(*HSystemLogic::GetMailConfig(), permission) && HMailLogic::IsSystemMailConfigured();
  if (!as_system) RequireMailModule();
  for (const uint32_t id : user_ids) {
    HObject& user = *GetCollectionOf(GetUsersObject(), id, kAnyView);
    SystemMail mail{.to = GetPhoneAddress(user)};
    write(user, mail);
    mail.from = as_system
                    ? GetSystemSender()
                    : HMailLogic::GetMailAccountOrThrow(user).GetProperty(kAddress).GetString();
    const auto server = as_system ? HMailLogic::PrepareSystemSmtpServer()
                                  : HMailLogic::PrepareAccountSmtpServer(user);
    if (mail.from.IsEmpty() || !server) throw HMailException(kErrorNoSmtpServer);

    COutgoingMessage message = BuildSystemMail(mail);
    GetDBDataSystem().CommitAndClose();
    HMailLogic::PopBeforeSmtp(*server);
    HMailLogic::SendSmtpMessage(*server, std::move(message), 0);
  }
}

HString ReadInstructions() {
  HString text;
  HStdioFile file;
  const HString path = GetUserDirectory() + "xn5/res/smart/ravikmailmessage";
  if (!file.Open(path, kFileRead)) return text;
  for (HString line; file.ReadStringUtf8(line, true);) text += line;
  return text;
}

}  // namespace

void mailer::SendClientSetupMail(std::span<const uint32_t> user_ids) {
  RequireLoginId();
  if (GetCurrentServer().GetOwnURL().IsEmpty()) return;
  const HString instructions = ReadInstructions();
  SendToEach(user_ids, "AvailableRAVIKConfig", [&](HObject& user, SystemMail& mail) {
    const HString login_id = user.GetProperty("Account").GetString();
    mail.subject = "[タルベクス Plexon]RAVIKの設定手順";
    mail.attachment_name.Format("%s.raviksetting", XmlEscapeAttribute(login_id));
    SmartLogic::BuildClientSettings(login_id, mail.attachment_text);
    mail.body = instructions;
    mail.body.Replace("%CONFIG_FILE_NAME%", mail.attachment_name);
  });
}

void mailer::SendLoginURLMail(std::span<const uint32_t> user_ids) {
  RequireLoginId();
  SendToEach(user_ids, "AvailableVURL", [](HObject& user, SystemMail& mail) {
    mail.subject = "Tarvex Plexon";
    SmartLogic::GetLoginURL(&user, mail.body, true);
  });
}
