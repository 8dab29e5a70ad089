#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>

#include "installation.h"
#include "objectdb/model/target.h"
#include "platform/file_system.h"
#include "server/commit_queues.h"
#include "server/login_tokens.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class LoginTest : public testing::Test {
 protected:
  size_t CountSessions() const { return installation_.CountFiles("xn5/session"); }
  // What becomes of a request like this, from somebody who has not been here before.
  std::string TryPost(const std::string& form) const {
    return Browser(installation_).Post(form, WhoAmI);
  }

  BareInstallation installation_;
  Browser browser_{installation_};
};

TEST_F(LoginTest, LastsFromTheFormToTheLogout) {
  EXPECT_EQ(browser_.Get(WhoAmI), "nobody");
  EXPECT_EQ(browser_.Post(kAnn, WhoAmI), "Ann");
  EXPECT_EQ(browser_.Get(WhoAmI), "Ann");
  EXPECT_EQ(Browser(installation_).Get(WhoAmI), "nobody");
  EXPECT_EQ(browser_.Get(WhoAmI, "_Logout=1"), "nobody");
  EXPECT_EQ(browser_.Get(WhoAmI), "nobody");
  EXPECT_EQ(CountSessions(), 0U);
}

TEST_F(LoginTest, EveryLoginGetsASessionOfItsOwn) {
  browser_.Post(kAnn, WhoAmI);
  Browser thief = browser_;  // knows the session from before
  EXPECT_EQ(browser_.Post("_Login=1&_Name=Bob&Password=secret", WhoAmI), "Bob");
  EXPECT_EQ(thief.Get(WhoAmI), "nobody");
  EXPECT_EQ(CountSessions(), 1U);
}

TEST_F(LoginTest, FormsThatDoNotLogIn) {
  const struct {
    const char* form;
    const char* answer;
  } cases[] = {
      {"_Login=1&_Name=Ann&Password=wrong", "error 10101"},
      {"_Login=1&_Name=Ann&Password=", "error 10101"},
      {"_Login=1&_Name=Eve&Password=secret", "error 10101"},
      {"_Login=1&_Name=Ann&Password=secret&Change=1", "nobody"},
      {"_Login=1&_Name=Ann&Password=secret&_Change=1", "nobody"},
      {"_Update=1", "please log in"},
      {"_System=Login", "please log in"},
      {"_System=Admin", "error 10104"},
      {"_System=Job", "error 10104"},
      {"_System=Logn", "error 101"},
  };
  for (const auto& [form, answer] : cases) EXPECT_EQ(TryPost(form), answer) << form;
  // A password in an address ends up in logs.
  EXPECT_EQ(browser_.Get(WhoAmI, kAnn), "nobody");
  EXPECT_EQ(CountSessions(), 0U);
}

TEST_F(LoginTest, NoOtherSiteLogsItsVisitorIn) {
  for (auto [site, user] : {std::pair{"cross-site", "nobody"},
                            {"same-site", "nobody"},
                            {"same-origin", "Ann"},
                            {"none", "Ann"},
                            {"", "Ann"}}) {
    const std::string answer = installation_.Serve(
        {.method = "POST", .body = kAnn, .variables = {{"HTTP_SEC_FETCH_SITE", site}}}, WhoAmI);
    EXPECT_THAT(answer, testing::EndsWith(std::string("\r\n\r\n") + user)) << site;
  }
}

TEST_F(LoginTest, AFailedFormLeavesNobodyLoggedIn) {
  browser_.Post(kAnn, WhoAmI);
  EXPECT_EQ(browser_.Post("_Login=1&_Name=Bob&Password=wrong", WhoAmI), "error 10101");
  EXPECT_EQ(browser_.Post("_Update=1", WhoAmI), "Ann");
}

TEST_F(LoginTest, WhoeverMayNotLogInGetsNoSession) {
  browser_.Post(kAnn, WhoAmI);
  Browser(installation_).Post("", [] {
    FindUser("Ann")->SetProperty("Forbidden", 1);
    return HString();
  });
  EXPECT_EQ(browser_.Get(WhoAmI), "nobody");
  Browser other(installation_);
  EXPECT_EQ(other.Post(kAnn, WhoAmI), "error 16509");
  EXPECT_THAT(other.GetHead(), Not(HasSubstr("Set-Cookie")));
  EXPECT_EQ(CountSessions(), 1U);
  const std::string by_id = Browser(installation_).Get([] {
    const bool done = GetCurrentGeneralSystem().LoginByUserId(FindUser("Ann")->GetOID());
    return HString(done ? "in" : "out");
  });
  EXPECT_EQ(by_id, "out");
}

TEST_F(LoginTest, AKnownUserLogsInWithoutAPassword) {
  const auto log_in = [this](const char* name) {
    return browser_.Get([name] {
      HTarget* user = FindUser(name);
      const uint32_t id = user ? user->GetOID() : 4711;
      return GetCurrentGeneralSystem().LoginByUserId(id) ? WhoAmI() : HString("refused");
    });
  };
  EXPECT_EQ(log_in("Bob"), "Bob");
  EXPECT_EQ(browser_.Get(WhoAmI), "Bob");
  EXPECT_EQ(log_in("Eve"), "refused");
}

TEST_F(LoginTest, TheFrontServerIsToldWhoIsLoggedIn) {
  const auto show = [] {
    GetCurrentGeneralSystem().WriteLoginStateHeaders();
    GetCurrentGeneralSystem().WriteLoginStateHeaders();
    return HString::Formatted("%lu", GetCurrentLoginUser() ? GetCurrentLoginUser()->GetOID() : 0);
  };
  browser_.Get(show);
  EXPECT_THAT(browser_.GetHead(), AllOf(HasSubstr("X-TarvexLogin: 1\r\nX-Tarvex-Forward: 1\r\n"),
                                        Not(HasSubstr("X-Tarvex-User"))));
  const std::string id = browser_.Post(kAnn, show);
  EXPECT_THAT(browser_.GetHead(),
              AllOf(HasSubstr("X-Tarvex-User: " + id + "\r\nX-Tarvex-Forward: 1\r\n"),
                    Not(HasSubstr("X-TarvexLogin"))));
}

std::string ChangeTo(const char* password, const char* retype, const char* current) {
  return std::string("Password=") + password + "&Retype=" + retype + current;
}

HString Change() {
  return HString::Formatted("%ld", GetCurrentGeneralSystem().ChangePasswordForm("Password"));
}

TEST_F(LoginTest, PasswordFormsThatChangeNothing) {
  browser_.Post(kAnn, WhoAmI);
  const std::string long_password(65, 'x');
  const struct {
    std::string form;
    const char* answer;
  } cases[] = {
      {ChangeTo("new", "new", ""), "error 10202"},
      {ChangeTo("new", "new", "&Current="), "error 10202"},
      {ChangeTo("new", "new", "&Current=wrong"), "error 10202"},
      {ChangeTo("new", "old", "&Current=secret"), "error 10203"},
      {ChangeTo("new", "", "&Current=secret"), "error 10203"},
      {ChangeTo(long_password.c_str(), long_password.c_str(), "&Current=secret"), "error 10201"},
      {ChangeTo("secret", "secret", "&Current=secret"), "0"},
      {ChangeTo("", "", "&Current=secret"), "0"},
      {ChangeTo("***************", "---------------", "&Current=secret"), "0"},
      {ChangeTo("new", "new", "&Current=secret&Cancel=1"), "0"},
  };
  for (const auto& [form, answer] : cases) EXPECT_EQ(browser_.Post(form, Change), answer) << form;
  EXPECT_EQ(TryPost(kAnn), "Ann");
}

TEST_F(LoginTest, ANewPasswordEndsAllOtherLogins) {
  browser_.Post(kAnn, WhoAmI);
  Browser other(installation_);
  other.Post(kAnn, WhoAmI);
  Browser bob(installation_);
  bob.Post("_Login=1&_Name=Bob&Password=secret", WhoAmI);
  const HString token = NewLoginTokenId();
  const std::string made = bob.Get([token] {
    const bool done = GetTokenStore().WriteToken(token, FindUser("Ann")->GetOID()) &&
                      GetTokenStore().WriteToken(NewLoginTokenId(), FindUser("Bob")->GetOID());
    return HString(done ? "made" : "failed");
  });
  ASSERT_EQ(made, "made");

  EXPECT_EQ(browser_.Post(ChangeTo("new", "new", "&Current=secret"), Change), "1");
  EXPECT_EQ(browser_.Get(WhoAmI), "Ann");
  EXPECT_EQ(other.Get(WhoAmI), "nobody");
  EXPECT_EQ(bob.Get(WhoAmI), "Bob");
  EXPECT_FALSE(installation_.Has("xn5/token/" + std::string(token.View())));
  EXPECT_EQ(installation_.CountFiles("xn5/token"), 1U);
  EXPECT_EQ(TryPost(kAnn), "error 10101");
  EXPECT_EQ(TryPost("_Login=1&_Name=Ann&Password=new"), "Ann");
}

TEST_F(LoginTest, ANewPasswordEndsLoginsAlsoWhenItsRequestIsKilled) {
  browser_.Post(kAnn, WhoAmI);
  const HString token = NewLoginTokenId();
  browser_.Get([token] {
    return HString(GetTokenStore().WriteToken(token, GetCurrentLoginUser()->GetOID()) ? "" : "?");
  });
  const auto change_and_die = [] {
    GetCommitQueues().push_back({.committed = [] { std::raise(SIGKILL); }});
    return Change();
  };
  browser_.Post(ChangeTo("new", "new", "&Current=secret"), change_and_die);
  // What is left is revoked at the end of the next request, which gives a token of its own.
  const HString later = NewLoginTokenId();
  EXPECT_EQ(Browser(installation_)
                .Post("_Login=1&_Name=Ann&Password=new",
                      [later] {
                        GetTokenStore().WriteToken(later, GetCurrentLoginUser()->GetOID());
                        return WhoAmI();
                      }),
            "Ann");
  EXPECT_FALSE(installation_.Has("xn5/token/" + std::string(token.View())));
  EXPECT_TRUE(installation_.Has("xn5/token/" + std::string(later.View())));
}

TEST_F(LoginTest, ATokenThatCannotBeRevokedAtOnceIsRevokedLater) {
  browser_.Post(kAnn, WhoAmI);
  const HString token = NewLoginTokenId();
  browser_.Get([token] {
    return HString(GetTokenStore().WriteToken(token, GetCurrentLoginUser()->GetOID()) ? "" : "?");
  });
  const std::string file = "xn5/token/" + std::string(token.View());
  platform::File held;
  ASSERT_FALSE(held.Open(installation_.Path() + file, {.exclusive = true}));
  EXPECT_EQ(browser_.Post(ChangeTo("new", "new", "&Current=secret"), Change), "1");
  held.Close();
  browser_.Get(WhoAmI);
  EXPECT_FALSE(installation_.Has(file));
}

// Whoever reads a session file can neither log in elsewhere with it nor guess the password.
TEST_F(LoginTest, SessionFilesHoldNoPasswordHash) {
  browser_.Post(kAnn, WhoAmI);
  const std::string hash = browser_.Get(
      [] { return GetCurrentGeneralSystem().GetPasswordHash(*GetCurrentLoginUser()); });
  ASSERT_EQ(hash.size(), 32U);
  for (const auto& file :
       std::filesystem::directory_iterator(installation_.Path() + "xn5/session")) {
    const std::string bytes = installation_.Read("xn5/session/" + file.path().filename().string());
    EXPECT_THAT(bytes, AllOf(HasSubstr("_Login"), Not(HasSubstr(hash))));
  }
}

TEST_F(LoginTest, AHashPolicyKeepsItsHashesApart) {
  const std::string answer = browser_.Post(kAnn, [] {
    HGeneralSystem& system = GetCurrentGeneralSystem();
    HTarget& user = *GetCurrentLoginUser();
    system.SetPasswordHashPolicy(kSha256Passwords);
    HString hash;
    system.HashPassword("secret", hash);
    const HString before = system.GetPasswordHash(user);
    system.SetPasswordHash(user, hash);
    return HString::Formatted("[%s] %ld %d", before, system.GetPasswordHash(user).GetLength(),
                              system.GetPasswordTimeStamp(user) == system.GetRequestTime());
  });
  EXPECT_EQ(answer, "[] 64 1");
}

}  // namespace
