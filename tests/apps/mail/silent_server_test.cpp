#include <poll.h>

#include "apps/files/new_files.h"
#include "apps/mail/receiving/auto_receive.h"
#include "apps/mail/receiving/new_mail_check.h"
#include "apps/mailer/system_mail.h"
#include "mail_site.h"
#include "platform/clock.h"
#include "server/uploads.h"
#include "support/local_servers.h"
#include "support/phone.h"
#include "support/processes.h"
#include "system/login_user.h"
#include "system/system_logic.h"

namespace {

// Taro's servers take a connection and say nothing, until hanako has stored something.
class SilentServer : public MailSite {
 protected:
  SilentServer() {
    const sockaddr_in address = GetLoopbackAddress(port_);
    EXPECT_EQ(bind(listener_, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    listen(listener_, 5);
    Do([&] {
      form = "To=a@example.jp&MailAccountID=" + std::to_string(AddAccount(port_, port_).GetOID()) +
             "&AttachedFileIDs=" + std::to_string(ShareFile("first"));
      HObject& settings = *HSystemLogic::GetMailConfig();
      settings.SetProperty("SMTP", "127.0.0.1");
      settings.SetProperty("SMTPPort", uint16_t{port_});
    });
  }
  ~SilentServer() override { close(listener_); }

  static uint32_t ShareFile(const char* name) {
    AddUpload("File", name, "bytes");
    return CabinetAddUploadedFile({}, HMultiPart::GetInstance().Require("File"), 0);
  }

  // A store that the request held would fail her with 102.
  void ExpectOthersToWriteDuring(const std::function<void()>& request) const {
    EXPECT_TRUE(RunInParallel(2, [&](int index) {
      if (index == 0) return request();
      ASSERT_TRUE(HasCaller(60'000));
      const int connection = accept(listener_, nullptr, nullptr);
      const auto write = [] { RequireLoginUser().SetProperty("Tel", "110"), ShareFile("second"); };
      EXPECT_EQ(ErrorOf([&] { site.Post("hanako", write); }), 0);
      pollfd hung_up = {connection, POLLRDHUP, 0};
      EXPECT_EQ(poll(&hung_up, 1, 0), 0) << "the request has given up first";
      close(connection);
    }));
  }
  bool HasCaller(int milliseconds) const {
    pollfd waiting = {listener_, POLLIN, 0};
    return poll(&waiting, 1, milliseconds) == 1;
  }
  int HangUpOnCallers() const {
    int count = 0;
    for (; HasCaller(0); ++count) close(accept(listener_, nullptr, nullptr));
    return count;
  }
  void SendTwoSystemMails() const {
    Do([] {
      ShareFile("third");
      for (int i = 0; i < 2; ++i) {
        SendSystemMail(*PrepareSystemSmtpServer(), {.from = "a@example.jp", .to = "b@example.jp"});
      }
    });
  }
  void AddSecondAccount() const {
    Do([&] { AddAccount(port_, port_); });
  }

  std::string form;

 private:
  ReservedPort port_;
  int listener_ = socket(AF_INET, SOCK_STREAM, 0);
};

TEST_F(SilentServer, KeepsNobodyOutWhileMailIsSent) {
  ExpectOthersToWriteDuring([&] { EXPECT_EQ(ErrorOf([&] { Command("Send", form); }), 1113); });
}

TEST_F(SilentServer, KeepsNobodyOutDuringPopBeforeSmtp) {
  Do([] { GetMailServers().GetHead()->SetProperty("POPBeforeSMTP", 1); });
  ExpectOthersToWriteDuring([&] { EXPECT_EQ(ErrorOf([&] { Command("Send", form); }), 1113); });
}

TEST_F(SilentServer, KeepsNobodyOutWhileMailIsReceivedAndIsNotAskedTwice) {
  AddSecondAccount();
  ExpectOthersToWriteDuring([&] { EXPECT_EQ(ErrorOf([&] { Command("Receive"); }), 1103); });
  EXPECT_EQ(HangUpOnCallers(), 0);
}

TEST_F(SilentServer, KeepsNobodyOutDuringTheCheckAfterALogIn) {
  ExpectOthersToWriteDuring([&] { EXPECT_TRUE(Phone(site).LogIn("taro").Shows("メニュー")); });
}

TEST_F(SilentServer, HoldsTheJobThatReceivesForAllOnceForHalfAMinute) {
  const uint16_t port = Do([] {
    return static_cast<uint16_t>(GetMailServers().GetHead()->GetProperty("POP3Port").GetLong());
  });
  site.Post("hanako", [&] { GetInbox(), AddAccount(port, port); });
  Do([] { GetInbox(); });
  const int64_t start = platform::MonotonicNanoseconds();
  site.Job([] {
    AutoReceiveAll();
    const auto forward = [] { SendSmtpMessage(*PrepareSystemSmtpServer(), {}, 0); };
    EXPECT_EQ(ErrorOf(forward), 1113);
  });
  EXPECT_LT((platform::MonotonicNanoseconds() - start) / 1'000'000'000, 50);
  EXPECT_EQ(HangUpOnCallers(), 1);
  EXPECT_THAT(site.Read("errorlog.txt"), testing::ContainsRegex("=1103.*\n.*=1103"));
}

TEST_F(SilentServer, HoldsTheCheckForTenSecondsHoweverManyAccountsItHas) {
  AddSecondAccount();
  const int64_t start = platform::MonotonicNanoseconds();
  EXPECT_EQ(Do([] { return CheckNewMails(mail::CheckWhen::kNow, 0); }), 0);
  const int64_t seconds = (platform::MonotonicNanoseconds() - start) / 1'000'000'000;
  EXPECT_THAT(seconds, testing::AllOf(testing::Ge(9), testing::Lt(19)));
  EXPECT_EQ(HangUpOnCallers(), 1);
}

TEST_F(SilentServer, KeepsNobodyOutWhileSystemMailLeavesAndIsNotAskedTwice) {
  ExpectOthersToWriteDuring([&] { SendTwoSystemMails(); });
  EXPECT_EQ(HangUpOnCallers(), 0);
  EXPECT_THAT(site.Read("errorlog.txt"), testing::ContainsRegex("=1113.*\n.*=1113"));
}

TEST_F(SilentServer, IsNotAskedTwiceAfterItsSilenceInATlsHandshake) {
  Do([] { HSystemLogic::GetMailConfig()->SetProperty("SMTPEncryptionType", 1); });
  ExpectOthersToWriteDuring([&] { SendTwoSystemMails(); });
  EXPECT_EQ(HangUpOnCallers(), 0);
}

}  // namespace
