/*
 * Checks how a mail is recognised as a notification by its X-Tarvex-Notify headers and what data
 * is read from it. Lines and Digest compose the headers, so each test states for itself which text
 * the digest covers, and Reading hands it a reader in an installation with a known phrase. A mail
 * counts either by a digest over its values and the phrase or by a link under an allowed prefix.
 * The last test follows the values that are filled in from the ordinary mail headers and the body.
 */
#include <gmock/gmock.h>

#include "dbapp/search/mail/notify_headers.h"
#include "dbapp/search/mail/notify_mail.h"
#include "foundation/text/digest.h"
#include "mailnet/outgoing_message.h"
#include "objectdb/model/object.h"
#include "support/installation.h"
#include "system/secrets.h"
#include "system/system_logic.h"

namespace {

constexpr char kPhraseKey[] = "_NotifyPhrase";

// "App-Name: a" becomes "X-Tarvex-Notify-App-Name: a" with its line end.
std::string Lines(std::initializer_list<std::string> lines) {
  std::string block;
  for (const std::string& line : lines) block += "X-Tarvex-Notify-" + line + "\r\n";
  return block;
}

// Gives the line without the common prefix, to be passed through Lines like the others. The source
// must already hold the values, their hyphens and the phrase.
std::string Digest(const std::string& source) {
  return "Digest: " + std::string(Md5Hex(source).View());
}

// In an installation whose phrase is "open sesame".
void Reading(const std::function<void(HNotifyMail&)>& work) {
  Installation site(ListUsers({"taro"}));
  // The clock is fixed because a notification without a readable date gets the current time.
  site.SetTimeStamp(1'700'000'000);
  site.Post("taro", [&] {
    HSystemLogic::GetMailConfig()->SetProperty(kPhraseKey, SealSecret("open sesame"));
    // One reader serves all the mails of a test, so nothing of an earlier mail may show in a later
    // one.
    HNotifyMail reader;
    work(reader);
  });
}

TEST(NotifyPhrase, EachInstallationHasItsOwnAndKeepsItSealed) {
  const auto read = [](const Installation& site) {
    return site.Post("", [] {
      const HString stored = HSystemLogic::GetMailConfig()->GetProperty(kPhraseKey).GetString();
      // A second call must keep the phrase that is there: with a new one, digests made with the
      // old phrase would no longer verify.
      dbapp::EnsureNotifyPhrase();
      EXPECT_EQ(HSystemLogic::GetMailConfig()->GetProperty(kPhraseKey).GetString(), stored);
      EXPECT_NE(OpenSecret(stored), stored);
      return OpenSecret(stored);
    });
  };
  const HString phrase = read(Installation(""));
  EXPECT_EQ(phrase.GetLength(), 41);
  EXPECT_NE(read(Installation("")), phrase);
}

TEST(NotifyPhrase, WithoutOneNoDigestIsWrittenAndNoneVerifies) {
  Reading([](HNotifyMail& reader) {
    HSystemLogic::GetMailConfig()->RemoveProperty(kPhraseKey);
    COutgoingMessage message;
    EXPECT_FALSE(HMailHeaderCreator(message).AddDigestHeader());
    // The first two are the digests that an empty phrase would give, with and without the last
    // hyphen. A missing phrase must not count as an empty one.
    for (const std::string& digest : {Digest("a-u-"), Digest("a-u"), std::string("Digest: ")}) {
      EXPECT_FALSE(reader.Load(Lines({"App-Name: a", "App-URL: u", digest}), "", 0)) << digest;
    }
  });
}

TEST(NotifyMailReader, TheDigestCoversEveryValueAsItTravelled) {
  const std::string ours = "App-Name: Tarvex Plexon";
  const std::string url = "App-URL: u";
  const std::string right = Digest("Tarvex Plexon-u-open sesame");
  // Beside the three that every notification has.
  const auto with_more = [&](int count) {
    // With App-Name, App-URL and Digest, 47 more headers make 50, which is still accepted; 48 make
    // 51, which is refused even though the digest fits.
    std::string header = Lines({ours, url}), source = "Tarvex Plexon-u-";
    for (int i = 0; i < count; ++i) {
      header += Lines({"More-" + std::to_string(i) + ": x"});
      source += "x-";
    }
    return header + Lines({Digest(source + "open sesame")});
  };
  // Values count in the order of the mail, wherever Digest itself stands, and a fold counts as it
  // is written. Refused are a repeated name in whatever case, a header added after the digest was
  // made, a last line without its end, and a mail without App-URL. The encoded name holds the
  // single byte FF, which is not UTF-8, so it is refused despite a fitting digest.
  const std::pair<std::string, bool> cases[] = {
      {Lines({ours, url, right}), true},
      {Lines({right, url, ours}), true},
      {Lines({"Subject: s", url, ours, Digest("Tarvex Plexon-u-s-open sesame")}), true},
      {Lines({url, "App-Name: Other", Digest("u-Other-open sesame")}), true},
      {Lines({url, "App-Name: Other", Digest("Other-u-open sesame")}), false},
      {Lines({ours, url, "Name: a\r\n b", Digest("Tarvex Plexon-u-a\r\n b-open sesame")}), true},
      {Lines({ours, url, "Name: a b", Digest("Tarvex Plexon-u-a\r\n b-open sesame")}), false},
      {Lines({ours, url, right, "App-URL: elsewhere"}), false},
      {Lines({ours, url, right, "app-url: elsewhere"}), false},
      {Lines({ours, url, right, "Icon-URL: added"}), false},
      {Lines({ours, url}) + "X-Tarvex-Notify-" + right, false},
      {Lines({ours, Digest("Tarvex Plexon-open sesame")}), false},
      {Lines({ours, url,
              "Name: =?UTF-8?B?/w==?=", Digest("Tarvex Plexon-u-=?UTF-8?B?/w==?=-open sesame")}),
       false},
      {"", false},
      {with_more(47), true},
      {with_more(48), false},
  };
  Reading([&](HNotifyMail& reader) {
    for (const auto& [header, accepted] : cases)
      EXPECT_EQ(reader.Load(header, "", 0), accepted) << header;
  });
}

TEST(NotifyMailReader, WithoutADigestOnlyLinksToAnAllowedHostCount) {
  const std::pair<const char*, bool> cases[] = {
      {"http://a.example", true},
      {"HTTP://A.Example:8080/x?to=me@b.example", true},
      {"https://b.example/app/x", true},
      {"https://b.example/other", false},
      {"https://a.example/", false},
      {"http://a.example.org/", false},
      {"http://a.example:1@b.example/", false},
      {"http://a.example.org\\@a.example/", false},
  };
  Reading([&](HNotifyMail& reader) {
    const auto load = [&](const std::string& link, const std::string& icon = "") {
      return reader.Load(Lines({"App-Name: x", "App-URL: " + link, "Icon-URL: " + icon}), "", 0);
    };
    // Before any prefix is allowed, even the plainest link is refused.
    EXPECT_FALSE(load("http://a.example"));
    AddAllowedNotifyPrefix("http://a.example");
    AddAllowedNotifyPrefix("https://b.example/app");
    for (const auto& [link, accepted] : cases) EXPECT_EQ(load(link), accepted) << link;

    // A foreign icon does not cost the mail its acceptance; only the icon is dropped. A bare file
    // name names no host and is kept.
    for (const auto& [icon, kept] : {std::pair{"i.png", "i.png"},
                                     {"http://a.example/i", "http://a.example/i"},
                                     {"HTTPS://c.example/i", ""}}) {
      EXPECT_TRUE(load("http://a.example", icon));
      EXPECT_EQ(reader.GetData().icon_url, kept);
    }
  });
}

TEST(NotifyMailReader, WhatItsOwnHeadersLeaveOutComesFromTheMail) {
  Reading([](HNotifyMail& reader) {
    AddAllowedNotifyPrefix("http://a.example");
    const std::string header = Lines({"App-Name: tarvex zelto", "App-URL: http://a.example/"}) +
                               "From: Ken <ken@a.example>\r\nsubject: =?UTF-8?B?5Lya6K2w?=\r\n"
                               "Date: Thu, 01 Jan 1970 09:01:00 +0900\r\n";
    // Taken once, before the first Load: the reference shows whatever mail was loaded last.
    const ExternalNotifyData& data = reader.GetData();
    ASSERT_TRUE(reader.Load(header, "text", 77));
    EXPECT_EQ(data.sender, "Ken <ken@a.example>");
    EXPECT_EQ(data.subject, "会議");
    // 09:01 at +0900 is 00:01 UTC, 60 seconds after the epoch.
    EXPECT_EQ(data.time, 60);
    EXPECT_EQ(data.receive_time, 77);
    // Without an Icon-URL the name is built from the second word of App-Name.
    EXPECT_EQ(data.icon_url, "notify_zelto16.png");

    // A header of ours wins even when empty, so the sender is "" and not Ken. An unreadable date
    // gives the current time and does not fall back to the mail's Date.
    ASSERT_TRUE(reader.Load(header + Lines({"Name:", "Date: soon", "Abstract: own"}), "text", 77));
    EXPECT_EQ(data.sender, "");
    EXPECT_EQ(data.time, 1'700'000'000);
    EXPECT_EQ(data.data, "own");

    // The abstract loses its leading space and ends at 126 bytes, where the three bytes of "あ" no
    // longer fit. In the Base64 case the trailing "44" yields only the first byte of a character,
    // which is left out. HTML gives no abstract.
    const std::tuple<const char*, const char*, std::string, std::string> bodies[] = {
        {"text/plain", "7bit", " " + std::string(126, 'x') + "あ", std::string(126, 'x')},
        {"Text/Plain; format=flowed;\r\n charset=\"Shift_JIS\"", "quoted-printable", "=82=A0",
         "あ"},
        {"text/plain; charset=UTF-8", "Base64", "44GC\r\n44", "あ"},
        {"text/plain; charset=UTF-8", "8bit", "本文", "本文"},
        {"text/html", "7bit", "text", ""},
    };
    for (const auto& [type, encoding, body, abstract] : bodies) {
      reader.Load(
          header + "Content-Type: " + type + "\r\nContent-Transfer-Encoding: " + encoding + "\r\n",
          body, 0);
      EXPECT_EQ(data.data.View(), abstract) << type;
    }
  });
}

}  // namespace
