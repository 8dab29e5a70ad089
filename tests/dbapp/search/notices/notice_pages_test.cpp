/*
 * Drives the notice pages as the phone user taro, while boss posts the changes that raise alerts.
 * A post leaves its alerts waiting, and a page that taro opens takes them in and shows, counts or
 * clears them. The tests follow this from the start page p=i to the list p=db/notices and its
 * clear button. The last one runs the reminder job as a program of its own and reads the outcome
 * on the same list.
 */
#include "dbapp/schema/records/record_removal.h"
#include "support/phone.h"
#include "support/program.h"
#include "watched_library.h"

namespace {

using testing::ElementsAre;

class NoticePages : public WatchedLibrary {
 protected:
  NoticePages() { phone_.LogIn("taro"); }

  // Boss enters a desk and a lamp, and deletes the lamp.
  void TellOfTwoRecords() {
    site_.Post("boss", [&] {
      for (const Type type : {Type::kAdded, Type::kDeleted}) {
        AddRule({.type = type,
                 .notice_recipients = {taro_},
                 .notice_subject = HString::Formatted("%%%luF", title_)});
      }
      for (const char* title : {"desk", "lamp"})
        NotifyRecordAdded({.library = library_, .record = AddRecord(title)});
    });
    site_.PassTime(10);
    site_.Post("boss", [&] {
      // Records are numbered in the order they were added, so 2 is the lamp. It is really gone
      // before the alert is sent, which leaves a notice with no record to lead to.
      dbapp::RemoveRecord(Root(), dbapp::GetRecord(Root(), 2));
      NotifyRecordDeleted({.library = library_, .record = 2, .creation_time = notify::GetNow()});
    });
  }

  Phone phone_{site_};
};

TEST_F(NoticePages, TheNoticeOfADeletedRecordLeadsNowhereAndIsClearedByAButton) {
  TellOfTwoRecords();
  EXPECT_TRUE(phone_.Get("p=i").Shows("2件"));
  const Answer list = phone_.Get("p=db/notices");
  EXPECT_TRUE(list.Shows("desk - Orders"));
  // The lamp's notice is still in the count of 2 above, yet the page may link to the desk alone.
  EXPECT_TRUE(list.Shows("RID=1"));
  EXPECT_FALSE(list.Shows("RID=2"));

  // Item joins the library and the record, so in library 7 it would be c-7-2. The desk's notice
  // has to outlive this.
  EXPECT_EQ(phone_.Post("p=db/notices&Clear=1&Item=c-" + std::to_string(library_) + "-2").error, 0);
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1"));
  EXPECT_TRUE(phone_.Get("p=i").Shows("1件"));
}

// Whoever follows the link in a mail has not passed the start page, so his alerts still wait.
TEST_F(NoticePages, WhatIsOpenedOrClearedIsNotAnnouncedByAMentionThatStillWaited) {
  const std::string library = std::to_string(library_);
  site_.Post("boss", [&] {
    AddRule({.type = Type::kAdded, .notice_recipients = {taro_}, .mention_recipients = {taro_}});
  });
  const auto add_record = [&] { NotifyRecordAdded({.library = library_, .record = AddRecord()}); };

  site_.Post("boss", add_record);
  EXPECT_EQ(phone_.Get("p=db/record&DID=" + library + "&RID=1").error, 0);
  EXPECT_THAT(ReadMentions("taro", {"RID"}), ElementsAre());

  // What an import tells of is the library as a whole, so here opening the list of records is what
  // uses up the mention.
  site_.Post("boss", [&] { NotifyCsvImport(library_, 3); });
  EXPECT_EQ(phone_.Get("p=db/list&DID=" + library).error, 0);
  EXPECT_THAT(ReadMentions("taro", {"RID"}), ElementsAre());

  site_.Post("boss", add_record);
  EXPECT_TRUE(phone_.Get("p=db/notices").Shows("RID=2"));
  EXPECT_EQ(phone_.Post("p=db/notices&Clear=1&Item=c-" + library + "-2").error, 0);
  EXPECT_THAT(ReadMentions("taro", {"RID"}), ElementsAre());
}

TEST_F(NoticePages, ThoseOfADeletedLibraryAreNeitherListedNorCountedFromThenOn) {
  TellOfTwoRecords();
  EXPECT_TRUE(phone_.Get("p=i").Shows("db/notices"));
  site_.Post("boss",
             [&] { GetOrCreateChild<HTarget>(GetLibrary(library_), HDBDatabase::kDeleteInfo); });
  EXPECT_TRUE(phone_.Get("p=db/notices").Shows("未読の通知はありません"));
  EXPECT_FALSE(phone_.Get("p=i").Shows("db/notices"));
}

TEST_F(NoticePages, OnlyTheHourlyJobSendsReminders) {
  site_.Post("boss", [&] {
    AddRecord();
    AddRule({.type = Type::kReminder, .field = "MTime", .notice_recipients = {taro_}});
    RegisterRemindDatabase(GetLibrary(library_));
  });
  site_.WritePage("remind", "% Command.DB.Remind()\n");
  // Called from an ordinary page the command ends in an error and posts nothing, although the rule
  // and the registration are in place.
  EXPECT_EQ(phone_.Get("p=remind").error, 10104);
  EXPECT_EQ(CountAlerts(), 0u);

  RunningProgram({GetProgram("mobigate"), "-x", "static", "p=hourly/library_reminders"},
                 {{"X_TARVEX_PLEXON_USER_DIR", site_.GetPath()}}, "")
      .Wait();
  // The rule names no number of days, so its standard text speaks of 0 days before.
  EXPECT_TRUE(phone_.Get("p=db/notices").Shows("更新日時の0日前です"));
}

}  // namespace
