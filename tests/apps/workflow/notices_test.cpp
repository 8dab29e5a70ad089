#include "apps/workflow/works/notices.h"

#include "apps/mailer/servers.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/history/notice_history.h"
#include "apps/notify/notifications/reading.h"
#include "foundation/exception.h"
#include "office.h"
#include "support/mail_servers.h"
#include "system/system_logic.h"

namespace {

using Notices = WorkFlowTest;

TEST_F(Notices, StayWhileTheWorkWaitsAndEnterTheHistoryWithTheAction) {
  const uint32_t work = Send(MakeForm(), "Subject=Toner");
  Phone bob(site_);
  EXPECT_TRUE(bob.LogIn("bob").Shows("未処理の申請"));
  bob.Get("p=workflow/view&WID=" + Text(work));
  EXPECT_TRUE(bob.Get("p=notify/list").Shows("Toner"));
  EXPECT_FALSE(bob.Get("p=notify/history").Shows("Toner"));

  Handle("bob", work, Action::kReject);
  EXPECT_FALSE(site_.Get("bob", [&] { return HasNotification("Workflow", work); }));
  site_.Get("bob",
            [] { EXPECT_EQ(GetMentionHistoryList().GetHead()->GetProperty("Result"), "Reject"); });
  const Answer history = bob.Get("p=notify/history");
  EXPECT_TRUE(history.Shows("却下") && history.Shows("workflow/view&amp;WID=" + Text(work)));
  EXPECT_TRUE(Phone(site_).LogIn("ann").Shows("結果が出た申請"));
}

TEST_F(Notices, OneMailForEachNewDeliveryLeadsToTheWork) {
  site_.Write("qx.ini", "[Server]\nURL=http://phone.example/\n");
  const MailServers servers;
  site_.Post("bob", [&] {
    HObject& config = *HSystemLogic::GetMailConfig();
    config.SetProperty("Mail", "system@phone.example");
    config.SetProperty(mailer::kSmtpHost, "127.0.0.1");
    config.SetProperty(mailer::kSmtpPort, static_cast<uint16_t>(servers.sink));
    WorkFlowSetForwardSettings(true, "Other", "bob@phone.example");
  });
  const uint32_t form = MakeForm({{Kind::kParallel, {"bob", "cay"}, true}});
  Compose("ann", "Subject=トナー&ID=" + Text(form), WorkFlowCreateWork);
  const auto send_and_fail = [] {
    WorkFlowSendWork();
    throw HServerException(10204);
  };
  EXPECT_EQ(ErrorOf([&] { Compose("ann", "", send_and_fail); }), 10204);
  const uint32_t work = Compose("ann", "", WorkFlowSendWork);
  Handle("cay", work, Action::kApprove);  // which delivers it to bob once more
  EXPECT_EQ(servers.directory.Read("sink/2.eml"), "");

  const std::string mail = RunProgram({kPython, "-c", R"(
import email, email.policy, sys
mail = email.message_from_binary_file(open(sys.argv[1], "rb"), policy=email.policy.default)
sys.stdout.buffer.write(f"{mail['To']} {mail['Subject']} {mail.get_content()}".encode()))",
                                       servers.directory / "sink/1.eml"});
  EXPECT_TRUE(mail.starts_with("bob@phone.example [未処理：決裁] トナー 次の申請が未処理です。"))
      << mail;
  const size_t query = mail.find('?') + 1;
  Phone bob(site_);
  bob.LogIn("bob");
  EXPECT_TRUE(
      bob.Get(mail.substr(query, mail.find_first_of("\r\n", query) - query)).Shows("決裁する"));
}

}  // namespace
