/*
 * Checks that a facility cannot be booked twice for the same time and that the search for free
 * times proposes what can still be booked. Events go in through the fixture's Enter or Add, and
 * error codes are compared, 14312 being the answer to a double booking. Changes made in site.Get
 * are dropped with the request, which lets table rows run without affecting one another. Search
 * results outlive their request, because EntryFromFreeTimes picks from them by index.
 */
#include <set>

#include "apps/schedule/calendar/facility_check.h"
#include "apps/schedule/events/candidates.h"
#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/events/free_times.h"
#include "apps/schedule/holidays.h"
#include "apps/schedule/schedule_test.h"
#include "server/named_objects.h"
#include "support/phone.h"
#include "support/processes.h"
#include "support/random_steps.h"

namespace {

using Facilities = ScheduleTest;

// Gives 76 rules: two without a day, 32 monthly ones and seven weekdays for six further types.
// Monthly day 0 stands for the last day of the month, and 31 matches just the months that have it.
std::vector<Rule> ListRules() {
  std::vector<Rule> rules = {{Rule::kDaily}, {Rule::kWorkingDays}};
  for (int32_t day = 0; day <= 31; ++day) rules.push_back({Rule::kMonthly, day});
  for (const int32_t type : {1, 3, 4, 5, 6, 7}) {
    for (int32_t day = 0; day < 7; ++day) rules.push_back({type, day});
  }
  return rules;
}

TEST_F(Facilities, SeriesCollideExactlyWhenTheyShareADay) {
  const std::vector<Rule> rules = ListRules();
  // Within 28 years the calendar has had every arrangement.
  for (const HDate& limit : {HDate(), May(45)}) {
    std::vector<std::vector<HDate>> days(rules.size());
    // Days come in ascending order, which the binary search below relies on. Days of the second
    // series after the limit do not matter, since the first one is over by then.
    for (const HDate day : Days(May(1), limit.IsValid() ? limit : HDate(2052, 5, 1))) {
      for (size_t i = 0; i < rules.size(); ++i) {
        if (rules[i].MatchesDate(day)) days[i].push_back(day);
      }
    }
    site.Post("taro", [&] {
      for (size_t i = 0; i < rules.size(); ++i) {
        const uint32_t id = Add("first", Every(rules[i], May(1), limit), {{}, {room}});
        for (size_t k = 0; k < rules.size(); ++k) {
          const bool share = std::ranges::any_of(
              days[i], [&](const HDate& day) { return std::ranges::binary_search(days[k], day); });
          // The hours overlap the first series by one minute, 9:59 to 10:00, so on a shared day
          // the two must collide. The hall comes first although it is free, so the check has to go
          // on to the room.
          const Booking booking = {Every(rules[k], May(1), {}, {9, 59}, {11, 0}), Ids{hall, room}};
          ASSERT_EQ(IsBookedAlready(GetSharedCalendarMap(), booking), share) << i << " " << k;
        }
        DeleteEvent(HDate(), id);
      }
    });
  }
}

TEST_F(Facilities, AreNeverBookedTwice) {
  Enter("taro", "talk", At(May(2), {10, 0}, {11, 0}), {{taro}, {room}});
  Enter("taro", "fair", {{May(10), {15, 0}}, {May(20), {12, 0}}}, {{}, {room}});
  Enter("taro", "starts last", At(May(11), {9, 0}, {10, 0}), {{}, {hall}});
  Enter("taro", "fridays", Every({Rule::kWeekly, 5}, May(24), May(31)), {{}, {room}});
  // A span does not include its end: 11:00 on 2 May is free after the talk, while 9:01 on 31 May
  // overlaps the Friday series by one minute. May(38) is 7 June, past the limit of that series.
  // The monthly rule hits the fair on the 19th. The Thursday rule takes place on 9 May alone, as
  // the 2nd is before its first day and the 16th after its limit.
  const std::pair<EventTimes, int32_t> cases[] = {
      {At(May(2), {11, 0}, {12, 0}), 0},
      {At(May(2), {10, 30}, {11, 30}), 14312},
      {{{May(1), {12, 0}}, {May(3), {8, 0}}}, 14312},
      {At(May(20), {12, 0}, {13, 0}), 0},
      {At(May(15), {3, 0}, {4, 0}), 14312},
      {{{May(30), {23, 0}}, {May(31), {9, 1}}}, 14312},
      {At(May(38), {9, 0}, {10, 0}), 0},
      {Every({Rule::kMonthly, 19}, May(1), {}, {1, 0}, {2, 0}), 14312},
      {Every({Rule::kWeekly, 4}, May(3), May(15), {10, 0}, {11, 0}), 0},
      {At(May(3), {9, 0}, {9, 0}), 10411},
      {At(May(3), {9, 0}), 10404},
      {Every({Rule::kDaily}, May(50), {}, {}, {}), 10411},
  };
  for (const auto& row : cases) {
    site.Get("hanako", [&] {
      EXPECT_EQ(ErrorOf([&] { Add("new", row.first, {{}, {room}}); }), row.second) << &row - cases;
      EXPECT_EQ(Sent("ErrorFID"), row.second == 14312 ? HValue(room) : HValue());
    });
  }
  site.Get("taro", [] {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    EXPECT_TRUE(calendar.CheckConflict({May(11), HTime(9, 30), HTime(9, 45)}));
    EXPECT_TRUE(calendar.CheckConflict({May(1), May(2), HTime(), HTime(), "day", 0}));
    EXPECT_FALSE(calendar.CheckConflict({May(3), May(9), HTime(), HTime(), "day", 0}));
  });
}

TEST_F(Facilities, AreThoseOfTheEventThatMoves) {
  const auto ten = [](int32_t day) { return At(May(day), {10, 0}, {11, 0}); };
  Enter("taro", "other room", ten(2), {{}, {hall}});
  Enter("taro", "same room", ten(3), {{}, {room}});
  const uint32_t id = Enter("taro", "moves", ten(4), {{}, {room}});
  site.Post("taro", [&] {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    // The hall is taken on 2 May, but the event keeps its own room, so the move succeeds. It then
    // stands on 2 May, which the next move has to name as the old day.
    EXPECT_EQ(ErrorOf([&] { calendar.MoveEvent(May(4), id, ten(2)); }), 0);
    EXPECT_EQ(ErrorOf([&] { calendar.MoveEvent(May(2), id, ten(3)); }), 14312);
  });
}

TEST_F(Facilities, StayWithASeriesThroughItsSplits) {
  site.Post("taro", [&] {
    const EventTimes mondays = Every({Rule::kWeekly, 1}, May(1));
    const EventContent content = {{.detail = "weekly"}, {{taro}, {room}}};
    const uint32_t id = EntryRegularEvent(mondays, content);
    // Both days become events of their own that hold the same room at the same hour. Storing the
    // series again must not count them as double bookings.
    SplitOffOccurrence(May(13), id);
    SplitOffOccurrence(May(27), id);
    StoreRegularEvent({May(6), id, mondays, content}, ApplyMode::kAll, {});
    StoreRegularEvent({May(20), id, mondays, content}, ApplyMode::kFromThisDay, {});
    for (const int32_t day : {6, 13, 20, 27, 34})
      EXPECT_THAT(TitlesOn(May(day)), ElementsAre("weekly"));
    EXPECT_THAT(ListIds(FindStoredEvent(id)->GetObject(kExceptionDates)), testing::SizeIs(1));
  });
}

TEST_F(Facilities, GoToOneOfTwoWhoAskAtOnce) {
  for (int32_t day = 2; day < 8; ++day) {
    std::vector<Phone> phones(2, Phone(site));
    // Both users reach the confirmation page before either saves, so neither has seen the other's
    // booking. A fresh day in each round starts with the room free.
    for (size_t i = 0; i < 2; ++i) {
      phones[i].LogIn(i ? "taro" : "hanako");
      phones[i].Post("p=schedule/dates&Next=1&SetTime=tm.9.0.0&EndTime=tm.10.0.0&SID=" +
                     Text(room) + "&SetDate=" + Text(May(day)));
    }
    ASSERT_TRUE(RunInParallel(2, [&](int i) {
      const int error = phones[i].Send("POST", "p=schedule/confirm&Save=1&r=Plexon").error;
      site.Write("answers/" + std::to_string(i), std::to_string(error));
    }));
    EXPECT_THAT((Texts{site.Read("answers/0"), site.Read("answers/1")}),
                testing::UnorderedElementsAre("0", "14312"));
    EXPECT_EQ(site.Get("taro", [&] { return TitlesOn(May(day)).size(); }), 1u);
  }
}

class FreeTimes : public ScheduleTest {
 protected:
  FreeTimeSearch Morning() const {
    return {May(2), May(2), FreeTimeSearch::kAllDays, 9, 13, 30, 60, {{taro}}};
  }
  Texts Search(const FreeTimeSearch& search) {
    return site.Post("taro", [&] {
      SearchFreeTimes(search);
      Texts results;
      for (const auto& [facility, day, start, end] : GetFreeTimes()) {
        results.push_back(Text(HString::Formatted("%d %d:%02d-%d:%02d%s", day.day, start.hour,
                                                  start.minute, end.hour, end.minute,
                                                  facility == 0      ? ""
                                                  : facility == room ? " room"
                                                                     : " hall")));
      }
      return results;
    });
  }
};

TEST_F(FreeTimes, LieBetweenEventsWithTheirMargins) {
  Enter("taro", "talk", At(May(2), {10, 0}, {10, 50}), {{taro}});
  Enter("taro", "no time", At(May(2)), {{taro}});
  FreeTimeSearch search = Morning();
  EXPECT_THAT(Search(search), ElementsAre("2 9:00-10:00", "2 11:00-12:00", "2 12:00-13:00"));
  search.margin = 15;
  // With 15 minutes around it the talk takes 9:45 to 11:05, widened to 9:30 to 11:30 in steps of
  // 30. The half hour before it is too short for 60 minutes.
  EXPECT_THAT(Search(search), ElementsAre("2 11:30-12:30"));
  search.break_start_hour = 12, search.break_end_hour = 13, search.unit = 0, search.duration = 5;
  EXPECT_THAT(Search(search), ElementsAre("2 9:00-9:30", "2 11:30-12:00"));

  site.Post("taro", [] { AddHoliday(May(3), "holiday"); });
  search = Morning();
  search.last_day = May(9), search.duration = 240, search.most_results = 2;
  search.days = FreeTimeSearch::kWorkingDays;
  // Four hours need an empty morning. The 2nd has the talk, the 3rd is the holiday, the 4th and
  // 5th are a weekend, and the limit of two results drops the 8th.
  EXPECT_THAT(Search(search), ElementsAre("6 9:00-13:00", "7 9:00-13:00"));
  search.days = FreeTimeSearch::kDaysOff;
  EXPECT_THAT(Search(search), ElementsAre("3 9:00-13:00", "4 9:00-13:00"));

  search.end_hour = 9;
  EXPECT_EQ(ErrorOf([&] { Search(search); }), 10406);
  search.members = {};
  // The end hour is still 9 here, so missing members are reported before bad hours.
  EXPECT_EQ(ErrorOf([&] { Search(search); }), 14309);
  // A margin is rounded up to whole slots and cut at the bounds. 45 minutes become two slots, so
  // 9:30 to 10:30 grows to 8:30 to 11:30 and is cut to 9:00, which leaves five slots. Below, 10
  // minutes become one slot, and the end stays at 18:00.
  EXPECT_EQ(ExtendSpanByMargin({{9, 30}, 2}, 45, {9, 18, 30}), (SlotSpan{{9, 0}, 5}));
  EXPECT_EQ(ExtendSpanByMargin({{17, 0}, 2}, 10, {9, 18, 30}), (SlotSpan{{16, 30}, 3}));
}

TEST_F(FreeTimes, NeedAllFacilitiesOrOneOfThem) {
  Enter("taro", "a", At(May(2), {9, 0}, {12, 0}), {{}, {room}});
  Enter("taro", "b", At(May(2), {10, 0}, {13, 0}), {{}, {hall}});
  FreeTimeSearch search = Morning();
  search.members.facilities = {room, hall};
  EXPECT_THAT(Search(search), IsEmpty());
  search.facilities = FreeTimeSearch::kAnyFacility;
  EXPECT_THAT(Search(search), ElementsAre("2 12:00-13:00 room", "2 9:00-10:00 hall"));
  site.Post("taro", [&] {
    // Result 1 is the hour in the hall. The members name both facilities, but just the one of the
    // chosen result is booked.
    const uint32_t id = EntryFromFreeTimes({.results = {1}, .members = search.members});
    EXPECT_THAT(GetEventFacilityIds(*FindStoredEvent(id)), ElementsAre(hall));
  });
  EXPECT_EQ(ErrorAs("taro", [&] { EntryFromFreeTimes({{2}, {}, search.members}); }), 14314);
}

TEST_F(FreeTimes, CanAllBeEntered) {
  Chance chance;
  site.Post("taro", [&] {
    for (int32_t day = 1; day <= 20; ++day) {
      // Busy times last at most 130 minutes and begin at least 130 apart, so they do not overlap.
      // The last one ends by 1199 + 130 = 1329 minutes, 22:09, before the night event starts at
      // 23:07.
      for (int32_t minute = chance.Below(200); minute < 1200; minute += chance.Between(130, 400)) {
        Add("busy", At(May(day), FromMinutes(minute), FromMinutes(minute + chance.Between(1, 130))),
            {{}, {room}});
      }
      if (day % 3 == 0) Add("night", {{May(day), {23, 7}}, {May(day + 1), {0, 0}}}, {{}, {room}});
    }
    for (const int32_t unit : {60, 20, 7}) {
      // Results of one round stay booked for the next, so finer units must find the gaps that are
      // left. A result that overlaps a booking or another result would turn the 0 into an error.
      SearchFreeTimes({May(1), May(21), FreeTimeSearch::kAllDays, 0, 24, unit, unit, {{}, {room}}});
      FreeTimeChoice all = {.members = {{taro}, {room}}};
      for (int32_t i = 0; i < std::ssize(GetFreeTimes()); ++i) all.results.push_back(i);
      ASSERT_GT(all.results.size(), 20u);
      EXPECT_EQ(ErrorOf([&] { EntryFromFreeTimes(all); }), 0) << unit;
    }
  });
}

}  // namespace
