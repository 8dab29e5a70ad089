/*
 * Checks how numbers, dates, times, spans and choices are read from text and written to it. The
 * parsers return no value for text that they do not accept, so the tests pair texts that just pass
 * with texts that just fail. The formatters are checked where rounding, signs or carries between
 * units matter.
 */
#include "dbapp/core/text/value_text.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dbapp/core/text/date_text.h"
#include "dbapp/core/text/number_text.h"
#include "dbapp/core/text/span_text.h"

namespace {

TEST(ValueText, OnlyPlainDecimalsAreNumbers) {
  for (const char* text : {"0", "-0.5", ".5", "12.25", "-7", "123456789012345"}) {
    EXPECT_EQ(DBParseNumberText(text, 2), std::strtod(text, nullptr)) << text;
  }
  // With two decimals allowed, "1.234" has one too many. Fifteen digits are the limit, counted on
  // both sides of the point, so "123456789012345.1" fails with sixteen.
  for (const char* text : {"", "00", "-0", "5.", "0.", "-.5", "1.2.3", "1.234", "+1", " 1", "1,000",
                           "1e3", "-", "1234567890123456", "123456789012345.1"}) {
    EXPECT_EQ(DBParseNumberText(text, 2), std::nullopt) << text;
  }
  // Even a zero after the point is a decimal.
  EXPECT_EQ(DBParseNumberText("1.0", 0), std::nullopt);
  // This function accepts what the parser would not: full-width digits, a long vowel mark as the
  // minus and a trailing wide space.
  EXPECT_EQ(DBValueToDouble("ー１２．５　", 1), -12.5);
}

TEST(ValueText, NumbersAreRoundedGroupedAndSigned) {
  // Rounding goes by the decimal value, not by the bits. 170000 * 0.7 lies just below 119000 as a
  // double, yet cutting it must not give 118999. Halves go away from zero, and a result of zero
  // loses its minus.
  const struct {
    double number;
    int32_t decimals;
    const char* nearest;
    const char* cut;
  } cases[] = {
      {170000 * 0.7, 0, "119000", "119000"},
      {105 * 0.1, 0, "11", "10"},
      {-2.675, 2, "-2.68", "-2.67"},
      {0.29, 2, "0.29", "0.29"},
      {-99.995, 2, "-100.00", "-99.99"},
      {0.5, 0, "1", "0"},
      {-0.04, 1, "0.0", "0.0"},
      {12345678.1234567, 10, "12345678.1234567000", "12345678.1234567000"},
      {9007199254740991, 1, "9007199254740991.0", "9007199254740991.0"},
      {HUGE_VAL, 2, "inf", "inf"},
  };
  for (const auto& [number, decimals, nearest, cut] : cases) {
    EXPECT_EQ(DBFormatValueText(number, decimals), nearest);
    EXPECT_EQ(DBRoundNumber(number, decimals, NumberRounding::kNearest), strtod(nearest, nullptr));
    EXPECT_EQ(DBRoundNumber(number, decimals, NumberRounding::kTowardZero), strtod(cut, nullptr));
  }
  EXPECT_EQ(DBFormatNumberText(-1234.5, 1, true, "parentheses"), "(1,234.5)");
  EXPECT_EQ(DBFormatNumberText(-1234.5, 1, false, "Triangle2"), "▲1234.5");
  EXPECT_EQ(DBFormatNumberText(-1234567.891, 3, true, HValue()), "-1,234,567.891");
  // Three digits need no comma, and the sign must not count as a fourth.
  EXPECT_EQ(DBFormatGroupedLong(-123), "-123");
}

TEST(ValueText, DatesAndTimesMustExistAndFit) {
  EXPECT_EQ(DBParseDateText("2020/02/29"), HDate(2020, 2, 29));
  // The large numbers would pass if they were cut to a narrow type before the check: 67555 - 65536
  // is 2019, and 257 - 256 is 1.
  for (const char* text : {"2019/2/29", "2019/2", "/2/3", "2019//3", "67555/1/1", "2019/257/1"}) {
    EXPECT_EQ(DBParseDateText(text), std::nullopt) << text;
  }
  bool has_seconds = false;
  // A colon with nothing after it counts as seconds that are 0.
  EXPECT_EQ(DBParseTimeText("9:05:", &has_seconds), HTime(9, 5));
  EXPECT_TRUE(has_seconds);
  for (const char* text : {"24:00", "9:60", "9:5a", ":05", "9", "9::1", "265:00"}) {
    EXPECT_EQ(DBParseTimeText(text), std::nullopt) << text;
  }
  EXPECT_EQ(DBParseDateTimeText("  2019/5/1 9:05", TimeOfDay::kRequired),
            HDateTime(2019, 5, 1, 9, 5));
  EXPECT_EQ(DBParseDateTimeText("2019/5/1", TimeOfDay::kRequired), std::nullopt);
  EXPECT_EQ(DBParseDateTimeText("2019/5/1", TimeOfDay::kOptional),
            HDateTime({2019, 5, 1}, HTime()));
  EXPECT_EQ(DBFormatDateTimeText({2019, 5, 1, 9, 5, 7}, true), "2019/5/1 9:05:07");
}

TEST(ValueText, SpansAreWrittenInTheirUnits) {
  constexpr int32_t kSpan = 86400 + 2 * 3600 + 3 * 60 + 4;
  constexpr TimeSpanUnits kAll{true, true, true, true};
  constexpr TimeSpanUnits kClock{.hour = true, .minute = true};
  EXPECT_EQ(DBFormatTimeSpanText(kSpan, kAll), "1:02:03:04");
  // Without days the hours run on: 24 + 2 = 26. Seconds that have no unit are dropped.
  EXPECT_EQ(DBFormatTimeSpanText(kSpan, kClock), "26:03");
  // Formatting goes down to the next lower minute, so -3601 seconds become -3660. In the same way
  // INT32_MIN is a little over -24855.1 days and is written as -24856.
  EXPECT_EQ(DBFormatTimeSpanText(-3601, kClock), "-01:01");
  EXPECT_EQ(DBFormatTimeSpanViewText(kSpan, "JP", kAll), "1日2時間3分4秒");
  EXPECT_EQ(DBFormatTimeSpanViewText(INT32_MIN, "en", {.day = true}), "-24856d");
  EXPECT_EQ(DBRoundTimeSpan(-90, kClock, SpanRounding::kUp), -60);

  // A date span packs its parts in decimal digits: 20305 is 2 years, 3 months and 5 days.
  EXPECT_EQ(DBFormatDateSpanText(20305, {.year = true, .month = true}), "2,3");
  EXPECT_EQ(DBFormatDateSpanText(20305, {.year = true, .round_up = true}), "3");
  // Minus 2 years, 11 months and 1 day: the odd day makes the months 12, which carry into a third
  // year.
  EXPECT_EQ(DBFormatDateSpanViewText(-21101, "jp", {true, true, true}), "-3年0ヶ月");
}

TEST(ValueText, SpansThatDoNotFitAreRefused) {
  EXPECT_EQ(DBParseTimeSpanText("1:30"), 90);
  EXPECT_EQ(DBParseTimeSpanText("1:00:00:00"), 86400);
  // 30000 days are 2592000000 seconds, more than 32 bits with a sign can hold. 4294967297 is 2^32
  // + 1 and would wrap round to 1.
  for (const char* text : {"", "1:", "-1", "1:0:0:0:0", "30000:0:0:0", "4294967297"}) {
    EXPECT_EQ(DBParseTimeSpanText(text), std::nullopt) << text;
  }
  EXPECT_EQ(DBParseDateSpanText("2,3"), 20300);
  // Months have two digits in the packed form, so 100 does not fit, and 300000 years would
  // overflow it.
  for (const char* text : {"2,", "1,2,3", "1,100", "300000"}) {
    EXPECT_EQ(DBParseDateSpanText(text), std::nullopt) << text;
  }
}

TEST(ValueText, ChoicesFollowTheOrderOfTheOptions) {
  const HValue options[] = {"a", "b", "c"};
  // Chosen options come first in their own order, then the unknown "x", then the repeats if they
  // are kept. The empty choice is dropped.
  EXPECT_EQ(DBFormatCheckBoxListText("c,x,,a,c,x", options, RepeatedChoices::kKeep), "a,c,x,c,x");
  EXPECT_EQ(DBFormatCheckBoxListText("c,x,,a,c,x", options, RepeatedChoices::kDrop), "a,c,x");
}

}  // namespace
