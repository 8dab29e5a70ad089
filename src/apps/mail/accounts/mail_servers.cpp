/*
 * Saves the mail servers that accounts choose from and tests that they answer. SetMailServerValues
 * stores the form in the server object, checks the texts and the name, and then hands one trial
 * for SMTP and one for POP3 to TryBeforeStoring. The trials work on descriptions read back from
 * that object, so the fields have to be stored first. The checks turn the client's network errors
 * into the codes that the user sees, and an empty host skips its check.
 */
#include "apps/mail/accounts/mail_servers.h"

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mailer/blacklist.h"
#include "apps/mailer/errors.h"
#include "apps/mailer/trials.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "foundation/values/properties.h"
#include "mailnet/pop3_client.h"
#include "server/input.h"
#include "server/stored.h"

using namespace mail;
using namespace mailer;

namespace {

constexpr char kName[] = "Name";

// Opens the connection and speaks no SMTP, for servers that want a POP3 log-in first.
MailError Connect(const SmtpServer& server) {
  CSocketIO connection;
  connection.ConnectDirect(server.host, server.port);
  return connection.GetLastError();
}

MailError Greet(const SmtpServer& server) {
  CSMTPClient client;
  client.SetServer(server.host, server.port, server.encryption);
  // The reply is noted on failure, but the returned error alone decides whether the server passes.
  if (!client.CheckConnection()) HMailLogic::SetReplyString(client.GetLastReply());
  return client.GetLastError();
}

}  // namespace

void mail::StoreServerFields(HObject& server, const HProperties& form) {
  for (const char* key : {kPop3Host, kSmtpHost}) {
    server.SetProperty(key, form.GetValue(key).GetString());
  }
  for (const char* key : {kPop3Port, kSmtpPort, kApop, kPopBeforeSmtp, kWaitBeforeSmtp, kSmtpAuth,
                          kSmtpAuthType, kSmtpOwnAccount}) {
    server.SetPropertyLong(key, form.GetValue(key).GetLong());
  }
  for (const auto& [is_on, key] : {std::pair{"POP3Encryption", kPop3Encryption},
                                   std::pair{"SMTPEncryption", kSmtpEncryption}}) {
    // With the switch off, 0 replaces whatever encryption the form names: switch 0 and encryption
    // 2 store 0.
    server.SetPropertyLong(key, form.GetValue(is_on).GetLong() ? form.GetValue(key).GetLong() : 0);
  }
}

namespace HMailLogic {

void SetMailServerValues(HObject& server, const HProperties& form) {
  const HString name = form.GetValue(kName).GetString();
  server.SetProperty(kName, name);
  StoreServerFields(server, form);
  for (const char* key : {kName, kSmtpHost, kPop3Host}) CheckUtf8Text(GetText(server, key));
  // The server's own id is left out of the search. Otherwise saving under an unchanged name would
  // fail, and so would a new server, which AddMailServer puts into the list before this runs.
  if (FindCollectionItemByName(&GetMailServers(), name, kName, server.GetOID())) {
    throw HQXException(kErrorServerNameTaken);
  }
  // An empty account supplies no names or passwords, as the servers are only greeted.
  HObject nobody;
  const SmtpServer smtp = ReadSmtpServer(server, nobody);
  // The trial captures a copy of the description, so it does not depend on this function's locals.
  TryBeforeStoring(DescribeTrial(smtp), [smtp] { CheckSmtpServer(smtp); });
  const Pop3Mailbox pop3 = ReadPop3Mailbox(server, nobody);
  TryBeforeStoring(DescribeTrial(pop3), [pop3] { CheckPop3Server(pop3); });
  server.SetProperty(kVersion, notify::GetNow());
}

uint32_t AddMailServer(const HProperties& form) {
  HTarget& server = AddMember(GetMailServers());
  SetMailServerValues(server, form);
  return server.GetOID();
}

void ModifyMailServer(uint32_t server_id, const HProperties& form) {
  HObject* server = GetMailServer(server_id);
  if (!server) throw HServerException(kErrorObjectMissing);
  SetMailServerValues(*server, form);
}

void CheckSmtpServer(const SmtpServer& server) {
  if (server.host.IsEmpty()) return;
  AssertSmtpServerAllowed(server.host, server.port);
  const MailError error = server.pop_before ? Connect(server) : Greet(server);
  if (error == kMailNetworkFailure) throw HMailException(kErrorCheckCannotConnect);
  if (error == kMailUnknownHost) throw HMailException(kErrorCheckUnknownHost);
  // The two errors with a message of their own are handled above, so this catches the remaining
  // ones.
  if (error != kMailNoError) throw HServerException(kErrorInternal);
}

void CheckPop3Server(const Pop3Mailbox& mailbox) {
  if (mailbox.host.IsEmpty()) return;
  AssertMailServerAllowed(mailbox.host, mailbox.port);
  CPOP3Client client;
  SetUpClient(client, mailbox);
  if (client.CheckServer(mailbox.apop)) return;
  // The reply is noted before the throw so that the server's own words are not lost.
  SetReplyString(client.GetLastReply());
  const bool is_unknown = client.GetLastError() == kMailUnknownHost;
  throw HMailException(is_unknown ? kErrorCheckUnknownHost : kErrorPop3Check);
}

}  // namespace HMailLogic
