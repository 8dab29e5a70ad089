/*
 * Drives alert files through their whole life: a request by one user posts them into the
 * recipients' spool folders, and a reading by a recipient passes them to the handlers that the
 * rows of the applications hold. The tests put their own handlers into those rows. These collect
 * what they get in page state, so it has to be looked at within the request that did the reading.
 * Files are put in place and removed only after the commit, which is why the later tests fail,
 * kill or obstruct a request at chosen points and then let another one carry on.
 */
#include "apps/notify/alerts/spool.h"

#include <filesystem>

#include "apps/notify/alerts/alert_manager.h"
#include "apps/notify/alerts/private_alerts.h"
#include "apps/notify/notifications/simple_replies.h"
#include "apps/notify/office.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/logs/log.h"
#include "foundation/page_state.h"
#include "platform/clock.h"
#include "server/arguments.h"
#include "support/processes.h"
#include "system/data_system.h"
#include "system/personal_logic.h"

namespace {

using enum AlertEvent;
using notify::Application;
using testing::ElementsAre;
using testing::IsEmpty;

using Spool = Office;

// Stamps the alert with whoever is acting, so callers build it inside a request. A test that needs
// other times changes them afterwards.
HInternalAlertData MakeAlert(const char* application, const HValue& key, uint32_t id) {
  HInternalAlertData alert;
  alert.app_name = application;
  alert.db_key = key;
  alert.SetItemID(id);
  alert.StampWithActingUser();
  return alert;
}

// A failed assertion leaves only this helper, not the test that called it; the test goes on with
// the file missing.
void Post(AlertEvent event, const HInternalAlertData& alert, uint32_t user) {
  ASSERT_TRUE(WriteAlertSpoolFile(event, AlertSubtype::kNone, alert, std::vector{user}));
}

// Handlers that note what they get, as "slot key", for the request to look at.
template <char kSlot>
bool Note(const HInternalAlertData& alert, HProperties&) {
  // The braces make a string of two characters, so slot c and item 5 without a key give "c 5".
  // Returning true tells the reader that the alert is dealt with; after false it would be kept as
  // a private alert.
  GetPageState<Texts>().push_back(std::string{kSlot, ' '} + alert.GetKey().GetText());
  return true;
}

void NoteAlerts() {
  for (const Application each :
       {Application::kMessage, Application::kSchedule, Application::kLibrary}) {
    // The handlers are assigned by position, so their order has to match the members of the spool
    // entry. The whole entry is replaced: a test that wants a special create handler must set it
    // after this call, and calling this again takes it away.
    notify::GetRow(each).spool = {Note<'c'>, Note<'m'>, Note<'d'>, Note<'a'>,
                                  Note<'x'>, Note<'t'>, Note<'b'>, Note<'r'>};
  }
}

Texts ReadAndTell(const Installation& site, const char* application = "") {
  // The lambda's return type is deduced without the reference, so the texts are copied out while
  // the page state still exists.
  return site.Get("taro", [application] {
    ReadNotifySpool(application);
    return GetPageState<Texts>();
  });
}

// Cases that share a code also share a file name: modify and follow both write the "m" file, so
// the later case replaces the earlier one's file. The first line inside the file is what tells
// them apart.
TEST_F(Spool, EveryEventIsReadBackAsItWasPostedWithBlanksForLineBreaks) {
  using enum AlertSubtype;
  const struct {
    int32_t event;
    AlertSubtype subtype;
    std::string code;
    std::string name;
  } cases[] = {
      {0, kNone, "c", "create"},
      {1, kNone, "m", "modify"},
      {1, kFollow, "m", "follow"},
      {2, kNone, "d", "delete"},
      {3, kAdd, "a", "add"},
      {3, kOut, "a", "out"},
      {4, kNone, "ee", "event_entry"},
      {5, kNone, "em", "event_modify"},
      {5, kFollow, "em", "event_follow"},
      {6, kNone, "ex", "event_fix"},
      {7, kNone, "ed", "event_delete"},
      {8, kNone, "et", "event_terminate"},
      {9, kNone, "ra", "add"},
      {10, kNone, "rm", "modify"},
      {11, kNone, "rd", "delete"},
      {12, kAdd, "rb", "add"},
      {12, kModify, "rb", "modify"},
      {12, kNone, "rb", "delete"},
      {13, kNone, "rf", "follow"},
      {14, kNone, "sa", "add"},
      {15, kNone, "sd", "delete"},
      {16, kNone, "ta", "add"},
      {17, kNone, "td", "delete"},
      {18, kNone, "rr", "remind"},
  };
  HInternalAlertData alert;
  alert.app_name = "予定";
  alert.db_type = "種\n類";
  alert.db_key = "a/b:c";
  // Larger than a signed 32-bit number can hold (2147483647), so an ID that went through one would
  // come back wrong.
  alert.SetItemID(4'000'000'000);
  alert.creator = {7, "山田\r\n太郎"};
  alert.creation_time = 1000;
  alert.modifier = {8, "佐藤\r花子"};
  alert.modification_time = 2000;
  alert.subject = "件\n名";
  alert.data = "本\n\n文";
  alert.file_count = 3;
  alert.delay = -4;
  alert.url = "リ\nンク";
  alert.lines = {"一\n行", "", "三行"};
  // A break of any kind becomes one blank, so "\r\n" gives one and "\n\n" gives two. The empty
  // second entry of the lines still takes a line of its own, which keeps the following ones in
  // place.
  const std::string fields =
      "\n予定\n種 類\na/b:c\n4000000000\n7\n山田 太郎\n1000\n8\n佐藤 花子\n2000\n件 名\n本  "
      "文\n3\n-4\n"
      "リ ンク\n一 行\n\n三行\n";

  for (const auto& [event, subtype, code, name] : cases) {
    SCOPED_TRACE(code + " " + name);
    site.Post("hanako", [&] {
      // The recipient is named twice and still ends up with one file.
      EXPECT_TRUE(WriteAlertSpoolFile(AlertEvent{event}, subtype, alert, std::vector{taro, taro}));
    });
    // The slash and the colon of the key "a/b:c" become hyphens in the file name, while the key
    // inside the file stays as it is.
    const std::string file = GetSpoolFolder() + code + "-予定-a-b-c-4000000000.msg";
    EXPECT_EQ(site.Read(file), "# coding: utf-8\n" + name + fields);

    HInternalAlertData read;
    ASSERT_TRUE(read.Read(site.GetPath() + file));
    EXPECT_TRUE(read.IsValid());
    // The coding line belongs to the file only and is not part of the formatted alert.
    EXPECT_EQ(read.Format(), name + fields);
    EXPECT_EQ(read.modifier.name, "佐藤 花子");
    // Lines count from 0 with the event name, so the alert's own lines begin at 16, after the url
    // at 15. Asking past the last one, 18, gives an empty text.
    EXPECT_EQ(read.GetLine(16), "一 行");
    EXPECT_EQ(read.GetLine(18), alert.GetLine(18));
    EXPECT_EQ(read.GetLine(19), "");
  }
}

// The same alert is given in Shift-JIS without a coding line, then in UTF-8 with three spellings
// of that line. A missing blank, a byte order mark and the "-*-" form are accepted, but "utf-8x"
// does not count as UTF-8, so the subject is not recovered.
TEST(AlertFile, IsShiftJisUnlessItsFirstLineSaysOtherwise) {
  const std::string fields = "create\r\nMessage\r\n\r\n\r\n1\r\n2\r\nx\r\n9\r\n2\r\nx\r\n9\r\n";
  const std::string rest = "\r\n\r\n0\r\n0\r\n\r\n";
  const std::pair<std::string, bool> cases[] = {
      {fields + "\x8C\x8F\x96\xBC" + rest, true},
      {"#coding: utf-8\n" + fields + "件名" + rest, true},
      {"\xEF\xBB\xBF# -*- coding: utf-8 -*-\r\n" + fields + "件名" + rest, true},
      {"# coding: utf-8x\n" + fields + "件名" + rest, false},
  };
  for (const auto& [bytes, is_read] : cases) {
    HInternalAlertData alert;
    alert.ReadBytes(bytes);
    EXPECT_EQ(alert.subject == "件名" && alert.IsValid(), is_read) << bytes;
  }
}

TEST_F(Spool, RefusesWhatNamesNoItemOrNobody) {
  site.Post("hanako", [&] {
    const auto post = [](int32_t event, const HInternalAlertData& alert, std::vector<uint32_t> to) {
      return WriteAlertSpoolFile(AlertEvent{event}, AlertSubtype::kNone, alert, to);
    };
    // Event 19 is one past the last event in the table above, 18.
    EXPECT_FALSE(post(19, MakeAlert("Message", 1, 2), {taro}));
    EXPECT_FALSE(post(0, MakeAlert("Message", 1, 2), {}));
    EXPECT_FALSE(post(0, MakeAlert("", 1, 2), {taro}));
    EXPECT_FALSE(post(0, HInternalAlertData(), {taro}));
  });
  EXPECT_THAT(ListSpool(), IsEmpty());
  // A job names no user whose spool could be read, and the reading reports that as an error
  // instead of finding nothing.
  EXPECT_EQ(ErrorOf([&] { site.Job([] { ReadNotifySpool(); }); }), 10102);
}

// Everything is posted in an order that differs from the expected one, so the result can't come
// from the order of posting.
TEST_F(Spool, HandsFilesToTheirHandlersInTheOrderOfEventsAndLibraryByLibrary) {
  NoteAlerts();
  site.Post("hanako", [&] {
    for (const AlertEvent event :
         {kMessageDeleted, kMessageModified, kMessageReceiversChanged, kMessageCreated}) {
      Post(event, MakeAlert("Message", {}, 5), taro);
    }
    for (const AlertEvent event :
         {kEventTerminated, kEventDeleted, kEventFixed, kEventModified, kEventEntered}) {
      Post(event, MakeAlert("Calendar", {}, 6), taro);
    }
    for (const AlertEvent event : {kRecordReminded, kRecordCommented, kLibraryChanged}) {
      Post(event, MakeAlert("Library", 8, 1), taro);
    }
    Post(kRecordAdded, MakeAlert("Library", 9, 1), taro);
    Post(kRecordDeleted, MakeAlert("Library", 9, 1), taro);
    Post(kRecordModified, MakeAlert("Library", 8, 2), taro);
  });
  // The application is matched without regard to case, and the files of the others stay for the
  // next reading.
  EXPECT_THAT(ReadAndTell(site, "message"), ElementsAre("c 5", "a 5", "m 5", "d 5"));
  // Library 9 is finished before library 8 begins, though 8 was posted first. A change of the
  // library itself arrives in the same slot as a modified record: "m 8-1" is the library's, "m
  // 8-2" the record's.
  EXPECT_THAT(ReadAndTell(site), ElementsAre("c 6", "m 6", "x 6", "d 6", "t 6", "c 9-1", "d 9-1",
                                             "m 8-2", "b 8-1", "m 8-1", "r 8-1"));
  EXPECT_THAT(ListSpool(), IsEmpty());
}

TEST_F(Spool, AReadingThatHasNoTimeForAllTakesTheOldestAndSaysThatThereIsMore) {
  NoteAlerts();
  site.Post("hanako", [&] {
    for (int32_t id = 1; id <= 250; ++id) {
      HInternalAlertData alert = MakeAlert("Message", {}, id);
      // Makes the highest ID the oldest, so that order of age is the reverse of the order of
      // posting.
      alert.modification_time -= id;
      Post(kMessageCreated, alert, taro);
    }
  });
  notify::GetRow(Application::kMessage).spool.create = [](const HInternalAlertData& alert,
                                                          HProperties& properties) {
    // Item 250 is the oldest and comes first, so the time is used up at the very first alert. The
    // reading still hands out 100 before it stops, hence it doesn't stop between single files.
    if (alert.GetItemID() == 250) platform::Sleep(1100);
    return Note<'c'>(alert, properties);
  };
  site.Get("taro", [] {
    EXPECT_TRUE(ReadNotifySpool());
    // A reference, so it also shows what the second reading adds. The first gives items 250 down
    // to 151; the set of 250 different texts then proves that the rest came too.
    const Texts& handled = GetPageState<Texts>();
    ASSERT_EQ(handled.size(), 100u);
    for (size_t i = 0; i < 100; ++i) EXPECT_EQ(handled[i], "c " + std::to_string(250 - i));
    EXPECT_FALSE(ReadNotifySpool());
    EXPECT_EQ(std::set(handled.begin(), handled.end()).size(), 250u);
  });
  EXPECT_THAT(ListSpool(), IsEmpty());
}

TEST_F(Spool, RemovesInvalidFilesUnreadAndLeavesThoseOfOthersAlone) {
  NoteAlerts();
  site.Post("hanako", [&] {
    HInternalAlertData timeless = MakeAlert("Message", {}, 1);
    // An alert without a creation time is invalid, and the reader removes its file without calling
    // a handler.
    timeless.creation_time = 0;
    Post(kMessageCreated, timeless, taro);

    HExternalAddAlertData outside;
    outside.item_id = "a/1";
    outside.app_name = "Shop";
    outside.creation_time = 9;
    outside.subject = "two\nlines";
    // Refused for want of a url; the same alert is accepted once it has one.
    EXPECT_FALSE(WriteExternalNotifyAddSpool(outside, std::vector{taro}));
    outside.url = "https://shop.example/";
    EXPECT_TRUE(WriteExternalNotifyAddSpool(outside, std::vector{taro}));
    EXPECT_TRUE(WriteExternalNotifyDeleteSpool("a/1", "Shop", 10, std::vector{taro}));
  });
  // Breaks off after the creation time, with no modifier or anything that should follow, and is
  // removed like the timeless one.
  site.Write(GetSpoolFolder() + "c-Message-2.msg", "create\nMessage\n\n\n2\n1\nx\n9\n");

  EXPECT_THAT(ReadAndTell(site), IsEmpty());
  EXPECT_THAT(ListSpool(), ElementsAre("NA-Shop-a-1.msg", "ND-Shop-a-1.msg"));
  EXPECT_EQ(
      site.Read(GetSpoolFolder() + "NA-Shop-a-1.msg"),
      "# coding: utf-8\nnotify_add\na/1\nShop\n0\n0\ntwo lines\n\n\n9\nhttps://shop.example/\n");
  EXPECT_EQ(site.Read(GetSpoolFolder() + "ND-Shop-a-1.msg"),
            "# coding: utf-8\nnotify_del\na/1\nShop\n10\n");

  // Removes the folder together with the two external files that are still in it.
  site.Post("hanako", [&] { AddAlertDirectoryToRemove(taro); });
  EXPECT_FALSE(std::filesystem::exists(site.GetPath() + GetSpoolFolder()));
}

TEST_F(Spool, WhatNoHandlerTakesIsKeptAsAPrivateAlertUntilItsItemEnds) {
  // Alerts named "Calendar" go to the row of the schedule. The handler declines, but the
  // properties it has set are kept with the private alert.
  notify::GetRow(Application::kSchedule).spool.create = [](auto&, HProperties& properties) {
    properties.SetValue("Left", "by the handler");
    return false;
  };
  const auto post_and_find = [&](AlertEvent event) {
    site.Post("hanako", [&] { Post(event, MakeAlert("Calendar", 3, 4), taro); });
    ReadSpool();
    return site.Get("taro", [] {
      HObject* alert = FindPrivateAlert("Calendar", 3, 4);
      return alert ? TextOf(alert, "Left") : "gone";
    });
  };
  // Each round enters the event anew, so each of the three endings has an alert to take away.
  for (const AlertEvent end : {kEventDeleted, kEventFixed, kEventTerminated}) {
    EXPECT_EQ(post_and_find(kEventEntered), "by the handler");
    EXPECT_EQ(post_and_find(end), "gone");
  }
}

TEST_F(Spool, AnAlertThatFailsKeepsOnlyThoseOfItsItemBackAndComesAgainAfterAnHour) {
  const auto post = [&](uint32_t id) {
    site.Post("hanako", [&] { Post(kMessageCreated, MakeAlert("Message", {}, id), taro); });
  };
  const auto remove = [&](uint32_t id) {
    site.Post("hanako", [&] { Post(kMessageDeleted, MakeAlert("Message", {}, id), taro); });
  };
  for (const uint32_t id : {1, 2, 3}) post(id);
  remove(2);
  notify::GetRow(Application::kMessage).spool.create = [](const HInternalAlertData& alert,
                                                          HProperties& properties) {
    // The two errors are treated differently. Item 2, which was busy, is tried again at the next
    // reading; item 1 is put off for an hour. In both cases a later deletion of the same item has
    // to wait, or it would overtake the creation.
    if (alert.GetKey() == "1") throw HServerException(kErrorCannotOpenStore);
    if (alert.GetKey() == "2") throw HServerException(kErrorBusy);
    return Note<'c'>(alert, properties);
  };
  EXPECT_THAT(ReadAndTell(site), ElementsAre("c 3"));
  NoteAlerts();
  EXPECT_THAT(ReadAndTell(site), ElementsAre("c 2", "d 2"));
  remove(1);
  // The deletion of item 1 is new and would succeed, but its creation is still put off.
  EXPECT_THAT(ReadAndTell(site), IsEmpty());
  // As an hour makes it.
  for (const auto& file :
       std::filesystem::directory_iterator(site.GetPath() + "/" + GetSpoolFolder())) {
    if (!file.path().filename().string().starts_with("c-")) continue;
    const auto changed = last_write_time(file.path());
    // The delay is kept as a file time that lies an hour ahead; the check leaves a minute for the
    // test's own running time. Setting it back by an hour makes the file due.
    EXPECT_GT(changed, std::filesystem::file_time_type::clock::now() + std::chrono::minutes(59));
    last_write_time(file.path(), changed - std::chrono::hours(1));
  }
  EXPECT_THAT(ReadAndTell(site), ElementsAre("c 1", "d 1"));
  EXPECT_THAT(ListSpool(), IsEmpty());
}

TEST_F(Spool, WorkThatFailsPostsNothingAndConsumesNothing) {
  // Runs the work twice without letting it take effect: once ended by an exception, once dropped
  // by closing the stores before the request ends normally.
  const auto fail_after = [&](const char* user, const std::function<void()>& work) {
    EXPECT_EQ(ErrorOf([&] { site.Post(user, [&] { work(), throw HServerException(10201); }); }),
              10201);
    // A job drops one piece of its work, and commits the next.
    site.Post(user, [&] { work(), HQXDataSystem::GetInstance().CloseStores(); });
  };
  fail_after("hanako", [&] { Mention("r-1-1"); });
  EXPECT_THAT(ListSpool(), IsEmpty());

  site.Post("hanako", [&] { Mention("r-2-1"); });
  fail_after("taro", [] { ReadNotifySpool(); });
  EXPECT_THAT(ListNotified("Key"), IsEmpty());
  ReadSpool();
  EXPECT_THAT(ListNotified("Key"), ElementsAre("r-2-1"));
}

TEST_F(Spool, TakesNothingWhileThePersonalStoreCanOnlyBeRead) {
  site.Post("hanako", [&] { Mention("r-1-1"); });
  site.Get("taro", [] {
    // Touching the personal root first opens that store for reading only. Taking a file now would
    // lose its alert, as nothing could be saved.
    HPersonalLogic::GetPersonalRoot();
    ReadNotifySpool();
  });
  EXPECT_EQ(ListSpool().size(), 1u);
}

TEST_F(Spool, AFileThatIsReplacedAfterItWasReadStaysForTheNextReading) {
  const std::string file = GetSpoolFolder() + "ta-Mention-r-1-1-0.msg";
  site.Post("hanako", [&] { Mention("r-1-1", 0, "second"); });
  // Both mentions have the same key and so the same file. The text of the second is saved here to
  // be put back later as the replacement.
  const std::string second = site.Read(file);
  site.Post("hanako", [&] { Mention("r-1-1", 0, "first"); });

  site.Get("taro", [&] {
    ReadNotifySpool();
    // Happens before the request ends, thus before the files it has read are removed. The removal
    // has to notice that this is no longer the file that was read.
    site.Write(file, second);
  });
  EXPECT_THAT(ListNotified("Data"), ElementsAre("first"));
  ReadSpool();
  EXPECT_THAT(ListNotified("Data"), ElementsAre("second"));
}

TEST_F(Spool, ARecipientWhoseFileCannotBeWrittenIsLoggedAndTheOthersGetTheirs) {
  const uint32_t jiro = site.GetUserId("jiro");
  const std::string folder = site.GetPath() + "xn5/data/notify/" + std::to_string(jiro);
  const auto post = [&] {
    WriteAlertSpoolFile(kMessageCreated, AlertSubtype::kNone, MakeAlert("Message", {}, 1),
                        std::vector{jiro, taro});
  };
  // A directory with something in it stands where jiro's file should go, so no file can take that
  // name. He is first in the list, which shows that taro's turn still comes.
  std::filesystem::create_directories(folder + "/c-Message-1.msg/in the way");
  site.Post("hanako", [&] { LogSetFile(kLogError, (site.GetPath() + "errors").c_str()), post(); });
  LogChannelClose(kLogError);
  EXPECT_THAT(site.Read("errors"),
              testing::HasSubstr("c-Message-1.msg for user " + std::to_string(jiro)));
  EXPECT_THAT(ListSpool(), ElementsAre("c-Message-1.msg"));

  std::filesystem::remove_all(folder);
  // Now the folder itself can't be made, because a plain file has its name. Unlike a single file
  // that fails, this ends the request with an error that names the folder.
  site.Write("xn5/data/notify/" + std::to_string(jiro), "no folder");
  site.Post("hanako", [&] {
    EXPECT_EQ(ErrorOf(post), 14004);
    EXPECT_EQ(HCGIArgs::GetInstance().GetValue("FailedToCreateName"),
              HValue(HString(folder + "/")));
  });
}

TEST_F(Spool, WhatAKilledRequestHasPostedReachesEveryRecipientWhoseFileCanBeWritten) {
  const uint32_t jiro = site.GetUserId("jiro");
  std::filesystem::create_directories(site.GetPath() + "xn5/data/notify/" + std::to_string(jiro) +
                                      "/c-Message-1.msg/in the way");
  // The request dies after its commit and before any file is put in place. The next request,
  // though empty, finishes those steps, and jiro's obstacle doesn't keep taro from his file.
  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeFileSteps, 1, [&] {
    site.Post("hanako", [&] {
      WriteAlertSpoolFile(kMessageCreated, AlertSubtype::kNone, MakeAlert("Message", {}, 1),
                          std::vector{jiro, taro});
      GetPrivateAlertRoot().SetProperty("Here", 1);
    });
  }));
  EXPECT_THAT(ListSpool(), IsEmpty());
  site.Get("hanako", [] {});
  EXPECT_THAT(ListSpool(), ElementsAre("c-Message-1.msg"));
}

// Else a message that he has deleted meanwhile would come back.
TEST_F(Spool, WhoHasReadAnAlertDoesNotGetItAgainWhenOthersGetItLate) {
  const std::string folder = "xn5/data/notify/" + std::to_string(site.GetUserId("jiro"));
  const std::string obstacle = site.GetPath() + folder + "/c-Message-1.msg/in the way";
  NoteAlerts();
  std::filesystem::create_directories(obstacle);
  site.Post("hanako", [&] {
    WriteAlertSpoolFile(kMessageCreated, AlertSubtype::kNone, MakeAlert("Message", {}, 1),
                        std::vector{taro, site.GetUserId("jiro")});
    GetPrivateAlertRoot().SetProperty("Here", 1);
  });
  EXPECT_THAT(ReadAndTell(site), ElementsAre("c 1"));
  // Only jiro's file is still owed. If the step were repeated for both, taro would find the alert
  // again that he has already read.
  site.Post("hanako", [] {});  // tries in vain, and sets it aside
  site.Job([] {});
  EXPECT_THAT(ListSpool(), IsEmpty());

  // Removes the directory that has the file's name, not jiro's folder around it.
  std::filesystem::remove_all(std::filesystem::path(obstacle).parent_path());
  site.Job([] {});
  EXPECT_THAT(site.ListFiles(folder), ElementsAre("c-Message-1.msg"));
  EXPECT_THAT(ListSpool(), IsEmpty());
}

TEST_F(Spool, AReaderThatIsKilledLosesNothingAndDoublesNothing) {
  // Killed before the commit, the reader has saved nothing; killed after it, the alerts are saved
  // but their files remain. Both leave three files, and reading them again must not add a second
  // entry.
  for (const KillPoint point : {KillPoint::kBeforeCommit, KillPoint::kBeforeFileSteps}) {
    site.Post("hanako", [&] {
      Mention("r-1-1");
      Mention("r-2-1");
      PostSimpleReplyAlert({.item_key = "r-1", .users = {1}, .owner = taro});
    });
    ASSERT_TRUE(RunAndKill(point, 1, [&] { ReadSpool(); }));
    EXPECT_EQ(ListSpool().size(), 3u);

    ReadSpool();
    EXPECT_THAT(ListSpool(), IsEmpty());
    EXPECT_THAT(ListNotified("Key"), ElementsAre("r-1-1", "r-2-1"));
    site.Get("taro", [] {
      HObject* replies = GetPrivateAlertRoot().GetObject("SimpleReply");
      EXPECT_THAT(Walk(replies->GetObject("Notifications"), "Key"), ElementsAre("r-1"));
      EXPECT_EQ(TextOf(replies, "NumOfNew"), "1");
    });
  }
}

// Each writer owns some items. It ends with a last mention of the even ones and withdraws the rest.
TEST_F(Spool, TwoPhonesThatReadWhileFilesAreReplacedEndWithTheLastStateOfEveryItem) {
  constexpr int kWriters = 3, kItemsEach = 4, kRounds = 60;
  const auto key_of = [](int item) { return HString::Formatted("r-%d-1", item); };
  const auto write = [&](int writer) {
    for (int round = 1; round <= kRounds; ++round) {
      site.Get("hanako", [&] {
        for (int item = writer * kItemsEach; item < (writer + 1) * kItemsEach; ++item) {
          Mention(key_of(item), 0, HString::Formatted("round %d", round));
          // An item is mentioned and, in every other round, withdrawn within the same request. In
          // round 60 that hits the odd items, so the even ones from 0 to 10 remain.
          if ((item + round) % 2 == 1) PostMentionDeleteAlerts(key_of(item), 0, std::vector{taro});
        }
      });
      site.PassTime(1);
    }
    site.Write("done/" + std::to_string(writer), "");
  };
  ReadSpool();
  // Indexes 0 to 2 write and the other two read. The readers stop when three files are in "done",
  // or after 2000 readings, so a writer that fails can't keep them forever.
  ASSERT_TRUE(RunInParallel(kWriters + 2, [&](int index) {
    if (index < kWriters) return write(index);
    for (int i = 0; i < 2000 && site.ListFiles("done").size() < kWriters; ++i) ReadSpool();
  }));
  // Fetches what was written after the readers had last looked.
  ReadSpool();

  EXPECT_THAT(ListSpool(), IsEmpty());
  EXPECT_THAT(ListNotified("Key"),
              testing::UnorderedElementsAre("r-0-1", "r-2-1", "r-4-1", "r-6-1", "r-8-1", "r-10-1"));
  EXPECT_THAT(ListNotified("Data"), testing::Each("round 60"));
}

}  // namespace
