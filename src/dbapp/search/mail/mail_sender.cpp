#include "dbapp/search/mail/mail_sender.h"

#include <algorithm>
#include <vector>

#include "apps/mailer/errors.h"
#include "apps/mailer/outbox.h"
#include "apps/mailer/settings.h"
#include "apps/mailer/system_mail.h"
#include "dbapp/core/library.h"
#include "dbapp/schema/records/record_links.h"
#include "dbapp/search/mail/notify_headers.h"
#include "dbapp/search/notices/record_alerts.h"
#include "foundation/logs/operation_log.h"
#include "foundation/text/text_checks.h"
#include "server/resources.h"
#include "server/system.h"
#include "system/secrets.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kNotifyAppVersion[] = "10.8.4";

HString GetProductId() { return GetCurrentSystem().GetProperty("ProductID").GetString(); }

// An address that is none is reported. Nothing when no other is left.
std::optional<COutgoingMessage> BuildMessage(const HString& sender, const NotificationMail& mail) {
  COutgoingMessage message;
  if (!message.SetFrom(sender)) {
    ReportNotifyMailError(mail.library, NotifyMailError::kBadSender, sender);
    return std::nullopt;
  }
  bool has_recipient = false;
  for (const HString& address : mail.addresses) {
    if (message.AddTo(address)) {
      has_recipient = true;
    } else {
      ReportNotifyMailError(mail.library, NotifyMailError::kBadRecipient, address);
    }
  }
  if (!has_recipient) return std::nullopt;
  message.SetSubject(mail.subject);
  message.SetBody(mail.body, "text/plain");
  message.SetMailer(mailer::kMailerName);

  HMailHeaderCreator headers(message);
  headers.AddHeader(kAppNameHeader, kNotifyAppName);
  headers.AddHeader(kAppVersionHeader, kNotifyAppVersion);
  headers.AddHeader(kAppUrlHeader, mail.link);
  headers.AddHeader(kUniqueIdHeader, mail.unique_id);
  headers.AddDateHeader(GetCurrentSystem().GetRequestTime());
  headers.AddHeader(kSenderNameHeader, GetMailingUserName());
  headers.AddDigestHeader();
  return message;
}

// What is mailed to those who may read the same at their desks.
struct DeskMail {
  HString subject;
  HString body;
  std::vector<HString> addresses = {};
};

std::vector<DeskMail> WriteDeskMails(const HDBMailWriter& writer,
                                     const MailRecipients& recipients) {
  std::vector<DeskMail> mails;
  for (size_t i = 0; i < recipients.addresses.size(); ++i) {
    const uint32_t user = recipients.users[i];
    const DeskMail wanted{writer.WriteSubject(user), writer.WriteBody(user)};
    auto mail = std::ranges::find_if(mails, [&](const DeskMail& written) {
      return written.subject == wanted.subject && written.body == wanted.body;
    });
    if (mail == mails.end()) mail = mails.insert(mail, wanted);
    mail->addresses.push_back(recipients.addresses[i]);
  }
  return mails;
}

NotifyMailError Classify(const mailer::SendFailure& failure) {
  if (failure.in_pop_login) return NotifyMailError::kPopLoginFailed;
  switch (failure.code) {
    case mailer::kErrorSmtpBlacklisted:
      return NotifyMailError::kServerRefused;
    case mailer::kErrorSmtpUnreachable:
      return NotifyMailError::kUnreachable;
    case mailer::kErrorTooLargeForServer:
      return NotifyMailError::kTooLarge;
    case mailer::kErrorMailboxRefused:
      return NotifyMailError::kBadRecipient;
    default:
      return NotifyMailError::kSendFailed;
  }
}

}  // namespace

HDBMailServer CreateDBMailServer() {
  HDBMailServer server{mailer::GetSystemSender(), HMailLogic::PrepareSystemSmtpServer()};
  if (!server.smtp) return server;
  // Libraries log in by the account for SMTP wherever there is one, whatever "SMTPAccount" says.
  HObject& settings = *HSystemLogic::GetMailConfig();
  if (const HString user = settings.GetProperty(mailer::kSmtpName).GetString(); !user.IsEmpty()) {
    server.smtp->auth.user = user;
    server.smtp->auth.password =
        OpenSecret(settings.GetProperty(mailer::kSmtpPassword).GetString());
  }
  return server;
}

void SendConditionMail(const HDBNotificationMailWriter& writer, uint32_t creator, uint32_t worker,
                       HDBStringBinarySearchTree& seen) {
  const LibraryMailEvent& event = writer.GetEvent();
  HDBNotificationCondition& rule = writer.GetCondition();
  std::vector<uint32_t> users = rule.ListMailUsers(creator, worker);
  // To whom it mails of the records themselves is the designer's choice.
  if (rule.IsCommentCondition()) {
    FilterCommentReaders(GetLibraryRoot(event.library, LibraryMode::kAsOpen), event.record, users);
  }
  MailRecipients recipients;
  rule.CollectMailAddresses(users, recipients, seen);
  if (recipients.addresses.empty() && recipients.mobile_addresses.empty()) return;

  if (writer.WriteSubject().IsEmpty()) return;
  const uint32_t condition = rule.GetOID();
  NotificationMail mail{.library = event.library};
  if (event.record) {
    mail.link = BuildRecordPageURL(event.library, event.record, mailer::Access::kInside);
    mail.unique_id = MakeRecordNotifyUniqueID(event.library, event.record, condition, event.kind);
  } else {
    mail.link = BuildViewPageURL(event.library, mailer::Access::kInside);
    mail.unique_id = MakeNotifyUniqueID(event.library, condition, event.kind);
  }

  for (const DeskMail& written : WriteDeskMails(writer, recipients)) {
    mail.subject = written.subject;
    mail.body = written.body;
    for (std::span<const HString> rest = written.addresses; !rest.empty();) {
      mail.addresses = rest.first(std::min(rest.size(), mailer::kMostRecipients));
      SendNotificationMail(mail);
      rest = rest.subspan(mail.addresses.size());
    }
  }
  for (size_t i = 0; i < recipients.mobile_addresses.size(); ++i) {
    const uint32_t user = recipients.mobile_users[i];
    mail.subject = writer.WriteSubject(user);
    mail.body = writer.WriteBody(user, HDBMailWriter::ReadBy::kPhone);
    mail.addresses = {&recipients.mobile_addresses[i], 1};
    SendNotificationMail(mail);
  }
}

void SendNotificationMail(const NotificationMail& mail) {
  const HDBMailServer server = CreateDBMailServer();
  if (!server.smtp || server.sender.IsEmpty()) return;
  auto message = BuildMessage(server.sender, mail);
  if (!message) return;
  const auto report = [library = mail.library, host = server.smtp->host](const auto& failure) {
    const NotifyMailError error = Classify(failure);
    const bool names_host = error == NotifyMailError::kServerRefused;
    ReportNotifyMailError(library, error, names_host ? host : HString(TrimmedView(failure.reply)));
  };
  mailer::QueueMail(*server.smtp, std::move(*message), report);
}

HString MakeNotifyUniqueID(uint32_t library, uint32_t condition, HDBMailEventKind kind) {
  return HString::Formatted("%s-%lu-%lu-%ld", GetProductId(), library, condition,
                            static_cast<int32_t>(kind));
}

HString MakeRecordNotifyUniqueID(uint32_t library, uint32_t record, uint32_t condition,
                                 HDBMailEventKind kind) {
  return HString::Formatted("%s-%lu-%lu-%lu-%ld", GetProductId(), library, record, condition,
                            static_cast<int32_t>(kind));
}

void LogNotifyMailError(HDBDatabase& library, NotifyMailError error, const HString& detail) {
  constexpr char kCategory[] = "DivuziZod";
  constexpr char kAction[] = "MailNotifyError";
  const HResourceNode texts = FindResourceNode("Logger.%s.%s", kCategory, kAction);
  const HString code = HString::Formatted("%d", static_cast<int32_t>(error));
  HString text =
      HString::Formatted("(%s)%ld(%s)%s(%s)%s", texts.GetString("DID"), library.GetOID(),
                         texts.GetString("DivuziZodName"), library.GetProperty("Name").GetString(),
                         texts.GetString("Detail"), texts.GetString(code));
  if (!detail.IsEmpty()) text.AppendFormat("(%s)", detail);
  OperationLog::Notify(kCategory, kAction, text);
}

void ReportNotifyMailError(uint32_t library, NotifyMailError error, const HString& detail) {
  if (HDBDatabase* entry = FindLibrary(library)) LogNotifyMailError(*entry, error, detail);
}
