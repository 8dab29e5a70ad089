/*
 * Tests the lists in which a user's histories are kept: how they reuse and drop entries, in which
 * order they are walked, what an entry tells a page and how the History command adds one. The
 * lists are stored under the personal root, so a later request sees what an earlier one has left.
 * PassTime moves the clock between requests where an age is tested.
 */
#include "apps/notify/history/histories.h"
#include "apps/notify/office.h"
#include "foundation/values/vector.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "system/personal_logic.h"

namespace {

using enum HistoryDataType;
using notify::Application;
using notify::kSecondsPerDay;
using testing::ElementsAre;

using History = Office;
using RecycleList = Office;

HNoticeHistoryList& GetNotices() {
  return static_cast<HNoticeHistoryList&>(GetHistoryList("Notice"));
}

// The cast is not checked. It holds as long as kClassName makes a List and nothing else was stored
// as Own under this root.
template <class List>
List& MakeList() {
  return static_cast<List&>(
      *GetOrCreateObject(&HPersonalLogic::GetPersonalRoot(), "Own", kAnyView, List::kClassName));
}

TEST_F(RecycleList, UsesItsOldestEntryAgainOnceItIsFull) {
  site.Post("taro", [] {
    HRecycleList& list = MakeList<HRecycleList>();
    // Without a list of removed entries an unknown id just gives false; once that list is open,
    // the same call ends in error 501.
    EXPECT_FALSE(list.RemoveByOID(99999));
    ASSERT_TRUE(list.OpenRemovedList(HPersonalLogic::GetPersonalRoot()));
    EXPECT_EQ(ErrorOf([&] { list.RemoveByOID(99999); }), 501);

    list.SetProperty("Limit", 3);
    std::vector<uint32_t> ids;
    for (const char* name : {"a", "b", "c", "d"}) {
      HPersist& entry = list.Acquire("Object", 0);
      entry.SetProperty("Name", name);
      ids.push_back(entry.GetOID());
    }
    // With a limit of 3 the fourth Acquire takes over the entry of a, id included. Naming an
    // entry, as the next call does with b, moves it to the end: b, c, d becomes c, d, b.
    EXPECT_EQ(ids[3], ids[0]);
    list.Acquire("Object", ids[1]);
    EXPECT_THAT(Walk(&list, "Name"), ElementsAre("c", "d", "b"));

    HTarget& other = GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), "Other");
    GetOrCreateChild(other, "RemovedList");
    EXPECT_FALSE(list.OpenRemovedList(other));
  });
}

TEST_F(History, AnEntryReplacesTheOneAboutTheSameItem) {
  struct Ids {
    HistoryDataType type;
    uint32_t oid, id1 = 0, id2 = 0;
  };
  // Which ids decide depends on the type. For a message id1 and id2 count and oid does not, so 1
  // and 9 still match; a mail with oid 0 does not even match another 0. In the project and agent
  // rows the stored parameter is 5 too: a new 5 replaces the entry, while a 6 is added beside it.
  const struct {
    Ids first;
    const char* parameter;  // which is 5
    Ids second;
    bool replaces;
  } cases[] = {
      {{kMail, 1}, "X", {kMail, 1}, true},
      {{kMail, 1}, "X", {kFile, 1}, false},
      {{kMail, 0}, "X", {kMail, 0}, false},
      {{kMessage, 1, 2, 3}, "X", {kMessage, 9, 2, 3}, true},
      {{kMessage, 1, 2, 3}, "X", {kMessage, 1, 2, 4}, false},
      {{kProject, 1, 5}, "DID", {kProject, 1, 5}, true},
      {{kProject, 1, 5}, "TID", {kProject, 1, 5}, true},
      {{kProject, 1, 5}, "DID", {kProject, 1, 6}, false},
      {{kAgent, 5}, "AgentType", {kAgent, 5}, true},
      {{kLibrary, 0, 2}, "X", {kLibrary, 0, 2}, true},
      {{kLibrary, 1, 2}, "X", {kLibrary, 1, 3}, false},
  };
  site.Post("taro", [&] {
    HNoticeHistoryList& list = MakeList<HNoticeHistoryList>();  // without a list of removed ones
    const auto add = [&list](const Ids& ids) -> HNoticeHistory& {
      return list.AddHistory({.type = ids.type, .oid = ids.oid, .id1 = ids.id1, .id2 = ids.id2});
    };
    for (const auto& each : cases) {
      SCOPED_TRACE(&each - cases);
      list.RemoveAll();
      add(each.first).SetProperty(each.parameter, 5);
      // The parameter of the first entry must not show even where the second has taken its place.
      EXPECT_EQ(TextOf(&add(each.second), "URLParameter"), "");
      EXPECT_EQ(list.GetCount(), each.replaces ? 1 : 2);
    }
  });
}

TEST_F(History, KeepsMoreThanItsLimitOnlyOfTheLastDay) {
  const auto add = [&](uint32_t id) {
    return site.Post("taro", [id] {
      HNoticeHistory& entry = GetNotices().AddHistory({.type = kMail, .oid = id});
      // An entry that is used again must not show what its former item left behind, so the
      // property is set after this check.
      EXPECT_EQ(TextOf(&entry, "Left"), "");
      entry.SetProperty("Left", id);
      return Walk(&GetNotices(), "HistoryOID");
    });
  };
  site.Post("taro", [] {
    GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), "Notice").SetProperty("Limit", 2);
  });
  add(1), add(2);
  // One second short of a day, entries 1 and 2 are too young to be dropped, so three stay in spite
  // of the limit of 2. A second later both are a full day old and go.
  site.PassTime(kSecondsPerDay - 1);
  EXPECT_THAT(add(3), ElementsAre("1", "2", "3"));
  site.PassTime(1);
  EXPECT_THAT(add(4), ElementsAre("3", "4"));
}

TEST_F(History, AnEntryAnswersPages) {
  site.Post("taro", [] {
    HNoticeHistory& entry = GetNotices().AddHistory(
        {.type = kProject, .subject = HString(std::string(101, 'x')), .data = "short"});
    entry.SetProperty("DID", 5);
    entry.SetProperty("TID", 0);
    entry.SetPropertyText("Nothing", "");
    entry.SetProperty("Text", "a&p=b あ");
    entry.SetProperty("Date", HDate(2024, 5, 1));
    entry.SetProperty("Gone", 1);
    entry.RemoveProperty("Gone");
  });
  site.PassTime(5 * kSecondsPerDay);
  site.Get("taro", [] {
    HObject* entry = GetNotices().GetTail();
    // A zero is a value and stays; the empty text and the removed property are left out. The text
    // is encoded as in a form, with + for the blank and the UTF-8 bytes of the kana.
    EXPECT_EQ(TextOf(entry, "URLParameter"),
              "DID=5&TID=0&Text=a%26p%3Db+%E3%81%82&Date=da.2024.5.1");
    EXPECT_EQ(TextOf(entry, "HistorySubject"), std::string(100, 'x') + "...");
    EXPECT_EQ(TextOf(entry, "IsProject") + TextOf(entry, "IsMail"), "10");
    // Exactly five days still give 1, and one second more gives 0.
    EXPECT_EQ(TextOf(entry, "HistoryCheckTimeStamp"), "1");
    EXPECT_EQ(entry->CallMethod("OwnWorkFlowParameter", {"HistoryData"}), HValue("short"));
    EXPECT_TRUE(entry->CallMethod("OwnWorkFlowParameter", {"DID"}).IsEmpty());
  });
  site.PassTime(1);
  site.Get("taro", [] { EXPECT_EQ(TextOf(GetNotices().GetTail(), "HistoryCheckTimeStamp"), "0"); });
}

TEST_F(History, IsWalkedInTheOrderThatThePageChooses) {
  site.Post("taro", [] {
    const auto at = HValue::TimeStamp;
    HNoticeHistoryList& list = GetNotices();
    list.AddHistory(
        {.type = kMail, .oid = 1, .subject = "b", .time_stamp = at(30), .modifier = {1, "z"}});
    list.AddHistory(
        {.type = kMail, .oid = 2, .subject = "C", .event_time = at(5), .time_stamp = at(10)});
    list.AddHistory({.type = kWorkFlow,
                     .oid = 3,
                     .subject = "B",
                     .event_time = at(9),
                     .time_stamp = at(40),
                     .creation_time = at(1)});
    list.AddHistory(
        {.type = kMail, .oid = 4, .subject = "a", .event_time = at(7), .time_stamp = at(20)});

    // Subjects are compared without regard to case: a, b, B, C. Entries without a modifier come
    // before z. By event time the workflow entry 3 leads, since its creation time 1 lies before 5
    // and 7 although its event time is 9; entry 1 has none and is last. An unknown key sorts by
    // time stamp, 10, 20, 30, 40, and an empty one keeps the order of adding.
    const std::pair<const char*, Texts> cases[] = {
        {"HistorySubject", {"4", "1", "3", "2"}},
        {"HistoryModifier", {"2", "3", "4", "1"}},
        {"HistoryEventTime", {"3", "2", "4", "1"}},
        {"Anything", {"2", "4", "1", "3"}},
        {"", {"1", "2", "3", "4"}},
    };
    for (auto [sort, order] : cases) {
      list.SetProperty("Sort", sort);
      for (const int reverse : {0, 1}) {
        list.SetProperty("Reverse", reverse);
        EXPECT_EQ(Walk(&list, "HistoryOID"), order) << sort;
        std::ranges::reverse(order);
      }
    }
    // Sort is empty and Reverse still 1 from the last pass, so the walk runs from 4 to 1; the
    // index is the place in the stored list, counted from 0.
    EXPECT_THAT(Walk(&list, "HistoryIndex"), ElementsAre("3", "2", "1", "0"));
  });
}

TEST_F(History, TheCommandAsksTheBuilderOfTheNamedApplication) {
  notify::GetRow(Application::kSchedule).add_follow_history = [](HNoticeHistoryList& list,
                                                                 const notify::OpenedItem& item) {
    return &list.AddHistory(
        {.oid = item.id, .event_time = item.time, .id1 = item.second_id, .id2 = item.third_id});
  };
  site.Post("taro", [] {
    const auto add = [](std::initializer_list<HValue> arguments) {
      return CallCommand("History", "AddPersonalNoticeHistory", arguments).GetObject();
    };
    // The name selects the follow builder set above, although it is in lower case. The time stamp
    // 3 arrives twice, as third id and as event time, hence 123ts.3.
    HObject* entry = add({"calendarfollow", 1, 2, HValue::TimeStamp(3)});
    ASSERT_TRUE(entry);
    EXPECT_EQ(TextOf(entry, "HistoryOID") + TextOf(entry, "HistoryAID1") +
                  TextOf(entry, "HistoryAID2") + TextOf(entry, "HistoryEventTime"),
              "123ts.3");
    EXPECT_FALSE(add({"Calendar", 1}));
    EXPECT_FALSE(add({}));
    HObject* bare = add({"Unknown", 1});
    ASSERT_TRUE(bare);

    // The removal takes bare, stops at the unknown id and returns false, so entry, with HistoryOID
    // 1, is still there.
    EXPECT_FALSE(RemoveNoticeHistories(std::vector{bare->GetOID(), 99999u, entry->GetOID()}));
    EXPECT_THAT(Walk(&GetNotices(), "HistoryOID"), ElementsAre("1"));
    EXPECT_FALSE(IsNoticeHistoryList(&GetHistoryList("Other")));
  });
  EXPECT_EQ(ErrorOf([&] { site.Job([] { AddNoticeHistory("Mail", {}); }); }), 10102);
}

TEST_F(History, TellsWhetherThisRequestHasReadAMention) {
  site.Post("taro", [] { GetMentionHistoryList().AddHistory({}).SetProperty("BID", 1); });
  site.PassTime(1);
  site.Post("taro", [&] {
    GetMentionHistoryList().AddHistory({}).SetProperty("BID", 2);
    GetMentionHistoryList().AddHistory({}).SetProperty("mDID", 3);
    const int32_t now = site.GetTimeStamp();
    EXPECT_FALSE(HasForumHistoryAt(1, now));
    EXPECT_TRUE(HasForumHistoryAt(1, now - 1));
    EXPECT_TRUE(HasForumHistoryAt(2, now));
    // This entry has no database set, which is matched by 0 and not by 1.
    EXPECT_TRUE(HasMessageHistoryAt(0, 3, now));
    EXPECT_FALSE(HasMessageHistoryAt(1, 3, now));
  });
}

}  // namespace
