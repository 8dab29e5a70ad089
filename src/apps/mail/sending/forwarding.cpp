#include "apps/mail/sending/forwarding.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mime/replies.h"
#include "apps/mail/receiving/receive_context.h"
#include "apps/mailer/errors.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "foundation/text/text_checks.h"
#include "mailnet/mail_address.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"

using namespace mail;

namespace {

std::vector<HString> ListRecipients(HObject& rule) {
  std::vector<HString> addresses;
  for (const uint32_t id : ListIds(rule.GetObject(kForwardUsers))) {
    if (HObject* user = users::FindUser(id))
      addresses.push_back(TrimmedView(GetText(*user, "Mail")));
  }
  const HVector* entries = AsVector(rule.GetObject(kForwardAddresses));
  for (int32_t i = 0; entries && i < entries->GetCount(); ++i) {
    HString name;
    ParseMailAddress(entries->GetAt(i).GetString(), name, addresses.emplace_back());
  }
  std::erase(addresses, HString());
  return addresses;
}

// As lists that are short enough for one mail each.
std::vector<HString> ChooseRecipients(const ForwardContext& context, HMail& mail) {
  std::vector<HString> taken = {GetText(mail, "FromMail")};
  std::vector<HString> lists;
  for (const auto& [rule, addresses] : context.rules) {
    if (!HMailLogic::MatchFilter(mail, rule)) continue;
    for (const HString& address : addresses) {
      if (std::ranges::count(taken, address) > 0) continue;
      if ((taken.size() - 1) % mailer::kMostRecipients == 0) {
        lists.push_back(address);
      } else {
        lists.back() += HString(",") + address;
      }
      taken.push_back(address);
    }
  }
  return lists;
}

std::vector<Attachment> ListAttachments(HMail& mail) {
  std::vector<Attachment> attachments;
  for (HMailCore* file : mail.ListFiles()) {
    attachments.push_back({file->LoadFileName(), file->GetBytes()});
  }
  std::erase_if(attachments, [](const Attachment& each) { return each.bytes.empty(); });
  return attachments;
}

// A forward to an address that is gone comes back, and its report must not go there too.
bool IsDeliveryReport(HMail& mail) {
  if (IsSameName(mail.LoadContentHeaders().mime_type, "multipart/report")) return true;
  const HString sender = GetText(mail, "FromMail").SpanExcluding("@");
  if (IsSameName(sender, "MAILER-DAEMON") || IsSameName(sender, "postmaster")) return true;
  const CMIMEEntity* entity = mail.GetEntity();
  const auto return_path = entity ? entity->FindHeaderField("Return-Path") : std::nullopt;
  return return_path && return_path->find_first_not_of("<> \t\r\n") == return_path->npos;
}

}  // namespace

namespace HMailLogic {

void ForwardReceivedMails(uint32_t user_id, std::span<const uint32_t> mail_ids) {
  if (mail_ids.empty()) return;
  const HGeneralSystem::ActingUser acting(GetCurrentGeneralSystem(), user_id);
  if (!GetCurrentLoginUser()) throw HServerException(kErrorInternal);
  const ForwardContext context = LoadForwardSettings();
  if (context.rules.empty()) return;
  CommitPersonalStore();
  for (const uint32_t id : mail_ids) {
    const int32_t code =
        Attempt([&] { ForwardMail(context, RequireClass<HMail>(GetElement(id))); });
    if (code != 0) WriteReceiveErrorLog(user_id, id, "AutoForward", code);
  }
}

ForwardContext LoadForwardSettings() {
  ForwardContext context;
  for (HListWalk rules(&GetAutoForwardRules()); HObject* rule = rules.Next();) {
    if (IsAutoForwardRuleValid(*rule))
      context.rules.push_back({filters::ReadRule(*rule), ListRecipients(*rule)});
  }
  context.accounts = LoadSendAccounts(mailer::Strictness::kLenient);
  context.send_limit = GetSendReceiveLimits().send;
  context.mailbox_limit = GetMailUserLimit(RequireLoginId());
  return context;
}

std::vector<HQXSendAccountItem> LoadSendAccounts(mailer::Strictness strictness) {
  std::vector<HQXSendAccountItem> items;
  for (HListWalk walk(&GetMailAccounts(RequireLoginUser())); HObject* account = walk.Next();) {
    const bool lacks_address = !HasValue(*account, mailer::kAddress);
    if (HasFlag(*account, mailer::kSuspend)) continue;
    if (lacks_address && strictness == mailer::Strictness::kLenient) continue;
    if (auto server = PrepareSmtpServer(*account, strictness)) {
      items.push_back({account->GetOID(), *std::move(server), BuildFromAddress(*account)});
    }
  }
  return items;
}

void ForwardMail(const ForwardContext& context, HMail& mail) {
  const std::vector<HString> lists = ChooseRecipients(context, mail);
  if (lists.empty() || IsDeliveryReport(mail)) return;
  const auto account = std::ranges::find(context.accounts, mail.GetProperty(kAccountId).GetDWord(),
                                         &HQXSendAccountItem::id);
  if (account == context.accounts.end()) throw HMailException(mailer::kErrorSmtpUnreachable);
  const Sender sender = {.account = *account,
                         .send_limit = context.send_limit,
                         .mailbox_limit = context.mailbox_limit,
                         .is_interactive = false};
  Letter letter = {.subject = GetForwardSubject(mail),
                   .body = BuildQuote(mail),
                   .attachments = ListAttachments(mail),
                   .answered_id = mail.GetOID(),
                   .icon_type = "forward"};
  for (const HString& recipients : lists) {
    letter.to = recipients;
    SendAndStoreMail(sender, letter);
  }
}

}  // namespace HMailLogic
