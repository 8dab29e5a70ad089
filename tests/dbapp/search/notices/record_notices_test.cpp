/*
 * Checks how alerts about records turn into a user's notices and mentions, and what makes these
 * change, move or end. The tests post events as one user, then read the spool as another and
 * compare the entries as lines of text. A long random run compares the notices with a small model
 * kept in the test. The others take single rules: what is left when a comment, a record or a right
 * goes, how mails are taken in, and what a title may reveal.
 */
#include "dbapp/search/notices/record_notices.h"

#include <filesystem>

#include "apps/notify/notifications/counts.h"
#include "apps/notify/notifications/external.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/search/notices/notice_history.h"
#include "dbapp/search/notices/reminders.h"
#include "dbapp/values/comments/comment_editor.h"
#include "objectdb/stores/database.h"
#include "support/random_steps.h"
#include "system/data_system.h"
#include "system/general_system.h"
#include "watched_library.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class RecordNotices : public WatchedLibrary {
 protected:
  // Answers the comment's key.
  uint32_t Mention(const char* writer, uint32_t record, const char* text, const Ids& users) {
    site_.PassTime(10);
    return site_.Post(writer, [&] {
      return AddRecordComment(library_, record, {.text = text, .mentioned = users});
    });
  }
  // Takes in the waiting alerts before counting, in the same request, so events since the last
  // call are included. With kValidate an entry counts only while what it points to still exists
  // and may be read.
  int32_t CountValid(const char* account) const {
    return site_.Post(account, [] {
      ReadNotifySpool();
      return CountLibraryNotifications({.check = NotificationCheck::kValidate});
    });
  }
};

// The model keeps all that has happened to a record. A user's notice is a reminder since his last
// look, or else the latest edit or remaining comment since then.
TEST_F(RecordNotices, AgreeWithAPlainModel) {
  // The strings are compared with the properties of a real notice: type with Type, who with
  // Modifier and text with Data.
  struct Happening {
    int32_t time;
    std::string type, who, text;
  };
  const std::vector<const char*> accounts{"boss", "taro", "hanako"};
  const Ids records{1, 2, 3};
  std::map<uint32_t, std::vector<Happening>> past;
  // A pair that is not yet in the map reads as 0, so for a user who has never looked at a record
  // its whole past counts as unread.
  std::map<std::pair<std::string, uint32_t>, int32_t> last_look;
  site_.Post("boss", [&] {
    for (size_t i = 0; i < records.size(); ++i) AddRecord();
    for (const Type type : {Type::kEdited, Type::kComment, Type::kReminder}) {
      AddRule({.type = type,
               .field = HValue(due_).GetString(),
               .notice_recipients = {staff_},
               .reminder_text = "due"});
    }
  });

  // The second that passes puts the look strictly after what happened before it. The model needs
  // this, because it still counts a happening of the same second as unread.
  const auto look = [&](const char* account, uint32_t record) {
    site_.PassTime(1);
    Open(account, record);
    last_look[{account, record}] = site_.GetTimeStamp();
  };
  // A form leads back to the record's page.
  const auto act = [&](const char* account, uint32_t record, const std::function<void()>& work) {
    site_.PassTime(1);
    site_.Post(account, work);
    // The look also clears the user's own change for him, so the model needs no special case for
    // the author.
    look(account, record);
  };
  const auto expect = [&](const char* account) {
    Texts expected;
    for (const uint32_t record : records) {
      const Happening* told = nullptr;
      for (const Happening& each : past[record]) {
        if (each.time < last_look[{account, record}]) continue;
        // A reminder gives way to a later reminder and to nothing else. With a look at 6, an edit
        // at 5, a reminder at 8 and a comment at 9, the edit is skipped, the reminder is taken and
        // the comment passes it by, so the notice is the reminder.
        if (!told || told->type != "remind" || each.type == "remind") told = &each;
      }
      if (!told) continue;
      // Lines begin with the record's number and are built in the order 1, 2, 3, which is the
      // sorted order that ReadNotices answers in.
      expected.push_back(std::to_string(record) + " " + told->type + " " + told->who +
                         (told->text.empty() ? "" : " " + told->text));
    }
    EXPECT_EQ(ReadNotices(account, {"RNumber", "Type", "Modifier", "Data"}), expected) << account;
  };

  Chance chance;
  const auto edit = [&] {
    const char* account = chance.Pick(accounts);
    const uint32_t record = chance.Pick(records);
    act(account, record, [&] {
      test_library::EditRecord(library_, record, {});
      NotifyRecordEdited({.library = library_, .record = record});
      // Noted inside the request, so that the model has the same time as the alert.
      past[record].push_back({site_.GetTimeStamp(), "modify", account, ""});
    });
  };
  const auto comment = [&] {
    const char* account = chance.Pick(accounts);
    const uint32_t record = chance.Pick(records);
    const std::string text = std::to_string(chance.Below(10000));
    act(account, record, [&] {
      NotifyCommentWritten(
          {.library = library_, .record = record, .comment = AddComment(record, text)});
      past[record].push_back({site_.GetTimeStamp(), "follow", account, text});
    });
  };
  const auto delete_comment = [&] {
    const uint32_t record = chance.Pick(records);
    auto& all = past[record];
    const auto latest = std::find_if(all.rbegin(), all.rend(),
                                     [](const Happening& each) { return each.type == "follow"; });
    // Without a comment there is nothing to delete, and DeleteComment would follow a null head.
    if (latest == all.rend()) return;
    // Turns the reverse iterator into a forward one for the same element. In {modify, follow,
    // remind} latest stands on index 1 and its base() on 2, so one step further is needed to erase
    // index 1. The deletion leaves no happening of its own: the user falls back to what remains.
    all.erase(std::next(latest).base());
    act(chance.Pick(accounts), record, [&] { DeleteComment(record); });
  };
  const auto remind = [&] {
    const uint32_t record = chance.Pick(records);
    // A library's reminders go out once a day, so a day must pass before the next run can send. It
    // also sets this due date apart from those of earlier steps, so that one record alone is due.
    site_.PassTime(notify::kSecondsPerDay);
    site_.Post("boss", [&] {
      // Nothing is told of this edit, so it doesn't enter the model either.
      test_library::EditRecord(library_, record, {{due_, GetCurrentSystem().GetRequestDate()}});
    });
    site_.Job([&] { RunDatabaseReminders(library_); });
    past[record].push_back({site_.GetTimeStamp(), "remind", "運用管理者", "due"});
  };
  chance.TakeSteps(300,
                   {{"edit", 3, edit},
                    {"comment", 5, comment},
                    {"delete a comment", 5, delete_comment},
                    {"remind", 1, remind},
                    {"look", 2, [&] { look(chance.Pick(accounts), chance.Pick(records)); }},
                    {"read the spool", 8, [&] { expect(chance.Pick(accounts)); }}},
                   [] {});
  // The steps compare one user at a time, so the end state is checked for the three of them.
  for (const char* account : accounts) expect(account);
}

TEST_F(RecordNotices, ADeletedMentionGivesWayToAnEarlierOneThatIsUnread) {
  site_.Post("boss", [&] { AddRecord(); });
  Mention("hanako", 1, "first", {taro_});
  const uint32_t second = Mention("boss", 1, "second", {taro_});
  EXPECT_THAT(ReadNotices("taro", {"Modifier", "Data"}), ElementsAre("boss second"));
  site_.Post("boss", [&] { DeleteRecordComment(library_, 1, second); });
  // Reading the spool is not opening the record, so hanako's mention was still unread and can come
  // forward again.
  EXPECT_THAT(ReadNotices("taro", {"Modifier", "Data"}), ElementsAre("hanako first"));
  EXPECT_THAT(ReadMentions("taro", {"FNUM", "Data"}), ElementsAre("1 first"));
}

TEST_F(RecordNotices, AMailOfThisInstallationBecomesANotice) {
  site_.Post("taro", [&] {
    const HString own = GetCurrentGeneralSystem().GetProperty("ProductID").GetString();
    // Builds an id of the product, the library and the rest. With "-4-20-1" the notice is for
    // record 4, while the shorter "-20-3" names no record and gives number 0.
    const auto apply = [&](const HString& product, const char* rest, uint32_t library) {
      return ApplySelfNotification(
          {.unique_id = HString::Formatted("%s-%lu%s", product, library, rest),
           .sender = "boss",
           .data = "text",
           .time = site_.GetTimeStamp()});
    };
    EXPECT_TRUE(apply(own, "-4-20-1", library_));
    EXPECT_TRUE(apply(own, "-20-3", library_));
    // The answer tells whether the id is one of this installation's, not whether the library is
    // there: no library with this number was made. The two below are refused, one for having too
    // few parts and one for another product.
    EXPECT_TRUE(apply(own, "-5-20-1", library_ + 1000));
    EXPECT_FALSE(apply(own, "-20", library_));
    EXPECT_FALSE(apply("qx-0000000001-00002-00003", "-6-20-1", library_));
  });
  EXPECT_THAT(ReadNotices("taro", {"RNumber", "Type", "Modifier", "Data"}),
              ElementsAre("0 external boss text", "4 external boss text"));

  // The alert of the same event says more.
  site_.Post("boss", [&] {
    AddRule({.type = Type::kDeleted, .notice_recipients = {taro_}});
    // This tells of the library without naming a record, so it has number 0 and takes the place of
    // the mail's notice with that number. The one for record 4 stays.
    NotifyRecordsDeleted(library_);
  });
  EXPECT_THAT(ReadNotices("taro", {"RNumber", "Type"}), ElementsAre("0 delete", "4 external"));
}

TEST_F(RecordNotices, ATitleShowsOnlyWhatTheUserMayRead) {
  // Becomes a reference to the title field: if the field's id is 5, the subject is "%5F".
  const HString title = HString::Formatted("%%%luF", title_);
  const auto get = [&](const char* account, const HString& subject, uint32_t record) {
    return site_.Post(account, [&] {
      HTarget& notice = HPersonalLogic::NewRecordNotice(library_);
      notice.SetProperty("Subject", subject);
      const HString text = GetRecordNoticeSubject(notice, library_, record);
      const HDatabase* store = HQXDataSystem::GetInstance().FindLibraryStore(library_);
      // Building a subject may open the library's store for reading but must not open it for
      // writing, nor leave it so.
      EXPECT_TRUE(!store || store->GetAccessMode() == HDatabase::kReadOnly) << subject.View();
      return text;
    });
  };
  const HString unit = site_.Post("boss", [&] {
    AddRecord("desk");
    // Taro is in both lists. Hanako may read the library but not the title field, and jiro the
    // field but not the library, so the two fall back in different ways below.
    OpenOnlyTo(Root(), taro_, hanako_);
    OpenOnlyTo(dbapp::GetField(Root(), title_), taro_, jiro_);
    return GetLibrary(library_).GetUnitNumberName();
  });
  EXPECT_EQ(get("taro", title, 1), "desk - Orders");
  EXPECT_EQ(get("taro", "%nF", 1), unit + " 1 - Orders");
  EXPECT_EQ(get("taro", "", 1), unit + " 1 - Orders");
  // Record 2 doesn't exist and is shown by its number, whereas 0 stands for no record and leaves
  // the library's name alone.
  EXPECT_EQ(get("taro", title, 2), unit + " 2 - Orders");
  EXPECT_EQ(get("taro", title, 0), "Orders");
  EXPECT_EQ(get("hanako", title, 1), "Orders");
  EXPECT_EQ(get("jiro", title, 1), unit + " 1 - Orders");

  const HString path = site_.Post("boss", [&] { return GetLibraryFilePath(library_); });
  // The library is still known by name but its file can't be opened. The plain title then shrinks
  // to the name, and the shown one says that it can't be displayed now.
  std::filesystem::remove(path.GetText());
  site_.Post("taro", [&] {
    HTarget& notice = HPersonalLogic::NewRecordNotice(library_);
    EXPECT_EQ(BuildLibraryRecordTitle(notice, library_, 1), "Orders");
    EXPECT_EQ(dbapp::ShowRecordNoticeSubject(notice, library_, 1), "今は表示できません - Orders");
  });
}

TEST_F(RecordNotices, WhatIsOpenedMovesIntoBothHistories) {
  site_.Post("hanako", [&] { AddRecord("desk"); });
  site_.Post("boss", [&] {
    AddRule({.type = Type::kEdited,
             .notice_recipients = {taro_},
             .mention_recipients = {taro_},
             .notice_subject = HString::Formatted("%%%luF", title_)});
    test_library::EditRecord(library_, 1, {});
    NotifyRecordEdited({.library = library_, .record = 1});
  });
  Open("taro", 1);
  EXPECT_THAT(ReadNotices("taro", {"Type"}), IsEmpty());
  EXPECT_THAT(ReadMentions("taro", {"Type"}), IsEmpty());
  site_.Post("taro", [&] {
    const auto describe = [](HObject& list) {
      return Describe(notify::ListEntries(&list),
                      {"IsLibrary", "HistoryOID", "HistorySubject", "HistoryOperation",
                       "HistoryCondType", "HistoryCreator", "HistoryModifier"});
    };
    // The histories differ in the creator: hanako, who entered the record, in the first, and boss,
    // who edited it, in the second.
    EXPECT_THAT(describe(GetHistoryList("Notice")),
                ElementsAre("1 1 desk - Orders 1 2 hanako boss"));
    EXPECT_THAT(describe(GetMentionHistoryList()), ElementsAre("1 1 desk - Orders 1 2 boss boss"));
  });
}

TEST_F(RecordNotices, ANotificationEndsWithItsRecordItsCommentsOrTheRightToThem) {
  site_.Post("boss", [&] {
    AddRule({.mention_recipients = {staff_, jiro_}});
    AddRule({.type = Type::kDeleted, .mention_recipients = {staff_, jiro_}});
    NotifyRecordAdded({.library = library_, .record = AddRecord()});
    NotifyRecordAdded({.library = library_, .record = AddRecord()});
    AddRecord();
    // There is no record 9, as is usual for a deletion, and the notification must count all the
    // same.
    NotifyRecordDeleted({.library = library_, .record = 9, .creation_time = notify::GetNow()});
  });
  Mention("boss", 3, "look", {taro_, hanako_, jiro_});
  // Taro has the two additions, the deletion of 9 and the mention in record 3. Record 3 itself was
  // added without telling anyone.
  EXPECT_EQ(CountValid("taro"), 4);

  site_.Post("boss", [&] {
    // Takes away the addition of record 2, which brings taro from 4 to 3. Hanako loses the right
    // to the comments and jiro the right to the library, and one entry is left to either of them.
    dbapp::RemoveRecord(Root(), dbapp::GetRecord(Root(), 2));
    OpenOnlyTo(Root(), taro_, hanako_);
    OpenOnlyTo(GetCommentSettings(), taro_, jiro_);
  });
  EXPECT_EQ(CountValid("taro"), 3);
  EXPECT_EQ(CountValid("hanako"), 1);
  EXPECT_EQ(CountValid("jiro"), 1);

  // Turning comments off ends the mention in record 3, so the entries for 1 and 9 remain.
  site_.Post("boss", [&] { GetCommentSettings().RemoveProperty("IsValid"); });
  EXPECT_EQ(CountValid("taro"), 2);
  EXPECT_THAT(ReadMentions("taro", {"RID"}), ElementsAre("1", "9"));

  site_.Post("boss",
             [&] { GetOrCreateChild<HTarget>(GetLibrary(library_), HDBDatabase::kDeleteInfo); });
  EXPECT_EQ(CountValid("taro"), 0);
}

}  // namespace
