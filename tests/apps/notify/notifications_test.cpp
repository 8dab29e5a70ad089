/*
 * Follows mentions and replies from the request that posts them, through the files of the spool,
 * into the lists of the user taro. His lists stay as they were until a request of his own calls
 * ReadNotifySpool(), so the tests post first, read as taro and then look. The Office fixture
 * empties the applications' rows and puts them back at the end, and a test fills the rows whose
 * checks or history it relies on. PassTime and SetTime decide the age and order of what is posted.
 */
#include <filesystem>
#include <sstream>

#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/lists/top_page.h"
#include "apps/notify/notifications/counts.h"
#include "apps/notify/notifications/kinds.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/notifications/simple_replies.h"
#include "apps/notify/office.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"
#include "system/data_system.h"

namespace {

using notify::Application;
using notify::kSecondsPerDay;
using testing::ElementsAre;
using testing::IsEmpty;

using Notifications = Office;
using SimpleReplies = Office;

// "A=1 B=x" for the properties that such a text names.
std::string Describe(HObject* object, const std::string& model) {
  // Only the names come from the model, the values from the object, so "DID=" demands an empty
  // value. A value with a space would be split and its rest taken for a name.
  std::string description;
  std::istringstream words(model);
  for (std::string word; words >> word;) {
    const std::string name = word.substr(0, word.find('='));
    description += (description.empty() ? "" : " ") + name + "=" + TextOf(object, name.c_str());
  }
  return description;
}

bool IsAlwaysValid(HObject&) { return true; }

// Without these a notification would be neither counted nor kept once it is read.
TEST(KindsOfNotification, HaveAnApplicationThatChecksAndRecordsThem) {
  const Installation site(ListUsers({"taro"}));
  site.Get("taro", [] {});
  for (const notify::Kind& kind : notify::GetKinds()) {
    EXPECT_TRUE(notify::GetRow(kind.application).is_valid) << kind.name;
    EXPECT_TRUE(notify::GetRow(kind.application).add_notification_history) << kind.name;
  }
}

TEST_F(Notifications, TellWhatTheirKeyAndLinesSay) {
  // The properties serve both as the names to read and as the values to expect. The lines count by
  // position: in s-8-m the third is empty and gives an empty EndTime, and the next three become
  // Regular, Banner and Temporary.
  const struct {
    const char* key;
    std::vector<HString> lines;
    std::string properties;
  } cases[] = {
      {"b-5-2", {}, "Type=b BID=5 FNUM=2 FID=77 Creator=hanako Modifier=hanako"},
      {"c-3-4-6", {"ts.1", "10", "77"}, "Type=c DID=3 RID=4 FNUM=6 CondType=10"},
      {"c-3-4-0-r", {"ts.1", "12"}, "Type=remind FNUM=0 CondType=12"},
      {"c-3-4-0-x", {}, "Type=c"},
      {"c-3-4", {}, "Type=c DID= RID="},
      {"m-0-9-0-a", {}, "Type=a DBID=0 EID=9 FNUM=0"},
      {"m-2-9-3", {}, "Type=m DBID=2 EID=9 FNUM=3"},
      {"p-1-2-3", {"ts.1", "10", "仕様書"}, "PID=1 DID=2 FNUM=3 DocTitle=仕様書"},
      {"r-12-3", {}, "RID=12 FNUM=3"},
      {"s-8-m",
       {"da.2024.5.2", "dt.2024.5.2.10.0.0", "", "1", "0", "1", "ts.500"},
       "Type=event_modify EID=8 FNUM=0 Date=da.2024.5.2 SetTime=dt.2024.5.2.10.0.0 EndTime= "
       "Regular=1 Banner=0 Temporary=1 TimeStamp=ts.500"},
      {"s-8-f-4", {}, "Type=event_follow FNUM=4 Date="},
      {"t-6-a", {}, "Type=t MID=6"},
      {"w-7-31", {"-1"}, "WID=7 CurrentTitleID=31 CurrentType=-1"},
      {"z-1-2", {}, "Key= Subject= Creator="},
  };
  for (const auto& each : cases) {
    // The cases share one list whose newest entry is the tail, so each is read there before the
    // next is posted.
    site.Post("hanako", [&] { Mention(each.key, 77, "text", each.lines); });
    site.Get("taro", [&] {
      ReadNotifySpool();
      EXPECT_EQ(Describe(GetNotificationList().GetTail(), each.properties), each.properties);
    });
  }
}

TEST_F(Notifications, ReachTheirAuthorOnlyFromWorkflowsAndPhoneMemos) {
  site.Post("taro", [&] {
    for (const char* key : {"r-1-1", "s-1-a", "t-1-a", "w-1-0"}) Mention(key);
  });
  ReadSpool();
  EXPECT_THAT(ListNotified("Key"), ElementsAre("t-1-a", "w-1-0"));

  // A deletion travels through the spool like a mention and takes hold at the next reading. It
  // must name the same key.
  site.Job([&] { PostMentionDeleteAlerts("t-1-a", 0, std::vector{taro}); });
  ReadSpool();
  EXPECT_THAT(ListNotified("Key"), ElementsAre("w-1-0"));
}

TEST_F(Notifications, OfAPhoneMemoCarryTheStartOfItsTextOnOneLine) {
  site.Post("hanako", [&] {
    HInternalAlertData alert;
    // The line break becomes one space. With the two characters before it that makes three, so 125
    // of the 200 that follow fit and the text ends at 128 characters. Right() counts bytes, and あ
    // takes three in UTF-8, hence 125 * 3.
    HString text = "至急\r\n";
    for (int i = 0; i < 200; ++i) text += "あ";
    InitPhoneMemoMentionAlert(alert, *GetCurrentLoginUser(), "電話", text);
    EXPECT_EQ(alert.db_key.GetString(), HString::Formatted("t-%lu-a", site.GetUserId("hanako")));
    EXPECT_EQ(alert.data, "至急 " + text.Right(125 * 3));

    HObject& follow = *GetCurrentLoginUser();
    follow.SetProperty("No", 4);
    InitScheduleMentionAlert(alert, ScheduleChange::kFollowed, 8, 77, &follow);
    EXPECT_EQ(alert.GetKey(), "s-8-f-4-77");
  });
}

TEST_F(Notifications, OfAnItemEnterTheHistoryOldestFirstAndWorkflowsGoByTheirStep) {
  notify::GetRow(Application::kReport).add_notification_history = [](HObject& entry) {
    return &GetMentionHistoryList().AddHistory(
        notify::DescribeNotification(entry, HistoryDataType::kReport, 1));
  };
  // The last numbers do not rise with time: r-1-3 is older than r-1-1, so a history sorted by
  // number would be noticed.
  for (const char* key : {"r-1-3", "r-1-1", "r-2-1", "r-1-2", "w-1-5", "w-1-6", "w-2-5", "w-3-5"}) {
    site.PassTime(1);
    site.Post("hanako", [&] { Mention(key, 0, key); });
  }
  site.Post("taro", [] {
    ReadNotifySpool();
    CallCommand("Alert", "ReadMention", {"Report"});
    ReadMentionNotifications("Divuzizod", 1);
    EXPECT_EQ(GetNotificationList().GetCount(), 8);

    ReadMentionNotifications("Report", 1);
    EXPECT_THAT(Walk(&GetMentionHistoryList(), "HistoryData"),
                ElementsAre("r-1-3", "r-1-1", "r-1-2"));
    // With a step given, w-1-6 goes and w-1-5 stays. The next call names no step and takes w-2-5,
    // so three of the eight are left.
    ReadMentionNotifications("Workflow", 1, 6);
    RemoveWorkflowNotifications(2);
    EXPECT_FALSE(HasNotification("Workflow", 2));
    EXPECT_EQ(ErrorOf([] { RemoveNotification(GetNotificationList(), 99999); }), 501);
  });
  EXPECT_THAT(ListNotified("Key"), ElementsAre("r-2-1", "w-1-5", "w-3-5"));
}

TEST_F(Notifications, CountFromMidnightSoManyDaysAgoAndOnlyForModulesThatAreThere) {
  // The row for b-1-1 stays empty and Project loses its module file, so of the three later
  // mentions only r-2-1 counts.
  notify::GetRow(Application::kReport).is_valid = IsAlwaysValid;
  notify::GetRow(Application::kProject).is_valid = IsAlwaysValid;
  std::filesystem::remove(site.GetPath() + "xn5/module/Project");
  // r-1-1 falls on the last second of 29 April, the others on the first of 30 April. Seen from 1
  // May, one day back begins at that midnight and finds r-2-1; two days back reach r-1-1 as well.
  site.SetTime({2024, 4, 29, 23, 59, 59});
  site.Post("hanako", [&] { Mention("r-1-1"); });
  site.PassTime(1);
  site.Post("hanako", [&] { Mention("r-2-1"), Mention("p-1-1-1"), Mention("b-1-1"); });
  site.SetTime({2024, 5, 1, 9, 0});
  site.Get("taro", [] {
    ReadNotifySpool();
    // Zero means no limit of days, and INT32_MAX must not overflow when it is turned into a date.
    for (const auto& [days, count] : {std::pair{0, 2}, {1, 1}, {2, 2}, {INT32_MAX, 2}}) {
      EXPECT_EQ(CountNotifications(NotificationCheck::kNone, days), count) << days;
    }
  });
}

TEST_F(Notifications, AreTrimmedToAThousandWhenTheyAreCounted) {
  // Three mentions and 999 later ones make 1002, so the two oldest go and r-3-1 becomes the head.
  // Different comment numbers keep the mentions of b-1-1 apart.
  site.Post("hanako", [&] { Mention("r-1-1"), Mention("r-2-1"), Mention("r-3-1"); });
  ReadSpool();
  site.PassTime(1);
  site.Post("hanako", [&] {
    for (uint32_t comment = 1; comment <= 999; ++comment) Mention("b-1-1", comment);
  });
  site.Post("taro", [] {
    // Reading ten times keeps the result from depending on how much one call takes in.
    for (int i = 0; i < 10; ++i) ReadNotifySpool();
    EXPECT_EQ(CountNotifications(NotificationCheck::kNone, 0), 1000);
    EXPECT_EQ(GetNotificationList().GetCount(), 1000);
    EXPECT_EQ(TextOf(GetNotificationList().GetHead(), "Key"), "r-3-1");
    EXPECT_FALSE(HasNotification("Report", 2));
  });
}

TEST_F(Notifications, ValidatingClosesOnlyTheStoresThatItHasOpened) {
  notify::GetRow(Application::kReport).is_valid = [](HObject&) {
    return GetCurrentSystem().GetObject("Report") != nullptr;
  };
  notify::GetRow(Application::kForum).is_valid = [](HObject&) {
    return GetCurrentSystem().GetObject("Forum") != nullptr;
  };
  site.Post("hanako", [&] { Mention("r-1-1"), Mention("b-1-1"); });
  site.Get("taro", [] {
    ReadNotifySpool();
    HSystem& system = GetCurrentSystem();
    // Forum is open before the count and must stay open for the rest of the request. Report is
    // opened by its check and closed again.
    system.GetObject("Forum");
    EXPECT_EQ(CountNotifications(NotificationCheck::kValidate, 0), 2);
    EXPECT_TRUE(system.GetDatabase("Forum")->IsOpen());
    EXPECT_FALSE(system.GetDatabase("Report")->IsOpen());
  });
  site.Post("taro", [] {
    // Report is now open with a change that is not yet stored. Closing it during the count would
    // lose what the next request looks for.
    GetCurrentSystem().GetObject("Report")->SetProperty("Changed", 1);
    CountNotifications(NotificationCheck::kValidate, 0);
  });
  site.Get("taro",
           [] { EXPECT_EQ(TextOf(GetCurrentSystem().GetObject("Report"), "Changed"), "1"); });
}

TEST_F(Notifications, JoinAnApplicationsOwnNewsOnTheTopPage) {
  class Reports : public HTopPageList {
    std::vector<notify::News> CollectNews() override {
      std::vector<notify::News> news = notify::ListMentionNews(Application::kReport, "RID");
      news.insert(news.end(),
                  {{.id = 4, .time = 1}, {.id = 1, .time = 2}, {.id = 5, .time = INT32_MAX}});
      return news;
    }
    HObject* MakeRow(const notify::News& news) override { return MakeIdRow("RID", news); }
  };
  notify::GetRow(Application::kReport).is_valid = [](HObject& entry) {
    return TextOf(&entry, "RID") != "2";
  };
  site.Post("hanako", [&] { Mention("r-1-1"), Mention("r-1-2"), Mention("r-2-1"); });
  site.Get("taro", [] {
    ReadNotifySpool();
    Reports reports;
    // Item 1 has two mentions and news of its own at time 2, yet gets one row. Its mentions date
    // from 2024, which puts it between 5 at INT32_MAX and 4 at time 1. The check keeps item 2 off
    // the page but not out of the list.
    EXPECT_THAT(Walk(&reports, "RID"), ElementsAre("5", "1", "4"));
    EXPECT_THAT(Walk(&reports, "Mention"), ElementsAre("", "1", ""));
    EXPECT_TRUE(reports.GetByOID(4));
    reports.SetProperty("Rows", 2);
    EXPECT_EQ(TextOf(&reports, "Count"), "2");
    EXPECT_EQ(GetNotificationList().GetCount(), 3);

    HLastMessage row(*GetUsersObject(), GetCurrentLoginUser()->GetOID());
    EXPECT_EQ(TextOf(&row, "Name"), "taro");
    EXPECT_FALSE(HLastMessage().GetElement());
  });
}

TEST(MentionInputHistory, KeepsTheLatestFiftyUsersWhoExist) {
  Texts accounts;
  for (int i = 0; i < 60; ++i) accounts.push_back("user" + std::to_string(i));
  const Installation site(ListUsers(accounts));
  std::vector<uint32_t> users;
  for (const std::string& account : accounts) users.push_back(site.GetUserId(account));
  site.Post("user0", [&] {
    // Of the sixty, the first fifty are kept. User 7 then moves to the front instead of standing
    // there twice, and 99999 is left out because there is no such user. The rotation below does
    // the same to the expected list.
    AddMentionInputHistory(users);
    AddMentionInputHistory(std::vector{users[7], 99999u});
    users.resize(50);
    std::rotate(users.begin(), users.begin() + 7, users.begin() + 8);
    EXPECT_EQ(ListIds(GetMentionObject().GetObject("InputHistory")), users);
  });
}

HContainerList& GetReplies() {
  return GetOrCreateChild<HContainerList>(GetOrCreateChild(GetPrivateAlertRoot(), "SimpleReply"),
                                          "Notifications");
}

TEST_F(SimpleReplies, TellTheirItemAndTheLatestThreeUsers) {
  // The latest user is given last and shown first: {1, 2, 3, 4} becomes UID1=4, UID2=3, UID3=2,
  // and a place without a user is 0. The key c-3-4 lacks its third number and gets no application.
  const std::tuple<const char*, std::vector<uint32_t>, std::string> cases[] = {
      {"b-5",
       {1},
       "Application=Bulletin BID=5 Count=1 UID1=1 UID2=0 FID=9 SimpleReplyName=いいね！"},
      {"c-3-4-6", {1, 2}, "Application=Divuzizod DID=3 RID=4 FNUM=6 UID1=2 UID2=1 UID3=0"},
      {"c-3-4", {1}, "Type=c Application= DID="},
      {"m-2-9", {1, 2, 3, 4}, "Application=Message DBID=2 DID=9 Count=4 UID1=4 UID2=3 UID3=2"},
      {"p-1-2", {1}, "Application=Project pPID=1 pBID=2"},
      {"r-12-3", {1}, "Application=Report rRID=12 FNUM="},
      {"s-12", {1}, "Application=Schedule sEID=12 FNUM="},
      {"s-12-3", {1}, "sEID=12 FNUM=3"},
  };
  for (const auto& [key, users, properties] : cases) {
    const SimpleReplyAlert reply{
        .item_key = key, .item_id = 9, .users = users, .owner = taro, .label = "いいね！"};
    // The owner's reply to his own item writes nothing to the spool. Unlike the notifications,
    // replies have their newest at the head.
    site.Post("taro", [&] { PostSimpleReplyAlert(reply); });
    EXPECT_THAT(ListSpool(), IsEmpty());
    site.Post("hanako", [&] { PostSimpleReplyAlert(reply); });
    site.Get("taro", [&] {
      ReadNotifySpool();
      EXPECT_EQ(Describe(GetReplies().GetHead(), properties), properties);
    });
  }
}

TEST_F(SimpleReplies, OfTheLastDayAllStayAndOlderOnesUpToNinetyNine) {
  const auto react_and_count = [&](uint32_t first, uint32_t last) {
    site.Post("hanako", [&] {
      for (uint32_t id = first; id <= last; ++id) {
        PostSimpleReplyAlert({.item_key = "r-1", .item_id = id, .users = {1}, .owner = taro});
      }
    });
    return site.Get("taro", [] { return ReadNotifySpool(), GetReplies().GetCount(); });
  };
  EXPECT_EQ(react_and_count(1, 100), 100);
  // At 86399 seconds the first hundred are still within the day, so all 120 stay. One second later
  // they are old: the 21 younger replies remain and 78 older ones fill the list up to 99.
  site.PassTime(kSecondsPerDay - 1);
  EXPECT_EQ(react_and_count(101, 120), 120);
  site.PassTime(1);
  EXPECT_EQ(react_and_count(121, 121), 99);
  const auto count_new = [] {
    return GetPrivateAlertRoot().GetObject("SimpleReply")->GetProperty("NumOfNew").GetLong();
  };
  EXPECT_EQ(site.Get("taro", count_new), 99);
}

}  // namespace
