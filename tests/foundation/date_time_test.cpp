/*
 * Checks calendar arithmetic, validity rules and the conversion between local date-times and
 * 32-bit time stamps. The date tests step values forwards and backwards and compare them with
 * std::chrono or with fixed tables. Tests that depend on the time zone or the adjustable clock run
 * in a fixture, because both are state of the whole process. The last test covers the age of
 * stored times.
 */
#include "foundation/values/date_time.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <thread>

namespace {

std::string Text(const HDate& date) {
  return std::to_string(date.year) + "-" + std::to_string(date.month) + "-" +
         std::to_string(date.day);
}

// Days move the way the calendar of the standard library counts them, over leap years and both ends
// of centuries.
TEST(Date, StepsDayByDayInBothDirections) {
  // 1500 days are a little over four years, so the runs pass February 1900, which has no 29th, and
  // the leap days of 2000 and 2020.
  for (const int first_year : {1899, 1999, 2019}) {
    std::chrono::sys_days day = std::chrono::year(first_year) / 1 / 1;
    HDate date(first_year, 1, 1);
    for (int step = 0; step < 1500; ++step) {
      const HDate before = date;
      ASSERT_TRUE(date.NextDay());
      // The reference day advances here, inside the constructor call, so the weekday check below
      // already sees the new day.
      const std::chrono::year_month_day expected(++day);
      ASSERT_EQ(date,
                HDate(int(expected.year()), unsigned(expected.month()), unsigned(expected.day())));
      ASSERT_EQ(date.GetWeekDay(), int(std::chrono::weekday(day).c_encoding())) << Text(date);
      HDate back = date;
      ASSERT_TRUE(back.PrevDay());
      ASSERT_EQ(back, before) << Text(date);
    }
  }
}

TEST(Date, StepsByMonthAndYear) {
  // Day 0 asks for the edge of the month that the step reaches first: the first day going
  // forwards, the last going backwards, as in 2020/3/31 to 2020/2/29. NextMonth(31) from January
  // still writes 2019/2/31 but returns false. Year 32767 has no successor, so that date stays as
  // it was.
  struct {
    HDate from;
    bool (*step)(HDate&);
    HDate to;
    bool valid;
  } const kCases[] = {
      {{2019, 1, 31}, [](HDate& date) { return date.NextMonth(31); }, {2019, 2, 31}, false},
      {{2019, 12, 31}, [](HDate& date) { return date.NextMonth(0); }, {2020, 1, 1}, true},
      {{2020, 3, 31}, [](HDate& date) { return date.PrevMonth(0); }, {2020, 2, 29}, true},
      {{2019, 1, 5}, [](HDate& date) { return date.PrevMonth(5); }, {2018, 12, 5}, true},
      {{2023, 2, 28}, [](HDate& date) { return date.NextYear(2, 29); }, {2024, 2, 28}, true},
      {{2023, 2, 28}, [](HDate& date) { return date.PrevYear(0, 0); }, {2022, 12, 31}, true},
      {{2024, 4, 1}, [](HDate& date) { return date.PrevYear(4, 0); }, {2023, 4, 31}, true},
      {{32767, 1, 1}, [](HDate& date) { return date.NextYear(1, 1); }, {32767, 1, 1}, false},
  };
  for (const auto& [from, step, to, valid] : kCases) {
    HDate date = from;
    EXPECT_EQ(step(date), valid) << Text(from);
    EXPECT_EQ(date, to) << Text(from);
  }
}

TEST(Date, FindsTheNextAndThePreviousWeekDay) {
  // Weekdays count from Sunday as 0. A step never stays on the same day: from Monday 30 September
  // the next Monday is 7 October. With -1 the weekday of the date itself is kept, so 6 October
  // leads to 13 October.
  constexpr int kMonday = 1, kSunday = 0, kNoDay = -1;
  const HDate monday(2019, 9, 30);
  HDate date = monday;
  EXPECT_TRUE(date.NextWeekDay(kMonday));
  EXPECT_EQ(date, HDate(2019, 10, 7));
  EXPECT_TRUE(date.PrevWeekDay(kSunday));
  EXPECT_EQ(date, HDate(2019, 10, 6));
  EXPECT_TRUE(date.NextWeekDay(kNoDay));
  EXPECT_EQ(date, HDate(2019, 10, 13));
}

TEST(Date, KnowsWhichDaysExist) {
  EXPECT_TRUE(HDate(2000, 2, 29).IsValid());
  EXPECT_FALSE(HDate(1900, 2, 29).IsValid());
  EXPECT_FALSE(HDate(2019, 13, 1).IsValid());
  EXPECT_FALSE(HDate().IsValid());
  EXPECT_FALSE(HDate().NextDay());
  // Hour 24 is accepted as the end of a day, but not one second beyond it.
  EXPECT_TRUE(HTime(24, 0).IsValid());
  EXPECT_FALSE(HTime(24, 0, 1).IsValid());
  EXPECT_FALSE(HTime(9, 60).IsValid());
}

class LocalTime : public testing::Test {
 protected:
  // The expected stamps hold for Tokyo, nine hours ahead of UTC, and tzset makes the C library
  // take up the new zone.
  LocalTime() {
    setenv("TZ", "Asia/Tokyo", 1);
    tzset();
  }
  ~LocalTime() override { SetClockOffset(0); }
};

TEST_F(LocalTime, AndTimeStampsConvertBothWays) {
  const HDateTime moment(2019, 5, 1, 9, 5, 7);
  EXPECT_EQ(moment.GetTime(), 1556669107);
  EXPECT_EQ(HDateTime::FromTimeStamp(1556669107), moment);
  // -1 stands for a moment that no stamp can express, here one too late for 32 bits and one before
  // 1970; SetTime refuses it in turn.
  EXPECT_EQ(HDateTime(2039, 1, 1, 0, 0).GetTime(), -1);
  EXPECT_EQ(HDateTime(1960, 1, 1, 0, 0).GetTime(), -1);
  EXPECT_FALSE(HDateTime().SetTime(-1));

  int32_t time_stamp = 0;
  EXPECT_TRUE(MakeTimeStamp(time_stamp, 2019, 12, 31, 24, 0, 0));
  EXPECT_EQ(HDateTime::FromTimeStamp(time_stamp), HDateTime(2020, 1, 1, 0, 0));
  // 24:00 on the last day of 2037 would be the start of 2038. That still fits 32 bits, yet it is
  // refused.
  for (const HDateTime& none :
       {HDateTime(2037, 12, 31, 24, 0), HDateTime(2019, 2, 29, 0, 0), HDateTime(2019, 1, 1, 24, 1),
        HDateTime(1969, 12, 31, 0, 0), HDateTime()}) {
    EXPECT_FALSE(HTimeStamp::SetDateTime(time_stamp, none)) << Text(none.date);
  }
}

TEST_F(LocalTime, RunsOnFromTheClockThatWasSet) {
  SetClockOffset(1556669107);
  EXPECT_GE(CurrentTimeStamp(), 1556669107);
  EXPECT_LE(CurrentTimeStamp(), 1556669107 + 60);
  HDate today;
  EXPECT_TRUE(today.SetToday());
  EXPECT_EQ(today, HDate(2019, 5, 1));
  SetClockOffset(0);
  EXPECT_NEAR(CurrentTimeStamp(), std::time(nullptr), 2);
}

TEST_F(LocalTime, StandsStillAtTheLargestTimeStamp) {
  // The sleep lasts over two seconds, enough to carry the clock one past INT32_MAX, where it must
  // stop instead of wrapping to a negative value.
  SetClockOffset(INT32_MAX - 1);
  std::this_thread::sleep_for(std::chrono::milliseconds(2100));
  EXPECT_EQ(CurrentTimeStamp(), INT32_MAX);
}

TEST(StoredTimes, ThatAreStillToComeAreLongPast) {
  // A stored time up to an hour ahead counts as age 0, which tolerates clocks that differ. At 3601
  // seconds ahead the age exceeds kNow itself, so any ordinary time limit has run out.
  constexpr int64_t kNow = 1'700'000'000, kHour = 3600;
  EXPECT_EQ(SecondsSince(kNow - 5, kNow), 5);
  EXPECT_EQ(SecondsSince(kNow + kHour, kNow), 0);
  EXPECT_GT(SecondsSince(kNow + kHour + 1, kNow), kNow);
}

}  // namespace
