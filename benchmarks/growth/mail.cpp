/*
 * Measures the inbox, the page of one mail and the receiving of new mail, against mail servers
 * that run beside the installation. Mailbox holds the account and numbers the mails; Import puts
 * them straight into the inbox, whereas Receive delivers them to the server and has the
 * application fetch them. One growth varies what is stored in the inbox, the other what was left
 * on the server.
 */
#include <stdexcept>

#include "apps/mail/accounts/accounts.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/folders.h"
#include "apps/mail/mailbox/mbox_files.h"
#include "apps/mail/receiving/pending_mails.h"
#include "growth.h"
#include "mailnet/mail_date.h"
#include "server/stored.h"
#include "support/mail_servers.h"
#include "system/login_user.h"
#include "system/secrets.h"

namespace {

constexpr int32_t kFirstSent = 1'600'000'000;
constexpr int32_t kBatch = 10000;

// The number sets both the date, a second later for each mail, and the Message-Id, so no two mails
// are alike.
std::string MakeMail(int32_t number) {
  const HString text = HString::Formatted(
      "Date: %s\r\nMessage-Id: <%d@example.jp>\r\nFrom: ken@example.jp\r\nSubject: order\r\n\r\n"
      "twelve pieces\r\n",
      FormatRfc822Date(kFirstSent + number), number);
  return std::string(text.View());
}

// Taro's account on a real server, and the mail that comes to it.
class Mailbox {
 public:
  Mailbox(Installation& site, bool leave) : site_(site) {
    // Members are initialized before this body, so the servers already have the port that
    // AddAccount stores.
    account_id_ = site.Post("taro", [&] { return AddAccount(leave); });
    // Only the closure is wanted, which brings its own login and new form numbers; the name
    // appears in no row.
    receive_ = PostForm(site, "taro", "", "p=mail/top&Receive=1").run;
  }

  // Answers the query of the last one's page.
  std::string Import(int32_t count) {
    return site_.Post("taro", [&] {
      uint32_t id = 0;
      // The count must be at least 1: otherwise id stays 0 and there is no last mail to look up.
      while (count-- > 0) {
        id = HMailLogic::ImportMboxMessage(account_id_, HMailLogic::GetInbox(), MakeMail(++sent_));
      }
      const HString time = HMailLogic::GetElementOrThrow(id).GetProperty("CTime").GetString();
      return "p=mail/read&ETS=" + Encode(time.GetText()) + "&EID=" + std::to_string(id);
    });
  }

  void Receive(int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
      // Counted up in its own statement, because both arguments below need the new number and
      // their order of evaluation is not fixed.
      ++sent_;
      servers_.Deliver(std::to_string(sent_), MakeMail(sent_));
    }
    // One request must fetch everything just delivered, so callers pass no more than
    // kMostMailsInRun.
    receive_();
    received_ += count;
    const auto count_unread = [] {
      return HMailLogic::GetInbox().GetProperty("UnreadCount").GetLong();
    };
    // Imported mails are not in received_, so this holds only as long as they do not count as
    // unread.
    if (site_.Post("taro", count_unread) != received_) throw std::runtime_error("mail is missing");
  }

 private:
  uint32_t AddAccount(bool leave) const {
    HTarget& server = AddMember(HMailLogic::GetMailServers());
    server.SetProperty(mailer::kPop3Host, "127.0.0.1");
    server.SetProperty(mailer::kPop3Port, uint16_t{servers_.pop3});
    HObject& account =
        HMailLogic::GetLoginMailAccount(HMailLogic::CreateMailAccount(RequireLoginId()));
    account.SetProperty(mailer::kAddress, "taro@example.jp");
    account.SetProperty(mailer::kServerId, server.GetOID());
    account.SetProperty(mailer::kLoginName, "hanako");
    account.SetProperty(mailer::kPassword, SealSecret("himitsu"));
    account.SetProperty("Leave", leave);
    return account.GetOID();
  }

  Installation& site_;
  MailServers servers_;
  uint32_t account_id_ = 0;
  // The number of the last mail made, shared by Import and Receive so that neither repeats one of
  // the other's.
  int32_t sent_ = 0;
  int32_t received_ = 0;
  std::function<void()> receive_;
};

// So many mails lie in the inbox.
std::vector<Figure> PrepareStored(Installation& site, int32_t count) {
  // Shared with the closure of the figure, which keeps the account's servers alive after this
  // function returns.
  const auto mailbox = std::make_shared<Mailbox>(site, false);
  std::string last;
  // 200,000 mails go in as 20 batches; only the query from the last batch is kept.
  for (; count > 0; count -= kBatch) last = mailbox->Import(std::min(count, kBatch));
  return {GetPage(site, "taro", "inbox", "p=mail/folder&FID=Inbox", "order"),
          GetPage(site, "taro", "one mail", last, "twelve"),
          {"receiving 100", [=] { mailbox->Receive(mail::kMostMailsInRun); }}};
}

// So many were received and left on the server, which lists them all in each run.
std::vector<Figure> PrepareLeft(Installation& site, int32_t count) {
  const auto mailbox = std::make_shared<Mailbox>(site, true);
  // Goes by whole runs, so a count that is not a multiple of kMostMailsInRun is rounded up.
  for (; count > 0; count -= mail::kMostMailsInRun) mailbox->Receive(mail::kMostMailsInRun);
  return {{"receiving one", [=] { mailbox->Receive(1); }, true}};
}

// The second growth is registered only because AddGrowth returns true for the first.
const bool kAdded = AddGrowth({"mail", 200, 200000, PrepareStored}) &&
                    AddGrowth({"mail-left-on-server", 200, 10000, PrepareLeft});

}  // namespace
