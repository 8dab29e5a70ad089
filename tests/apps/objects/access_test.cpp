/*
 * Checks how the settings stored at an object turn into the level that a visitor gets. The fixture
 * links two users and two groups in a memory database; a test stores settings at the folder and
 * then asks the resulting access object, either as the current visitor or for a given user ID.
 * Since the visitor is state shared by all questions, tests set it right before they ask.
 */
#include "apps/objects/access.h"

#include <gtest/gtest.h>

#include "apps/objects/users.h"
#include "objectdb/model/class_registry.h"
#include "objectdb/model/relation.h"
#include "server/named_objects.h"
#include "system/stamps.h"
#include "visited_system.h"

namespace {

// Ann belongs to the group "Sales", Bob to none; "Empty" has no members.
class AccessTest : public testing::Test {
 protected:
  AccessTest() {
    RegisterObjectDatabaseClasses();
    RegisterCommonClasses();
    MemoryDatabase& store = system_.store;
    auto* users = store.NewObject<HUsers>();
    auto* groups = store.NewObject<HGroups>();
    store.SetNamedObject(users, "Users");
    store.SetNamedObject(groups, "Groups");
    for (HUser** user : {&ann_, &bob_}) users->Add(*user = store.NewObject<HUser>());
    for (HGroup** group : {&sales_, &empty_}) {
      groups->Add(*group = store.NewObject<HGroup>());
      // Gives the groups their end of the relation, so that a member added at the user's end can
      // show here as well.
      GetOrCreateRelation(*group, "Users", kManyToMany, "Groups", "Relation");
    }
    AsCollection(GetOrCreateRelation(ann_, "Groups", kManyToMany, "Users", "Relation"))
        ->Add(sales_);
    folder_ = store.NewObject<HTarget>();
    store.SetNamedObject(folder_, "Folder");
  }

  // Even an empty list leaves an access object behind, which tests rely on when they store
  // nothing. The reference belongs to the database.
  HAccess& Store(const std::vector<std::pair<HString, HValue>>& settings) {
    HProperties list;
    for (const auto& [name, value] : settings) list.SetValue(name, value);
    StoreAccessSettings(folder_, list);
    return static_cast<HAccess&>(*folder_->GetObject("Access"));
  }
  static HString IdOf(HObject* object) { return std::to_string(object->GetOID()); }

  VisitedSystem system_;
  HUser* ann_;
  HUser* bob_;
  HGroup* sales_;
  HGroup* empty_;
  HTarget* folder_;
};

// What is given to all, to the user and to his groups is compared, and the largest wins: with 30
// for Sales and 10 for herself Ann has 30. The "no id" case is Ann's ID plus 2 to the power of 32;
// cut to 32 bits it would be hers and wrongly give her 100.
TEST_F(AccessTest, TheHighestLevelCounts) {
  const HString ann = IdOf(ann_), sales = IdOf(sales_);
  const struct {
    const char* name;
    std::vector<std::pair<HString, HValue>> settings;
    // The highest level of a visitor, of Ann and of Bob.
    int32_t levels[3];
  } cases[] = {
      {"nothing", {}, {0, 0, 0}},
      {"everybody", {{"All", 100}}, {100, 100, 100}},
      {"written as text", {{"All", "30"}}, {30, 30, 30}},
      {"Ann herself", {{ann, 20}}, {0, 20, 0}},
      {"no id", {{std::to_string((int64_t{1} << 32) + ann_->GetOID()), 100}}, {0, 0, 0}},
      {"her group", {{sales, 30}, {ann, 10}}, {0, 30, 0}},
      {"all may read", {{"All", 10}, {sales, 100}}, {10, 100, 10}},
  };
  constexpr int32_t kLevels[] = {kReads, kWrites, kCreates, kManages};
  constexpr const char* kQuestions[] = {"DenyRead", "DenyWrite", "DenyCreate", "DenyFull"};
  for (const auto& test : cases) {
    HAccess& access = Store(test.settings);
    HUser* const visitors[] = {nullptr, ann_, bob_};
    for (int i = 0; i < 3; ++i) {
      for (int level = 0; level < 4; ++level) {
        const bool denied = kLevels[level] > test.levels[i];
        system_.visitor = visitors[i];
        EXPECT_EQ(access.GetProperty(kQuestions[level]), denied ? HValue(1) : HValue())
            << test.name << ' ' << i << ' ' << kQuestions[level];
        // Without a visitor, the next answer can only come from the ID that is passed.
        system_.visitor = nullptr;
        if (visitors[i]) {
          EXPECT_EQ(access.IsDenied(kLevels[level], visitors[i]->GetOID()), denied) << test.name;
        }
      }
    }
  }
}

TEST_F(AccessTest, GuestsAndUsersHaveLevelsOfTheirOwn) {
  HAccess& access = Store({});
  access.SetProperty("Guest", 20);
  access.SetProperty("User", 10);
  // With nobody logged in the guest level of 20 applies, while Bob, asked for by ID, has the user
  // level of 10.
  EXPECT_FALSE(access.IsDenied(kWrites));
  EXPECT_TRUE(access.IsDenied(kWrites, bob_->GetOID()));
  EXPECT_FALSE(access.IsDenied(kReads, bob_->GetOID()));
  system_.visitor = ann_;
  EXPECT_TRUE(access.IsDenied(kWrites));
  // This asks only for what somebody has been given himself.
  EXPECT_EQ(access.GetProperty("LoginDeny"), HValue(1));
}

// A group without members gives nothing to anybody, and neither does an ID that belongs to no one.
TEST_F(AccessTest, IsValidWhenItGivesSomethingToSomebody) {
  const struct {
    std::pair<HString, HValue> setting;
    bool is_valid;
  } cases[] = {
      {{"All", 10}, true},         {{IdOf(bob_), 10}, true}, {{IdOf(sales_), 10}, true},
      {{IdOf(empty_), 10}, false}, {{"4711", 10}, false},
  };
  for (const auto& test : cases) {
    // Otherwise the next case would reuse the access object of the one before.
    folder_->RemoveObject("Access");
    EXPECT_EQ(Store({test.setting}).IsValid(), test.is_valid) << test.setting.first;
  }
}

TEST_F(AccessTest, SettingsComeBackAsTheyWereStored) {
  HProperties none;
  LoadAccessSettings(folder_, none);
  // An object that has no settings yet loads as open to all at 100.
  EXPECT_EQ(none.GetCount(), 1);
  EXPECT_EQ(none.GetValue("All"), HValue(100));

  Store({{"All", 10}, {"8", 30}});
  // Replaces the earlier settings completely. Names that aren't positive numbers and empty values
  // are dropped; the rest keep the order in which they were given, so 3 stays before 2.
  Store({{"0", 30}, {"-1", 30}, {"x", 30}, {"9", ""}, {"3", 20}, {"2", "10"}});
  HProperties settings;
  LoadAccessSettings(folder_, settings);
  HString text;
  for (const HProperty& setting : settings)
    text += setting.name + "=" + setting.value.GetString() + ";";
  EXPECT_EQ(text, "3=20;2=10;");
}

}  // namespace
