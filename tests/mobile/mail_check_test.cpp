#include <fstream>

#include "phone_system.h"
#include "server/cookies.h"
#include "server/login_tokens.h"
#include "server/named_objects.h"
#include "system/system_hooks.h"

namespace {

int checks = 0;
bool writes_mail = false;
int32_t failure = 0;

// Stands for the mail application.
void CheckNewMail() {
  ++checks;
  HMobileSystem& system = GetMobileSystem();
  system.GetObject("Personal");
  writes_mail = system.GetDatabase("Personal")->GetAccessMode() > HDatabase::kReadOnly;
  if (failure) throw HMailException(failure);
}

class MailCheck : public PhoneSystemTest {
 protected:
  MailCheck() {
    GetSystemHooks().check_new_mail = CheckNewMail;
    checks = failure = 0;
    server_->GetSystem().SetStoreMode("Personal", 0);
    std::ofstream(directory_ / "xn5/module/Mail");
    const HString token = NewLoginTokenId();
    GetTokenStore().WriteToken(token, taro_->GetOID());
    WriteSetCookie(kLoginTokenCookie, token);
    server_->GetSystem().InitLogin();
  }
  ~MailCheck() override { GetSystemHooks().check_new_mail = nullptr; }
  int32_t OpenPage() {
    return GetError([this] { server_->GetSystem().RequireLogin(); });
  }
};

TEST_F(MailCheck, RunsOnceOnTheFirstPageAndMayStoreMailThere) {
  EXPECT_EQ(OpenPage(), 0);
  EXPECT_TRUE(writes_mail);
  EXPECT_EQ(OpenPage(), 0);
  EXPECT_EQ(checks, 1);
}

TEST_F(MailCheck, MailThatIsBeingFetchedAlreadyIsNoError) {
  failure = 11301;
  EXPECT_EQ(OpenPage(), 0);
  EXPECT_EQ(OpenPage(), 0);
  EXPECT_EQ(checks, 1);
}

TEST_F(MailCheck, CanBeSwitchedOff) {
  HMobileSystem& system = server_->GetSystem();
  GetOrCreateObject(system.GetObject("Config"), "Mail", HInterfaceKind::kTarget, "Object")
      ->SetPropertyLong("DenyMailCheckAtLogin", 1);
  EXPECT_EQ(OpenPage(), 0);
  EXPECT_EQ(checks, 0);
}

}  // namespace
