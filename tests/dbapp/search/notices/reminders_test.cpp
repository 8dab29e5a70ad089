/*
 * Checks the daily job that tells people of records whose date has come. A test adds records and
 * rules in a request, sets the clock, runs the job, and then counts the alert files or reads them
 * as notices. For each library a marker file keeps the time of the last run, which holds back a
 * second run on the same day. The later tests break a run in different ways and check that the
 * next one sends what was missed, without repeating rules that had succeeded where the run itself
 * could finish.
 */
#include "dbapp/search/notices/reminders.h"

#include <csignal>
#include <filesystem>

#include "foundation/text/charset.h"
#include "platform/file_system.h"
#include "support/processes.h"
#include "watched_library.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Reminders : public WatchedLibrary {
 protected:
  // Within a request.
  HDBNotificationCondition& AddReminder(const HValue& field, uint32_t days, const char* unit,
                                        uint32_t user) const {
    // The job finds due records through an index on the field, so this must succeed before the
    // rule is of use. Date fields and the record's own times have one; a text field is refused.
    EXPECT_TRUE(EnsureRemindIndex(library_, field));
    HDBNotificationCondition& rule = AddRule({.type = Type::kReminder,
                                              .field = field.GetString(),
                                              .reminder_days = days,
                                              .day_span_unit = unit,
                                              .notice_recipients = {user}});
    // The job goes through the registered libraries. A second rule finds the entry in place and
    // leaves it alone.
    if (!GetRemindDatabase(library_)) RegisterRemindDatabase(GetLibrary(library_));
    return rule;
  }
  void AddDue(int day, const char* title = "desk") const {
    test_library::AddRecord(library_, {{title_, title}, {due_, HDate(2024, 5, day)}});
  }

  // Answers how many alerts it has posted.
  size_t RunJobAt(const HDateTime& time) {
    // Drops the alerts of earlier runs, so that the count is of this run alone. Whatever a test
    // still wants from them has to be read before the next call.
    std::filesystem::remove_all(site_.GetPath() + "xn5/data/notify");
    site_.SetTime(time);
    site_.Job(dbapp::RunAllReminders);
    return CountAlerts();
  }
};

TEST_F(Reminders, TellOfTheRecordsWhoseDayHasCome) {
  site_.Post("boss", [&] {
    const uint32_t moment = CreateField(library_, test_library::Form("Type=DateTime&Name=Start"));
    AddDue(13);
    AddDue(7);
    AddDue(14);
    AddDue(13, "lamp");
    // These become records 5 to 8 and lie on both sides of the two midnights of the 11th.
    for (const HDateTime& time : {HDateTime(2024, 5, 10, 23, 59), HDateTime(2024, 5, 11, 0, 0),
                                  HDateTime(2024, 5, 11, 23, 59), HDateTime(2024, 5, 12, 0, 0)})
      test_library::AddRecord(library_, {{moment, time}});
    // Today is the 10th, and three days before the 13th fits records 1 and 4. The query then drops
    // the lamp, which is 4.
    LimitToTitle(AddReminder(due_, 3, "DB", taro_), "desk");
    // DA counts from the date onwards: the 7th and three days make the 10th, so this one finds
    // record 2.
    AddReminder(due_, 3, "DA", taro_).AddMentionUID(jiro_);
    // One day before the 11th takes in that whole day, from 0:00 to 23:59, hence records 6 and 7
    // but not 5 and 8. The rule's own text replaces the standard one, with its line break turned
    // into a space.
    AddReminder(moment, 1, "DB", hanako_).SetInternalData("a\r\nb");
    EXPECT_FALSE(EnsureRemindIndex(library_, title_));
    EXPECT_FALSE(EnsureRemindIndex(library_, "Other"));
    // A rule on a field without such an index mustn't keep the others from running.
    AddRule({.type = Type::kReminder, .field = HValue(title_).GetString()});
  });
  RunJobAt({2024, 5, 10, 9, 30});
  EXPECT_THAT(
      ReadNotices("taro", {"RNumber", "Type", "Modifier", "Data"}),
      ElementsAre("1 remind 運用管理者 Dueの3日前です", "2 remind 運用管理者 Dueの3日後です"));
  EXPECT_THAT(ReadMentions("jiro", {"RID", "Type", "Modifier"}),
              ElementsAre("2 remind 運用管理者"));
  EXPECT_THAT(ReadNotices("hanako", {"RNumber", "Data"}), ElementsAre("6 a b", "7 a b"));
}

TEST_F(Reminders, ReachOnlyThoseWhoMayReadTheRecord) {
  site_.Post("boss", [&] {
    AddDue(11);
    AddReminder(due_, 0, "DB", taro_).AddInternalUID(hanako_);
    OpenOnlyTo(Root(), boss_, taro_);
  });
  // Hanako is a recipient too but may not read the library, so one alert is posted instead of two.
  EXPECT_EQ(RunJobAt({2024, 5, 11, 9, 0}), 1u);
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1"));
}

TEST_F(Reminders, GoByTheRecordsOwnTimesToo) {
  site_.Post("boss", [&] {
    AddRecord();
    AddRecord();
    AddReminder("CTime", 2, "DA", taro_);
    AddReminder("MTime", 2, "DA", hanako_);
  });
  site_.SetTime({2024, 5, 11, 0, 0});
  // Moves the edit time of record 1 to the 11th. Two days after is then the 13th for it, while
  // record 2 still has the 10th and is due on the 12th.
  site_.Post("boss", [&] { test_library::EditRecord(library_, 1, {}); });
  RunJobAt({2024, 5, 12, 4, 0});
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1", "2"));
  EXPECT_THAT(ReadNotices("hanako", {"RNumber", "Data"}), ElementsAre("2 更新日時の2日後です"));
}

TEST_F(Reminders, GoOutOnceADayFromFourOClock) {
  site_.Post("boss", [&] {
    AddDue(11);
    AddDue(12);
    AddReminder(due_, 0, "DB", taro_);
  });
  EXPECT_EQ(RunJobAt({2024, 5, 11, 3, 59}), 0u);
  EXPECT_EQ(RunJobAt({2024, 5, 11, 4, 0}), 1u);
  // The marker holds the time of the run in four bytes, the lowest first: 0x01020304 would be
  // stored as 04 03 02 01.
  const uint32_t time = static_cast<uint32_t>(site_.GetTimeStamp());
  EXPECT_THAT(site_.Read("xn5/data/remind/db/" + std::to_string(library_)),
              ElementsAre(char(time), char(time >> 8), char(time >> 16), char(time >> 24)));
  EXPECT_EQ(RunJobAt({2024, 5, 11, 4, 0}), 0u);
  EXPECT_EQ(RunJobAt({2024, 5, 11, 23, 0}), 0u);

  site_.SetTime({2024, 5, 12, 3, 59});
  // A run that has nothing to send yet still answers true. At 3:59 the day that began at four
  // o'clock on the 11th isn't over, and it has had its run.
  EXPECT_TRUE(site_.Job([&] { return RunDatabaseReminders(library_); }));
  EXPECT_EQ(CountAlerts(), 0u);
  EXPECT_EQ(RunJobAt({2024, 5, 12, 6, 30}), 1u);
  // A clock that was set back.
  EXPECT_EQ(RunJobAt({2024, 5, 12, 4, 30}), 1u);
}

TEST_F(Reminders, OfTwoRunsAtOnceOnlyOneSends) {
  site_.Post("boss", [&] {
    AddDue(10);
    AddReminder(due_, 0, "DB", taro_);
  });
  platform::File other_run;
  // Despite its name the call answers the path of the marker file itself, which a run holds open
  // exclusively while it works.
  const HString marker = site_.Job([&] { return GetRemindDirectory(library_); });
  ASSERT_FALSE(other_run.Open(marker.GetText(), {.access = platform::Access::kReadWrite,
                                                 .creation = platform::Creation::kIfMissing,
                                                 .exclusive = true}));
  // False means that another run has the marker. Nothing is sent, and this run doesn't wait.
  EXPECT_FALSE(site_.Job([&] { return RunDatabaseReminders(library_); }));
  EXPECT_EQ(CountAlerts(), 0u);
  other_run.Close();

  EXPECT_TRUE(RunInParallel(4, [&](int) { site_.Job(dbapp::RunAllReminders); }));
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1"));
}

// What happens to the process that comes to a rule with a query.
class FailingQueries : public HDBLibraryRules {
 public:
  explicit FailingQueries(void (*fail)()) : fail_(fail) {}

 private:
  // The comma calls the failure first. The null after it merely satisfies the return type, since
  // the functions given below kill the process or throw.
  Condition CreateFromQuery(uint32_t, HObject*, bool) override { return fail_(), nullptr; }

  Condition CreateFromTextList(uint32_t, const std::vector<HString>&, bool) override { return {}; }
  Condition CreateFromText(uint32_t, const HString&, bool) override { return {}; }
  Condition CreateFromNotificationRule(uint32_t, HObject&) override { return {}; }
  Condition CreateFromConditionFormat(uint32_t, HObject&) override { return {}; }
  bool HasEditAccess(uint32_t) override { return false; }
  std::optional<bool> IsQueryDenied(uint32_t, uint32_t) override { return {}; }
  std::vector<Condition> CreatePermittedQueries(uint32_t, uint32_t) override { return {}; }

  // A plain function pointer, so a lambda given here can't capture anything.
  void (*fail_)();
};

TEST_F(Reminders, ARunKilledBetweenTwoRulesIsMadeUpFor) {
  site_.Post("boss", [&] {
    AddDue(10);
    AddDue(11);
    AddReminder(due_, 0, "DB", taro_);
    LimitToTitle(AddReminder(due_, 1, "DB", taro_), "desk");
  });
  EXPECT_FALSE(RunInParallel(1, [&](int) {
    FailingQueries queries([] { raise(SIGKILL); });
    // Registered in the child process, so the later run in the test's own process still has the
    // real rules.
    HDBLibraryRules::Register(&queries);
    site_.Job(dbapp::RunAllReminders);
  }));
  // The first rule had posted its alert before the kill. It must be read here, because RunJobAt
  // empties the folder.
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1"));
  // The killed run didn't get as far as marking the day as done, so an hour later the second rule
  // finds record 2, due on the 11th.
  RunJobAt({2024, 5, 10, 10, 0});
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1", "2"));
}

TEST_F(Reminders, ARuleWhoseStoreIsAwayIsTriedAgainAndTheOthersRunOnce) {
  site_.Post("boss", [&] {
    AddDue(10);
    AddReminder(due_, 0, "DB", taro_);
    LimitToTitle(AddReminder(due_, 0, "DB", hanako_), "desk");
  });
  EXPECT_TRUE(RunInParallel(1, [&](int) {
    // Unlike a kill, the exception ends just the one rule. The run goes on to its end, and the
    // child process succeeds.
    FailingQueries queries([] { throw HServerException(kErrorBusy); });
    HDBLibraryRules::Register(&queries);
    site_.Job(dbapp::RunAllReminders);
  }));
  EXPECT_EQ(CountAlerts(), 1u);
  // One alert and not two: the rule for hanako is made up for, and the one for taro isn't
  // repeated. An hour later nothing is left to do.
  EXPECT_EQ(RunJobAt({2024, 5, 10, 10, 0}), 1u);
  EXPECT_THAT(ReadNotices("hanako", {"RNumber"}), ElementsAre("1"));
  EXPECT_EQ(RunJobAt({2024, 5, 10, 11, 0}), 0u);
}

TEST_F(Reminders, ARuleStopsAfterFiveHundredRecordsAndTheNextOneRuns) {
  site_.Write("xn5/data/log/logger.ini", "[Global]\nStoreLimit=00\n[DivuziZod]\nRemind=1\n");
  site_.Post("boss", [&] {
    for (const int day : {9, 10, 11}) {
      // 501 records are due today, one more than a rule may tell of. The 150 of the 11th belong to
      // the second rule, and those of the 9th to neither.
      for (int i = 0; i < (day == 10 ? 501 : 150); ++i) AddDue(day);
    }
    AddReminder(due_, 0, "DB", taro_);
    AddReminder(due_, 1, "DB", hanako_);
  });
  RunJobAt({2024, 5, 10, 9, 0});
  EXPECT_EQ(site_.CountFiles("xn5/data/notify/" + std::to_string(taro_)), 500u);
  EXPECT_EQ(site_.CountFiles("xn5/data/notify/" + std::to_string(hanako_)), 150u);
  const std::string log =
      site_.Read("xn5/log/system/" + *site_.ListFiles("xn5/log/system").begin());
  // The rule that reached the limit is logged and the one with 150 records isn't. The log is in
  // Shift_JIS and has to be converted before the text can be compared.
  EXPECT_EQ(std::ranges::count(log, '\n'), 1);
  EXPECT_THAT(ShiftJisToUtf8(log).GetText(), HasSubstr("(レコード数)500"));
}

TEST_F(Reminders, ARuleThatFailsIsLoggedAndTheOthersRunOnce) {
  site_.Post("boss", [&] {
    AddDue(10);
    for (const uint32_t user : {hanako_, taro_, jiro_}) AddReminder(due_, 0, "DB", user);
  });
  // A file where taro's folder should be makes his alert fail. His rule is the middle one, so
  // there is one before it and one after it to succeed.
  site_.Write("xn5/data/notify/" + std::to_string(taro_), "no folder");
  site_.SetTime({2024, 5, 10, 9, 0});
  // RunJobAt isn't used here, since it would clear away the file that stands in the way. The call
  // below does just that, and then one rule is left to send.
  site_.Job(dbapp::RunAllReminders);
  for (const uint32_t user : {hanako_, jiro_}) {
    EXPECT_EQ(site_.CountFiles("xn5/data/notify/" + std::to_string(user)), 1u);
  }
  EXPECT_THAT(site_.Read("errorlog.txt"), HasSubstr("14004"));
  EXPECT_EQ(RunJobAt({2024, 5, 10, 10, 0}), 1u);  // his folder can be made now
  EXPECT_EQ(RunJobAt({2024, 5, 10, 11, 0}), 0u);
}

TEST_F(Reminders, ThoseOfADayWithAFullDiskComeWhenThereIsRoom) {
  site_.Post("boss", [&] {
    AddDue(10);
    AddReminder(due_, 0, "DB", taro_);
    AddReminder(due_, 0, "DB", hanako_);
  });
  const std::string alerts = site_.GetPath() + "xn5/data/notify";
  std::filesystem::create_directories(alerts);
  const auto run = [&] {
    for (const uint32_t user : {taro_, hanako_}) {
      // The folders are made while there is room, so that on the full disk it is the writing of
      // the alerts that fails.
      std::filesystem::create_directories(alerts + "/" + std::to_string(user));
    }
    const std::string filler = FillDisk(alerts);
    site_.SetTime({2024, 5, 10, 9, 0});
    site_.Job(dbapp::RunAllReminders);
    std::filesystem::remove(filler);
    // A failed alert must not leave a partly written file behind either.
    EXPECT_EQ(CountAlerts(), 0u);
    site_.SetTime({2024, 5, 10, 10, 0});
    site_.Job(dbapp::RunAllReminders);
    EXPECT_EQ(CountAlerts(), 2u);
  };
  // The alerts folder lies on a small disk of its own during the run. Where mounting isn't
  // allowed, the test is skipped.
  if (!RunOnSmallDisk(alerts, 1 << 16, run)) GTEST_SKIP() << "may not mount";
}

TEST_F(Reminders, ALibraryThatFailsIsLoggedAndTheNextOneRuns) {
  const HString broken = site_.Post("boss", [&] {
    const uint32_t other = test_library::MakeLibrary("Broken");
    GetOrCreateLibraryReminderConditionsById(other).AddNew();
    // This library is registered before the good one. With its file removed below it can't be
    // opened, which must cost no more than a line in the error log.
    RegisterRemindDatabase(GetLibrary(other));
    AddDue(10);
    AddReminder(due_, 0, "DB", taro_);
    return GetLibraryFilePath(other);
  });
  std::filesystem::remove(broken.GetText());
  EXPECT_EQ(RunJobAt({2024, 5, 10, 9, 0}), 1u);
  EXPECT_THAT(site_.Read("errorlog.txt"), HasSubstr("reminders of library"));
}

}  // namespace
