#include "system/smart_logic.h"

#include <gtest/gtest.h>

#include <fstream>

#include "phone_system.h"
#include "platform/clock.h"
#include "platform/file_system.h"
#include "server/arguments.h"
#include "server/login_tokens.h"

namespace {

using SmartLogicTest = PhoneSystemTest;

TEST_F(SmartLogicTest, AnAccountBelongsToOneUser) {
  const auto set = [this](SmartLogic::Account account) {
    return GetError([&] { SmartLogic::SetMobileAccount(taro_->GetOID(), account); });
  };
  const HString hash = GetHash(taro_);
  EXPECT_EQ(set({.name = "hana"}), 16501);
  EXPECT_EQ(set({.name = "taro", .mail = "a@x", .mail_retype = "b@x"}), 16503);
  EXPECT_EQ(set({.name = "taro", .password = "secret-new", .password_retype = "secret-new"}),
            10202);
  EXPECT_EQ(GetHash(taro_), hash);

  EXPECT_EQ(set({.name = "Taro", .mail = "a@x", .mail_retype = "a@x", .forbid = true}), 0);
  EXPECT_EQ(SmartLogic::FindUserByMobileAccount("taro"), nullptr);
  EXPECT_EQ(SmartLogic::GetUserMobileMail(taro_).GetString(), "a@x");
  EXPECT_TRUE(SmartLogic::IsUserForbidden(taro_->GetOID()));

  HCGIArgs::GetInstance().SetValue("Current", "secret-1");
  EXPECT_EQ(set({.name = "Taro", .password = "secret-new", .password_retype = "secret-new"}), 0);
  EXPECT_NE(GetHash(taro_), hash);
  EXPECT_FALSE(SmartLogic::IsUserForbidden(taro_->GetOID()));
  EXPECT_EQ(GetError([] { SmartLogic::GetUserSettingsById(99999); }), 501);
}

TEST_F(SmartLogicTest, APasswordThatIsTooShortIsNotStored) {
  HObject* rules = server_->GetSystem().GetObject("Config")->GetObject("PasswordConstraint");
  rules->SetPropertyLong("MinLength", 4);
  const HString hash = GetHash(taro_);
  const SmartLogic::Account account = {
      .name = "taro", .password = "abc", .password_retype = "abc", .skip_current = true};
  EXPECT_EQ(GetError([&] { SmartLogic::SetMobileAccount(taro_->GetOID(), account); }), 14144);
  EXPECT_EQ(GetHash(taro_), hash);
}

TEST_F(SmartLogicTest, ForbidsTheListedUsersAndThoseWithoutSettings) {
  SmartLogic::SetForbiddenUsers({hana_->GetOID(), 99999});
  EXPECT_TRUE(SmartLogic::IsUserForbidden(hana_->GetOID()));
  EXPECT_FALSE(SmartLogic::IsUserForbidden(taro_->GetOID()));
  SmartLogic::SetForbiddenUsers({});
  EXPECT_FALSE(SmartLogic::IsUserForbidden(hana_->GetOID()));
  hana_->RemoveObject("Smart");
  EXPECT_TRUE(SmartLogic::IsUserForbidden(hana_->GetOID()));
}

TEST_F(SmartLogicTest, ModulesNeedTheirMarkerAndTheirSwitch) {
  EXPECT_TRUE(HQXModules::IsModuleAvailable("Basic"));
  std::filesystem::remove(directory_ / "xn5/module/Mail");
  EXPECT_FALSE(HQXModules::IsModuleAvailable("Mail"));
  SmartLogic::SetSetting("Basic", 0);
  EXPECT_FALSE(HQXModules::IsModuleAvailable("Basic"));

  SmartLogic::SetApplicationFlags({"mail", "ToDo"});
  EXPECT_EQ(SmartLogic::GetSetting("Mail"), 1);
  EXPECT_EQ(SmartLogic::GetSetting("Schedule"), 0);
  EXPECT_TRUE(SmartLogic::IsRavikAppAvailable("Message"));
  SmartLogic::SetRavikAvailApp({"Mail"});
  EXPECT_FALSE(SmartLogic::IsRavikAppAvailable("Message"));
  EXPECT_TRUE(SmartLogic::IsRavikAppAvailable("Notification"));
}

TEST_F(SmartLogicTest, NowAndThenARequestClearsAwayExpiredTokens) {
  SmartLogic::SetAutoLoginExpirationDays(30);
  const auto add_token = [this](int days) {
    const HString token = NewLoginTokenId();
    GetTokenStore().WriteToken(token, taro_->GetOID());
    const std::string path = (directory_ / "xn5/token/") + token.GetText();
    const int64_t time = platform::Now().seconds - days * 86400;
    platform::SetTimes(path, time, time);
    return path;
  };
  const std::string expired = add_token(31), living = add_token(29);
  HMobileSystem& system = server_->GetSystem();
  system.LoginByUserId(taro_->GetOID());
  system.InitLogin();
  for (int i = 0; i < 30000 && platform::IsFile(expired); ++i) system.PurgeExpiredLoginTokens();
  EXPECT_FALSE(platform::IsFile(expired));
  EXPECT_TRUE(platform::IsFile(living));
}

TEST_F(SmartLogicTest, LoginAddressesLeadToTheProgram) {
  HString url;
  EXPECT_EQ(GetError([&] { SmartLogic::GetLoginURL(taro_, url, true); }), 16506);
  for (const char* wrong : {"ftp://x/mobigate.exe", "https://x/other.exe", "mobigate.exe"}) {
    EXPECT_EQ(GetError([wrong] { SmartLogic::SetAccessURL(wrong); }), 16504) << wrong;
  }
  SmartLogic::SetAccessURL("https://x/mobigate.exe?a=1&p=i");
  ASSERT_TRUE(SmartLogic::GetLoginURL(taro_, url));
  EXPECT_TRUE(url.View().starts_with("https://x/mobigate.exe?sa=")) << url;
  HObject* command = server_->GetSystem().GetObject("Command");
  const HValue parameter = url.MidFrom(url.Find("sa=") + 3);
  EXPECT_EQ(command->CallMethod("GetMobileAccount", {parameter}).GetString(), "taro");
  EXPECT_TRUE(command->CallMethod("GetMobileAccount", {"damaged"}).IsEmpty());
}

TEST_F(SmartLogicTest, ClientSettingsHoldWhatWasTypedAsText) {
  SmartLogic::SetBasicAuthID("100%s&\"");
  HString file;
  ASSERT_TRUE(SmartLogic::BuildClientSettings("ta\"ro", file));
  EXPECT_EQ(file,
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
            "<ravik_setting>\n"
            "  <connection\n"
            "    type=\"Direct\"\n"
            "    url=\"http://phone.example/cgi/mobigate.exe\"\n"
            "    verify_server_certificate=\"true\"\n"
            "    basic_authentication_id=\"100%s&amp;&quot;\"\n"
            "    login_id=\"ta&quot;ro\">\n"
            "  </connection>\n"
            "</ravik_setting>\n");
}

TEST_F(SmartLogicTest, MailAddressesBecomeLinksForThoseWhoseMailIsHere) {
  HMobileSystem& system = server_->GetSystem();
  HString link;
  EXPECT_FALSE(system.FormatMailAddressLink("a@x", link));  // no session, so nothing is decided yet
  HCGIArgs::GetInstance().SetValue("a", "0123");
  system.SetActingUser(taro_->GetOID());
  std::ofstream(directory_ / "xn5/module/Mail");
  ASSERT_TRUE(system.FormatMailAddressLink("a+<b>@x", link));
  EXPECT_EQ(link, "<a href=\"mobigate.exe?a=0123&p=wmSD&text=a%2B%3Cb%3E%40x\">a+&lt;b&gt;@x</a>");
}

}  // namespace
