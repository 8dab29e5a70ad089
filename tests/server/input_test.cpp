#include "server/input.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "foundation/text/string.h"

namespace {

// The date as its fields; empty when the text is refused.
std::string ReadMoment(const char* text) {
  HDateTime moment(1, 1, 1, 1, 1);
  if (!ParseDateTimeText(text, moment)) return moment == HDateTime() ? "" : "not unset";
  return HString::Formatted("%d-%d-%d %d:%d:%d", moment.date.year, moment.date.month,
                            moment.date.day, moment.time.hour, moment.time.minute,
                            moment.time.second)
      .GetText();
}

TEST(Input, OnlyDaysAndTimesThatExistAreRead) {
  const struct {
    const char* text;
    const char* moment;
  } cases[] = {
      {"2024/2/29 9:05", "2024-2-29 9:5:0"},
      {"2024/05/01 24:00", "2024-5-1 24:0:0"},
      {"2024/5/1 23:59:59", "2024-5-1 23:59:59"},
      {"2023/2/29 9:05", ""},
      {"2024/257/1 9:05", ""},  // 257 would be January in a byte
      {"2024/5/1 24:01", ""},
      {"2024/5/1 9:60", ""},
      {"2024/5/1", ""},
      {"2024/5/1/2 9:05", ""},
      {"2024/5/ 9:05", ""},
      {"2024/5/1 9", ""},
      {"2024/5/1 -9:05", ""},
      {"", ""},
  };
  for (const auto& test : cases) EXPECT_EQ(ReadMoment(test.text), test.moment) << test.text;
}

TEST(Input, NamesMustBeTextThatCanBeSeen) {
  for (const char* text : {"", " \t", "\u3000"}) {
    EXPECT_THROW(RequireNonBlankText(text), HServerException) << text;
  }
  EXPECT_NO_THROW(RequireNonBlankText(" a"));
  EXPECT_THROW(CheckUtf8Text("\x82\xA0"), HServerException);
  EXPECT_NO_THROW(CheckUtf8Text("あ"));
}

}  // namespace
