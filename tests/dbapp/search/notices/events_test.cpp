/*
 * Tests what follows from an event in a library: a Notify call compares it with the library's
 * rules and produces notices, mentions and mails for those whom the rules name. The events happen
 * in requests made as boss, and the tests then read the alerts as the other users. MailedEvents
 * adds a mail server that stores what it receives as numbered files, so the mails can be read
 * back. Further tests cover who may be told at all, what becomes of alerts when a commit fails or
 * a comment is deleted, and the stored link for mails.
 */
#include <regex>

#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/search/notices/settings.h"
#include "dbapp/values/editing/form_record_editor.h"
#include "objectdb/failing_disk.h"
#include "platform/file_system.h"
#include "support/mail_servers.h"
#include "support/processes.h"
#include "system/system_logic.h"
#include "watched_library.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Events = WatchedLibrary;

class MailedEvents : public WatchedLibrary {
 protected:
  MailedEvents() {
    site_.Post("boss", [&] {
      HObject& settings = *HSystemLogic::GetMailConfig();
      settings.SetProperty("Mail", "system@example.jp");
      // Mail goes to the test's own server. servers_ is a member and therefore runs before this
      // body asks for its port.
      settings.SetProperty("SMTP", "127.0.0.1");
      settings.SetProperty("SMTPPort", uint16_t{servers_.sink});
      // The library has its own switch for mail besides the general one. Both must be on, as a
      // later test shows.
      GetOrCreateChild<HTarget>(Root(), dbapp::kNotificationKey)
          .SetProperty(dbapp::kSendsMailKey, 1);
    });
  }

  // Taro gets its notice, hanako its mention, and "typeN@example.jp" its mail.
  void AddMailedRule(Type type) const {
    // The address carries the number of the rule's type, from which TakeMails can tell which rule
    // sent a mail.
    const HString address = HString::Formatted("type%lu@example.jp", static_cast<uint32_t>(type));
    // boss_ is in both lists although he causes the events. The tests count on two alerts, so
    // whoever acts is not told of it.
    AddRule({.type = type,
             .field = HValue(title_).GetString(),
             .value = "desk",
             .notice_recipients = {taro_, boss_},
             .mention_recipients = {hanako_, boss_},
             .mail = {{.addresses = {address}, .subject = "news"}}});
  }

  // For each mail since the last call: the rule's type, ":" and the kind of event in its unique id.
  Texts TakeMails() {
    Texts mails;
    const auto read = [&](const char* extension) {
      std::string text;
      // Mail n consists of n.json, the envelope, and n.eml, the message, counted from 1. taken_ is
      // the number already read and lasts between calls, so each call returns only new mails.
      platform::ReadWholeFile(
          servers_.directory / ("sink/" + std::to_string(taken_ + 1) + extension), text);
      return text;
    };
    // The first number without an envelope ends the loop.
    for (std::string envelope; !(envelope = read(".json")).empty(); ++taken_) {
      const std::string mail = read(".eml");
      std::smatch type, kind;
      std::regex_search(envelope, type, std::regex("type(\\d+)@"));
      // The greedy \S* runs to the last hyphen, so the group holds only the digits at the end of
      // the id.
      std::regex_search(mail, kind, std::regex("UniqueID: \\S*-(\\d+)\r"));
      mails.push_back(type.str(1) + ":" + kind.str(1));
    }
    return mails;
  }

  MailServers servers_;
  int taken_ = 0;
};

TEST_F(MailedEvents, EachEventTellsThoseWhomItsRulesNameOnce) {
  const uint32_t source = site_.Post("boss", [&] {
    // One rule for each of these types, so that the mails show which of them an event meets. The
    // rule of type 4 has no mail in any case below.
    for (const uint32_t type : {1, 2, 3, 4, 8, 9, 10, 11}) AddMailedRule(Type{type});
    // Its address has had the mail of the first rule of this type.
    AddMailedRule(Type::kAdded);
    return test_library::MakeLibrary("Source");
  });
  const auto add = [&](const char* title, bool assigns = false) {
    // The inner lambda runs only when the loop reaches its case, long after this call has
    // returned, so it copies title and assigns.
    return [=, this] {
      NotifyRecordAdded(
          {.library = library_, .record = AddRecord(title), .is_worker_assigned = assigns});
    };
  };
  const auto edit = [&](uint32_t record, uint32_t field, const char* comment = nullptr) {
    return [=, this] {
      // The edit stores no new value. Which field counts as changed is told only by changed_fields
      // below.
      test_library::EditRecord(library_, record, {});
      NotifyRecordEdited({.library = library_,
                          .record = record,
                          .changed_fields = Ids{field},
                          .comment = comment ? AddComment(record, comment) : 0});
    };
  };
  const auto comment = [&] {
    NotifyCommentWritten({.library = library_, .record = 2, .comment = AddComment(2, "a\r\nb")});
  };
  const auto remove = [&] {
    // No case adds a record 9, so the notice of a deletion has to come from the event alone.
    NotifyRecordDeleted({.library = library_, .record = 9, .creation_time = notify::GetNow()});
  };

  const struct {
    const char* name;
    std::function<void()> event;
    // Record, event, type of the rule, and text.
    const char* notice;
    const char* mention;
    // Each entry is the type of the rule, a colon and the kind of event. "8:1" is thus a rule on a
    // value that was met by an edit.
    Texts mails;
  } kCases[] = {
      {"add", add("lamp"), "1 add 1", "1 add 1", {"1:0"}},
      {"add the value", add("desk"), "2 add 1", "2 add 1", {"1:0", "8:0"}},
      {"add with a worker", add("lamp", true), "3 add 11", "3 add 11", {"11:10", "1:0"}},
      {"edit another field", edit(2, due_), "2 modify 2", "2 modify 2", {"2:1"}},
      {"edit the field", edit(1, title_), "1 modify 2", "1 modify 2", {"2:1", "9:1"}},
      {"edit to the value", edit(2, title_), "2 modify 2", "2 modify 2", {"2:1", "8:1", "9:1"}},
      {"edit and comment", edit(1, due_, "x"), "1 modify 2", "1 modify 2", {"2:1", "10:9"}},
      {"comment", comment, "2 follow 10 a b", "2 c 10 a b", {"10:9"}},
      {"delete", remove, "9 delete 3", "9 delete 3", {"3:2"}},
      {"delete many", [&] { NotifyRecordsDeleted(library_); }, "0 delete 3", "0 delete 3", {"3:3"}},
      {"edit many",
       [&] { NotifyRecordsEdited(library_, {}); },
       "0 modify 2",
       "0 modify 2",
       {"2:4"}},
      {"re-lookup", [&] { NotifyRelookup(library_, 1); }, "0 modify 2", "0 modify 2", {"2:5"}},
      {"CSV", [&] { NotifyCsvImport(library_, 2); }, "0 add 1", "0 add 1", {"1:6"}},
      {"copy", [&] { NotifyRecordsCopied(library_, source, 2); }, "0 add 1", "0 add 1", {"1:7"}},
      {"mail", [&] { NotifyMailImport(library_, 2); }, "0 add 1", "0 add 1", {"1:8"}},
  };
  // The order of the cases matters: the first three add the records 1 to 3, and later ones edit 1,
  // titled "lamp", and 2, titled "desk". Rule 8 therefore answers when the title of record 2
  // changes, but not when that of record 1 does, nor when another field of record 2 does. Events
  // on many records carry the record number 0.
  for (const auto& each : kCases) {
    SCOPED_TRACE(each.name);
    site_.PassTime(10);
    site_.Post("boss", each.event);
    // One notice for taro and one mention for hanako, however many rules the event meets. An added
    // record that also gets a worker meets the rules 1 and 11, and the alerts name only 11.
    EXPECT_EQ(CountAlerts(), 2u);
    EXPECT_EQ(TakeMails(), each.mails);
    EXPECT_THAT(ReadNotices("taro", {"RNumber", "Type", "CondType", "Data"}),
                ElementsAre(each.notice));
    EXPECT_THAT(ReadMentions("hanako", {"RID", "Type", "CondType", "Data"}),
                ElementsAre(each.mention));
    // Notice and mention start with the same record number, which GetDWord takes from the front of
    // the text. Opening that record clears the alerts, so that the next case finds only its own.
    for (const char* account : {"taro", "hanako"}) Open(account, HValue(each.notice).GetDWord());
  }
}

TEST_F(MailedEvents, MailOfACommentGoesToItsReadersAndToWhateverAddressARuleNames) {
  const std::pair<const char*, uint32_t> kUsers[] = {
      {"type1@", taro_}, {"type2@", hanako_}, {"type3@", jiro_}};
  site_.Post("boss", [&] {
    NotificationRuleSettings::Mail mail{.addresses = {"type4@example.jp"}, .subject = "news"};
    for (const auto& [name, user] : kUsers) {
      dbapp::FindUser(user)->SetProperty("Mail", HString(name) + "example.jp");
      mail.users.push_back(user);
    }
    // The rules are stored with the comment first, but the mails are numbered in the order of the
    // events, so file 1 belongs to the added record.
    for (const Type type : {Type::kComment, Type::kAdded}) AddRule({.type = type, .mail = mail});
    // Hanako may not read the comments, and jiro not the records.
    SetAccessFromValues(GetOrCreateDBAccess(Root()), test_library::Form("%lu=15", staff_));
    OpenOnlyTo(GetCommentSettings(), taro_, jiro_);
    const uint32_t record = AddRecord();
    NotifyRecordAdded({.library = library_, .record = record});
    NotifyCommentWritten(
        {.library = library_, .record = record, .comment = AddComment(record, "a")});
  });
  const auto list_addressed = [&](const char* file) {
    std::string envelope;
    platform::ReadWholeFile(servers_.directory / file, envelope);
    std::string types;
    // The digits are tried in ascending order, so the result does not depend on the order of the
    // addresses in the envelope.
    for (char type = '1'; type <= '4'; ++type) {
      if (envelope.find(std::string("type") + type) != envelope.npos) types += type;
    }
    return types;
  };
  // The mail about the record goes to all four. The one about the comment leaves out hanako and
  // jiro, who may not read it, but keeps type4, an address that belongs to no user in the rule.
  EXPECT_EQ(list_addressed("sink/1.json"), "1234");
  EXPECT_EQ(list_addressed("sink/2.json"), "14");
}

TEST_F(MailedEvents, AnEditThatFailsAtTheCommitLeavesNoAlertMailOrLogLine) {
  site_.Post("boss", [&] {
    AddRecord("desk");
    AddMailedRule(Type::kEdited);
    GetOrCreateLibraryLogConf(library_).SetProperty("EditRecord", 1);
  });
  const auto edit = [&] {
    // The editor reads the new title from the request's arguments, and the record is locked for
    // editing before that.
    dbapp::GetRecord(Root(), 1).AcquireEditLock("");
    AddArguments({{HValue(title_).GetString(), "lamp"}});
    HDBZeltoRecordEditor(library_).EditRecordSimple(1);
  };
  const auto get_title = [&] { return test_library::GetValue(library_, 1, title_).GetString(); };
  const std::string logs = "xn5/file/DB/logs";

  // A process of its own keeps the full disk away from the requests that follow.
  EXPECT_TRUE(RunInParallel(1, [&](int) {
    const auto edit_until_the_disk_is_full = [&] {
      // The edit comes first so that it succeeds and has its alerts, mail and log line waiting.
      // Only the writing at the commit then meets the full disk.
      edit();
      FailingDisk::Allow(0, DiskFault::kFull);
    };
    EXPECT_EQ(ErrorOf([&] { site_.Post("boss", edit_until_the_disk_is_full); }), 403);
  }));
  EXPECT_EQ(site_.Post("boss", get_title), "desk");
  EXPECT_EQ(CountAlerts(), 0u);
  EXPECT_THAT(TakeMails(), IsEmpty());
  EXPECT_THAT(site_.ListFiles(logs), IsEmpty());

  // The same edit on a working disk brings all of them, which proves that the silence before came
  // from the failed commit and not from the setup.
  site_.Post("boss", edit);
  EXPECT_EQ(site_.Post("boss", get_title), "lamp");
  EXPECT_EQ(CountAlerts(), 2u);
  EXPECT_THAT(TakeMails(), ElementsAre("2:1"));
  EXPECT_EQ(site_.ListFiles(logs).size(), 1u);
}

TEST_F(MailedEvents, AlertsGoOutWhileMailIsSwitchedOff) {
  site_.Post("boss", [&] {
    AddMailedRule(Type::kAdded);
    // First the general switch is off while that of the library is on, then the other way round.
    // Neither import may send a mail, but the alerts do not depend on these switches.
    HSystemLogic::GetMailConfig()->SetProperty("AvailableLibraryMail", 0);
    NotifyCsvImport(library_, 1);
    HSystemLogic::GetMailConfig()->SetProperty("AvailableLibraryMail", 1);
    Root().GetObject(dbapp::kNotificationKey)->RemoveProperty(dbapp::kSendsMailKey);
    NotifyCsvImport(library_, 1);
  });
  EXPECT_EQ(CountAlerts(), 2u);
  EXPECT_THAT(TakeMails(), IsEmpty());
}

TEST_F(Events, TheLinkForMailIsKeptTrimmedUntilItIsCleared) {
  site_.Post("boss", [] {
    const auto stored = [] {
      return Describe({GetDBStore().GetObject("MailNotifyURL")}, {"NotifyURL", "NotifyURLString"});
    };
    SetNotifyURL(" http://a.example/ ");
    // A text that is not valid is refused with an error, and the link stored before stays in
    // place.
    EXPECT_EQ(ErrorOf([] { SetNotifyURL("\xff"); }), 10204);
    EXPECT_THAT(stored(), ElementsAre("1 http://a.example/"));
    ClearNotifyURL();
    EXPECT_THAT(stored(), ElementsAre("0"));
  });
}

TEST_F(Events, ARuleNeedsItsQueryToFindTheRecordAndItsIdsToHold) {
  site_.Post("boss", [&] { AddRule({.notice_recipients = {jiro_}}); });
  site_.PassTime(10);
  site_.Post("boss", [&] {
    // Moves the time stamp past the moment when the first rule was made, so the user ids in that
    // rule no longer hold and jiro gets nothing. The rule added next is newer and counts. Without
    // the time passed above, the two could not be told apart.
    SetDBTimeStamp(GetDBStore(), "ConnectTime");
    LimitToTitle(AddRule({.notice_recipients = {staff_}}), "desk");
    for (const char* title : {"lamp", "desk"})
      NotifyRecordAdded({.library = library_, .record = AddRecord(title)});
    // An import has no single record that the query could look for, so it passes with record
    // number 0. Of the two added records only number 2, "desk", is found.
    NotifyCsvImport(library_, 5);
  });
  EXPECT_THAT(ReadNotices("hanako", {"RNumber", "Modifier"}), ElementsAre("0 boss", "2 boss"));
  EXPECT_THAT(ReadNotices("jiro", {"RNumber"}), IsEmpty());
}

TEST_F(Events, ARuleOnAValueNamesItsField) {
  site_.Post("boss", [&] {
    AddRule({.type = Type::kValue,
             .field = HValue(title_).GetString(),
             .value = "desk",
             .notice_recipients = {taro_},
             .notice_subject = "%nF"});
    NotifyRecordAdded({.library = library_, .record = AddRecord("desk")});
  });
  // The subject keeps its placeholder as it is, and the field's name is stored beside it in Data.
  EXPECT_THAT(ReadNotices("taro", {"CondType", "Subject", "Data"}), ElementsAre("8 %nF Title"));
}

TEST_F(Events, ADeletionReachesCreatorAndWorkerThroughAnyRule) {
  site_.Post("boss", [&] {
    // The rule names no recipients. It only makes the library tell of deletions, and the creator
    // and worker come from the event.
    AddRule({.type = Type::kDeleted});
    NotifyRecordDeleted({.library = library_,
                         .record = 7,
                         .creator = taro_,
                         .creator_name = "taro",
                         .creation_time = HValue::TimeStamp(1000),
                         .worker = jiro_});
  });
  for (const char* account : {"taro", "jiro"}) {
    EXPECT_THAT(ReadNotices(account, {"RNumber", "Creater", "Modifier"}),
                ElementsAre("7 taro boss"));
  }
}

TEST_F(Events, RulesTellOfACommentOnlyThoseWhoMayReadIt) {
  site_.Post("boss", [&] {
    AddRule({.type = Type::kComment, .notice_recipients = {"All"}, .mention_recipients = {"All"}});
    // Hanako may not read the comments, and jiro not the records.
    SetAccessFromValues(GetOrCreateDBAccess(Root()), test_library::Form("%lu=15", staff_));
    OpenOnlyTo(GetCommentSettings(), taro_, jiro_);
    const uint32_t first = AddRecord(), second = AddRecord();
    NotifyCommentWritten({.library = library_, .record = first, .comment = AddComment(first, "a")});
    // An edit that brings a comment also meets a rule on comments, even when no changed field is
    // named.
    NotifyRecordEdited({.library = library_, .record = second, .comment = AddComment(second, "b")});
  });
  // Only taro may read both the record and the comment, and boss is the writer. Two comments with
  // a notice and a mention each make four.
  EXPECT_EQ(CountAlerts(), 4u);
  EXPECT_THAT(ReadNotices("taro", {"Data"}), ElementsAre("a", "b"));
  EXPECT_THAT(ReadMentions("taro", {"Data"}), ElementsAre("a", "b"));
}

TEST_F(Events, RulesTellOfARecordOnlyThoseWhoMayReadIt) {
  site_.Post("boss", [&] {
    AddRule({.notice_recipients = {"All"}, .mention_recipients = {"All"}});
    OpenOnlyTo(Root(), boss_, taro_);
    NotifyRecordAdded({.library = library_, .record = AddRecord()});
  });
  // Both alerts are taro's. boss may read the library too, but he added the record himself.
  EXPECT_EQ(CountAlerts(), 2u);
  EXPECT_THAT(ReadNotices("taro", {"RNumber"}), ElementsAre("1"));
  EXPECT_THAT(ReadMentions("taro", {"RID"}), ElementsAre("1"));
}

TEST_F(Events, WhomACommentMentionsGetsOneNoticeWithOrWithoutARule) {
  site_.Post("boss", [&] {
    AddRule({.type = Type::kEdited, .notice_recipients = {taro_}});
    const uint32_t record = AddRecord();
    NotifyRecordEdited({.library = library_,
                        .record = record,
                        .comment = AddComment(record, "look", {boss_, taro_, jiro_})});
  });
  EXPECT_EQ(CountAlerts(), 2u);
  // taro gets the notice of the rule and no second one for being mentioned. jiro, whom no rule
  // names, gets his from the comment alone.
  EXPECT_THAT(ReadNotices("taro", {"Type"}), ElementsAre("modify"));
  EXPECT_THAT(ReadNotices("jiro", {"Type", "Subject", "Data"}), ElementsAre("follow %nF look"));
}

TEST_F(Events, DeletingTheLastCommentTakesItsNoticeAndMentionsNobody) {
  site_.Post("boss", [&] {
    AddRule({.type = Type::kComment, .notice_recipients = {taro_}, .mention_recipients = {jiro_}});
    const uint32_t record = AddRecord();
    NotifyCommentWritten(
        {.library = library_, .record = record, .comment = AddComment(record, "a")});
  });
  EXPECT_THAT(ReadNotices("taro", {"Data"}), ElementsAre("a"));
  // This clears the mention that jiro got from writing the comment, so one caused by the deletion
  // would stand out below.
  Open("jiro", 1);
  site_.Post("boss", [&] { DeleteComment(1); });
  EXPECT_THAT(ReadNotices("taro", {"Data"}), IsEmpty());
  EXPECT_THAT(ReadMentions("jiro", {"Type"}), IsEmpty());
}

}  // namespace
