#include "mailnet/pop3_client.h"

#include <gtest/gtest.h>

#include "scripted_server.h"
#include "support/temp_directory.h"

namespace {

const std::vector<std::string> kLogIn = {"+OK ready\r\n", "+OK\r\n", "+OK\r\n", "+OK 1 20\r\n"};

std::vector<std::string> AfterLogIn(const std::vector<std::string>& replies) {
  std::vector<std::string> script = kLogIn;
  script.insert(script.end(), replies.begin(), replies.end());
  return script;
}

int32_t Open(CPOP3Client& client, const ScriptedServer& server) {
  client.SetAccount("hanako", "himitsu", "127.0.0.1", server.GetPort(), kEncryptNone);
  return client.Open(false);
}

TEST(Pop3Client, LeavesNoHalfMailForAWhole) {
  const TempDirectory directory;
  ScriptedServer server(AfterLogIn({"+OK\r\n1 20\r\n.\r\n", "+OK\r\nSubject: a\r\n\r\nhal"}));
  CPOP3Client client;
  ASSERT_EQ(Open(client, server), 1);
  HFile file;
  ASSERT_TRUE(file.Open(directory / "mail", 0x9013));
  EXPECT_FALSE(client.Retrieve(0, file));
  EXPECT_EQ(client.GetLastError(), kMailNetworkFailure);
}

TEST(Pop3Client, EndsAMailWithoutBodyWithAnEmptyLine) {
  const TempDirectory directory;
  ScriptedServer server(AfterLogIn({"+OK\r\n1 20\r\n.\r\n", "+OK\r\nSubject: a\r\n.\r\n",
                                    "+OK\r\nSubject: b\r\n.\r\n", "+OK\r\n"}));
  CPOP3Client client;
  ASSERT_EQ(Open(client, server), 1);
  HFile file;
  ASSERT_TRUE(file.Open(directory / "mail", 0x9013));
  CMIMEEntity entity;
  EXPECT_TRUE(client.Retrieve(0, file, &entity));
  EXPECT_EQ(directory.Read("mail"), "Subject: a\r\n\r\n");
  EXPECT_EQ(entity.GetHeader("Subject"), HString("a"));
  EXPECT_TRUE(client.Top(0, entity));
  EXPECT_EQ(entity.GetHeader("Subject"), HString("b"));
  client.Quit();
}

TEST(Pop3Client, SendsNoSecretWhenItCannotBeProtected) {
  {
    ScriptedServer server({"+OK no time stamp\r\n", "+OK\r\n"});
    CPOP3Client client;
    client.SetAccount("hanako", "himitsu", "127.0.0.1", server.GetPort(), kEncryptNone);
    EXPECT_FALSE(client.CheckLogin(true));
    EXPECT_EQ(client.GetLastError(), kPop3NoTimeStamp);
    EXPECT_EQ(server.GetHeard(), "QUIT\r\n");
  }
  ScriptedServer server({"+OK ready\r\n", "-ERR no encryption here\r\n", "+OK\r\n"});
  CPOP3Client client;
  client.SetAccount("hanako", "himitsu", "127.0.0.1", server.GetPort(), kEncryptByCommand);
  EXPECT_FALSE(client.CheckLogin(false));
  EXPECT_EQ(client.GetLastError(), kPop3Refused);
  EXPECT_EQ(client.GetLastReply(), "-ERR no encryption here\r\n");
  EXPECT_EQ(server.GetHeard(), "STLS\r\nQUIT\r\n");
}

TEST(Pop3Client, RefusesSettingsThatHoldCommands) {
  CPOP3Client client;
  client.SetAccount("hanako\r\nDELE 1", "himitsu", "127.0.0.1", 1, kEncryptNone);
  EXPECT_FALSE(client.CheckLogin(false));
  EXPECT_EQ(client.GetLastError(), kMailBadSetting);
  client.SetAccount("hanako", "", "127.0.0.1", 1, kEncryptNone);
  EXPECT_FALSE(client.CheckLogin(false));
  EXPECT_EQ(client.GetLastError(), kMailBadSetting);
}

TEST(Pop3Client, StopsDeletingAtTheFirstRefusal) {
  std::vector<std::string> script = kLogIn;
  script.back() = "+OK 3 60\r\n";
  for (const char* reply : {"+OK\r\n", "-ERR gone\r\n", "+OK\r\n"}) script.push_back(reply);
  ScriptedServer server(script);
  CPOP3Client client;
  ASSERT_EQ(Open(client, server), 3);
  EXPECT_FALSE(client.Delete(std::vector<int32_t>{0, 1, 2}));
  EXPECT_EQ(client.GetLastError(), kPop3NoReply);
  client.Quit();
  EXPECT_TRUE(server.GetHeard().ends_with("STAT\r\nDELE 1\r\nDELE 2\r\nQUIT\r\n"))
      << server.GetHeard();
}

TEST(Pop3Client, GivesUpOnAServerThatNeverEndsItsLine) {
  ScriptedServer server({std::string(1 << 20, '+')});
  CPOP3Client client;
  client.SetServer("127.0.0.1", server.GetPort(), kEncryptNone);
  EXPECT_FALSE(client.CheckServer(false));
  EXPECT_EQ(client.GetLastError(), kPop3NoReply);
  EXPECT_EQ(server.GetHeard(), "");  // nor does anybody wait for its good-bye
}

TEST(Pop3Client, TakesNoListThatLacksMessages) {
  std::vector<std::string> script = kLogIn;
  script.back() = "+OK 3 60\r\n";
  script.insert(script.end(), 2, "+OK\r\n1 20\r\n.\r\n");
  ScriptedServer server(script);
  const TempDirectory directory;
  HFile file;
  ASSERT_TRUE(file.Open(directory / "mail", 0x9013));
  CPOP3Client client;
  ASSERT_EQ(Open(client, server), 3);
  EXPECT_EQ(client.List(), nullptr);
  EXPECT_FALSE(client.Retrieve(2, file));
  EXPECT_EQ(client.GetLastError(), kPop3NoReply);
  client.ClearAccount();
  EXPECT_FALSE(client.Retrieve(0, file)) << "it is nobody's mail any more";
  EXPECT_FALSE(client.CheckServer(false));
  EXPECT_EQ(client.GetLastError(), kMailBadSetting);
}

TEST(Pop3Client, AMailboxWithoutACountIsNoEmptyOne) {
  ScriptedServer server({"+OK ready\r\n", "+OK\r\n", "+OK\r\n", "+OK junk\r\n", "+OK\r\n"});
  CPOP3Client client;
  EXPECT_EQ(Open(client, server), 0);
  EXPECT_EQ(client.GetLastError(), kPop3NoReply);
}

TEST(Pop3Client, ReadsPastABareDotAndBlanksNulsInTheHeader) {
  using std::string_literals::operator""s;
  const TempDirectory directory;
  ScriptedServer server(AfterLogIn(
      {"+OK\r\n1 20\r\n.\r\n", "+OK\r\nSubject: a\0b\r\n\r\n.\nrest\r\n.\r\n"s, "+OK\r\n"}));
  CPOP3Client client;
  ASSERT_EQ(Open(client, server), 1);
  HFile file;
  ASSERT_TRUE(file.Open(directory / "mail", 0x9013));
  EXPECT_TRUE(client.Retrieve(0, file));
  EXPECT_EQ(directory.Read("mail"), "Subject: a b\r\n\r\n.\nrest\r\n");
  client.Quit();
}

}  // namespace
