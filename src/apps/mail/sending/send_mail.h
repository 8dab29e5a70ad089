#pragma once

#include <cstdint>
#include <vector>

#include "apps/mail/sending/attachments.h"
#include "apps/mail/sending/mail_text.h"
#include "apps/mailer/servers.h"

class HCGIArgs;

// Sending a user's own mail, and keeping its copy in the folder "Sent".
//
// All work on his store is done before the server is spoken to, so that nothing can fail once the
// mail is out; no other store is open meanwhile. When the server refuses, the request fails and no
// copy stays.

// An account that mail can be sent from.
struct HQXSendAccountItem {
  uint32_t id = 0;
  mailer::SmtpServer server = {};
  HString from = {};
};

namespace mail {

// What the main store says about the one who sends.
struct Sender {
  HQXSendAccountItem account = {};
  // In kilobytes and in megabytes; 0 for none.
  int32_t send_limit = 0;
  int32_t mailbox_limit = 0;
  // False for automatic forwarding, which reaches those whom the server accepts. What somebody has
  // just written reaches all or nobody.
  bool is_interactive = true;
};

struct Letter {
  // As they were typed.
  HString to = {};
  HString cc = {};
  HString bcc = {};
  HString subject = {};
  MailText body = {};
  // The part of the body that quotes another message; it only tells where the signature goes.
  HString quote = {};
  HString signature = {};
  // The Message-Id of the mail that it answers.
  HString references = {};

  HString address_card = {};
  // A received mail whose attachments go along.
  uint32_t forwarded_id = 0;
  // Uploads and prepared files.
  std::vector<uint32_t> file_ids = {};
  std::vector<Attachment> attachments = {};

  // A to-do that is finished by this mail.
  uint32_t todo_id = 0;
  // The element that it answers or forwards, and the word for that.
  uint32_t answered_id = 0;
  HString icon_type = {};
};

}  // namespace mail

namespace HMailLogic {

// Sends what the logged-in user has written, and answers the id of its copy. The form has
// "MailAccountID", "To", "CC", "BCC", "Subject", "Data", "EditMode", "QuotedMessage" or
// "QuotedHtmlMessage", "Signature" or with "Smart" a "SigID", "References", "Forward", "TDID",
// "MailIconOID" with "MailIconType", and any number of "File" and of "AttachedFileIDs". Shared
// files that he may not read, or that "DeleteFileIDs" names, are left out.
//
// kErrorNoMailModule without the module, kErrorObjectMissing for an unknown account or signature,
// kErrorNoSmtpServer for an account without a server; and those below.
uint32_t SendMail(HCGIArgs& form);

// Commits what the request has done before; from then on it only reads the main store.
//
// kErrorNoSender without a sender, kErrorNoRecipient without a recipient or for one that is no
// address, kErrorAboveSendLimit above the send limit, kErrorMailboxFull or kErrorTooManyElements
// for a full mailbox. kErrorObjectMissing for an unknown forwarded mail or to-do, kErrorFileMissing
// for a file that is gone. The HMailException of the servers.
uint32_t SendAndStoreMail(const mail::Sender& sender, const mail::Letter& letter);

// Whether this page has sent what its user has written. If it fails afterwards, as on a full disk,
// it must not lead him to send the mail again.
bool HasMailLeft();

// '"Title" <address>' of the account, with the user's name where it has no title. kErrorNoSender
// without an address.
HString BuildFromAddress(HObject& account);

// The user's name and address, and those of his company, as a vCard.
HString BuildUserVCard(HObject& user);
// Empty for an unknown user.
HString BuildUserVCardById(uint32_t user_id);

// Puts the recipients of a sent mail at the head of Personal "Mail" "InputHistory", which keeps 50.
void AddInputHistory(uint32_t element_id);

}  // namespace HMailLogic
