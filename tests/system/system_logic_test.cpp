#include "system/system_logic.h"

#include <gtest/gtest.h>

#include "../objectdb/memory_database.h"
#include "foundation/values/properties.h"
#include "objectdb/model/container_list.h"
#include "server/system.h"

namespace {

constexpr int32_t kDay = 86400;

// Settings in memory, on which the rules of the installation are tried.
class SystemLogicTest : public testing::Test {
 protected:
  class System : public HSystem {
   public:
    HObject* GetObject(const char* name) override { return store.GetNamedObject(name); }
    HDatabase* GetDatabase(const char*) override { return &store; }

    MemoryDatabase store;
  };

  SystemLogicTest() {
    for (const char* name : {"Users", "Groups"}) Add<HContainerList>(name);
    config_ = Add<HTarget>("Config");
    rules_ = system_.store.NewObject<HTarget>();
    config_->SetObject("PasswordConstraint", rules_);
  }

  template <class T>
  T* Add(const char* name) {
    T* object = system_.store.NewObject<T>();
    system_.store.SetNamedObject(object, name);
    return object;
  }
  uint32_t AddNamed(HObject* list, const char* name) {
    HTarget* object = system_.store.NewObject<HTarget>();
    AsCollection(list)->Add(object);
    object->SetProperty("Name", name);
    return object->GetOID();
  }

  System system_;
  HTarget* config_;
  HTarget* rules_;
};

TEST_F(SystemLogicTest, PasswordsHaveALeastNumberOfCharacters) {
  EXPECT_TRUE(HSystemLogic::CheckPasswordLength(""));
  config_->SetProperty("PasswordLength", 3);
  EXPECT_FALSE(HSystemLogic::CheckPasswordLength("ab"));
  EXPECT_FALSE(HSystemLogic::CheckPasswordLength("あ"));  // three bytes
  EXPECT_TRUE(HSystemLogic::CheckPasswordLength("あいう"));
  rules_->SetProperty("MinLength", 1);
  EXPECT_TRUE(HSystemLogic::CheckPasswordLength("ab"));
}

TEST_F(SystemLogicTest, PasswordsExpireAfterAnAlert) {
  const int32_t now = system_.GetRequestTime();
  EXPECT_FALSE(HSystemLogic::IsPasswordExpired(1, false));
  EXPECT_EQ(HSystemLogic::GetPasswordDaysLeft(1, false), -1);
  rules_->SetProperty("ExpirationDays", 10);
  rules_->SetProperty("AlertDays", 3);
  const struct {
    int32_t age;
    bool is_expired;
    bool is_alert;
    int32_t days_left;
  } cases[] = {
      {0, false, false, 11},           {7 * kDay, false, false, 4}, {7 * kDay + 1, false, true, 3},
      {10 * kDay - 1, false, true, 1}, {10 * kDay, false, true, 1}, {10 * kDay + 1, true, true, 0},
  };
  for (const auto& test : cases) {
    const int32_t changed = now - test.age;
    EXPECT_EQ(HSystemLogic::IsPasswordExpired(changed, true), test.is_expired) << test.age;
    EXPECT_EQ(HSystemLogic::IsPasswordInAlertPeriod(changed, true), test.is_alert) << test.age;
    EXPECT_EQ(HSystemLogic::GetPasswordDaysLeft(changed, true), test.days_left) << test.age;
  }

  // A password without a date is as old as the rules.
  rules_->SetPropertyTimeStamp("MTime", now - 11 * kDay);
  EXPECT_TRUE(HSystemLogic::IsPasswordExpired(0, true));
  // Who cannot change it must not be locked out.
  rules_->SetProperty("DenyModify", 1);
  EXPECT_FALSE(HSystemLogic::IsPasswordExpired(0, true));
  EXPECT_TRUE(HSystemLogic::IsPasswordExpired(0, false));
}

TEST_F(SystemLogicTest, PeopleAreFoundByTheirNames) {
  HObject* users = system_.GetObject("Users");
  AddNamed(users, "Ann Lee");
  const uint32_t bob = AddNamed(users, "Bob");
  AddNamed(users, "BOB");
  const uint32_t sales = AddNamed(system_.GetObject("Groups"), "営業部");
  EXPECT_EQ(HSystemLogic::FindUserIdByName(" bob "), bob);
  EXPECT_EQ(HSystemLogic::FindUserIdByName("Bo"), 0U);
  EXPECT_EQ(HSystemLogic::FindUserIdByName("  "), 0U);
  EXPECT_EQ(HSystemLogic::FindGroupIdByName("営業部"), sales);
  EXPECT_EQ(HSystemLogic::FindGroupIdByName("Bob"), 0U);
}

TEST_F(SystemLogicTest, LinksLeadOnlyWhereTheyDoNoHarm) {
  auto* extra = system_.store.NewObject<HContainerList>();
  config_->SetObject("ExtraWhiteList", extra);
  AddNamed(extra, "notes:");
  AddNamed(extra, "tel");
  const struct {
    const char* address;
    bool is_allowed;
    bool is_allowed_by_list;
  } cases[] = {
      {"", true, true},
      {"page.html?a=b:c", true, true},
      {"/a:b", true, true},
      {"HTTP://example.jp/", true, true},
      {"mailto:a@example.jp", true, true},
      {"notes://server/", false, true},
      {"TEL:0312345678", false, true},
      {"javascript:alert(1)", false, false},
      {"  \tjava\nscript\r:alert(1)", false, false},
      {"\x01javascript:alert(1)", false, false},
      {"data:text/html,x", false, false},
  };
  for (const auto& [address, is_allowed, is_allowed_by_list] : cases) {
    EXPECT_EQ(HSystemLogic::IsAllowedURLScheme(address, false), is_allowed) << address;
    EXPECT_EQ(HSystemLogic::IsAllowedURLScheme(address, true), is_allowed_by_list) << address;
  }
}

TEST_F(SystemLogicTest, LinksAreFilledInFromForms) {
  const auto fill = [this](const char* type, const char* name, const char* address) {
    HProperties form;
    form.SetValue("LinkType", type);
    form.SetValue("Name", name);
    form.SetValue("URL", address);
    form.SetValue("Memo", "memo");
    HTarget* link = system_.store.NewObject<HTarget>();
    try {
      HSystemLogic::SetLinkFields(*link, form);
    } catch (const HServerException& exception) {
      return HString::Formatted("%ld", exception.GetCode());
    }
    HString fields;
    for (const auto& member : link->GetProperties()) {
      fields += member.name + "=" + member.value.GetString() + ";";
    }
    return fields;
  };
  EXPECT_EQ(fill("", "Home", " http://a.jp/ "), "Name=Home;URL=http://a.jp/;Memo=memo;");
  EXPECT_EQ(fill("separator", "Home", "http://a.jp/"), "Type=separator;");
  EXPECT_EQ(fill("", "　 ", "http://a.jp/"), "10204");
  EXPECT_EQ(fill("", "Home", " "), "10204");
  EXPECT_EQ(fill("", "Home", "javascript:x"), "14005");
}

TEST_F(SystemLogicTest, SettingsOfMailAreMadeWhenTheyAreMissing) {
  EXPECT_EQ(HSystemLogic::GetRemoteURL(), "");
  HSystemLogic::GetMailConfig()->SetProperty("RemoteURL", "https://a.jp/");
  HSystemLogic::GetMailConfig()->SetProperty("URL", "http://b/");
  EXPECT_EQ(HSystemLogic::GetRemoteURL(), "https://a.jp/");
  EXPECT_EQ(HSystemLogic::GetMailConfigURL(), "http://b/");
}

TEST_F(SystemLogicTest, ChangesAndTheInstallationAreToldInLogs) {
  EXPECT_EQ(BuildChangeLogText("Name", "a", "b"), "(Name)[a]b");
  EXPECT_EQ(BuildChangeLogText("Name", "a", ""), "(Name)[a]");
  EXPECT_EQ(BuildChangeLogText("Name", "", "b"), "(Name)b");
  EXPECT_EQ(BuildChangeLogText("Name", "a", "a"), "");
  config_->SetProperty("SystemID", "0123");
  EXPECT_EQ(GetInstallationId(), "0123");
  config_->SetProperty("HideBiz", 1);
  EXPECT_EQ(GetInstallationId(), "");
}

}  // namespace
