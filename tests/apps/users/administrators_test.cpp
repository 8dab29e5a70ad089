/*
 * Checks who is let in and who may administer, as a text file in the installation decides it. The
 * tests write that file, whose first line holds the digest of the password and a time and whose
 * other lines hold ids or words, and then ask HQXAdmin in a request of a chosen user. An empty or
 * unreadable file is an error and not a list without entries.
 */
#include "apps/users/administrators.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "foundation/text/digest.h"
#include "server/named_objects.h"
#include "server/system.h"
#include "support/installation.h"

namespace {

constexpr char kFile[] = "xn5/data/admin";

class Administrators : public testing::Test {
 protected:
  std::string Id(const char* account) const { return std::to_string(site.GetUserId(account)); }

  Installation site{ListUsers({"taro Sales", "hanako"})};
};

// Ids of nobody, such as 9999, 0 and 12a, leave the list as good as empty. Once an entry names
// somebody, those not named are denied: the id of Sales admits taro, its member, and denies hanako
// and visitors.
TEST_F(Administrators, AListThatNamesNobodyDeniesNobody) {
  const std::string sales = std::to_string(site.GetGroupId("Sales"));
  // Whether taro, hanako and a visitor are denied.
  const std::pair<std::string, std::array<bool, 3>> cases[] = {
      {":0\n", {false, false, false}},
      {":0\n9999\n0\n12a\n", {false, false, false}},
      {":0\nall\n" + Id("taro"), {false, false, false}},
      {":0\nUser\n", {false, false, true}},
      {":0\r\nGuest\r\n" + Id("hanako") + "\r\n", {true, false, false}},
      {":0\n" + sales + "\n", {false, true, true}},
  };
  const auto is_denied = [] {
    return !GetCurrentSystem().GetObject("QXAdmin")->GetProperty("Deny").IsEmpty();
  };
  EXPECT_FALSE(site.Get("", is_denied));
  for (const auto& [text, expected] : cases) {
    site.Write(kFile, text);
    EXPECT_EQ((std::array{site.Get("taro", is_denied), site.Get("hanako", is_denied),
                          site.Get("", is_denied)}),
              expected)
        << text;
  }
}

TEST_F(Administrators, AFileThatCannotBeReadIsNoEmptyList) {
  const auto ask = [this] { site.Get("taro", [] { HQXAdmin().IsLoggedIn(); }); };
  site.Write(kFile, "");
  EXPECT_EQ(ErrorOf(ask), 3);
  std::filesystem::remove(site.GetPath() + kFile);
  // A directory of that name exists but cannot be read as a file.
  std::filesystem::create_directory(site.GetPath() + kFile);
  EXPECT_EQ(ErrorOf(ask), 3);
}

TEST_F(Administrators, ANewPasswordKeepsTheListAndTheSessionThatSetIt) {
  site.SetTimeStamp(1700000000);
  site.Write(kFile, "old\n7\nguest\n7\nuser\n");
  site.Post("taro", [] {
    HQXAdmin list;
    EXPECT_EQ(list.GetProperty("7"), HValue(100));
    EXPECT_EQ(list.GetProperty("7a"), HValue());
    EXPECT_EQ(ListIds(list.GetObject("IDs")), (std::vector<uint32_t>{7, 7}));
    EXPECT_FALSE(list.CheckPassword());
    EXPECT_TRUE(list.SetPassword("secret"));
    EXPECT_FALSE(list.SetPassword("secret"));
    EXPECT_TRUE(HQXAdmin().IsLoggedIn());
  });
  // The words come out first, each with a capital, and the ids after them, with the double 7 kept.
  EXPECT_EQ(site.Read(kFile),
            std::string(Md5Hex("secret").View()) + ":1700000000\nUser\nGuest\n7\n7\n");
}

TEST_F(Administrators, LogInWithThePassword) {
  site.Write(kFile, std::string(Md5Hex("secret").View()) + ":0\n" + Id("taro") + "\n");
  // hanako is not on the list and is refused even with the right password, by another error than a
  // wrong password gives.
  const std::tuple<const char*, const char*, int32_t> cases[] = {
      {"hanako", "Password=secret", 10104},
      {"taro", "", 10202},
      {"taro", "Password=", 10202},
      {"taro", "Password=wrong", 10202},
      {"taro", "Password=secret", 0}};
  for (const auto& each : cases) {
    site.Post(std::get<0>(each), [&each] {
      AddArguments(std::get<1>(each));
      EXPECT_EQ(ErrorOf([] { HQXAdmin().AdminLogin(); }), std::get<2>(each));
      EXPECT_EQ(HQXAdmin().IsLoggedIn(), std::get<2>(each) == 0);
    });
  }
}

}  // namespace
