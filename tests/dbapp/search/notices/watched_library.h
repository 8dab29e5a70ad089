// A library "Orders" with comments, and rules that tell people of it.
#pragma once

#include "apps/comments/mentions.h"
#include "apps/notify/alerts/spool.h"
#include "apps/notify/history/histories.h"
#include "apps/notify/notifications/reading.h"
#include "apps/notify/notifications/registry.h"
#include "apps/notify/storage.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/search/notices/events.h"
#include "system/personal_logic.h"

// Sets up an installation with four users and the library, and gives the tests short ways to
// change and read it. Members marked as within a request touch the library directly and must run
// inside site_.Post. Those with an account open a request of their own.
class WatchedLibrary : public testing::Test {
 protected:
  using Texts = std::vector<std::string>;
  using Ids = std::vector<uint32_t>;
  using Type = NotificationRuleType;

  WatchedLibrary() {
    // The due dates in the tests are chosen around this day, so moving it would change which
    // reminders come due.
    site_.SetTime({2024, 5, 10, 9, 0});
    site_.Write("xn5/module/Library", "");
    // The ids are handed out here, so the fields for them stay 0 until this request has run.
    site_.Post("boss", [&] {
      library_ = test_library::MakeLibrary();
      title_ = CreateField(library_, test_library::Form("Type=String&Name=Title"));
      due_ = CreateField(library_, test_library::Form("Type=Date&Name=Due&Sort=1"));
      GetCommentSettings().SetProperty("IsValid", 1);
    });
  }

  // Within a request.
  HTarget& Root() const { return GetLibraryRoot(library_, LibraryMode::kAsOpen); }
  HTarget& GetCommentSettings() const {
    return GetOrCreateChild<HTarget>(Root(), dbapp::kCommentSettingsKey);
  }
  HDBNotificationCondition& AddRule(const NotificationRuleSettings& settings) const {
    // Reminder rules live in a list apart from the rules for events, so the type decides where the
    // new one goes.
    HDBNotificationCondition& rule =
        (settings.type == Type::kReminder ? GetOrCreateLibraryReminderConditions(Root())
                                          : GetOrCreateLibraryNotificationConditions(Root()))
            .AddNew();
    rule.CopyFrom(settings);
    return rule;
  }
  // A rule with a query is evaluated through HDBLibraryRules::CreateFromQuery, which some tests
  // replace in order to make it fail.
  void LimitToTitle(HDBNotificationCondition& rule, const char* title) const {
    HTarget& condition = rule.CreateQuery().AddCondition(1);
    condition.SetProperty("FID", title_);
    condition.SetProperty("Expr", "EQ");
    condition.SetProperty("Text", title);
  }
  void OpenOnlyTo(HObject& part, uint32_t first, uint32_t second) const {
    // The form maps user ids to a right: for users 3 and 4 it reads "3=15&4=15".
    SetAccessFromValues(GetOrCreateDBAccess(part),
                        test_library::Form("%lu=15&%lu=15", first, second));
  }
  uint32_t AddRecord(const char* title = "desk") const {
    return test_library::AddRecord(library_, {{title_, title}});
  }
  // Answers its key. It tells nobody.
  uint32_t AddComment(uint32_t record, const HString& text, const Ids& mentioned = {}) const {
    HDBRecordComments& comments = GetOrCreateRecordComments(dbapp::GetRecord(Root(), record));
    const uint32_t key = comments.AddComment(comments.GetCount() + 1, text, 0);
    // Mentions hang on the stored comment, so it has to be added first and then found by its key.
    WriteMentions(*comments.GetByOID(key), mentioned);
    return key;
  }
  // Takes the latest comment away, and tells of it.
  void DeleteComment(uint32_t record) const {
    HDBRecordComments& comments = *GetRecordComments(dbapp::GetRecord(Root(), record));
    // Read before the removal, since the comment is gone afterwards and the people mentioned in it
    // must still be told. The record needs at least one comment, or the head is null.
    const Ids mentioned = GetMentionedUsers(*comments.GetHead());
    comments.RemoveComment(comments.GetHead()->GetOID());
    // Names the comment that is now the latest. Of comments 1 and 2 it removes 2 and reports 1;
    // when none is left it reports 0.
    NotifyCommentWritten({.library = library_,
                          .record = record,
                          .comment = comments.IsEmpty() ? 0 : comments.GetHead()->GetOID(),
                          .is_deletion = true,
                          .mentioned = mentioned});
  }

  // Requests of their own. Both lists have a line for each entry, with the values of these keys.
  Texts ReadNotices(const char* account, std::initializer_list<const char*> keys) const {
    return site_.Post(account, [&] {
      // Alerts turn into notices when the user's spool is read. Without this call the list would
      // lack what was posted since his last request.
      ReadNotifySpool();
      std::vector<HObject*> notices;
      for (HListWalk walk(&HPersonalLogic::GetRecordNotices(library_)); HObject* one = walk.Next();)
        notices.push_back(one);
      return Describe(notices, keys);
    });
  }
  Texts ReadMentions(const char* account, std::initializer_list<const char*> keys) const {
    return site_.Post(account, [&] {
      ReadNotifySpool();
      return Describe(notify::ListEntries(GetNotificationsOfLibrary(library_)), keys);
    });
  }
  // As the record's page does.
  void Open(const char* account, uint32_t record) const {
    site_.Post(account, [&] {
      // Comes first so that alerts which are still waiting count as seen too, and don't turn up as
      // unread after the visit.
      ReadNotifySpool();
      ReadMentionNotifications("Library", library_, record);
      AddNoticeHistory("Library", {.id = library_, .second_id = record});
      HPersonalLogic::SetRecordAccessTime(library_, record);
    });
  }
  // Counts the files in the folders of all users together, so a test with several recipients gets
  // the sum.
  size_t CountAlerts() const { return site_.ListFiles("xn5/data/notify").size(); }

  static Texts Describe(const std::vector<HObject*>& entries,
                        std::initializer_list<const char*> keys) {
    Texts lines;
    for (HObject* entry : entries) {
      HString line;
      for (const char* key : keys) line += entry->GetProperty(key).GetString() + " ";
      // Drops the space after the last value, and with it empty values at the end: a number 1 with
      // empty Data gives "1".
      line.TrimRight();
      lines.push_back(line.GetText());
    }
    // Tests can't rely on the order of the list. The lines are sorted as text, so "10" would come
    // before "2".
    std::ranges::sort(lines);
    return lines;
  }

  // Declared first because the ids below are looked up in it during construction. Jiro has no
  // group, so staff_ reaches the other three.
  Installation site_{ListUsers({"boss Staff", "taro Staff", "hanako Staff", "jiro"})};
  const uint32_t boss_ = site_.GetUserId("boss");
  const uint32_t taro_ = site_.GetUserId("taro");
  const uint32_t hanako_ = site_.GetUserId("hanako");
  const uint32_t jiro_ = site_.GetUserId("jiro");
  const uint32_t staff_ = site_.GetGroupId("Staff");
  uint32_t library_ = 0;
  uint32_t title_ = 0;
  uint32_t due_ = 0;
};
