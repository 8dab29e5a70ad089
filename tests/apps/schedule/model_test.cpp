/*
 * Runs random changes against the real calendar and against a plain model of the same events, then
 * compares what both give. CalendarModel keeps the days of an event in a set, repeats a step on
 * the sets once the store has taken it, and checks order, count, search and banners. MembersModel
 * compares the day list filtered by member with the members in the events themselves, while its
 * steps damage, restore or remove files. The last test measures the repeat rules against dateutil.
 */
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <sstream>

#include "apps/schedule/events/changing.h"
#include "apps/schedule/events/deleting.h"
#include "apps/schedule/schedule_test.h"
#include "support/mail_servers.h"
#include "support/random_steps.h"

namespace {

constexpr int32_t kDays = 70;
// A series with a limit ends at most 59 days after its first day, which is day 70 at the latest.
// Note lists days up to day 130, so it does not cut such a series short.
constexpr int32_t kLongestSeries = 60;

// An event as the plain list of its days, which are known for as long as any series can have a
// limit.
struct Plain {
  EventTimes times;
  std::set<HDate> days;
  std::string title;
  bool is_banner = false;
};

class CalendarModel : public ScheduleTest {
 protected:
  HDate AnyDay() { return May(chance.Between(1, kDays)); }

  // Few different times, so that many are equal.
  std::pair<HTime, HTime> AnyHours() {
    const int32_t hour = chance.Between(8, 11);
    if (chance.OneIn(6)) return {};
    return {{hour, 0}, chance.OneIn(6) ? HTime() : HTime(hour + chance.Between(1, 2), 0)};
  }
  EventTimes AnySingle() {
    const HDate day = AnyDay();
    if (chance.OneIn(8)) return {{day, {9, 0}}, {DaysLater(day, chance.Between(1, 4)), {8, 0}}};
    const auto [start, end] = AnyHours();
    return At(day, start, end);
  }
  EventTimes AnySeries(const HDate& first, int32_t longest) {
    const int32_t type = chance.Below(10);
    const auto [start, end] = AnyHours();
    const HDate limit =
        longest > 7 && chance.OneIn(3) ? HDate() : DaysLater(first, chance.Below(longest));
    return Every({type, chance.Below(type == Rule::kMonthly ? 32 : 7)}, first, limit, start, end);
  }

  // An id that is known is noted anew, with its days listed from scratch. Without a series the
  // event takes every day from its first to its last.
  void Note(uint32_t id, const EventTimes& times, std::string title, bool is_banner = false) {
    Plain& plain = model[id] = {times, {}, title, is_banner};
    for (const HDate day :
         Days(times.GetFirstDay(), std::min(times.GetLastDay(), May(kDays + kLongestSeries)))) {
      if (!times.series || times.series->rule.MatchesDate(day)) plain.days.insert(day);
    }
  }
  void EnterAny(const EventTimes& times, bool is_banner = false) {
    const std::string title = chance.OneIn(40) ? "wanted" : "other";
    const EventContent content = {{.detail = title}, {{taro}}};
    Note(CreateEvent({times, content, is_banner, Announcement::kNone}), times, title, is_banner);
  }

  // An event of that kind on one of its days.
  std::pair<uint32_t, HDate> Pick(bool is_series) {
    for (;;) {
      // The steps can use up all days that there were.
      if (chance.OneIn(1000)) {
        EnterAny(is_series ? AnySeries(AnyDay(), kLongestSeries) : AnySingle());
      }
      auto& [id, plain] = chance.Pick(model);
      if (plain.times.IsRegular() != is_series || plain.is_banner) continue;
      // Days after the 70th stay in the model but are not picked, so steps start from days that
      // the final comparison walks. The loop goes on until a fitting event turns up, and the rare
      // extra entry above keeps it from running for ever.
      const std::set<HDate> days(plain.days.begin(), plain.days.upper_bound(May(kDays)));
      if (!days.empty()) return {id, chance.Pick(days)};
    }
  }
  EventChange ChangeOf(uint32_t id, const HDate& day, const EventTimes& times) {
    return {day, id, times, {{.detail = model[id].title}, {{taro}}}};
  }
  // Expects a day on which the series takes place: for another one, find gives the end and nothing
  // is erased. A daily series from 5 to 9 May ended before the 7th keeps two days and gets the 6th
  // as its limit; ended before the 5th it has no day left and leaves the model.
  void EndBefore(uint32_t id, const HDate& day) {
    Plain& plain = model[id];
    plain.days.erase(plain.days.find(day), plain.days.end());
    plain.times.series->limit = DayBefore(day);
    RemoveIfOver(id);
  }
  void RemoveIfOver(uint32_t id) {
    const Plain& plain = model[id];
    // An endless series can lose its listed days and still go on after day 130, so an empty set
    // means the end just for a series with a limit.
    if (plain.days.empty() && plain.times.series->limit.IsValid()) model.erase(id);
  }

  void ChangeFromDayOn() {
    const auto [id, day] = Pick(true);
    // A copy, because EndBefore can remove the entry whose title and last day are needed further
    // down.
    const Plain old = model[id];
    EventTimes times;
    do {
      times = AnySeries(day, kLongestSeries);
    } while (ErrorOf([&] { CheckTakesPlace(times, FindStoredEvent(id)); }) != 0);
    const uint32_t new_id =
        StoreRegularEvent(ChangeOf(id, day, times), ApplyMode::kFromThisDay, {});
    // Ending comes before noting: should the store return the same id, the new days must replace
    // the old ones and not be cut off with them.
    EndBefore(id, day);
    Note(new_id, times, old.title);
    for (const HDate& skipped : left_out[id]) {
      // Left-out days pass to the new series if they lie in the part it replaces. The notes are
      // not cleared when a series is shortened: with 27 May left out and the series later ended
      // before the 20th, a change from the 6th on must not carry the 27th over.
      if (skipped < day || skipped > old.times.GetLastDay()) continue;
      model[new_id].days.erase(skipped);
      left_out[new_id].insert(skipped);
    }
  }
  void LeaveOut(uint32_t id, const HDate& day) {
    model[id].days.erase(day);
    left_out[id].insert(day);
    RemoveIfOver(id);
  }

  // By start and end; among equals series first, in the order of their tree; then by id.
  Ids ExpectedOn(const HDate& day) {
    using Place = std::tuple<HDateTime, HDateTime, bool, HDate, HDate, uint32_t>;
    std::set<Place> places;
    for (const auto& [id, plain] : model) {
      if (!plain.days.contains(day)) continue;
      const EventTimes& times = plain.times;
      // false sorts before true, so at equal hours a series stands before a single event even if
      // its id is higher.
      places.emplace(times.GetStartOn(day), times.GetEndOn(day), !times.IsRegular(),
                     times.GetLastDay(), times.GetFirstDay(), id);
    }
    Ids ids;
    for (const Place& place : places) ids.push_back(std::get<uint32_t>(place));
    return ids;
  }
  static Ids WalkIds(HObject* list) {
    Ids ids;
    for (HIterator* walk = AsCollection(list)->GetIterator(); walk->HasNext();) {
      ids.push_back(walk->Next()->GetOID());
    }
    return ids;
  }
  void CompareDay(const HDate& day) {
    ASSERT_EQ(GetSharedCalendarMap().GetProperty("Count").GetLong(), std::ssize(model));
    ASSERT_EQ(WalkIds(GetSharedCalendarMap().Seek(day)), ExpectedOn(day)) << Text(day);
  }
  // The search gives an event once for each day it covers, in day order, and ignores case, while a
  // banner is given once whatever its length. The banner span excludes its end date and therefore
  // gets the day after the last one.
  void CompareSearchAndBanners(const HDate& first, const HDate& last) {
    Ids found;
    std::set<uint32_t> banners;
    for (const HDate day : Days(first, last)) {
      for (const uint32_t id : ExpectedOn(day)) {
        if (model[id].title == "wanted") found.push_back(id);
        if (model[id].is_banner) banners.insert(id);
      }
    }
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    for (const auto& [name, value] : {std::pair<const char*, HValue>{"SearchText", "WANTED"},
                                      {"AddSearchItem", "Detail"},
                                      {"Rows", 0},
                                      {"SearchSetDate", first},
                                      {"SearchEndDate", last},
                                      {"BannerSetDate", first},
                                      {"BannerEndDate", DayAfter(last)}}) {
      calendar.SetProperty(name, value);
    }
    EXPECT_EQ(WalkIds(calendar.Seek(first)), found);
    calendar.SetProperty("GetBanners", 1);
    EXPECT_THAT(WalkIds(calendar.Seek(first)), testing::UnorderedElementsAreArray(banners));
  }

  std::vector<Chance::Step> MakeSteps() {
    return {
        {"enter", 4, [&] { EnterAny(AnySingle()); }},
        {"enter a series", 4, [&] { EnterAny(AnySeries(AnyDay(), kLongestSeries)); }},
        {"enter a banner", 1,
         [&] {
           const HDate first = AnyDay();
           EnterAny(EventTimes::WholeDays(first, DaysLater(first, chance.Below(9))), true);
         }},
        {"move", 3,
         [&] {
           const auto [id, day] = Pick(false);
           const EventTimes times = AnySingle();
           StoreNormalEvent(ChangeOf(id, day, times));
           Note(id, times, model[id].title);
         }},
        {"change one day", 3,
         [&] {
           const auto [id, day] = Pick(true);
           const HDate new_day = AnyDay();
           const EventTimes times = AnySeries(day, 5);
           // The new event is noted while the series is still in the model. LeaveOut may remove
           // the series, and asking for its title after that would create an empty entry under its
           // id and upset the count.
           Note(StoreRegularEvent(ChangeOf(id, day, times), ApplyMode::kThisDay, new_day),
                At(new_day, times.start.time, times.end.time), model[id].title);
           LeaveOut(id, day);
         }},
        {"change from a day on", 3, [&] { ChangeFromDayOn(); }},
        {"delete", 2,
         [&] {
           const auto [id, day] = Pick(chance.OneIn(2));
           ASSERT_TRUE(DeleteEvent(day, id));
           model.erase(id);
         }},
        {"delete one day", 3,
         [&] {
           const auto [id, day] = Pick(true);
           DeleteEventOccurrences(day, id, ApplyMode::kThisDay);
           LeaveOut(id, day);
         }},
        {"delete from a day on", 2,
         [&] {
           const auto [id, day] = Pick(true);
           DeleteEventOccurrences(day, id, ApplyMode::kFromThisDay);
           EndBefore(id, day);
         }},
    };
  }
  // Fills the calendar in one request and spreads the steps over several, so later steps work on
  // what earlier requests stored. Random days are compared along the way, and the whole 70 days at
  // the end in a new request.
  void Run(int32_t each_kind, int32_t longest_series, int32_t requests, int32_t steps) {
    site.Post("taro", [&] {
      for (int32_t i = 0; i < each_kind; ++i) {
        EnterAny(AnySingle());
        EnterAny(AnySeries(AnyDay(), longest_series));
      }
    });
    for (int32_t i = 0; i < requests && !HasFailure(); ++i) {
      site.Post("taro",
                [&] { chance.TakeSteps(steps, MakeSteps(), [&] { CompareDay(AnyDay()); }); });
    }
    site.Get("taro", [&] {
      for (const HDate day : Days(May(1), May(kDays))) CompareDay(day);
      CompareSearchAndBanners(May(20), May(33));
    });
  }
  // The height of the highest node of that class.
  template <class Node>
  int32_t CountLevels() {
    // Walks the ids of the store and looks at those that are nodes of the asked class. Levels
    // count from 0, so a top node of level 2 gives 3, and a store without such nodes gives 0.
    return site.Get("taro", [] {
      HDatabase& store = *GetCalendarRoot().GetDatabase();
      int32_t levels = 0;
      for (uint32_t id = 1; id <= store.GetLastOID(); ++id) {
        if (auto* node = dynamic_cast<Node*>(store.GetObject(id))) {
          levels = std::max(levels, node->level + 1);
        }
      }
      return levels;
    });
  }

  Chance chance;
  std::map<uint32_t, Plain> model;
  std::map<uint32_t, std::set<HDate>> left_out;
};

TEST_F(CalendarModel, AgreesWithAPlainListOfDays) { Run(60, kLongestSeries, 30, 40); }

TEST_F(CalendarModel, AgreesWithTreesOfThreeLevels) {
  // 8000 single events and as many series make the trees high enough for the checks below. If a
  // node comes to hold more entries, this number may have to grow.
  Run(8000, 7, 4, 40);
  EXPECT_EQ(CountLevels<HSpotNode>(), 3);
  EXPECT_EQ(CountLevels<HRegularNode>(), 3);
}

// Who takes part is kept in a file for each day. It must not outlive any change of the store, also
// when a restored backup counts its commits again.
class MembersModel : public ScheduleTest {
 protected:
  // The list of users does not stay empty: ken joins just when the draw has left out the other
  // four.
  Members AnyMembers() {
    Members members;
    for (const uint32_t id : {taro, hanako, jiro, sales}) {
      if (chance.OneIn(3)) members.users.push_back(id);
    }
    if (members.users.empty()) members.users = {ken};
    if (chance.OneIn(3)) members.facilities = {chance.OneIn(2) ? room : hall};
    return members;
  }
  // No two events take place at the same time, so that no facility is booked twice.
  void EnterAny() {
    // A restore does not set this counter back, so a minute is not used twice, even after events
    // were dropped with a newer store.
    const HTime start = FromMinutes(next_minute++);
    const EventTimes times = At(day, start, FromMinutes(next_minute));
    events[Enter("taro", "Meeting", times, AnyMembers())] = times;
  }
  void ChangeAny() {
    const auto& [id, times] = chance.Pick(events);
    site.Post("taro", [&] {
      StoreNormalEvent({day, id, times, {{.detail = "Meeting"}, AnyMembers()}});
    });
  }
  void Compare() {
    HSharedCalendarMap& calendar = GetSharedCalendarMap();
    for (const uint32_t id : {taro, hanako, jiro, ken, sales, room, hall}) {
      Ids expected, listed;
      for (const HCalendarItem& entry : calendar.ListDay(day)) {
        HCalendarEvent& event = *FindStoredEvent(entry.oid);
        if (event.HasUser(id) || event.HasFacility(id)) expected.push_back(entry.oid);
      }
      for (const HCalendarItem& entry : calendar.ListDay(day, {.member = id})) {
        listed.push_back(entry.oid);
      }
      EXPECT_EQ(listed, expected) << id;
    }
  }

  const HDate day = May(2);
  const std::string store = "xn5/data/calendar.odbx";
  // Its name carries the date of the day above, so the two must change together.
  const std::string file = "xn5/tmp/members-2024-5-2";
  const std::string changes = "xn5/tmp/calendar-changes";
  Chance chance;
  int32_t next_minute = 0;
  std::map<uint32_t, EventTimes> events;
};

TEST_F(MembersModel, AgreesWithThePlainListWhateverHappensToTheFiles) {
  for (int32_t i = 0; i < 20; ++i) EnterAny();
  std::string backup = site.Read(store), old_file;
  auto events_then = events;
  const std::vector<Chance::Step> steps = {
      {"enter", 3, [&] { EnterAny(); }},
      {"change the members", 6, [&] { ChangeAny(); }},
      {"delete", 1,
       [&] {
         const uint32_t id = chance.Pick(events).first;
         site.Post("taro", [&] { DeleteEvent(day, id); });
         events.erase(id);
       }},
      {"back up", 1,
       [&] {
         backup = site.Read(store);
         events_then = events;
       }},
      {"restore", 2,
       [&] {
         site.Write(store, backup);
         // Store and events go back together; otherwise later steps would pick ids that the
         // restored store does not have.
         events = events_then;
         // Nobody looks before as many commits are counted as there were.
         for (int32_t changes = chance.Below(4); changes > 0; --changes) ChangeAny();
       }},
      {"keep the file", 1, [&] { old_file = site.Read(file); }},
      {"bring an old file back", 1, [&] { site.Write(file, old_file); }},
      {"damage the file", 1, [&] { site.Write(file, site.Read(file).substr(0, 80) + "x"); }},
      {"lose the file", 1, [&] { std::filesystem::remove(site.GetPath() + file); }},
      {"damage the changes", 1,
       [&] { site.Write(changes, site.Read(changes).substr(0, chance.Below(4000))); }},
  };
  chance.TakeSteps(150, steps, [&] {
    // The first Get has to cope with whatever the step did to the files and must leave the day's
    // file in place. The second can then use that file, and the Post makes the same comparison in
    // a request that stores.
    site.Get("taro", [&] { Compare(); });
    ASSERT_TRUE(std::filesystem::exists(site.GetPath() + file));
    site.Get("taro", [&] { Compare(); });
    site.Post("taro", [&] { Compare(); });
  });
}

TEST_F(MembersModel, LoadsOnlyWhatHasChanged) {
  const auto count_loaded = [&] {
    return site.Get("taro", [&] {
      Compare();
      return GetSharedCalendarMap().CountLoaded();
    });
  };
  for (int32_t i = 0; i < 20; ++i) EnterAny();
  EXPECT_EQ(count_loaded(), 20);
  EXPECT_EQ(count_loaded(), 0);
  for (int32_t i = 0; i < 3; ++i) ChangeAny();
  // Three changes may pick the same event more than once, so one to three events are loaded again.
  EXPECT_THAT(count_loaded(), testing::AllOf(testing::Ge(1), testing::Le(3)));
  EnterAny();
  EXPECT_EQ(count_loaded(), 1);
}

TEST_F(MembersModel, KeepsNothingThatARequestDoesNotStore) {
  for (int32_t i = 0; i < 20; ++i) EnterAny();
  site.Get("taro", [&] {
    // The lists are emptied in memory alone, and the comparison in this request sees them empty.
    // Had it left that state in the day's file, the next request would disagree with the stored
    // events.
    for (const auto& [id, times] : events) {
      FindStoredEvent(id)->FindList(HCalendarEvent::kUsers)->RemoveAll();
    }
    Compare();
  });
  site.Get("taro", [&] { Compare(); });
}

TEST(RepeatRules, GiveTheDaysThatDateutilGives) {
  // A printed line holds a name, a number and the dates in the form that Text gives for a day, so
  // both sides can be compared as text. For months, 0 becomes -1, which is dateutil's last day;
  // weekdays count from Sunday as 0.
  constexpr char kScript[] = R"(
from datetime import datetime
from dateutil.rrule import *
days = [SU, MO, TU, WE, TH, FR, SA]
rules = [("day", 0, DAILY, {}), ("weekday", 0, DAILY, {"byweekday": days[1:6]})]
rules += [("month", n, MONTHLY, {"bymonthday": n or -1}) for n in range(32)]
for n, day in enumerate(days):
    rules.append(("week", n, WEEKLY, {"byweekday": day}))
    for name, place in ("1stweek", 1), ("2ndweek", 2), ("3rdweek", 3), ("4thweek", 4), ("lastweek", -1):
        rules.append((name, n, MONTHLY, {"byweekday": day(place)}))
for name, n, period, by in rules:
    dates = rrule(period, datetime(2035, 1, 1), until=datetime(2041, 12, 31), **by)
    print(name, n, *(f"da.{d.year}.{d.month}.{d.day}" for d in dates))
)";
  std::istringstream lines(RunProgram({kPython, "-c", kScript}));
  int32_t count = 0;
  for (std::string line; std::getline(lines, line); ++count) {
    std::string name;
    Rule rule;
    std::istringstream(line) >> name >> rule.day;
    rule.type = RepeatTypeFromName(name);
    std::string ours = name + " " + std::to_string(rule.day);
    for (const HDate day : Days({2035, 1, 1}, {2041, 12, 31})) {
      if (rule.MatchesDate(day)) ours += " " + Text(day);
    }
    // EXPECT_TRUE keeps a failure short: the daily rule alone has 2557 dates in these seven years.
    EXPECT_TRUE(ours == line) << name << " " << rule.day;
    EXPECT_EQ(RepeatTypeFromCode(rule.GetTypeCode()), rule.type);
  }
  // 2 + 32 + 7 times 6 rules. Without the count, a script that prints nothing would pass.
  EXPECT_EQ(count, 76);
}

}  // namespace
