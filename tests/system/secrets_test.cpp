/*
 * Checks the sealing of secrets for the store and for links, and the key file behind it. The
 * sealing and opening run in request processes against a fresh BareInstallation, so all that one
 * process hands to the next is the sealed text and what lies on disk. The later tests move, damage
 * and race for the key file to see what readers then get.
 */
#include "system/secrets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "installation.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
namespace fs = std::filesystem;

constexpr char kKey[] = "xn5p/installation.key";

class SecretsTest : public testing::Test {
 protected:
  // Each in a process of its own, as the key is read once.
  std::string Seal(const HString& text) const {
    return installation_.Run([&] { return SealSecret(text); });
  }
  std::string Open(const HString& stored) const {
    return installation_.Run([&] { return OpenSecret(stored); });
  }

  BareInstallation installation_;
};

TEST_F(SecretsTest, ComeBackOnlyAsTheyWereSealed) {
  const std::string sealed = Seal("pässword");
  EXPECT_THAT(sealed, StartsWith("{s1}"));
  EXPECT_EQ(Open(sealed), "pässword");
  EXPECT_NE(Seal("pässword"), sealed);
  EXPECT_EQ(Seal(""), "");
  EXPECT_EQ(Open("stored before there was a seal"), "stored before there was a seal");

  std::string forged = sealed;
  // Puts another letter in the middle whatever stood there: an 'A' becomes 'B', anything else 'A'.
  // One fixed letter could leave the text as it was.
  forged[forged.size() / 2] = forged[forged.size() / 2] == 'A' ? 'B' : 'A';
  for (const std::string& wrong : std::vector<std::string>{forged, sealed.substr(0, 30), "{s1}"}) {
    EXPECT_EQ(Open(wrong), "") << wrong;
  }
}

TEST_F(SecretsTest, OfEarlierVersionsStillOpen) {
  // The key has 4 * 16 = 64 characters and must be in place before Open, as the sealed text below
  // is a fixed one that belongs to it.
  HString key;
  for (int i = 0; i < 4; ++i) key += "0123456789abcdef";
  installation_.Write(kKey, key.GetText());
  EXPECT_EQ(Open("{s1}dHdlbHZlIGJ5dGVzFctjlA84NKdI0UacyMkKl0be5AObWdJXVJxSoTmuMX/YRLoRGDknp2NIYa/"
                 "zAsl+"),
            "pässword of more than one block");
}

TEST_F(SecretsTest, WhatALinkCarriesOpensNoStoredSecret) {
  const auto open = [&](const HString& text) {
    return installation_.Run([&] { return OpenFromLink(text); });
  };
  const std::string sealed = installation_.Run([] { return SealForLink("12 hidden"); });
  EXPECT_EQ(open(sealed), "12 hidden");
  // sizeof counts the closing zero, so 5 - 1 = 4 characters go. Without its mark the stored secret
  // has to be refused for what it holds, not for how it starts.
  const std::string stored = Seal("password").substr(sizeof "{s1}" - 1);
  for (const std::string& wrong : {stored, sealed.substr(4), std::string("12"), std::string()}) {
    EXPECT_EQ(open(wrong), "") << wrong;
  }
}

TEST_F(SecretsTest, AStoreWithoutItsKeyGivesNothingAway) {
  installation_.Serve({.method = "POST"}, [] {
    GetCurrentSystem().GetObject("Config")->SetProperty("_Password", SealSecret("open sesame"));
    return HString();
  });
  EXPECT_THAT(installation_.Read("xn5/data/plexon.odbx"), Not(HasSubstr("sesame")));
  const auto read = [] {
    return OpenSecret(GetCurrentSystem().GetObject("Config")->GetProperty("_Password").GetString());
  };
  EXPECT_EQ(installation_.Run(read), "open sesame");
  fs::rename(installation_.Path() + kKey, installation_.Path() + "kept");
  EXPECT_EQ(installation_.Run(read), "");
  installation_.Write(kKey, "damaged");
  EXPECT_EQ(installation_.Run(read), "");
  // The rename replaces the damaged file. That the secret opens again shows that the failed reads
  // have not changed the store.
  fs::rename(installation_.Path() + "kept", installation_.Path() + kKey);
  EXPECT_EQ(installation_.Run(read), "open sesame");
}

TEST_F(SecretsTest, ManyFirstUsersAgreeOnOneKey) {
  std::vector<RequestProcess> users;
  for (int i = 0; i < 8; ++i) {
    // All eight start before the first is waited for, so that they can meet while there is no key
    // yet.
    users.push_back(installation_.Start({.method = ""}, [] { return KeyedDigest("login", "a"); }));
  }
  const std::string digest = users.front().Wait();
  EXPECT_EQ(digest.size(), 64U);
  for (size_t i = 1; i < users.size(); ++i) EXPECT_EQ(users[i].Wait(), digest);
  EXPECT_EQ(installation_.CountFiles("xn5p"), 1U);
  const fs::perms others = fs::perms::group_all | fs::perms::others_all;
  EXPECT_EQ(fs::status(installation_.Path() + kKey).permissions() & others, fs::perms::none);
  EXPECT_EQ(fs::status(installation_.Path() + "xn5p").permissions(), fs::perms::owner_all);
  const auto other = [] { return KeyedDigest("token", "a"); };
  EXPECT_NE(installation_.Run(other), digest);
}

}  // namespace
