/*
 * Reads dates from mail headers into seconds since 1970 and writes such seconds back as header
 * dates, against fixed answers.
 */
#include "mailnet/mail_date.h"

#include <gtest/gtest.h>

namespace {

TEST(MailDate, IsReadInTheFormsThatMailBrings) {
  constexpr int32_t kTime = 1573003230;  // 2019-11-06 10:20:30 in Tokyo
  struct Case {
    const char* text;
    int32_t time;  // 0: no date
  };
  // A date without a zone counts as +0900, and missing seconds as 0. Day 37 of October runs on
  // into 6 November. -0530 is added back: 19:50:30 becomes 01:20:30 GMT on the next day. Times
  // before 1970 or beyond 32 bits are refused.
  const Case cases[] = {
      {"Wed, 06 Nov 2019 10:20:30 +0900", kTime},
      {" 6 nov 2019 10:20:30 +0900 (JST)", kTime},
      {"6 Nov 19 01:20:30 GMT", kTime},
      {"6 Nov 2019 10:20:30 jst", kTime},
      {"5 Nov 2019 19:50:30 -0530", kTime},
      {"6 Nov 2019 10:20:30", kTime},
      {"6 Nov 2019 10:20 +0900", kTime - 30},
      {"6 Nov 2019 10:20", kTime - 30},
      {"37 Oct 2019 10:20:30 +0900", kTime},
      {"1 Jan 70 00:00:01 GMT", 1},
      {"6 Nov 50 10:20:30 GMT", 0},
      {"6 Nov 69 10:20:30 GMT", 0},
      {"6 Nov 2019 24:20:30 GMT", 0},
      {"6 Nov 2019 10:60:30 GMT", 0},
      {"6 Foo 2019 10:20:30 GMT", 0},
      {"31 Dec 2038 10:20:30 GMT", 0},
      {"1 Jan 1970 08:59:59 +0900", 0},
      {"yesterday", 0},
      {"", 0},
  };
  for (const Case& c : cases) {
    // A refused date must leave the 0 in place.
    int32_t time = 0;
    EXPECT_EQ(ParseRfc822Date(time, c.text), c.time != 0) << c.text;
    EXPECT_EQ(time, c.time) << c.text;
  }
}

TEST(MailDate, IsWrittenInTheTimeZoneAskedFor) {
  EXPECT_EQ(FormatRfc822Date(1573003230), "Wed, 06 Nov 2019 10:20:30 +0900");
  // The offset is in seconds, here -12600, which takes 01:20:30 GMT back to the evening before.
  EXPECT_EQ(FormatRfc822Date(1573003230, -(3 * 60 + 30) * 60), "Tue, 05 Nov 2019 21:50:30 -0330");
}

}  // namespace
