/*
 * Checks how a search condition compares a wanted value with a candidate, and how typed text is
 * turned into a number first. Text, dates, time stamps and numbers each follow their own rules,
 * which the large table pins down row by row. The fixture fixes the time zone, since its time
 * stamps are built from a local date and time.
 */
#include "foundation/values/search_condition.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

namespace {

TEST(NumericValue, ReadsWhatPeopleType) {
  // Leading zeros are dropped before reading, and what isn't a number, or isn't text at all, comes
  // back as it was.
  const std::pair<HValue, HValue> kCases[] = {
      {"007", 7},
      {"000", 0},
      {"0", 0},
      {"1.50", 1.5},
      {"0.5", 0.5},
      {"00.25", 0.25},
      {"-3", -3},
      {"abc", "abc"},
      {"", ""},
      {"1234567890", 1234567890.0},
      {HValue(), HValue()},
      {2.5, 2.5},
      {HDate(2019, 5, 1), HDate(2019, 5, 1)},
  };
  for (const auto& [typed, number] : kCases) {
    const HValue parsed = ParseNumericValue(typed);
    EXPECT_EQ(parsed, number) << typed.GetString() << " gave " << parsed.GetString();
  }
}

class SearchConditionTest : public testing::Test {
 protected:
  SearchConditionTest() {
    // tzset() has to follow, because it is what makes the C library take over the changed
    // variable.
    setenv("TZ", "Asia/Tokyo", 1);
    tzset();
  }

  // Gives a moment on the same day as the table's plain date, so the rows differ just in the time.
  static HValue At(int32_t hour, int32_t minute, int32_t second) {
    return HValue::TimeStamp(HDateTime(2019, 5, 1, hour, minute, second).GetTime());
  }
};

TEST_F(SearchConditionTest, MatchesByItsOperation) {
  using C = HSearchCondition;
  const HDate day(2019, 5, 1);
  // The candidate stands on the left of the operator: kGreater with 10 wanted accepts "10.5". An
  // empty wanted text is contained in an empty candidate alone. A wanted date compares whole days,
  // so 23:59:59 still equals it, and a wanted time stamp compares minutes, so 9:05:59 equals
  // 9:05:00. A candidate of an unfitting kind fails both ways: 20190501 neither equals nor differs
  // from the date, and "abc" is neither greater nor less than 10. The unknown operation 13 matches
  // nothing.
  struct {
    int32_t operation;
    HValue wanted;
    HValue candidate;
    bool matches;
  } const kCases[] = {
      {C::kContains, "TOKYO", "Minato, Tokyo", true},
      {C::kContains, "Osaka", "Tokyo", false},
      {C::kContains, "", "Tokyo", false},
      {C::kContains, "", HValue(), true},
      {C::kContainsNot, "osaka", "Tokyo", true},
      {C::kContainsNot, "", "", false},
      {C::kContains, "2", 123, true},
      {C::kEquals, "abc", "ABC", true},
      {C::kDiffers, "abc", "ABC", false},
      {C::kDiffers, "", "x", true},
      {C::kEquals, day, At(23, 59, 59), true},
      {C::kEquals, day, 20190501, false},
      {C::kDiffers, day, 20190501, false},
      {C::kDiffers, day, HDate(2019, 5, 2), true},
      {C::kEquals, At(9, 5, 0), At(9, 5, 59), true},
      {C::kEquals, At(9, 5, 0), day, false},
      {C::kOnOrAfter, day, HDate(2019, 4, 30), false},
      {C::kOnOrAfter, day, At(0, 0, 0), true},
      {C::kOnOrAfter, "a", "b", false},
      {C::kOnOrBefore, At(9, 5, 0), At(9, 5, 30), true},
      {C::kOnOrBefore, day, "2019", false},
      {C::kGreater, 10, "9", false},
      {C::kGreater, 10, "10.5", true},
      {C::kGreater, 10, "abc", false},
      {C::kAtLeast, "10", 10, true},
      {C::kLess, 10, "9", true},
      {C::kLess, 10, "abc", false},
      {C::kAtMost, 10, "", false},
      {C::kAtMost, 10.5, 10, true},
      {C::kIsSet, HValue(), "1", true},
      {C::kIsNotSet, HValue(), "", true},
      {13, "a", "a", false},
  };
  for (const auto& [operation, wanted, candidate, matches] : kCases) {
    const HSearchCondition condition = {
        .name = {}, .field = 0, .operation = operation, .value = wanted};
    EXPECT_EQ(condition.Match(candidate), matches)
        << operation << ": " << wanted.GetString() << " against " << candidate.GetString();
  }
}

TEST(NumericValues, AZeroBeforeASignMakesNoNumber) {
  // Dropping the zero from "0-5" would leave "-5", which reads as a number, so the text has to
  // stay a string.
  EXPECT_EQ(ParseNumericValue("0-5").GetType(), HValue::kString);
  EXPECT_EQ(ParseNumericValue("00.5").GetDouble(), 0.5);
}

}  // namespace
