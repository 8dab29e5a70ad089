#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "apps/mail/mailbox/conditions.h"
#include "apps/mail/sending/send_mail.h"

// Automatic forwarding: a received mail that a user's rules hold for goes on to their recipients,
// quoted and with its attachments, from the account that received it. It never goes back to its
// sender, and the reports of mail servers are not forwarded.

namespace mail {

// The settings of the user of this moment, as values.
struct ForwardContext {
  struct PreparedRule {
    filters::Rule rule;
    std::vector<HString> addresses;
  };
  std::vector<PreparedRule> rules;
  std::vector<HQXSendAccountItem> accounts;
  int32_t send_limit = 0;
  int32_t mailbox_limit = 0;
};

}  // namespace mail

namespace HMailLogic {

// Forwards these mails of the user, and commits each by itself. One that fails is a line in
// "errorlog.txt", and is not tried again. kErrorInternal for an unknown user.
void ForwardReceivedMails(uint32_t user_id, std::span<const uint32_t> mail_ids);

mail::ForwardContext LoadForwardSettings();
// Those that are not suspended. One without a server or an address is passed over, or with kStrict
// raises kErrorNoSmtpServer or kErrorNoSender.
std::vector<HQXSendAccountItem> LoadSendAccounts(mailer::Strictness strictness);
// Does nothing when no rule gives a recipient. Raises what SendAndStoreMail does.
void ForwardMail(const mail::ForwardContext& context, HMail& mail);

}  // namespace HMailLogic
