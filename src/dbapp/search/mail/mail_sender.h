// Sends what the rules of a library have to say by mail. A mail is built whole at once and leaves
// after the request's commit (see apps/mailer/outbox.h). One that fails costs a record in the log
// of operations; it is not tried again, and the event goes on.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "apps/mailer/servers.h"
#include "dbapp/search/mail/mail_writer.h"

class HDBDatabase;
class HDBStringBinarySearchTree;

// The settings of the system's own mail, as libraries use them.
struct HDBMailServer {
  HString sender;
  // Nothing when the settings name no SMTP server.
  std::optional<mailer::SmtpServer> smtp;
};
HDBMailServer CreateDBMailServer();

// Mails the writer's event to those whom its rule names: one mail for all who read the same at a
// desk, or several where they are many, and one for each who reads it on his phone. It names what
// the record points to in other applications and libraries only to users who may read that, and to
// the addresses that the rule itself names as to the visitor. Users who may not read a comment get
// no mail of it. Addresses that have been seen are left out, and the others are seen from now on.
// Nothing is sent when the subject is empty for the visitor. One that is empty only for its reader,
// who may not read what it names, does not keep the mail from him.
void SendConditionMail(const HDBNotificationMailWriter& writer, uint32_t creator, uint32_t worker,
                       HDBStringBinarySearchTree& seen);

struct NotificationMail {
  uint32_t library = 0;
  std::span<const HString> addresses = {};
  HString subject = {};
  HString body = {};
  HString link = {};
  HString unique_id = {};
};
// Nothing happens without an SMTP server or a sender in the settings.
void SendNotificationMail(const NotificationMail& mail);

// The installation's "ProductID" and these numbers, joined by "-".
HString MakeNotifyUniqueID(uint32_t library, uint32_t condition, HDBMailEventKind kind);
HString MakeRecordNotifyUniqueID(uint32_t library, uint32_t record, uint32_t condition,
                                 HDBMailEventKind kind);

// The numbers are the keys of the texts in "resource.ini".
enum class NotifyMailError : int32_t {
  kSendFailed = 1,
  kServerRefused = 2,  // it is on the blacklist
  kBadSender = 4,
  kBadRecipient = 5,
  kTooLarge = 8,
  kUnreachable = 9,
  kPopLoginFailed = 10,
};
void LogNotifyMailError(HDBDatabase& library, NotifyMailError error, const HString& detail = {});
// Nothing is logged for an unknown library.
void ReportNotifyMailError(uint32_t library, NotifyMailError error, const HString& detail = {});
