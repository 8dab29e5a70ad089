#include <gtest/gtest.h>

#include "request_process.h"
#include "server/login_tokens.h"
#include "server/resources.h"

namespace {

// What the server reads from the files of an installation.

TEST(Installation, LaterSettingsReplaceOnlyTheirOwnKeys) {
  const UserDirectory directory;
  directory.Write("qx.ini",
                  "[UpperLimit]\nschedulecount=5\n[Server]\nMailSendAndReceiveMaxSize=10M\n");
  TestServer server(directory.Path());
  EXPECT_EQ(server.GetLimit("ScheduleCount"), 5);
  EXPECT_EQ(server.GetLimit("MailSendAndReceiveMaxSize"), 10);
  EXPECT_EQ(server.GetLimit("BulletinCount"), 500000);
  EXPECT_THROW(server.GetLimit("NoSuchLimit"), HServerException);
  directory.Write("own.ini", "[UpperLimit]\nBulletinCount=7\n");
  server.LoadMainConfig(directory.Path() + "own.ini");
  server.LoadMainConfig(directory.Path() + "missing.ini");
  EXPECT_EQ(server.GetLimit("ScheduleCount"), 5);
  EXPECT_EQ(server.GetLimit("BulletinCount"), 7);
}

TEST(Installation, ResourceTextsComeFromTheFirstFolderThatHasThem) {
  const UserDirectory directory;
  directory.Write("shared/resource.ini", "; coding: utf-8\n[Logger.Mail.Delete]\nFID=削除\n");
  SetResourceDirectory(directory.Path() + "own", directory.Path() + "shared");
  EXPECT_EQ(GetResourceText("Logger.%s.%s.FID", "mail", "DELETE"), "削除");
  EXPECT_EQ(FindResourceNode("Logger.%s", "Mail").GetString("Missing"), "0");
}

// A cookie's value names a file only when it has the form of a token.
TEST(Installation, OnlyTokensNameTokenFiles) {
  const UserDirectory directory;
  TestServer server(directory.Path());
  const HTokenStore& tokens = GetTokenStore();
  const HString token = NewLoginTokenId();
  ASSERT_TRUE(tokens.WriteToken(token, 7));
  EXPECT_FALSE(tokens.WriteToken(token, 8));
  EXPECT_EQ(tokens.ReadToken(token), 7U);
  const std::string text = token.GetText();
  for (const std::string& other : {"../token/" + text, text.substr(1), text + "0", std::string()}) {
    EXPECT_EQ(tokens.ReadToken(other), 0U) << other;
    RemoveTokenFile(other);
  }
  const std::string path = directory.Path() + "xn5/token/" + text;
  std::filesystem::last_write_time(
      path, std::filesystem::file_time_type::clock::now() - std::chrono::hours(73));
  EXPECT_EQ(tokens.ReadToken(token), 0U);
  tokens.Purge();
  EXPECT_EQ(directory.CountFiles("xn5/token"), 0U);
}

}  // namespace
