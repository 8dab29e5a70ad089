#include "apps/mail/mailbox/mbox.h"

#include <gtest/gtest.h>

#include "objectdb/temporary_folder.h"

namespace {

class Mbox : public ::testing::Test {
 protected:
  std::string Write(const std::string& text) {
    std::ofstream(path) << text;
    return path;
  }
  static std::string Walk(HMbox& mailbox) {
    std::string texts;
    for (HIterator* it = AsCollection(&mailbox)->GetIterator(); it->HasNext();) {
      texts += static_cast<HMboxMessage*>(it->Next())->GetText().View();
      texts += '|';
    }
    return texts;
  }

  TemporaryFolder folder;
  const std::string path = folder / "file";
};

TEST_F(Mbox, HandsOutMessageByMessage) {
  const std::pair<const char*, const char*> kCases[] = {
      {"", ""},
      {"no message", ""},
      {"before\nFrom a\nSubject: 1\r\n\r\n>From b\nFrom c\nlast",
       "Subject: 1\r\n\r\n>From b\n|last|"},
      {"From a\nFrom b\n", "|"},
  };
  for (const auto& [file, texts] : kCases) {
    HMbox mailbox(Write(file));
    EXPECT_EQ(Walk(mailbox), texts);
    EXPECT_EQ(Walk(mailbox), texts);
  }
  HMbox mailbox(Write("From a\nSubject: 1\n"));
  ASSERT_TRUE(mailbox.GetIterator()->HasNext());
  const auto copy = mailbox.Next()->CopyText();
  EXPECT_FALSE(mailbox.HasNext());
  EXPECT_STREQ(copy.get(), "Subject: 1\n");
  HMbox missing(folder / "none");
  EXPECT_EQ(Walk(missing), "");
}

TEST_F(Mbox, WritesAMessageThatReadsBackWhole) {
  Write("Subject: x\r\n\r\nFrom here\r\n>>From there\r\nFromage");
  setenv("TZ", "Asia/Tokyo", 1);
  testing::internal::CaptureStdout();
  WriteMboxMessage(path, "A\r\nFrom b <a@example.com\r\nFrom c>", 1572632075);
  WriteMboxMessage(path, "root", 0);
  WriteMboxMessage(folder / "none", "root", 0);
  const std::string text = testing::internal::GetCapturedStdout();
  const std::string body = "Subject: x\r\n\r\n>From here\r\n>>>From there\r\nFromage\r\n";
  EXPECT_EQ(text, "From a@example.comFrom c Sat Nov 02 03:14:35 2019\r\n" + body +
                      "From root Thu Jan 01 09:00:00 1970\r\n" + body);
  HMbox mailbox(Write(text));
  EXPECT_EQ(Walk(mailbox), body + "|" + body + "|");
}

}  // namespace
