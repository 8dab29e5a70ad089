/*
 * Checks the reading of five-field time expressions in two ways. The first test pairs each text
 * with a predicate written out by hand and compares the two minute by minute over 1464 days, so a
 * wrong answer shows up with its text and time. The second asks only that parse refuses a text,
 * and never calls matches.
 */
#include "chronod/time_expression.h"

#include <gtest/gtest.h>

#include "chronod/date_time.h"

namespace {

TEST(TimeExpression, SelectsTheSameMinutesAsAPlainReadingOfTheClock) {
  struct Case {
    const char* text;
    // A plain function pointer is enough, as the lambdas below capture nothing.
    bool (*is_due)(const XN_DateTime& t);
  };
  constexpr Case kCases[] = {
      {"* * * * *", [](auto&) { return true; }},
      {"*/15 * * * *", [](auto& t) { return t.minute % 15 == 0; }},
      {"10-20/5,59 * * * *",
       [](auto& t) {
         return t.minute == 10 || t.minute == 15 || t.minute == 20 || t.minute == 59;
       }},
      {"0,30\t9-17 * * 1-5",
       [](auto& t) {
         // Weekday % 6 is 0 for 0 and 6 alone, which leaves 1 to 5.
         return t.minute % 30 == 0 && t.hour >= 9 && t.hour <= 17 && t.weekday % 6 != 0;
       }},
      {"0 */7 * * *", [](auto& t) { return t.minute == 0 && t.hour % 7 == 0; }},
      {"5 4 1 * 1",
       [](auto& t) { return t.minute == 5 && t.hour == 4 && (t.day == 1 || t.weekday == 1); }},
      {"5 4 1 * *", [](auto& t) { return t.minute == 5 && t.hour == 4 && t.day == 1; }},
      {"5 4 * * 1", [](auto& t) { return t.minute == 5 && t.hour == 4 && t.weekday == 1; }},
      {"0 0 * * */2", [](auto& t) { return t.minute + t.hour == 0 && t.weekday % 2 == 0; }},
      {"0 0 */2 * 0",
       [](auto& t) { return t.minute + t.hour == 0 && t.day % 2 == 1 && t.weekday == 0; }},
      {"59 23 31 12 *",
       [](auto& t) { return t.minute == 59 && t.hour == 23 && t.day == 31 && t.month == 12; }},
      {"0 0 29 2 *", [](auto& t) { return t.minute + t.hour == 0 && t.day == 29 && t.month == 2; }},
      // A field that its setting left empty.
      {" * * * *", [](auto& t) { return t.minute == 0; }},
      {"0 9 * * ", [](auto& t) { return t.minute == 0 && t.hour == 9 && t.weekday == 0; }},
      // An error among the weekdays keeps those before it.
      {"0 9 * * 3,5,7,1",
       [](auto& t) { return t.minute == 0 && t.hour == 9 && (t.weekday == 3 || t.weekday == 5); }},
      {"30-10 * * * *", [](auto&) { return false; }},
  };
  // The years 2025 to 2028 have 1461 days, so the 1464 reach 29 February 2028. Without it the "0 0
  // 29 2 *" case would never be due.
  constexpr XN_Timestamp kStart = 1'735'689'600, kDays = 4 * 366;  // from 2025, with a leap year
  std::array<XN_TimeExpression, std::size(kCases)> expressions;
  // Parsed once, ahead of some two million minutes. A text that fails ends the test here, since
  // comparing its matches would mean nothing.
  for (std::size_t i = 0; i < std::size(kCases); ++i)
    ASSERT_TRUE(expressions[i].parse(kCases[i].text)) << kCases[i].text;
  for (XN_Timestamp time = kStart; time < kStart + kDays * 86'400; time += 60) {
    const XN_DateTime t(time);
    for (std::size_t i = 0; i < std::size(kCases); ++i)
      ASSERT_EQ(expressions[i].matches(t.minute, t.hour, t.day, t.month, t.weekday),
                kCases[i].is_due(t))
          << kCases[i].text << " at " << time;
  }
}

TEST(TimeExpression, RefusesWhatIsNoTime) {
  for (const char* text : {"", "* * * *", "60 * * * *", "* 24 * * *", "* * 0 * *", "* * 32 * *",
                           "* * * 13 *", "*/0 * * * *", "50-61 * * * *", "x * * * *", "1-", "*/",
                           "99999999999 * * * *", "0  * * *"})  // without an hour
    EXPECT_FALSE(XN_TimeExpression().parse(text)) << text;
}

}  // namespace
