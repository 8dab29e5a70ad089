#include <gtest/gtest.h>
#include <picojson.h>

#include "mailnet/smtp_client.h"

namespace {

picojson::object Build(const CSMTPClient& client, size_t* size = nullptr) {
  std::string json;
  EXPECT_TRUE(client.BuildMailSendJson(json, false));
  if (size) *size = json.size();
  picojson::value value;
  EXPECT_EQ(picojson::parse(value, json), "") << json.substr(0, 300);
  return value.get<picojson::object>();
}

TEST(MailSendJson, HoldsTheMailAndHowToSendIt) {
  CSMTPClient client;
  std::string json;
  EXPECT_FALSE(client.BuildMailSendJson(json, false));
  client.SetServer("mail.example.jp", 465, kEncryptFromStart);
  client.SetAuth(CSMTPClient::kAuthPlain, "hanako", "himitsu");
  client.SetFrom("Hanako <hanako@example.jp>");
  client.AddTo("taro@example.jp, root");
  client.SetSubject("山");
  client.AddXHeader("Name", "=?UTF-8?B?5bGx?=");
  client.SetBody("one\ntwo\r\n", "text/plain");
  client.AddAttachment("abc", "text/plain", "a.txt");
  ASSERT_TRUE(client.BuildMailSendJson(json, true));
  EXPECT_EQ(
      json,
      R"({"charset":"UTF-8","connectionTimeout":0,"socketTimeout":0,"host":"mail.example.jp",)"
      R"("port":465,"username":"hanako","password":"himitsu","ssl":true,"starttls":false,)"
      R"("from":{"address":"Hanako <hanako@example.jp>","group":false,"type":"rfc822"},)"
      R"("to":[{"address":"taro@example.jp","group":false,"type":"rfc822"}],"subject":"山",)"
      R"("type":"plain","headers":{"X-Name":"山"},"message":"one\r\ntwo\r\n",)"
      R"("attachments":[{"name":"a.txt","mimeType":"text\/plain","body":"YWJj","loaderClass":)"
      R"("com.tarvex.common.mail.logic.impl.ByteArrayAttachmentLoaderImpl"}]})");

  CSMTPClient local;
  local.SetServer("mail.example.jp", 25, kEncryptNone);
  local.AddTo("root");
  EXPECT_FALSE(local.BuildMailSendJson(json, true));
}

TEST(MailSendJson, StaysBelow64KilobytesInWholeCharacters) {
  CSMTPClient client;
  client.SetServer("mail.example.jp", 25, kEncryptNone);
  client.AddTo("taro@example.jp");
  client.SetSubject(std::string(4095, 'a') + "山");
  client.SetBody(std::string(16383, 'b') + "山", "text/plain");
  client.AddAttachment(std::string(20000, 'c'), "", "small");
  client.AddAttachment(std::string(50000, 'd'), "", "large");
  client.AddAttachment("e", "", "late");
  size_t size = 0;
  picojson::object request = Build(client, &size);
  EXPECT_LT(size, 65536u);
  EXPECT_EQ(request["subject"].to_str(), std::string(4095, 'a'));
  EXPECT_EQ(request["message"].to_str(), std::string(16383, 'b'));
  EXPECT_EQ(request["attachments"].get<picojson::array>().size(), 1u);

  for (int i = 0; i < 40; ++i)
    client.AddXHeader("Long" + std::to_string(i), std::string(1600, '"'));
  request = Build(client, &size);
  EXPECT_LT(size, 65536u);
  EXPECT_LT(request["headers"].get<picojson::object>().size(), 40u);
}

}  // namespace
