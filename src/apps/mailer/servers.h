#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/text/string.h"
#include "mailnet/smtp_client.h"

class CPOP3Client;
class HObject;

// Mail servers, as values that are read from the stores and outlive their closing. Nothing that
// reads speaks to a server, and nothing that speaks opens a store.

namespace mailer {

// Of a stored server. The settings of the system's own mail have them too.
inline constexpr char kPop3Host[] = "POP3";
inline constexpr char kPop3Port[] = "POP3Port";
inline constexpr char kPop3Encryption[] = "POP3EncryptionType";
inline constexpr char kApop[] = "APOP";
inline constexpr char kSmtpHost[] = "SMTP";
inline constexpr char kSmtpPort[] = "SMTPPort";
inline constexpr char kSmtpEncryption[] = "SMTPEncryptionType";
inline constexpr char kSmtpAuth[] = "SMTPAuth";
inline constexpr char kSmtpAuthType[] = "SMTPType";
inline constexpr char kSmtpOwnAccount[] = "SMTPAccount";
inline constexpr char kPopBeforeSmtp[] = "POPBeforeSMTP";
inline constexpr char kWaitBeforeSmtp[] = "WaitingTimeBeforeSMTP";

// What "X-Mailer" says.
inline constexpr char kMailerName[] = "Tarvex Plexon 10.8";
// The charset of all mail that people read; a text that it cannot hold turns a mail to UTF-8.
inline constexpr char kMailCharset[] = "ISO-2022-JP";

// How many recipients every server takes for one mail.
inline constexpr size_t kMostRecipients = 100;

// How long a server may take for one answer, in milliseconds.
inline constexpr int32_t kUsualPatience = 300'000;

// Whether settings that are incomplete raise an error, or are passed over.
enum class Strictness { kLenient, kStrict };

struct Pop3Mailbox {
  HString host;
  uint16_t port = 0;
  MailEncryption encryption = kEncryptNone;
  bool apop = false;
  HString user;
  HString password;
};

struct SmtpAuth {
  bool enabled = false;
  CSMTPClient::Auth mechanism = CSMTPClient::kAuthNone;
  HString user;
  HString password;
};

struct SmtpServer {
  HString host;
  uint16_t port = 0;
  MailEncryption encryption = kEncryptNone;
  SmtpAuth auth;
  // For POP before SMTP: where to log in first, and the milliseconds to wait after that.
  std::optional<Pop3Mailbox> pop_before;
  int32_t wait_after_pop = 0;
};

// From a stored server and an account on it. The settings of the system's own mail are both.
Pop3Mailbox ReadPop3Mailbox(HObject& server, HObject& account);
SmtpServer ReadSmtpServer(HObject& server, HObject& account);

// Tells a client where to log in. The blacklist is the caller's to ask.
void SetUpClient(CPOP3Client& client, const Pop3Mailbox& mailbox);
void SetUpClient(CSMTPClient& client, const SmtpServer& server);

// Adds a list as it was typed, by COutgoingMessage::AddTo or its like, and answers how many it
// named. Empty entries are no fault; kErrorNoRecipient when another is no address.
int32_t AddRecipients(COutgoingMessage& message, bool (COutgoingMessage::*add)(std::string_view),
                      std::string_view list);

// Why a mail did not leave.
struct SendFailure {
  // Of HMailException: kErrorSmtpUnreachable to kErrorMailboxRefused, kErrorSmtpBlacklisted or
  // kErrorPop3Blacklisted.
  int32_t code = 0;
  // What the client says; kMailNoError for a server on the blacklist.
  MailError error = kMailNoError;
  // It was the log-in of POP before SMTP that failed.
  bool in_pop_login = false;
  HString reply = {};
  // The server lives, so this says nothing about the next mail or account.
  bool has_greeted = false;
};

// The two conversations, each with its look at the blacklist. Nothing when all went well.
//
// Logs in and waits, if the server asks for POP before SMTP.
std::optional<SendFailure> TryPopBeforeSmtp(const SmtpServer& server, int32_t patience);
// Hands the mail over. The user's id names the log of the conversation, where one is kept.
//
// With a list for them, those whom the server refuses do not keep the mail from the others; it
// fails when nobody is accepted. Otherwise all get it or nobody.
std::optional<SendFailure> TrySend(const SmtpServer& server, COutgoingMessage message,
                                   uint32_t user_id, int32_t patience,
                                   std::vector<SendFailure>* refused = nullptr);

}  // namespace mailer

namespace HMailLogic {

// The SMTP server of an account. Without one: nothing, or kErrorNoSmtpServer.
std::optional<mailer::SmtpServer> PrepareSmtpServer(HObject& account,
                                                    mailer::Strictness strictness);
// How an account logs in there.
mailer::SmtpAuth GetSmtpAuth(HObject& server, HObject& account);

// The same two conversations for those who wait for the outcome: a failure is raised as
// HMailException, with the server's words in the request argument "ReplyString".
void PopBeforeSmtp(const mailer::SmtpServer& server);
void SendSmtpMessage(const mailer::SmtpServer& server, COutgoingMessage message, uint32_t user_id,
                     std::vector<mailer::SendFailure>* refused = nullptr);

}  // namespace HMailLogic
