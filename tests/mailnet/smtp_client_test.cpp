#include "mailnet/smtp_client.h"

#include <gtest/gtest.h>

#include "scripted_server.h"

namespace {

void FillIn(CSMTPClient& client, const ScriptedServer& server) {
  client.SetServer("127.0.0.1", server.GetPort(), kEncryptNone);
  client.SetFrom("Hanako <hanako@example.jp>");
  client.AddTo("taro@example.jp, jiro@example.jp");
}

TEST(SmtpClient, SendsNothingWhenOneRecipientIsRefused) {
  ScriptedServer server(
      {"220 hi\r\n", "250 hi\r\n", "250 ok\r\n", "250 ok\r\n", "550 unknown\r\n", "221 bye\r\n"});
  CSMTPClient client;
  FillIn(client, server);
  CByteBuffer copy = "old";
  EXPECT_FALSE(client.Send(&copy));
  EXPECT_EQ(client.GetLastError(), kSmtpMailboxRefused);
  EXPECT_EQ(client.GetLastReply(), "550 unknown\r\n");
  EXPECT_TRUE(copy.empty());
  EXPECT_EQ(server.GetHeard().substr(server.GetHeard().find("MAIL")),
            "MAIL FROM:<hanako@example.jp>\r\nRCPT TO:<taro@example.jp>\r\nRCPT "
            "TO:<jiro@example.jp>\r\nQUIT\r\n");
}

TEST(SmtpClient, SendsNoPasswordWhenEncryptionIsRefused) {
  ScriptedServer server({"220 hi\r\n", "250 hi\r\n", "502 no\r\n", "221 bye\r\n"});
  CSMTPClient client;
  FillIn(client, server);
  client.SetServer("127.0.0.1", server.GetPort(), kEncryptByCommand);
  client.SetAuth(CSMTPClient::kAuthPlain, "hanako", "himitsu");
  EXPECT_FALSE(client.Send());
  EXPECT_EQ(client.GetLastError(), kSmtpRefused);
  EXPECT_EQ(client.GetLastReply(), "502 no\r\n");
  EXPECT_TRUE(server.GetHeard().ends_with("STARTTLS\r\nQUIT\r\n")) << server.GetHeard();
}

TEST(SmtpClient, AnswersPromptsInTheOrderOfTheServer) {
  ScriptedServer server({"220 hi\r\n", "250 hi\r\n", "334 UGFzc3dvcmQ6\r\n", "334 VXNlcm5hbWU6\r\n",
                         "235 ok\r\n", "250 ok\r\n", "221 bye\r\n"});
  CSMTPClient client;
  FillIn(client, server);
  client.SetAuth(CSMTPClient::kAuthLogin, "hanako", "himitsu");
  EXPECT_TRUE(client.CheckConnection());
  EXPECT_NE(server.GetHeard().find("AUTH LOGIN\r\naGltaXRzdQ==\r\naGFuYWtv\r\n"),
            std::string::npos);
}

TEST(SmtpClient, NeedsAServerASenderAndARecipient) {
  CSMTPClient client;
  EXPECT_FALSE(client.Send());
  EXPECT_EQ(client.GetLastError(), kSmtpNoRecipient);
  EXPECT_FALSE(client.AddTo("a@b.jp\r\nDATA"));
  EXPECT_TRUE(client.AddTo("taro@example.jp"));
  EXPECT_FALSE(client.Send());
  EXPECT_EQ(client.GetLastError(), kSmtpNoSender);
  EXPECT_TRUE(client.SetFrom("hanako@example.jp"));
  EXPECT_FALSE(client.Send());
  EXPECT_EQ(client.GetLastError(), kSmtpNotAvailable);
}

}  // namespace
