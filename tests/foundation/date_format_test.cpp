/*
 * Checks how a format code turns dates and times into text. Each test walks a table of values,
 * codes and expected texts, passes them to DateFormatter and prints the code when a comparison
 * fails. Dates come first, then times in a short and a long form, then both together.
 */
#include "foundation/values/date_format.h"

#include <gtest/gtest.h>

namespace {

TEST(DateFormat, ShowsADateByItsCode) {
  // The era changes from one day to the next: 2019/4/30 is still Heisei 31, while 2019/5/1 is
  // Reiwa, whose first year reads 元年 in Japanese text but 1 in "R1.5.1". 1868/9/7 gets no era and
  // keeps its plain year.
  struct {
    HDate date;
    const char* code;
    const char* text;
  } const kCases[] = {
      {{2019, 5, 1}, "", "2019/5/1"},          {{2019, 5, 1}, "24ymdjp", "2019/5/1"},
      {{2019, 5, 1}, "YM", "2019/5/1"},        {{2019, 5, 1}, "nmd", "5/1"},
      {{2019, 5, 1}, "ymdjp", "2019年5月1日"}, {{2019, 5, 1}, "emdjp", "令和元年5月1日"},
      {{2019, 5, 1}, "emddt", "R1.5.1"},       {{2019, 4, 30}, "emdjp", "平成31年4月30日"},
      {{1989, 1, 8}, "emnjp", "平成元年1月"},  {{1989, 1, 7}, "emdjp", "昭和64年1月7日"},
      {{1868, 9, 7}, "emdjp", "1868年9月7日"}, {{1868, 9, 7}, "emddt", "1868.9.7"},
      {HDate(), "", "-32768/-1/-1"},
  };
  for (const auto& [date, code, expected] : kCases) {
    HString text;
    DateFormatter::FormatDate(text, date, code);
    EXPECT_EQ(text, expected) << code;
  }
}

TEST(DateFormat, ShowsATimeByItsCode) {
  struct {
    HTime time;
    const char* code;
    const char* short_text;
    const char* long_text;
  } const kCases[] = {
      {{9, 5, 7}, "", "9:05", "9:05:07"},
      {{13, 5, 7}, "12", "1:05 PM", "1:05:07 PM"},
      {{0, 30}, "12", "12:30 AM", "12:30:00 AM"},
      {{12, 0}, "12", "12:00 PM", "12:00:00 PM"},
      {{24, 0}, "12", "12:00 AM", "12:00:00 AM"},
      {{13, 5, 7}, "24jp", "13時05分", "13時05分07秒"},
      {{13, 5, 7}, "12jp", "午後1時05分", "午後1時05分07秒"},
  };
  for (const auto& [time, code, short_text, long_text] : kCases) {
    HString text;
    DateFormatter::FormatTime(text, time, code, false);
    EXPECT_EQ(text, short_text) << code;
    text.Release();
    DateFormatter::FormatTime(text, time, code, true);
    EXPECT_EQ(text, long_text) << code;
  }
}

TEST(DateFormat, ShowsBothOrLeavesOutTheTime) {
  // An empty code shows date and time, but "ymd" names no clock, so the time is left out.
  const std::pair<const char*, const char*> kCases[] = {
      {"", "2020/1/2 13:05"},
      {"12", "2020/1/2 1:05 PM"},
      {"12emdjp", "令和2年1月2日 午後1時05分"},
      {"24nmdjp", "1月2日 13時05分"},
      {"ymd", "2020/1/2"},
  };
  for (const auto& [code, expected] : kCases) {
    // The prefix must survive, because FormatDateTime appends to the text it is given.
    HString text("on ");
    DateFormatter::FormatDateTime(text, HDateTime(2020, 1, 2, 13, 5, 7), code, false);
    EXPECT_EQ(text, std::string("on ") + expected) << code;
  }
}

}  // namespace
