/*
 * Checks the notification rules of a library: which events and days a rule answers to, whom it
 * tells or mails, how it is copied, and how reminders and notices are listed. Most tests add a
 * rule from a settings struct, put questions to it directly and compare the answers, so no message
 * has to be sent. Users and groups come from the fixture. The one acting matters too, since a rule
 * leaves him out when it collects recipients.
 */
#include "apps/objects/users.h"
#include "dbapp/core/records/search_result.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/notices/notify_list.h"
#include "library_design.h"
#include "system/personal_logic.h"
#include "system/smart_logic.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using Type = NotificationRuleType;

namespace {

class NotificationRules : public LibraryDesign {
 protected:
  // The rule is added to the library's own list first and filled afterwards, so the reference
  // stays tied to the open request. Call it inside Edit.
  HDBNotificationCondition& AddRule(const NotificationRuleSettings& settings = {}) {
    auto& rule = GetOrCreateLibraryNotificationConditions(Root()).AddNew();
    rule.CopyFrom(settings);
    return rule;
  }
  // The settings name a field by the text of its id, because words such as "CTime" are allowed
  // there as well.
  static HString Digits(uint32_t id) { return HValue(id).GetString(); }
};

TEST_F(NotificationRules, EachTypeAppliesToItsOwnEvents) {
  Edit([&] {
    const uint32_t field = AddField("String");
    HDBRecord& record = GetRecord(Root(), AddRecord(library_, {}));
    // Added, another field edited, this one edited, deleted, bulk edit, import, comment, worker.
    for (const auto& [stored, events] : {std::pair{1, "y----y--"},
                                         {2, "-yy-y---"},
                                         {3, "---y----"},
                                         {5, "--------"},
                                         {9, "--y-----"},
                                         {10, "------y-"},
                                         {11, "-------y"},
                                         {12, "--------"},
                                         {13, "y----y--"}}) {
      // The numbers are cast as they would be stored. Type 2 answers to an edit of whichever
      // field, type 9 only if the named field is among those edited, and types 5 and 12 to none of
      // these events.
      auto& rule = AddRule({.type = static_cast<Type>(stored), .field = Digits(field)});
      std::string answers;
      for (const bool applies :
           {rule.MatchesRecordAdded(Root(), record),
            rule.MatchesRecordEdited(Root(), record, Numbers{9999}),
            rule.MatchesRecordEdited(Root(), record, Numbers{field}), rule.MatchesBulkDelete(),
            rule.MatchesRelookup(), rule.MatchesMailImport(), rule.IsCommentCondition(),
            rule.IsWorkerCondition()}) {
        answers += applies ? 'y' : '-';
      }
      // The stored number is added to the message, since all types share this one check.
      EXPECT_EQ(answers, events) << stored;
    }
  });
}

TEST_F(NotificationRules, AReminderLooksAtOneDayInTheFormOfItsField) {
  Edit([&] {
    const HString date = Digits(AddField("Date"));
    const auto stamp = [](int32_t day) {
      return HValue::TimeStamp(HDateTime(2024, 5, day, 0, 0).GetTime());
    };
    // The fixture's clock stands at 10 May 2024. "DB" counts forward, so 21 days lead to 31 May,
    // with the end on 1 June. "DA" counts back, so 3 days lead to 7 May. With "db" in small
    // letters the 3 days do not count and the day is today. Start and end take the form of the
    // field: dates, date-times or, for CTime, time stamps. A count of 50000 and a field of type
    // Time give no range.
    const struct {
      HString field;
      const char* unit;
      uint32_t days;
      HValue start, end;
    } kCases[] = {
        {date, "DB", 21, HDate(2024, 5, 31), HDate(2024, 6, 1)},
        {date, "db", 3, HDate(2024, 5, 10), HDate(2024, 5, 11)},
        {Digits(AddField("DateTime")), "DA", 3, HDateTime(2024, 5, 7, 0, 0),
         HDateTime(2024, 5, 8, 0, 0)},
        {"CTime", "DB", 3, stamp(13), stamp(14)},
        {date, "DB", 50000, {}, {}},
        {Digits(AddField("Time")), "DB", 3, {}, {}},
    };
    for (const auto& test : kCases) {
      auto& rule = AddRule({.type = Type::kReminder,
                            .field = test.field,
                            .reminder_days = test.days,
                            .day_span_unit = test.unit});
      // A rule without a range is turned into an empty one here, which is what the last two cases
      // expect.
      const ReminderRange range = rule.GetReminderRange().value_or(ReminderRange{});
      EXPECT_EQ(range.start, test.start);
      EXPECT_EQ(range.end, test.end);
    }
  });
}

TEST_F(NotificationRules, NobodyIsToldTwiceNorOfWhatHeDidHimself) {
  const uint32_t field = Edit([&] { return AddField("User"); });
  // Posted as jiro, so that he is both creator and modifier of the record, with hanako as the
  // value of its user field.
  const uint32_t number = site_.Post("jiro", [&] {
    return AddRecord(library_, {{field, "hanako"}});
  });
  Edit([&] {
    HDBRecord* record = &GetRecord(Root(), number);
    // The notice list says "All" on purpose: if the wrong list were read for kMention, everyone
    // would turn up. seen is taken by value, so each call starts with nobody told.
    const auto collect = [&](std::vector<HValue> entries, HRecord* about,
                             SeenRecipients seen = {}) {
      Numbers recipients;
      auto& rule = AddRule({.notice_recipients = {"All"}, .mention_recipients = entries});
      rule.CollectRecipients(Root(), about, recipients, seen, NoticeKind::kMention);
      return recipients;
    };
    const HString named = HString("F") + Digits(field);
    // "F" and an id stand for the users in that field. "creator" counts in small letters too,
    // "Modifier" is jiro once more and adds nobody, and the unknown field and user are passed
    // over.
    EXPECT_THAT(collect({named, "creator", "Modifier", "F9999", 9999}, record),
                ElementsAre(hanako_, jiro_));
    // These entries all draw on a record, so without one they name nobody.
    EXPECT_THAT(collect({named, "Creator", "Worker"}, nullptr), ElementsAre());
    // Boss is acting and is left out. Board brings taro and hanako, but hanako was named before
    // the group and keeps her first place.
    EXPECT_THAT(collect({boss_, hanako_, site_.GetGroupId("Board")}, record),
                ElementsAre(hanako_, taro_));
    // Starting with taro as seen leaves him out of "All" as well.
    EXPECT_THAT(collect({"All"}, nullptr, {taro_}), ElementsAre(hanako_, jiro_));
  });
}

TEST_F(NotificationRules, MailGoesOnceToEachAddress) {
  Edit([&] {
    for (const uint32_t id : {boss_, taro_, hanako_, jiro_}) {
      FindUser(id)->SetProperty("Mail",
                                FindUser(id)->GetProperty("Name").GetString() + "@a.example");
    }
    // Jiro is named in the rule below, but as a suspended user he gets no mail.
    SetFlag(*FindUser(jiro_), "Suspend", true);
    SetNotifySmart(*FindUser(hanako_), true);
    // Hanako has an address for her phone, so she is collected among the mobile recipients and not
    // among the ordinary ones.
    SmartLogic::GetUserSettingsById(hanako_, true)->SetProperty("Mail", "phone@a.example");
    auto& rule = AddRule(
        {.mail = NotificationRuleSettings::Mail{.to_creator = true,
                                                .to_worker = true,
                                                .users = {site_.GetGroupId("Board"), jiro_},
                                                .addresses = {"taro@a.example", "out@b.example"},
                                                .subject = "Changed"}});
    const auto collect = [&](uint32_t creator, uint32_t worker) {
      MailRecipients mail;
      // The tree refuses repeats, which is how an address found through a user and also written
      // out in the rule is taken once. It is made anew for each collection.
      HDBStringBinarySearchTree seen(HDBStringBinarySearchTree::Repeats::kRefuse);
      rule.CollectMailAddresses(rule.ListMailUsers(creator, worker), mail, seen);
      return mail;
    };
    // An id of 0 stands for nobody. Boss gets mail as the creator although he is acting himself,
    // but not as the worker, as the second collection shows.
    const MailRecipients mail = collect(boss_, 0);
    EXPECT_THAT(mail.addresses, ElementsAre("boss@a.example", "taro@a.example", "out@b.example"));
    EXPECT_THAT(mail.mobile_addresses, ElementsAre("phone@a.example"));
    EXPECT_THAT(mail.mobile_users, ElementsAre(hanako_));
    EXPECT_THAT(collect(0, boss_).addresses, ElementsAre("taro@a.example", "out@b.example"));

    // Counting starts at 6 for the two flags, two users and two addresses of the settings, and 94
    // more entries make 100. After that a new user is refused, while jiro, who is listed already,
    // needs no further place.
    for (int32_t count = 6; count < 100; ++count)
      rule.AddAddress(Digits(static_cast<uint32_t>(count)));
    EXPECT_EQ(ErrorOf([&] { rule.AddUID(taro_); }), 13894);
    EXPECT_EQ(ErrorOf([&] { rule.AddUID(jiro_); }), 0);
    EXPECT_EQ(ErrorOf([&] { rule.SetSubject(""); }), 13897);
  });
}

TEST_F(NotificationRules, ACopyIsStampedAndRulesFromElsewhereKeepOnlyTheirWords) {
  const uint32_t id = Edit([&] {
    auto& rule = AddRule({.type = Type::kEdited, .notice_recipients = {taro_, "Modifier"}});
    SetFlag(rule, "InternalCreator", true);
    rule.AddAddress("out@b.example");
    rule.CreateQuery().AddCondition(1);
    return rule.GetOID();
  });
  // The rule was saved a minute before the new stamp, so the ids in it no longer count and it is
  // not valid any more.
  GiveIdsANewMeaning();
  Edit([&] {
    auto& rules = *GetLibraryNotificationConditions(Root());
    auto& copy = rules.AddNew();
    // Copying stamps the new rule with the time of this request. It takes over type, query and
    // addresses.
    rules.FindPart(id)->CopyTo(copy);
    EXPECT_FALSE(rules.FindPart(id)->IsValid());
    EXPECT_EQ(copy.GetProperty("MTime"), GetRequestStamp());
    EXPECT_EQ(copy.GetType(), Type::kEdited);
    EXPECT_NE(copy.GetQuery(), nullptr);
    EXPECT_EQ(Join(&copy.GetAddresses()), "out@b.example");

    // Goes through the library's rules and drops user ids and addresses. Words that do not depend
    // on an id stay: "Creator", which comes from the flag set above, and "Modifier".
    ClearNotificationRecipients(Root());
    EXPECT_EQ(Join(&copy.GetInternalUIDs()), "Creator Modifier");
    EXPECT_EQ(Join(&copy.GetAddresses()), "");
  });
}

TEST_F(NotificationRules, FiftyLibrariesWithRemindersAreListed) {
  Edit([&] {
    HDBDatabase& entry = GetLibrary(library_);
    // A library without a reminder rule is not registered, and that is no error.
    EXPECT_FALSE(RegisterRemindDatabase(entry));
    GetOrCreateLibraryReminderConditions(Root()).AddNew();
    EXPECT_TRUE(RegisterRemindDatabase(entry));
    const auto add_other = [] {
      GetRemindDatabases().Add(&AddMember<HDBDatabase>(GetOrCreateLibraries()));
    };
    // 49 others and this library make 50. Registering it again still succeeds, as it is in the
    // list and takes no new place.
    for (int32_t count = 1; count < 50; ++count) add_other();
    EXPECT_TRUE(RegisterRemindDatabase(entry));

    // Deleting takes the library off the list and leaves 49. One more fills the list again, so
    // this library no longer fits and registering it raises 13916.
    MarkLibraryDeleted(library_);
    EXPECT_EQ(GetRemindDatabase(library_), nullptr);
    add_other();
    EXPECT_EQ(ErrorOf([&] { RegisterRemindDatabase(entry); }), 13916);
  });
}

TEST_F(NotificationRules, NoticesAreListedTheLatestFirst) {
  site_.Post("taro", [&] {
    uint32_t number = 0;
    // Notices are numbered 1 to 4 as they are made. MTime and CTime both count for the order: 300,
    // 200, 100. The time under "Other" does not, so number 1 comes last in spite of its 900.
    for (const auto& [key, time] :
         {std::pair{"Other", 900}, {"MTime", 100}, {"CTime", 200}, {"MTime", 300}}) {
      HTarget& notice = HPersonalLogic::NewRecordNotice(library_);
      notice.SetProperty("RNumber", ++number);
      notice.SetPropertyTimeStamp(key, time);
    }
  });
  site_.Get("taro", [&] {
    Numbers numbers;
    // The second id belongs to no notice and adds nothing to the numbers.
    for (const uint32_t library : {library_, library_ + 1}) {
      for (HObject* notice : ListMembers<HObject>(&GetNotifyList(library))) {
        numbers.push_back(notice->GetProperty("RNumber").GetDWord());
      }
    }
    EXPECT_THAT(numbers, ElementsAre(4, 3, 2, 1));
  });
}

}  // namespace
