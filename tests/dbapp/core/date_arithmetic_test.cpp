#include "dbapp/core/fields/date_arithmetic.h"

#include <cstdio>
#include <memory>

#include "dbapp/schema/test_library.h"

using namespace dbapp;

namespace {

// Prints random operands, and what Python's calendar makes of them.
constexpr char kOracle[] = R"(/usr/bin/python3 -c "
import random
from datetime import datetime, timedelta
from dateutil.relativedelta import relativedelta
random.seed(1)
def moment():
    day = datetime(random.randint(1900, 2100), 1, 1) + relativedelta(
        months=random.randrange(12), day=random.choice([1, 15, 28, 29, 30, 31]))
    return day + timedelta(seconds=random.choice([0, random.randrange(86400)]))
def show(m): return 'dt.%d.%d.%d.%d.%d.%d' % m.timetuple()[:6]
for _ in range(3000):
    b, a = sorted([moment(), moment()])
    seconds = random.randint(-2**31, 2**31 - 1)
    y, m, d = random.randrange(90), random.randrange(30), random.randrange(400)
    span = relativedelta(years=y, months=m, days=d)
    start = (b - timedelta(seconds=1)).date()
    passed = relativedelta(a.date(), start)
    print(show(a), show(b), seconds, '%d,%d,%d' % (y, m, d), show(a + timedelta(seconds=seconds)),
          show(a + span), show(a - span), int((a - b).total_seconds()),
          passed.years * 10000 + passed.months * 100)
")";

TEST(DateArithmetic, AgreesWithPythonOnRandomDates) {
  const std::unique_ptr<FILE, int (*)(FILE*)> oracle(popen(kOracle, "r"), pclose);
  int cases = 0;
  for (char line[256]; std::fgets(line, sizeof line, oracle.get()) && !HasFailure(); ++cases) {
    SCOPED_TRACE(line);
    HStringArray words;
    words.AddSplit(line, ' ');
    const auto read = [&](int i) { return HValue::FromText(words[i]); };
    const HDateTime a = read(0).GetDateTime();
    const HDateTime b = read(1).GetDateTime();
    EXPECT_EQ(AddSecondsToDateTime(a, std::atoll(words[2])), read(4));
    EXPECT_EQ(AddSecondsToTime(a.time, std::atoll(words[2])), HValue(read(4).GetTime()));
    EXPECT_EQ(AddYMDToDateTime(a, words[3]), read(5));
    EXPECT_EQ(SubtractYMDFromDate(a.date, words[3]), HValue(read(6).GetDate()));
    const int64_t distance = std::atoll(words[7]);
    EXPECT_EQ(DateTimeDifference(a, b),
              distance > INT32_MAX ? HValue() : HValue(static_cast<int32_t>(distance)));
    EXPECT_EQ(MonthsBetween(a, b, {.round_up = false, .with_months = true}), std::atoi(words[8]));
  }
  EXPECT_EQ(cases, 3000);
}

TEST(DateArithmetic, RoundsMonthsUpAndStopsAtTheEndsOfTheCalendar) {
  const HDateTime start(2019, 4, 1, 0, 0);
  EXPECT_EQ(MonthsBetween({2020, 3, 31, 0, 0}, start, {true, true}), 10000);
  EXPECT_EQ(MonthsBetween({2020, 4, 1, 0, 0}, start, {true, true}), 10100);
  EXPECT_EQ(MonthsBetween({2020, 4, 1, 0, 0}, start, {true, false}), 20000);
  EXPECT_EQ(SubtractSecondsFromDate({2020, 3, 1}, 1), HValue(HDate(2020, 2, 29)));
  EXPECT_EQ(AddSecondsToDate({2020, 3, 1}, 86399), HValue(HDate(2020, 3, 1)));
  EXPECT_EQ(SubtractYMDFromDate({2020, 3, 1}, "2021,0,0"), HValue(HDate(0, 1, 1)));
  EXPECT_EQ(AddYMDToDate({2020, 3, 1}, "2000000000,0,0"), HValue(HDate(32767, 12, 31)));
  EXPECT_EQ(AddYMDToDate({2019, 2, 29}, "1,0,0"), HValue());
}

}  // namespace
