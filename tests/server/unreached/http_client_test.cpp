#include "server/unreached/http_client.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "mailnet/scripted_server.h"
#include "server/system.h"

namespace {

std::string MakeAddress(const ScriptedServer& server, const std::string& path = "/") {
  return "http://127.0.0.1:" + std::to_string(server.GetPort()) + path;
}

TEST(HttpClient, AsksPastEveryCache) {
  ScriptedServer server({"", "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok"});
  HSystem system;
  const std::string host = "127.0.0.1:" + std::to_string(server.GetPort());
  const HHttpResponse response =
      system.RequestWithoutCache(MakeAddress(server, "/a b?q=\r\nX: y#part"));
  EXPECT_EQ(response.GetStatusCode(), 200);
  EXPECT_EQ(response.GetBody(), "ok");
  EXPECT_EQ(server.GetHeard(),
            "GET /a%20b?q=%0D%0AX:%20y HTTP/1.1\r\nHost: " + host +
                "\r\nAccept: */*\r\nConnection: close\r\nCache-Control: no-cache\r\n"
                "Pragma: no-cache\r\nExpires: -1\r\n\r\n");
}

TEST(HttpClient, OnlyAWholeAnswerIsAnAnswer) {
  const struct {
    const char* name;
    std::string answer;
    int32_t status;
    std::string body;
  } cases[] = {
      {"chunks",
       "HTTP/1.1 200 OK\r\nTransfer-Encoding: Chunked\r\n\r\n"
       "3\r\nabc\r\nA;x=y\r\n0123456789\r\n0\r\n\r\n",
       200, "abc0123456789"},
      {"a chunk missing", "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n", 0,
       ""},
      {"up to the end", "HTTP/1.0 404 Not Found\r\n\r\nnothing here", 404, "nothing here"},
      {"no status", "HTTP/1.1\r\nContent-Length: 0\r\n\r\n", 0, ""},
      {"cut off", "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nabc", 0, ""},
      {"too large", "HTTP/1.1 200 OK\r\nContent-Length: 99999999\r\n\r\nabc", 0, ""},
      {"after a word of patience", "HTTP/1.1 102 Wait\r\n\r\nHTTP/1.1 204 Done\r\n\r\n", 204, ""},
      {"another protocol", "220 mail.example ready\r\n\r\n", 0, ""},
      {"no word", "", 0, ""},
  };
  for (const auto& test : cases) {
    ScriptedServer server({"", test.answer});
    const HHttpResponse response = HHttpClient().Get(MakeAddress(server), "");
    EXPECT_EQ(response.GetStatusCode(), test.status) << test.name;
    EXPECT_EQ(response.GetBody(), test.body) << test.name;
  }
}

TEST(HttpClient, TheErrorPageLearnsWhatWentWrong) {
  HSystem system;
  ScriptedServer busy({"", "HTTP/1.1 503 Busy\r\nContent-Length: 0\r\n\r\n"});
  system.SetHttpErrorInfo(system.RequestWithoutCache(MakeAddress(busy)));
  EXPECT_EQ(system.GetErrorInfo(), "HTTP_STATUS_503");
  system.SetHttpErrorInfo(system.RequestWithoutCache("http://no-such-host.invalid/"));
  EXPECT_EQ(system.GetErrorInfo(), "HTTP_CLIENT_17");
  ScriptedServer plain({"", "this is not TLS"});
  system.SetHttpErrorInfo(system.RequestWithoutCache("https" + MakeAddress(plain).substr(4)));
  EXPECT_EQ(system.GetErrorInfo(), "HTTP_CLIENT_18");
  for (const char* address : {"ftp://a.example/", "file:///etc/passwd", "http:///", ""}) {
    EXPECT_THROW(system.RequestWithoutCache(address), HServerException) << address;
  }
}

}  // namespace
