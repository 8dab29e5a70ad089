/*
 * Exercises the administration of users and groups against an installation with three users and
 * two groups. Work runs in requests made as a chosen user, and later requests read what earlier
 * ones stored. Some checks join several properties into one string, so a value that should be
 * empty shows at once when it is not. Memberships are looked at from both ends, the groups of a
 * user and the users of a group, because a change on one side has to reach the other.
 */
#include "apps/users/user_logic.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "apps/users/membership.h"
#include "apps/users/user_search.h"
#include "foundation/text/charset.h"
#include "objectdb/model/record.h"
#include "server/arguments.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/uploads.h"
#include "support/installation.h"
#include "support/phone.h"
#include "system/general_system.h"
#include "system/personal_groups.h"
#include "system/smart_logic.h"
#include "system/system_logic.h"

namespace {

using namespace UserLogic;
using testing::ElementsAre;
using testing::IsEmpty;
using Ids = std::vector<uint32_t>;

Ids ListIdsOf(HCollection* collection) {
  Ids ids;
  for (HListWalk walk(collection); HObject* object = walk.Next();) ids.push_back(object->GetOID());
  return ids;
}

Ids ListRelated(HObject& object, const char* relation) {
  return ListIdsOf(FindRelated<HCollection>(&object, relation));
}

HString GetText(HObject& object, const char* key) { return object.GetProperty(key).GetString(); }

class UserAdministration : public testing::Test {
 protected:
  UserAdministration() {
    // Lets the tests add users without a password; one of them raises it to 4 to be refused.
    site.Post("", [] { HSystemLogic::GetPasswordConstraint()->SetProperty("MinLength", 0); });
  }
  int32_t Refusal(const UserName& user, const std::function<void()>& work) {
    return ErrorOf([&] { site.Post(user, work); });
  }

  Installation site{ListUsers({"taro Sales", "hanako Board", "jiro Sales Board"})};
  // These ask the installation, so it has to be declared before them.
  const uint32_t taro = site.GetUserId("taro");
  const uint32_t hanako = site.GetUserId("hanako");
  const uint32_t jiro = site.GetUserId("jiro");
  const uint32_t sales = site.GetGroupId("Sales");
  const uint32_t board = site.GetGroupId("Board");
};

TEST_F(UserAdministration, ANewUserLogsInAndAnUntouchedFormChangesNothing) {
  UserForm form{
      .profile = {"Ken", "ken", "けん", "k@x.example", "http://k/", "1", "secret", "secret"},
      .top_group = board,
      .groups = {board, sales}};
  const uint32_t ken = site.Post("taro", [&] {
    const uint32_t id = AddUser(form);
    SmartLogic::SetMobileAccount(id, {.name = "ken", .skip_current = true});
    EXPECT_THAT(ListRelated(users::GetUser(id), "Groups"), ElementsAre(board, sales));
    EXPECT_THAT(ListRelated(users::GetGroup(board), "Tops"), ElementsAre(id));
    return id;
  });
  // A row of asterisks stands for a password that was not touched. It must neither be stored nor
  // compared with the retyped one, which is different here; the login with "secret" further down
  // shows that the old one still holds.
  form.profile.password = "***************";
  form.profile.retype = "---------------";
  // An unknown group is passed over, and a top group of 0 takes the former one away, which also
  // removes him from "Tops" of that group.
  form.groups = {sales, 9999};
  form.top_group = 0;
  site.Post("", [&] {
    // The answer tells whether the profile changed. New groups alone do not count, and the
    // modifier stays empty, so the two names join to "taro".
    EXPECT_FALSE(EditUser(ken, form));
    EXPECT_THAT(ListRelated(users::GetUser(ken), "Groups"), ElementsAre(sales));
    EXPECT_THAT(ListRelated(users::GetGroup(board), "Tops"), IsEmpty());
    EXPECT_EQ(GetText(users::GetUser(ken), "Creator") + GetText(users::GetUser(ken), "Modifier"),
              "taro");
    form.profile.url = " http://other/ ";
    EXPECT_TRUE(EditUser(ken, form));
    EXPECT_EQ(GetText(users::GetUser(ken), "URL"), "http://other/");
  });
  EXPECT_EQ(Phone(site).LogIn("ken", "secret").GetHead("X-Tarvex-User"), std::to_string(ken));

  site.Post("", [&] {
    EXPECT_TRUE(DeleteUser(ken));
    EXPECT_THAT(ListRelated(users::GetGroup(sales), "Users"), ElementsAre(taro, jiro));
    EXPECT_TRUE(DeleteAllUsers());
  });
  site.Get("", [this] { EXPECT_EQ(users::GetMembersOf(users::GetGroup(sales)).GetCount(), 0); });
}

TEST_F(UserAdministration, ChangesOfAccountsAndPasswordsAreLogged) {
  site.Write("xn5/data/log/logger.ini",
             "[Global]\nStoreLimit=00\n[System]\nUserAdd=1\nUserDelete=1\nUserAccount="
             "1\nUserPassword=1\n");
  const std::string id = std::to_string(site.Post("taro", [] {
    const uint32_t ken = AddUser({.profile = {.name = "Ken", .account = "k"}});
    EditUser(ken, {.profile = {
                       .name = "Kenji", .account = "k", .password = "secret", .retype = "secret"}});
    EditUser(ken, {.profile = {.name = "Ken", .account = "ken"}});
    EditUser(ken, {.profile = {.name = "Ken"}});
    DeleteUser(ken);
    return ken;
  }));
  ASSERT_EQ(site.CountFiles("xn5/log/system"), 1u);
  const std::string file = *site.ListFiles("xn5/log/system").begin();
  // The log is kept in Shift-JIS, so it is converted before it is compared.
  const std::string log = ShiftJisToUtf8(site.Read("xn5/log/system/" + file)).GetText();
  // One line for adding, one for the password, two for the account and one for deleting. The first
  // edit also renames him, but with the account unchanged that gives no line of its own.
  EXPECT_EQ(std::ranges::count(log, '\n'), 5) << log;
  for (const std::string& line :
       {"(ユーザーID)" + id + "(名前)Ken(ログイン名)k", "(ユーザー)" + id + ":Kenji",
        id + "(名前)[Kenji]Ken(ログイン名)[k]ken", id + "(名前)Ken(ログイン名)[ken]"}) {
    EXPECT_THAT(log, testing::HasSubstr(line));
  }
}

TEST_F(UserAdministration, RefusesWhatNoUserMayHave) {
  // The first case shows the order of the checks: its name is blank too, but the address is
  // refused first. A taken account is refused only when the form asks for the check. The id of a
  // user among the groups gives 501, whereas the edit further up passes over an id that nothing
  // has.
  const std::pair<UserForm, int32_t> cases[] = {
      {{.profile = {.name = " ", .url = "javascript:x"}}, 14005},
      {{.profile = {.name = " "}}, 10204},
      {{.profile = {.name = "Ken", .reading = "健"}}, 14003},
      {{.profile = {.name = "Ken", .account = "taro"}, .check_account = true}, 14101},
      {{.profile = {.name = "Ken", .account = "taro"}}, 0},
      {{.profile = {.name = "Ken", .password = "a", .retype = "b"}}, 10203},
      {{.profile = {.name = "Ken"}, .groups = {taro}}, 501},
  };
  for (const auto& each : cases) EXPECT_EQ(Refusal("", [&] { AddUser(each.first); }), each.second);
  site.Post("", [] { HSystemLogic::GetPasswordConstraint()->SetProperty("MinLength", 4); });
  EXPECT_EQ(Refusal("", [] { AddUser({.profile = {.name = "Ken"}}); }), 14201);
}

TEST_F(UserAdministration, APictureReplacesTheFormerOneAndItsThumbnail) {
  const std::string name = "User/" + std::to_string(taro);
  const auto upload = [this](const char* bytes) {
    return Refusal("", [&] {
      AddUpload("Image", "me.gif", bytes);
      SetUserImage(users::GetUser(taro), HMultiPart::GetInstance().Find("Image"));
    });
  };
  // A thumbnail of the former picture would go on showing it, so it must vanish with the upload.
  site.Write("xn5/thumbnail/" + name, "old");
  EXPECT_EQ(upload("GIF89a me"), 0);
  // The content decides and not the name: this is sent as me.gif too, but it is refused, and the
  // former picture stays.
  EXPECT_EQ(upload("<html>"), 14002);
  EXPECT_EQ(site.Read("xn5/file/" + name), "GIF89a me");
  EXPECT_THAT(site.ListFiles("xn5/thumbnail"), IsEmpty());
  site.Post("", [this] { SetUserImage(users::GetUser(taro), nullptr, true); });
  EXPECT_THAT(site.ListFiles("xn5/file"), IsEmpty());
}

TEST_F(UserAdministration, TheTopGroupIsAnyGroupOrOneOfHisOwn) {
  site.Post("taro", [this] {
    const uint32_t own = PersonalLogic::StoreMyGroup(0, {.name = "Lunch"}).GetOID();
    // Taro is no member of Board, which does not matter here, and choosing the same group twice is
    // allowed.
    for (const uint32_t id : {board, own, own, sales}) {
      EXPECT_EQ(SetUserTopGroup(users::GetUser(taro), id), id);
      EXPECT_EQ(users::GetUser(taro).GetRelation("Group")->GetOID(), id);
    }
    EXPECT_EQ(ErrorOf([&] { SetUserTopGroup(users::GetUser(jiro), own); }), 501);
  });
}

TEST_F(UserAdministration, WhoLeavesAGroupDoesNotSeeItFirstAnyMore) {
  // Three ways out of Sales: leaving it, a new list of the user's groups and a new list of the
  // group's users.
  const std::function<void()> departures[] = {
      [this] { EXPECT_TRUE(users::Leave(users::GetUser(taro), users::GetGroup(sales))); },
      [this] { SetUserGroups(users::GetUser(taro), Ids{board}); },
      [this] { SetGroupUsers(sales, Ids{jiro}); }};
  for (const auto& leave : departures) {
    site.Post("", [&] {
      // Sets up each round anew, since the one before has ended with taro outside Sales. The two
      // calls that follow keep him in it and so must not touch the top group.
      SetUserGroupsAndTop(taro, sales, Ids{sales, board});
      SetUserGroups(users::GetUser(taro), Ids{sales});
      SetGroupUsers(sales, Ids{taro});
      EXPECT_EQ(users::GetUser(taro).GetRelation(users::kTopGroup), &users::GetGroup(sales));
      leave();
      EXPECT_EQ(users::GetUser(taro).GetRelation(users::kTopGroup), nullptr);
      EXPECT_FALSE(users::Leave(users::GetUser(taro), users::GetGroup(sales)));
      // One that he has only chosen to see stays.
      SetUserTopGroup(users::GetUser(taro), sales);
      SetUserGroups(users::GetUser(taro), Ids{board});
      EXPECT_TRUE(users::GetUser(taro).GetRelation(users::kTopGroup));
    });
  }
}

TEST_F(UserAdministration, GroupsStandForTheirMembersUntilTheyAreDeleted) {
  site.Post("", [this] {
    SetGroupUsers(board, Ids{jiro, hanako});
    Ids ids;
    ExpandMemberIds(Ids{hanako, 9999, sales, board}, ids);
    // hanako comes first as herself, 9999 is skipped, and Sales brings taro and jiro. Board would
    // bring jiro and hanako, who are there already.
    EXPECT_THAT(ids, ElementsAre(hanako, taro, jiro));
    EXPECT_EQ(FindUserIdByName("jiro"), jiro);
    EXPECT_EQ(FindUserIdByName("JIRO"), 0u);
    SetUserTopGroup(users::GetUser(jiro), sales);
    DeleteGroup(sales);
  });
  site.Post("", [this] {
    EXPECT_THAT(ListRelated(users::GetUser(jiro), "Groups"), ElementsAre(board));
    EXPECT_EQ(users::GetUser(jiro).GetRelation("Group"), nullptr);
    DeleteAllGroups();
    // Deleted groups are noted in the configuration, in the order in which they went.
    HObject* deleted = GetCurrentSystem().GetObject("Config")->GetObject("DeleteGroups");
    EXPECT_THAT(ListIdsOf(AsCollection(deleted)), ElementsAre(sales, board));
  });
}

TEST_F(UserAdministration, ARowChangesOrAddsAGroupAndRenamingKeepsTheRest) {
  site.Post("", [this] {
    const auto import = [](std::initializer_list<HString> columns) {
      HStringList row;
      for (const HString& column : columns) row.AddTail(column);
      return ImportGroupRow(row);
    };
    const HString id = HValue(sales).GetString();
    EXPECT_EQ(import({id, "　"}), 10204);
    EXPECT_EQ(import({"", "New", "新"}), 14003);
    EXPECT_EQ(import({"", "New", "", "", "javascript:x"}), 14005);
    EXPECT_EQ(import({id, "Trade", "とれーど", "", "", "1", "2"}), 0);
    // With a letter behind it the number is no id, so the row adds a group. The refused rows added
    // none, which leaves Sales, Board and this one.
    EXPECT_EQ(import({id + "x", "New"}), 0);
    EXPECT_EQ(AsCollection(GetGroupsObject())->GetCount(), 3);
    RenameGroup(sales, "Export");
    HTarget& group = users::GetGroup(sales);
    EXPECT_EQ(GetText(group, "Name") + GetText(group, "Yomi") + GetText(group, "Fax"),
              "Exportとれーど2");
  });
}

TEST_F(UserAdministration, EditingAGroupReplacesItsProfileAndKeepsAKeyThatIsNotSent) {
  site.Post("", [this] {
    // The key comes from the arguments of the request and not from the profile. The last edit
    // sends none and keeps it, while the fax left out there becomes empty.
    HCGIArgs::GetInstance().SetValue("GGFK", "key");
    EditGroup(sales, {.name = "Trade", .url = " http://trade/ ", .fax = "2"});
  });
  EXPECT_EQ(Refusal("", [this] { EditGroup(sales, {.name = "Trade", .reading = "貿易"}); }), 14003);
  EXPECT_EQ(Refusal("", [this] { EditGroup(taro, {.name = "Trade"}); }), 501);
  site.Post("", [this] {
    HTarget& group = users::GetGroup(sales);
    EXPECT_EQ(GetText(group, "URL") + GetText(group, "Fax"), "http://trade/2");
    EditGroup(sales, {.name = "Export"});
    EXPECT_EQ(GetText(group, "Name") + GetText(group, "Fax") + GetText(group, "GGFK"), "Exportkey");
  });
}

TEST_F(UserAdministration, OnlyMembersShareLinks) {
  HProperties form;
  form.SetValue("Name", "Map");
  form.SetValue("URL", "http://map/");
  const uint32_t link = site.Post("taro", [&] { return AddGroupLink(sales, form); });
  EXPECT_EQ(Refusal("jiro", [&] { EditGroupLink(sales, link, form); }), 0);
  EXPECT_EQ(Refusal("hanako", [&] { EditGroupLink(sales, link, form); }), 10103);
  // hanako is a member of Board, but the link belongs to Sales, so it is not found there.
  EXPECT_EQ(Refusal("hanako", [&] { EditGroupLink(board, link, form); }), 501);
  EXPECT_EQ(Refusal("", [&] { AddGroupLink(sales, form); }), 10103);
}

TEST_F(UserAdministration, OnlyValidTimesAreKeptForNotifications) {
  site.Post("", [this] {
    HTarget& user = users::GetUser(taro);
    SetPushConfig(user, true, HTime(8, 0), HTime(18, 0));
    // 25:00 is no time and is dropped. The second call replaces what the first one set, so one
    // property, 7:30, is left.
    SetPushConfig(user, false, HTime(7, 30), HTime(25, 0));
    EXPECT_EQ(AsTarget(user.GetObject("PushConfig"))->GetProperties().GetCount(), 1);
    EXPECT_EQ(user.GetObject("PushConfig")->GetProperty("TodayNotifyTime"), HValue(HTime(7, 30)));
  });
}

TEST_F(UserAdministration, TheSearchLooksIntoProfileItemsButNotIntoFiles) {
  site.Post("", [this] {
    HObject* items =
        GetCurrentSystem().GetObject("Config")->GetObject("UserList")->GetObject("Items");
    // Adds a profile item of the given type to the configuration and stores "Osaka" for the user
    // under the id of that item.
    const auto give = [items](uint32_t user_id, const char* type) {
      HPersist* item = NewObjectLike("Object", items);
      AsCollection(items)->Add(item);
      item->SetProperty("Type", type);
      AsRecord(GetOrCreateObject(&users::GetUser(user_id), "Items", kAnyView, "Record"))
          ->SetValueAt(item->GetOID(), "Osaka");
      return item->GetOID();
    };
    const uint32_t office = give(jiro, "Text");
    give(taro, "File");
    users::GetUser(taro).SetProperty("Mail", "desk@x.example");
    users::GetUser(jiro).SetProperty("Mail", "desk@x.example");
    users::GetUser(jiro).SetProperty("NotifySmart", 1);

    const auto search = [](HObject* list, const char* where, const char* text) {
      HUserSearch* found = GetUserSearch(list);
      found->GetSearchItems().Add(where);
      found->SetProperty("SearchText", text);
      return ListIdsOf(found);
    };
    // Case does not count, and the value of taro is not searched because his item is a file.
    EXPECT_THAT(search(GetUsersObject(), "Items", "OSAKA"), ElementsAre(jiro));
    // Both have the same address, but NotifySmart takes jiro out of this search.
    EXPECT_THAT(search(GetUsersObject(), "NotifyMail", "desk"), ElementsAre(taro));
    EXPECT_THAT(search(users::GetGroup(board).GetRelation("Users"), "Name", "o"),
                ElementsAre(hanako, jiro));
    EXPECT_EQ(GetUserSearch(&users::GetUser(taro)), nullptr);

    HUserSearch* judge = GetUserSearch(GetUsersObject());
    judge->AddCondition(office, "osaka", int32_t{HSearchCondition::kDiffers});
    // hanako has no value for the item, which counts as different; the "Osaka" of jiro equals
    // "osaka" here.
    EXPECT_TRUE(judge->JudgeConditions(&users::GetUser(hanako)));
    EXPECT_FALSE(judge->JudgeConditions(&users::GetUser(jiro)));
  });
}

}  // namespace
