/*
 * Lets the POP3 and SMTP clients talk to real servers, through each kind of encryption and log-in,
 * and checks both ends of the exchange. Mail is put into the mailbox and fetched back, or sent and
 * then read from the sink's files. Further tests expect refusals, for a certificate that doesn't
 * fit and for a wrong password, and check which error is reported. Each test starts servers of its
 * own, but the rounds of its loops share them, so a round has to leave the mailbox or the count of
 * mails as the next one expects.
 */
#include "support/mail_servers.h"

#include <gtest/gtest.h>

#include "mailnet/pop3_client.h"
#include "mailnet/smtp_client.h"

namespace {

constexpr MailEncryption kEncryptions[] = {kEncryptNone, kEncryptFromStart, kEncryptByCommand};

TEST(MailServers, HandOverMailInEveryWayToLogIn) {
  const MailServers servers;
  // Lines that begin with dots are changed on the wire by POP3 and must come back as they were.
  // The 20000 lines make the mail about 229 kB long, so that it arrives in many reads.
  std::string mail = "Subject: one\r\n\r\n.\r\n..dots\r\n.end\r\n";
  for (int i = 0; i < 20000; ++i) mail += "line " + std::to_string(i) + "\r\n";

  for (const MailEncryption encryption : kEncryptions) {
    for (const bool apop : {false, true}) {
      SCOPED_TRACE(testing::Message() << "encryption " << encryption << ", APOP " << apop);
      // The same two names are used in every round, which works because the round before has
      // deleted its mails. Index 0 below is this mail and index 1 the next.
      servers.Deliver("1.a", mail);
      servers.Deliver("2.b", "Subject: two\r\n\r\nHello\r\n");
      CPOP3Client client;
      // Encryption by command starts on the plain port; only encryption from the start has a port
      // of its own.
      const uint16_t port = encryption == kEncryptFromStart ? servers.pop3s : servers.pop3;
      client.SetAccount("hanako", "himitsu", "localhost", port, encryption);
      EXPECT_TRUE(client.CheckServer(apop));
      ASSERT_EQ(client.Open(apop, servers.directory / "trace"), 2) << client.GetLastReply();

      const auto* uids = client.GetUidList();
      const auto* sizes = client.List();
      ASSERT_TRUE(uids && sizes);
      EXPECT_NE(uids->at(0), uids->at(1));
      EXPECT_EQ(sizes->at(0), mail.size());

      CMIMEEntity entity;
      HFile file;
      ASSERT_TRUE(file.Open(servers.directory / "fetched", 0x9013));
      ASSERT_TRUE(client.Retrieve(0, file, &entity)) << client.GetLastReply();
      // Closed before it is read back, so that nothing written is still held by the open file.
      file.Close();
      EXPECT_EQ(servers.directory.Read("fetched"), mail);
      EXPECT_EQ(entity.GetHeader("Subject"), HString("one"));
      EXPECT_EQ(entity.GetPreview().substr(0, 10), ".\r\n..dots\r");
      ASSERT_TRUE(client.Top(1, entity));
      EXPECT_EQ(entity.GetHeader("Subject"), HString("two"));

      EXPECT_TRUE(client.Delete(std::vector<int32_t>{0, 1}));
      // POP3 removes deleted mails only at QUIT, so without it the next Open would still find two.
      EXPECT_TRUE(client.Quit());
      EXPECT_EQ(client.Open(apop), 0);
      // Open also returns 0 when it fails, so only the error tells an empty mailbox from a
      // refusal.
      EXPECT_EQ(client.GetLastError(), kMailNoError);
      EXPECT_TRUE(client.GetUidList()->empty());
    }
  }
  EXPECT_EQ(servers.directory.Read("trace").find("himitsu"), std::string::npos);
}

TEST(MailServers, SendMailInEveryWayToLogIn) {
  const MailServers servers;
  // The sink numbers its mails from 1, so this must rise with each mail sent. CheckConnection must
  // not send one, or the names would no longer match.
  int count = 0;
  for (const MailEncryption encryption : kEncryptions) {
    for (const auto auth :
         {CSMTPClient::kAuthLogin, CSMTPClient::kAuthPlain, CSMTPClient::kAuthCramMd5}) {
      SCOPED_TRACE(testing::Message() << "encryption " << encryption << ", log-in " << auth);
      CSMTPClient client;
      const uint16_t port = encryption == kEncryptFromStart ? servers.smtps : servers.smtp;
      client.SetServer("localhost", port, encryption);
      client.SetAuth(auth, "hanako", "himitsu");
      client.SetFrom("Hanako <hanako@example.jp>");
      client.AddTo("taro@example.jp, Jiro <jiro@example.jp>");
      client.AddBcc("saburo@example.jp");
      client.SetSubject("山の写真");
      client.SetBody("Hello\n.\n.dot\n..\nend", "text/plain");
      EXPECT_TRUE(client.CheckConnection()) << client.GetLastReply();
      CByteBuffer copy;
      ASSERT_TRUE(client.Send(&copy, servers.directory / "trace")) << client.GetLastReply();

      const std::string name = "sink/" + std::to_string(++count);
      // The envelope names the Bcc recipient, while the copy checked below must not.
      EXPECT_EQ(
          servers.directory.Read(name + ".json"),
          "{\"from\": \"hanako@example.jp\", \"to\": [\"taro@example.jp\", \"jiro@example.jp\", "
          "\"saburo@example.jp\"]}");
      const std::string received = servers.directory.Read(name + ".eml");
      // Servers on the way put header lines of their own on top, so only the end can be equal.
      EXPECT_TRUE(received.ends_with(copy)) << received;
      // Each bare line feed has become CR LF, the last line has got one too, and the dots are
      // neither doubled nor lost.
      EXPECT_TRUE(copy.ends_with("\r\n\r\nHello\r\n.\r\n.dot\r\n..\r\nend\r\n")) << copy;
      EXPECT_EQ(copy.find("saburo"), copy.npos);
    }
  }
  const std::string trace = servers.directory.Read("trace");
  // The password as it is, and in the Base64 forms that the LOGIN and PLAIN log-ins send.
  for (const char* secret : {"himitsu", "aGltaXRzdQ==", "AGcrbxRvxzHynA8ebHL7"})
    EXPECT_EQ(trace.find(secret), trace.npos) << secret;

  CSMTPClient plain;
  plain.SetServer("127.0.0.1", servers.sink, kEncryptNone);
  plain.SetFrom("hanako@example.jp");
  plain.AddTo("taro@example.jp");
  EXPECT_TRUE(plain.Send()) << plain.GetLastReply();
  // One refused recipient makes the whole Send fail, on a client that has just sent without
  // trouble.
  plain.AddTo("nobody@example.jp");
  EXPECT_FALSE(plain.Send());
  EXPECT_EQ(plain.GetLastError(), kSmtpMailboxRefused);
}

TEST(MailServers, AreRefusedWhenTheyCannotProveWhoTheyAre) {
  const MailServers servers;
  const auto check = [&](const char* host) {
    // Without encryption no certificate is shown, so kEncryptNone has no place here.
    for (const MailEncryption encryption : {kEncryptFromStart, kEncryptByCommand}) {
      CPOP3Client pop3;
      const bool from_start = encryption == kEncryptFromStart;
      pop3.SetAccount("hanako", "himitsu", host, from_start ? servers.pop3s : servers.pop3,
                      encryption);
      EXPECT_FALSE(pop3.CheckLogin(false)) << host;
      EXPECT_EQ(pop3.GetLastError(), kMailTlsFailure) << host;
      CSMTPClient smtp;
      smtp.SetServer(host, from_start ? servers.smtps : servers.smtp, encryption);
      smtp.SetAuth(CSMTPClient::kAuthPlain, "hanako", "himitsu");
      EXPECT_FALSE(smtp.CheckConnection()) << host;
      EXPECT_EQ(smtp.GetLastError(), kMailTlsFailure) << host;
    }
  };
  check("127.0.0.1");  // the certificate is for the name
  // The order matters: above, the certificate is trusted and only the name is wrong; below, the
  // name is right and only the trust is gone. The next MailServers sets the variable again.
  platform::UnsetEnvironment("SSL_CERT_FILE");
  check("localhost");  // nobody vouches for it now
}

TEST(MailServers, TellWhichPartOfTheLogInTheyRefuse) {
  const MailServers servers;
  // APOP sends name and digest in one command, yet a refusal must be reported as one of the
  // password too.
  for (const bool apop : {false, true}) {
    CPOP3Client client;
    client.SetAccount("hanako", "wrong", "localhost", servers.pop3, kEncryptNone);
    EXPECT_EQ(client.Open(apop), 0);
    EXPECT_EQ(client.GetLastError(), kPop3PasswordRefused);
    EXPECT_FALSE(client.GetLastReply().IsEmpty());
  }
  CSMTPClient client;
  client.SetServer("localhost", servers.smtp, kEncryptNone);
  client.SetAuth(CSMTPClient::kAuthCramMd5, "hanako", "wrong");
  EXPECT_FALSE(client.CheckConnection());
  EXPECT_EQ(client.GetLastError(), kSmtpLoginRefused);
}

}  // namespace
