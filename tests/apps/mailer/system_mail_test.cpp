/*
 * Sends mail through the system mail code to local test servers and checks what arrives. A test
 * stores its mail settings in a test installation, queues mails inside a request, and afterwards
 * reads the files that the sink server wrote or the installation's error log. The order matters
 * throughout: settings have to be stored before a mail is queued, and a queued mail leaves only
 * with a commit. The last two tests send nothing and cover the choice of notification addresses
 * and links and the list of refused mail servers.
 */
#include "apps/mailer/system_mail.h"

#include <gmock/gmock.h>

#include "apps/mailer/blacklist.h"
#include "apps/mailer/outbox.h"
#include "apps/mailer/settings.h"
#include "apps/mailer/unreached/phone_mails.h"
#include "apps/objects/users.h"
#include "mailnet/mime_entity.h"
#include "server/arguments.h"
#include "server/stored.h"
#include "support/installation.h"
#include "support/mail_servers.h"
#include "system/data_system.h"
#include "system/login_user.h"
#include "system/secrets.h"
#include "system/smart_logic.h"
#include "system/system_logic.h"

namespace {

using testing::HasSubstr;
using testing::Not;

HObject& GetSettings() { return *HSystemLogic::GetMailConfig(); }

class SystemMail : public testing::Test {
 protected:
  // The members are built before this body runs, so the port of the sink is known by the time the
  // settings are stored.
  SystemMail() {
    site.Post("", [&] {
      GetSettings().SetProperty("Mail", "system@example.jp");
      GetSettings().SetProperty("SMTP", "127.0.0.1");
      GetSettings().SetProperty("SMTPPort", uint16_t{servers.sink});
    });
  }

  // Recipients go into bcc, so they belong to the envelope alone and must not turn up in the
  // mail's text. One string may name several, separated by commas; an empty one makes the call
  // return false.
  static bool Queue(const char* to) {
    return HMailLogic::SendSystemMail(*HMailLogic::PrepareSystemSmtpServer(),
                                      {.from = mailer::GetSystemSender(),
                                       .bcc = to,
                                       .subject = "会議のお知らせ",
                                       .body = "十時からです。\r\n"});
  }
  // The result of the read is dropped on purpose: a file that is not there leaves the text empty,
  // and the tests take "" to mean that nothing has been sent.
  std::string ReadSent(const std::string& name) const {
    std::string text;
    platform::ReadWholeFile(servers.directory / ("sink/" + name), text);
    return text;
  }

  MailServers servers;
  Installation site{ListUsers({"taro", "hanako"})};
};

TEST_F(SystemMail, LeavesAfterTheCommitAndNeverOfARequestThatFails) {
  // The mail is queued before the request fails, so it has to vanish with the request. The file
  // 1.eml, still absent inside the next request, is the proof.
  const auto failing = [&] {
    Queue("lost@example.jp");
    throw HServerException(501);
  };
  EXPECT_EQ(ErrorOf([&] { site.Post("taro", failing); }), 501);
  site.Post("taro", [&] {
    Queue("a@example.jp, b@example.jp");
    EXPECT_EQ(ReadSent("1.eml"), "");
    // The commit in the middle of the request releases what was queued up to here. The mail queued
    // after it waits for the end of the request and becomes number 2.
    GetDBDataSystem().CommitAndClose();
    EXPECT_NE(ReadSent("1.eml"), "");
    Queue("c@example.jp");
  });
  // Two addresses in one call make one mail with two recipients, not two mails.
  EXPECT_THAT(ReadSent("1.json"), HasSubstr(R"(["a@example.jp", "b@example.jp"])"));
  EXPECT_THAT(ReadSent("2.json"), HasSubstr("c@example.jp"));

  CMIMEEntity mail;
  mail.Load(ReadSent("1.eml"));
  EXPECT_EQ(mail.GetHeader("Subject"), "会議のお知らせ");
  EXPECT_EQ(mail.GetHeaderParameter("Content-Type", "charset"), "ISO-2022-JP");
  EXPECT_THAT(ReadSent("1.eml"), Not(HasSubstr("a@example.jp")));
}

TEST_F(SystemMail, ARefusalIsLoggedAndCostsNeitherTheChangeNorTheOtherMails) {
  mailer::SendFailure told;
  site.Post("taro", [&] {
    // This change shares the request with mails that fail, and must be stored all the same. The
    // callback below reads it back to show that it is still there when the failure is reported.
    RequireLoginUser().SetProperty("Tel", "110");
    EXPECT_FALSE(Queue(""));
    mailer::QueueMail(*HMailLogic::PrepareSystemSmtpServer(),
                      mailer::BuildSystemMail({.from = "a@example.jp", .to = "nobody@example.jp"}),
                      [&](const mailer::SendFailure& failure) {
                        told = failure;
                        EXPECT_EQ(RequireLoginUser().GetProperty("Tel"), HValue("110"));
                      });
    Queue("hangup@example.jp");
    // The refused address stands between two good ones, so the server has to be asked about each
    // and the mail still sent to the rest.
    Queue("next@example.jp, nobody@example.jp, last@example.jp");
  });
  EXPECT_EQ(told.error, kSmtpMailboxRefused);
  EXPECT_THAT(site.Read("errorlog.txt"),
              HasSubstr("ErrorCode=1115, Reply=nobody@example.jp: 550 No such user"));
  EXPECT_THAT(site.Read("errorlog.txt"), HasSubstr("ErrorCode=14703"));
  // The file has number 1 because none of the mails queued before was accepted.
  EXPECT_THAT(ReadSent("1.json"), HasSubstr(R"(["next@example.jp", "last@example.jp"])"));
}

TEST_F(SystemMail, TheLogTellsWhyACertificateIsRefused) {
  site.Post("taro", [&] {
    // Encryption from the start needs the other port of the test servers. Queueing raises no error
    // here; the reason for the refusal is found only in the log, with host and port.
    GetSettings().SetProperty("SMTPPort", uint16_t{servers.smtps});
    GetSettings().SetProperty("SMTPEncryptionType", int32_t{kEncryptFromStart});
    Queue("a@example.jp");
  });
  EXPECT_THAT(site.Read("errorlog.txt"),
              HasSubstr("certificate of 127.0.0.1:" + servers.smtps.ToString() + " refused: "));
}

TEST_F(SystemMail, LogsInToPop3FirstWhereTheSettingsAsk) {
  const auto send_with = [&](const char* password) {
    site.Post("taro", [&] {
      GetSettings().SetProperty("POPBeforeSMTP", 1);
      // In the first call no POP3 host is stored yet, so the settings count as incomplete although
      // SMTP is set. The second call finds the host that the first one left, and both sides are
      // true.
      EXPECT_EQ(HMailLogic::IsSystemMailConfigured(), !GetSettings().GetProperty("POP3").IsEmpty());
      GetSettings().SetProperty("POP3", "127.0.0.1");
      GetSettings().SetProperty("POP3Port", uint16_t{servers.pop3});
      GetSettings().SetProperty("Name", "hanako");
      GetSettings().SetProperty("_Password", SealSecret(password));
      Queue("a@example.jp");
    });
    // After the wrong password the sink has received nothing, so 1.eml can only come from the
    // second call.
    return !ReadSent("1.eml").empty();
  };
  EXPECT_FALSE(send_with("wrong"));
  EXPECT_THAT(site.Read("errorlog.txt"), HasSubstr("ErrorCode=1113"));
  EXPECT_TRUE(send_with("himitsu"));
}

TEST_F(SystemMail, TheMailsForPhonesLeaveAtOnceAndRaiseTheirErrors) {
  site.Configure("Server", "URL", "https://phone.example.jp/");
  const uint32_t ids[] = {site.GetUserId("taro"), site.GetUserId("hanako")};
  site.Post("", [&] {
    GetSettings().SetProperty("AvailableRAVIKConfig", 1);
    GetSettings().SetProperty("AvailableVURL", 1);
    // Only taro gets a phone address; hanako stays without one.
    SmartLogic::GetUserSettingsById(ids[0])->SetProperty("Mail", "taro@phone.example");
    SmartLogic::SetAccessURL("https://phone.example.jp/mobigate.exe");
  });
  // The call for both users ends in an error, yet 1.eml below holds taro's mail. These mails do
  // not wait for the commit, so a failing request cannot take them back.
  EXPECT_EQ(ErrorOf([&] { site.Post("taro", [&] { mailer::SendClientSetupMail(ids); }); }), 16505);
  // The pair covers the first id alone, which is taro's, so this call succeeds. The next one fails
  // because nobody is logged in.
  site.Post("taro", [&] { mailer::SendLoginURLMail({ids, 1}); });
  EXPECT_EQ(ErrorOf([&] { site.Post("", [&] { mailer::SendLoginURLMail(ids); }); }), 10102);

  CMIMEEntity setup;
  setup.Load(ReadSent("1.eml"));
  ASSERT_EQ(setup.GetParts().size(), 2u);
  std::string instructions, file;
  setup.GetParts()[0].GetDecodedBody(instructions);
  setup.GetParts()[1].GetRawBody(file);
  EXPECT_THAT(instructions, HasSubstr("「taro.raviksetting」"));
  EXPECT_THAT(file, HasSubstr("login_id=\"taro\""));
  EXPECT_THAT(ReadSent("2.eml"), HasSubstr("https://phone.example.jp/mobigate.exe?sa="));
}

TEST(NotifyMail, GoesWhereTheUserWantsItWithLinksThatFit) {
  using mailer::Access;
  const Installation site(ListUsers({"taro"}));
  site.Post("taro", [] {
    HTarget& user = RequireLoginUser();
    user.SetProperty("Mail", "desk@example.jp");
    SmartLogic::GetUserSettings(&user)->SetProperty("Mail", "phone@example.jp");
    HTarget& wishes = GetOrCreateChild(user, "Wishes");
    // Resolves afresh at each call, so every check below shows the effect of the change just
    // before it.
    const auto resolve = [&] {
      return HMailLogic::ResolveNotifyAddress(wishes, user, mailer::kMemoForward);
    };
    EXPECT_EQ(resolve().address, "");
    wishes.SetProperty("MemoForward", 1);
    EXPECT_EQ(resolve().address, "desk@example.jp");
    SetNotifySmart(user, true);
    EXPECT_TRUE(resolve().is_phone && resolve().address == "phone@example.jp");
    // The type "other" wins over the switch to the phone, which is still on.
    wishes.SetProperty("MemoForwardType", "other");
    wishes.SetProperty("MemoForwardAddress", "home@example.jp");
    EXPECT_TRUE(!resolve().is_phone && resolve().address == "home@example.jp");

    // What the request says of the host may be a stranger's word.
    for (const Access access : {Access::kInside, Access::kOutside}) {
      EXPECT_EQ(HMailLogic::BuildAccessUrl("?p=x", access), "");
    }
    GetSettings().SetProperty("URL", "http://in.example/cgi/desk.exe?a=1");
    GetSettings().SetProperty("RemoteURL", "https://out.example");
    SmartLogic::SetAccessURL("https://m.example/mobigate.exe");
    // Only the directory of the stored URL is kept: desk.exe?a=1 falls away, and the program's
    // name comes from the access URL, even where the link names another.
    EXPECT_EQ(HMailLogic::BuildAccessUrl("desk.exe?p=x&n=1", Access::kInside),
              "http://in.example/cgi/mobigate.exe?p=x&n=1");
    EXPECT_EQ(HMailLogic::BuildAccessUrl("?p=x", Access::kOutside),
              "https://out.example/mobigate.exe?p=x");
    // With a user's id the link starts from the phone's URL and carries a sa value first. The
    // link's own "?" then has to become "&", or the query would have two.
    EXPECT_THAT(HMailLogic::BuildAccessUrl("?p=x", Access::kInside, user.GetOID()).GetText(),
                testing::MatchesRegex("https://m.example/mobigate.exe\\?sa=[^?]+&p=x"));
  });
  site.Configure("Server", "URL", "https://server.example/cgi/");
  site.Post("", [&] {
    // Without an access URL the server's configured URL takes its place.
    SmartLogic::SetAccessURL("");
    const uint32_t id = site.GetUserId("taro");
    EXPECT_THAT(HMailLogic::BuildAccessUrl("?p=x", Access::kInside, id).GetText(),
                testing::StartsWith("https://server.example/cgi/mobigate.exe?sa="));
  });
}

TEST(MailServerBlacklist, RefusesListedNetworksAndPassesOverWhatItCannotRead) {
  const Installation site;
  const auto allows = [&](const char* host, uint16_t port) {
    return site.Get("", [&] { return HMailLogic::IsMailServerAllowed(host, port); });
  };
  // No list has been written yet, so even a name that cannot be resolved passes. Once there is a
  // list, such a name is refused, as the last case shows.
  EXPECT_TRUE(allows("not a name", 110));
  const struct {
    const char* subnets;
    const char* host;
    uint16_t port;
    bool allowed;
  } cases[] = {
      {"192.168.0.0/16:110", "192.168.3.4", 110, false},
      {"192.168.0.0/16:110", "192.168.3.4", 995, true},
      {"192.168.0.0/16:110", "192.169.0.1", 110, true},
      {"10.9.9.9/32 , 127.0.0.0 / 8", "localhost", 25, false},
      {"127.0.0.0/8", "::ffff:127.0.0.1", 25, false},
      {"127.0.0.0/8", "2130706433", 25, false},
      {"127.0.0.0/8", "0.0.0.0", 25, false},
      {"127.0.0.0/8", "::1", 25, false},
      {"10.0.0.0/0", "203.0.113.1", 25, false},
      {"10.0.0.1/33,10.0.0.1:25/8,10.0.0.1,10.0.0.1/,10.0.0.1/8:,10.0.0.1/x", "10.0.0.1", 25, true},
      {"10.0.0.0/8", "not a name", 110, false},
  };
  for (const auto& [subnets, host, port, allowed] : cases) {
    site.Write("mailserver.ini", std::string("[Black]\nSubnet=") + subnets + "\n");
    EXPECT_EQ(allows(host, port), allowed) << subnets << " " << host;
  }
}

}  // namespace
