/*
 * Tests users, groups and some further classes against a real SQLite file, so that objects can be
 * written, dropped from memory and built again from their stored class names. Each test gets a new
 * database, for which the classes have to be registered first.
 */
#include "apps/objects/users.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/relation.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/named_objects.h"

namespace {

class UsersTest : public testing::Test {
 protected:
  UsersTest() {
    RegisterObjectDatabaseClasses();
    RegisterCommonClasses();
    // A run that broke off may have left a file under the same process ID.
    std::filesystem::remove(path_);
    EXPECT_TRUE(store_.Create(path_, HDatabase::kReadWrite));
  }
  ~UsersTest() override {
    // The database has to let go of the file before it is deleted.
    store_.Close();
    std::filesystem::remove(path_);
  }

  // The process ID keeps test processes that run at the same time from sharing a file.
  const std::string path_ =
      (std::filesystem::temp_directory_path() / ("users" + std::to_string(getpid()))).string();
  HSQLiteDatabase store_;
};

// Each name serves both as the class to create and as the name to find it by. After the reload the
// object has to come from the file, which works only if its class is registered.
TEST_F(UsersTest, WhatOnlyTheDesktopMakesIsLoadedAgain) {
  for (const char* name : {"Agent", "DBPortlet", "DBWexPortlets", "HDBAppLink", "DBAppLinks"}) {
    ASSERT_TRUE(store_.SetNamedObject(store_.CreateObject(name), name)) << name;
    ASSERT_TRUE(store_.CommitAndReload());
    EXPECT_STREQ(AsPersist(store_.GetNamedObject(name))->GetClassName(), name);
  }
}

TEST_F(UsersTest, TheMailAccountIsWhatStandsBeforeTheFirstAt) {
  auto& user = *store_.NewObject<HUser>();
  EXPECT_TRUE(user.GetProperty("MailAccount").IsEmpty());
  for (auto [mail, account] :
       {std::pair{"hana@example.jp", "hana"}, {"a@b@c", "a"}, {"taro", "taro"}}) {
    user.SetProperty("Mail", mail);
    EXPECT_EQ(user.GetProperty("mailaccount").GetString(), account);
  }
}

TEST_F(UsersTest, MembershipShowsAtBothEnds) {
  auto* users = store_.NewObject<HUsers>();
  auto* groups = store_.NewObject<HGroups>();
  ASSERT_TRUE(store_.SetNamedObject(users, "Users") && store_.SetNamedObject(groups, "Groups"));
  auto* user = store_.NewObject<HUser>();
  auto* group = store_.NewObject<HGroup>();
  ASSERT_TRUE(users->Add(user) && groups->Add(group));

  // Both ends must exist before the first member is added. The user is then linked from his side
  // and unlinked from the group's, and each change is checked at the opposite end.
  HObject* list = GetOrCreateRelation(user, "Groups", kManyToMany, "Users", "Relation");
  GetOrCreateRelation(group, "Users", kManyToMany, "Groups", "Relation");
  ASSERT_TRUE(AsCollection(list)->Add(group));
  HCollection* members = AsCollection(group->GetRelation("Users"));
  ASSERT_NE(members, nullptr);
  EXPECT_TRUE(members->ContainsOID(user->GetOID()));
  members->Remove(user);
  EXPECT_FALSE(AsCollection(user->GetRelation("Groups"))->ContainsOID(group->GetOID()));
}

}  // namespace
