#include "apps/mail/accounts/mail_servers.h"
#include "apps/mail/accounts/older_settings.h"
#include "mail_site.h"
#include "server/stored.h"
#include "support/mail_servers.h"
#include "system/login_user.h"
#include "system/system_logic.h"

namespace {

class MailAccounts : public MailSite {
 protected:
  // What stands earlier in a form counts.
  std::string ServerForm(const std::string& changes = "") const {
    return changes + "&Name=office&POP3=localhost&POP3Port=" + servers.pop3s.ToString() +
           "&POP3Encryption=1&POP3EncryptionType=1&SMTP=localhost&SMTPPort=" +
           servers.smtp.ToString() + "&SMTPEncryptionType=1&SMTPAuth=1&SMTPType=1";
  }

  MailServers servers;
};

TEST_F(MailAccounts, AServerIsSavedOnlyWhenItAnswers) {
  const uint32_t id = Do([&] { return AddMailServer(Form(ServerForm())); });
  const std::pair<const char*, int32_t> cases[] = {
      {"", 14701},
      {"Name=b&SMTPPort=1", 1111},
      {"Name=b&SMTPPort=1&POPBeforeSMTP=1", 1111},
      {"Name=b&POP3Port=1", 1101},
      {"Name=b&POP3=not+a+name", 1122},
      {"Name=b&POP3=&SMTP=", 0},
  };
  for (const auto& [changes, error] : cases) {
    EXPECT_EQ(ErrorIn([&] { AddMailServer(Form(ServerForm(changes))); }), error) << changes;
  }
  EXPECT_EQ(ErrorIn([&] { ModifyMailServer(id, Form(ServerForm())); }), 0);
  site.Write("mailserver.ini", "[Black]\nSubnet=127.0.0.1/32:" + servers.pop3s.ToString() + "\n");
  EXPECT_EQ(ErrorIn([&] { ModifyMailServer(id, Form(ServerForm())); }), 1124);
}

TEST_F(MailAccounts, AnAccountIsSavedOnlyWhenItLogsInAndKeepsItsPasswordSealed) {
  const std::string usual = "&Mail=t@example.jp&Name=hanako&Password=himitsu&MailServerID=" +
                            std::to_string(Do([&] { return AddMailServer(Form(ServerForm())); }));
  EXPECT_FALSE(Do(IsMailAvailable));
  const uint32_t id = Do([&] { return AddMailAccount(user_id, Form(usual)); });
  EXPECT_TRUE(Do(IsMailAvailable));
  EXPECT_THAT(site.Read("xn5/data/plexon.odbx"), Not(HasSubstr("himitsu")));
  const std::string mask = Do([&] { return std::string(GetPasswordMask(0, id).View()); });
  EXPECT_EQ(mask, "---------------");

  const std::pair<std::string, int32_t> cases[] = {
      {"Password=" + mask + "&Code=" + mask, 0},
      {"Password=wrong", 11102},
      {"Password=wrong&Suspend=1", 11112},
      {"Password=" + std::string(65, 'x'), 10201},
      {"MailServerID=0", 10204},
      {"MailServerID=99999", 501},
      {"Leave=1&LeaveSpan=101", 10201},
      {"Name=&MailServerID=0&LeaveSpan=0", 0},
  };
  for (const auto& [changes, error] : cases) {
    EXPECT_EQ(ErrorIn([&] { ModifyMailAccount(user_id, id, Form(changes + usual)); }), error)
        << changes;
  }

  Do([&] {
    GetConfig().SetProperty("DenyModifyAccount", 1);
    SetAccountOptions(Form("Mail=other&Leave=1&LeaveSpan=3&MailAccountID=" + std::to_string(id)));
    EXPECT_EQ(Text(GetLoginMailAccount(id), "Mail") + Text(GetLoginMailAccount(id), "LeaveSpan"),
              "t@example.jp3");
  });
  const auto save_system = [&](const std::string& changes) {
    return ErrorIn([&] {
      SetAccountValues(*HSystemLogic::GetMailConfig(), Form(ServerForm(changes + usual)),
                       mail::AccountKind::kSystem);
    });
  };
  EXPECT_EQ(save_system("POPBeforeSMTP=1"), 0);
  EXPECT_EQ(save_system("SMTPAccount=1&SMTPName=hanako&SMTPPassword=wrong"), 11112);
}

TEST_F(MailSite, AnAccountHasOneDefaultSignatureUntilThatIsRemoved) {
  const uint32_t account = Do([] { return AddAccount(1, 1).GetOID(); });
  const uint32_t first = Do([] { return AddSignature("first", "1"); });
  const uint32_t second = Do([] { return AddSignature("second", "2"); });
  const auto after = [&](const std::function<void()>& change) {
    Do(change);
    return Do([&] {
      HObject* signature = AsTarget(&GetLoginMailAccount(account))->GetRelation("DefaultSignature");
      return signature ? Text(*signature, "Data") : "none";
    });
  };
  EXPECT_EQ(after([&] { SetDefaultSignature(account, first); }), "1");
  EXPECT_EQ(after([&] { SetDefaultSignature(account, second); }), "2");
  EXPECT_EQ(after([&] { RemoveSignature(first); }), "2");
  EXPECT_EQ(after([&] { ModifySignature(second, "second", "two"); }), "two");
  EXPECT_EQ(after([&] { SetDefaultSignature(account, 0); }), "none");
  EXPECT_EQ(after([&] { SetDefaultSignature(account, second); }), "two");
  EXPECT_EQ(after([&] { RemoveSignature(second); }), "none");
  EXPECT_EQ(ErrorIn([&] { ModifySignature(second, "second", "2"); }), 501);
}

TEST_F(MailSite, OlderSettingsAreConvertedOnceWithTheirPasswordsSealed) {
  const auto keep_older = [](uint32_t server_id) {
    HTarget& user = RequireLoginUser();
    user.SetProperty("Mail", "t@example.jp");
    HTarget& account = GetOrCreateChild(user, "MailAccount");
    account.SetProperty("MailServerID", server_id);
    account.SetProperty("Name", "taro");
    account.SetProperty("_Password", "clear");
    account.SetProperty("_SMTPPassword", SealSecret("sealed"));
    account.SetProperty("MailCheckInterval", 15);
    GetPersonalMail().SetProperty("Title", "Taro");
    AddMember(GetOrCreateList(GetPersonalMail(), "Signatures")).SetProperty("Data", "bye");
    GetOrCreateValues(GetPersonalMail(), "UIDs").Add("uid-1");
  };
  Do([&] { keep_older(9); });
  site.Post("hanako", [&] { keep_older(0); });
  for (int run = 0; run < 2; ++run) {
    for (const char* user : {"taro", "hanako"}) {
      site.Post(user, ConvertPersonalMailSettings);
      site.Get(user, [&] {
        EXPECT_EQ(GetLoginSignatures().GetCount(), 1);
        EXPECT_EQ(Text(GetPersonalMail(), "MailCheckInterval") + Text(GetPersonalMail(), "Title"),
                  "15");
        EXPECT_EQ(GetMailAccounts(RequireLoginUser()).GetCount(), user == std::string("taro"));
      });
    }
  }
  Do([] {
    HObject& account =
        GetLoginMailAccount(RequireLoginUser().GetProperty("OldMailAccountID").GetDWord());
    EXPECT_EQ(Text(account, "Title"), "Taro");
    EXPECT_NE(Text(account, "_Password"), "clear");
    EXPECT_EQ(OpenSecret(Text(account, "_Password")) + OpenSecret(Text(account, "_SMTPPassword")),
              "clearsealed");
    EXPECT_TRUE(AsVector(GetAccountState(account.GetOID()).GetObject("UIDs"))->Contains("uid-1"));
  });
}

}  // namespace
