#include "mailnet/socket_io.h"

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "scripted_server.h"
#include "support/temp_directory.h"

namespace {

using namespace std::string_literals;

TEST(SocketIO, TakesOnlySuccessForSuccess) {
  struct Case {
    std::string reply;
    MailError error;
  };
  const Case cases[] = {
      {"220 ready\r\n", kMailNoError},
      {"250-one\r\n250-two\r\n250 three\r\n", kMailNoError},
      {"354 go on\r\n", kMailNoError},
      {"421 bye\r\n", kSmtpNotAvailable},
      {"450 busy\r\n", kSmtpMailboxRefused},
      {"550-no\r\n550 no\r\n", kSmtpMailboxRefused},
      {"535 who?\r\n", kSmtpLoginRefused},
      {"500 what?\r\n", kSmtpRefused},
      {"hello there\r\n", kSmtpRefused},
      {"250\r\n", kMailNoError},
      {"250-one\r\n250-tw", kSmtpRefused},
      {"", kSmtpRefused},
      {"25\r\n", kSmtpRefused},
      {"\r\n", kSmtpRefused},
  };
  for (const Case& c : cases) {
    ScriptedServer server({c.reply});
    CSocketIO connection;
    ASSERT_TRUE(connection.ConnectDirect("localhost", server.GetPort()));
    EXPECT_EQ(connection.ReadSmtpReply(), c.error == kMailNoError) << c.reply;
    EXPECT_EQ(connection.GetLastError(), c.error) << c.reply;
    EXPECT_EQ(connection.GetReply(), c.reply);
  }
}

TEST(SocketIO, PutsRepliesTogetherThatArriveInPieces) {
  ScriptedServer server({"250-fir", "st\r\n25", "0 second\r\n"});
  CSocketIO connection;
  ASSERT_TRUE(connection.ConnectDirect("127.0.0.1", server.GetPort()));
  connection.Write("a");
  platform::Sleep(50);
  connection.Write("b");
  EXPECT_TRUE(connection.ReadSmtpReply());
  EXPECT_EQ(connection.GetReply(), "250-first\r\n250 second\r\n");
}

TEST(SocketIO, TheDeadlineEndsAConversationWhoseAnswersAllComeInTime) {
  const std::vector<std::string> drops(100, "+");
  ScriptedServer server(drops);
  CSocketIO connection;
  connection.SetDeadline(300);
  ASSERT_TRUE(connection.ConnectDirect("127.0.0.1", server.GetPort()));
  int answers = 0;
  while (answers < 100 && connection.Write("a") && connection.Read()) {
    ++answers;
    platform::Sleep(50);
  }
  EXPECT_GT(answers, 0);
  EXPECT_LT(answers, 20);
  EXPECT_EQ(connection.GetLastError(), kMailNetworkFailure);
}

TEST(SocketIO, CollectsAMessageUntilItIsSent) {
  ScriptedServer server({"", ""});
  CSocketIO connection;
  ASSERT_TRUE(connection.ConnectDirect("127.0.0.1", server.GetPort()));
  EXPECT_TRUE(connection.AppendMessage("ab") && connection.AppendMessage("c"));
  EXPECT_EQ(connection.GetMessageLength(), 3u);
  EXPECT_TRUE(connection.FlushMessage());
  EXPECT_EQ(connection.GetMessageLength(), 0u);
  connection.Close();
  EXPECT_EQ(server.GetHeard(), "abc");
}

TEST(SocketIO, TellsNamesFromDottedAddresses) {
  for (const char* name : {"", "mail.example", "192.0.2", "192.0.2.256", "::1", "192.0.2.1 "})
    EXPECT_TRUE(IsNotDottedAddress(name)) << name;
  EXPECT_FALSE(IsNotDottedAddress("192.0.2.1"));
}

TEST(SocketIO, TellsWhyThereIsNoConnection) {
  CSocketIO connection;
  EXPECT_FALSE(connection.Write("x"));
  EXPECT_EQ(connection.GetLastError(), kMailNotConnected);
  // Also behind a proxy: no certificate could be checked.
  for (const char* proxy : {"", "127.0.0.1"}) {
    EXPECT_FALSE(connection.Connect(proxy, 1, "", 25));
    EXPECT_EQ(connection.GetLastError(), kMailUnknownHost);
  }
  EXPECT_FALSE(connection.ConnectDirect("no-such-host.invalid", 25));
  EXPECT_EQ(connection.GetLastError(), kMailUnknownHost);
  EXPECT_FALSE(connection.ConnectDirect("127.0.0.1", 1));
  EXPECT_EQ(connection.GetLastError(), kMailNetworkFailure);
}

TEST(SocketIO, TellsTheAddressesThatItConnectsTo) {
  const std::pair<const char*, const char*> cases[] = {
      {"192.0.2.7", "192.0.2.7"},      {"127.1", "127.0.0.1"},
      {"2130706433", "127.0.0.1"},     {"::1", "::1"},
      {"::FFFF:10.0.0.1", "10.0.0.1"},
  };
  for (const auto& [host, address] : cases)
    EXPECT_EQ(GetHostAddresses(host), std::vector<HString>{address}) << host;
  for (const char* nobody : {"", "no-such-host.invalid"})
    EXPECT_TRUE(GetHostAddresses(nobody).empty()) << nobody;
}

TEST(SocketIO, WaitsNoLongerThanAllowedAndSurvivesAPeerThatWentAway) {
  ScriptedServer silent({"", "x"});
  CSocketIO connection;
  connection.SetTimeout(100);
  ASSERT_TRUE(connection.ConnectDirect("127.0.0.1", silent.GetPort()));
  EXPECT_FALSE(connection.Read());
  EXPECT_EQ(connection.GetLastError(), kMailNetworkFailure);
  EXPECT_FALSE(connection.IsConnected());

  const Listener listener;
  ASSERT_TRUE(connection.ConnectDirect("127.0.0.1", listener.GetPort()));
  close(listener.Accept());
  while (connection.Write("x")) platform::Sleep(1);  // a signal would end the test here
  EXPECT_EQ(connection.GetLastError(), kMailNetworkFailure);
}

TEST(SocketIO, GoesThroughASocksProxy) {
  struct Case {
    const char* host;
    std::string request;
    std::string reply;  // with what the server behind it says at once
    bool accepted;
  };
  const Case cases[] = {
      {"192.0.2.7", "\5\1\0\1\xC0\0\2\7\0\x6E"s, "\5\0\0\1\0\0\0\0\0\0+OK hello\r\n"s, true},
      {"mail.example", "\5\1\0\3\x0Cmail.example\0\x6E"s, "\5\0\0\1\0\0\0\0\0\0+OK hello\r\n"s,
       true},
      {"mail.example", "\5\1\0\3\x0Cmail.example\0\x6E"s, "\5\0\0\3\2ab\0\0+OK hello\r\n"s, true},
      {"mail.example", "\5\1\0\3\x0Cmail.example\0\x6E"s, "\5\5\0\1\0\0\0\0\0\0"s, false},
  };
  for (const Case& c : cases) {
    ScriptedServer proxy({"", "\5\0"s, c.reply});
    CSocketIO connection;
    EXPECT_EQ(connection.Connect("127.0.0.1", proxy.GetPort(), c.host, 110), c.accepted) << c.host;
    if (c.accepted) {
      EXPECT_TRUE(connection.ReadReply());
      EXPECT_EQ(connection.GetReply(), "+OK hello\r\n");
    } else {
      EXPECT_EQ(connection.GetLastError(), kSocksFailure);
    }
    connection.Close();
    EXPECT_EQ(proxy.GetHeard(), "\5\1\0"s + c.request);
  }
}

TEST(SocketIO, RecordsTheConversation) {
  const TempDirectory directory;
  ScriptedServer server({"+OK\r\n"});
  {
    CSocketIO connection;
    ASSERT_TRUE(connection.OpenTrace(directory / "mail/trace"));
    connection.ConnectDirect("127.0.0.1", server.GetPort());
    connection.ReadReply();
    connection.Write("QUIT\r\n");
  }
  const std::string trace = directory.Read("mail/trace");
  for (const char* entry : {"---", "Connection established(127.0.0.1:", "<--", "\r\n+OK\r\n\r\n",
                            "-->", "\r\nQUIT\r\n\r\n", "\r\nConnection Closed.\r\n\r\n"})
    EXPECT_NE(trace.find(entry), trace.npos) << entry << " in " << trace;
}

}  // namespace
