#pragma once

#include <cstdint>
#include <optional>

#include "apps/mailer/servers.h"
#include "foundation/text/string.h"

class HObject;

// The short plain mails that applications send: of a phone memo, an event, a waiting request.
//
//   if (!HMailLogic::IsSystemMailConfigured()) return;
//   HMailLogic::SendSystemMail(*HMailLogic::PrepareSystemSmtpServer(),
//                              {.from = mailer::GetSystemSender(), .to = address, ...});

namespace mailer {

struct SystemMail {
  HString from = {};
  // Comma-separated lists; at least one of them names somebody.
  HString to = {};
  HString bcc = {};
  HString subject = {};
  HString body = {};
  HString reply_to = {};
  // No attachment without a text.
  HString attachment_name = {};
  HString attachment_text = {};
};

// Where an application keeps a user's wish to be told by mail.
struct ForwardKeys {
  const char* enabled;
  // "Other" stands for the address below; all else for the user's own.
  const char* type;
  const char* address;
};
inline constexpr ForwardKeys kNotifyForward = {"NotifyForward", "NotifyForwardType",
                                               "NotifyForwardAddress"};
inline constexpr ForwardKeys kMemoForward = {"MemoForward", "MemoForwardType",
                                             "MemoForwardAddress"};

struct NotifyAddress {
  // Empty when he is not to be told.
  HString address = {};
  // It is the address of his phone, so links should lead to the pages for phones.
  bool is_phone = false;
};

// From where the reader of a mail reaches the system.
enum class Access { kInside, kOutside };

// The address that the system's own mail comes from.
HString GetSystemSender();

// The mail ready to be sent. kErrorNoSender without a sender, kErrorNoRecipient without a
// recipient.
COutgoingMessage BuildSystemMail(const SystemMail& mail);

}  // namespace mailer

namespace HMailLogic {

// Whether the settings of the system's own mail (HSystemLogic::GetMailConfig) are complete.
bool IsSystemMailConfigured();

// These only read; the answers tell the log-ins too.
//
// The server of the system's own mail; nothing when the settings name none.
std::optional<mailer::SmtpServer> PrepareSystemSmtpServer();
// That of the user's first account; nothing when the account has no log-in name.
// kErrorObjectMissing for a user without accounts, kErrorNoSmtpServer for an account without a
// server.
std::optional<mailer::SmtpServer> PrepareAccountSmtpServer(HObject& user);

// Where the user wants to be told, by the application's object of his settings.
mailer::NotifyAddress ResolveNotifyAddress(HObject& settings, HObject& user,
                                           const mailer::ForwardKeys& keys);

// A link for a mail: the address of the program, and the query from its last "?" on. With a user's
// id it is the address that his phone logs in at. Empty when the settings tell no such address.
HString BuildAccessUrl(const HString& query, mailer::Access access, uint32_t phone_user_id = 0);

// Queues the mail, which leaves after the commit (see outbox.h). It never raises: a mail that
// cannot be built is logged, and the answer is false.
bool SendSystemMail(const mailer::SmtpServer& server, const mailer::SystemMail& mail);

}  // namespace HMailLogic
