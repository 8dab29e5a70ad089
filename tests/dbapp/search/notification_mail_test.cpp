// Mail from a library's rules, through real servers and into mailboxes.
#include <poll.h>

#include "apps/address/books.h"
#include "apps/address/editing/companies.h"
#include "apps/mail/mail_site.h"
#include "apps/notify/notifications/external.h"
#include "apps/notify/notifications/external_settings.h"
#include "apps/objects/users.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/search/mail/notify_headers.h"
#include "dbapp/values/record_events.h"
#include "foundation/text/charset.h"
#include "server/system.h"
#include "support/mail_servers.h"
#include "support/processes.h"
#include "system/personal_logic.h"
#include "system/smart_logic.h"
#include "system/system_logic.h"

namespace {

// Forty-nine characters of three UTF-8 bytes each make 147 bytes, more than the 126 that a
// notification keeps of a name. 126 bytes are 42 whole characters, so the cut splits none of them.
constexpr char kLongName[] =
    "寿限無寿限無五劫の擦り切れ海砂利水魚の水行末雲来末風来末食う寝る処に住む処やぶら小路の藪柑子パ"
    "イポ";

HObject& GetSettings() { return *HSystemLogic::GetMailConfig(); }

// An installation that got its phrase with this in the environment variable NOTIFY_PHRASE.
std::unique_ptr<Installation> Install(const char* phrase) {
  auto site = std::make_unique<Installation>(ListUsers({"taro", "hanako", "jiro"}));
  platform::SetEnvironment("NOTIFY_PHRASE", phrase);
  // EnsureNotifyPhrase leaves a stored phrase as it is, so the property has to go first, and both
  // steps must run while the variable is set.
  site->Post("",
             [] { GetSettings().RemoveProperty("_NotifyPhrase"), dbapp::EnsureNotifyPhrase(); });
  // Cleared so that an installation made later in this process does not take up the same phrase
  // unasked.
  platform::UnsetEnvironment("NOTIFY_PHRASE");
  site->SetTime({2024, 5, 10, 9, 0});
  return site;
}

// The library "顧客" mails every new record to hanako, at her desk.
class MailingLibrary : public testing::Test {
 protected:
  MailingLibrary() {
    site_.Write("xn5/data/log/logger.ini",
                "[Global]\nStoreLimit=00\n[DivuziZod]\nMailNotifyError=1\n");
    // The library comes before the rule because AddRule looks it up by library_. Only the numbers
    // of both are kept, and later requests find the objects again by them.
    Do([&] {
      GetSettings().SetProperty("Mail", "system@example.jp");
      GetSettings().SetProperty("SMTP", "127.0.0.1");
      GetSettings().SetProperty("URL", "http://in.example/x");
      User("taro").SetProperty("Name", kLongName);
      User("hanako").SetProperty("Mail", "hanako@example.jp");
      library_ = test_library::MakeLibrary("顧客");
      rule_ = AddRule().GetOID();
      GetLibraryRoot(library_).GetObject(dbapp::kNotificationKey)->SetProperty("Exec", 1);
    });
  }

  // One Do is one request. Mail caused by a record goes out only if the request succeeds, so a
  // test looks for it after Do has returned.
  void Do(const std::function<void()>& work) const { site_.Post("taro", work); }
  HTarget& User(const char* account) const { return *dbapp::FindUser(site_.GetUserId(account)); }
  HDBNotificationCondition& AddRule() const {
    auto& rule = GetOrCreateLibraryNotificationConditionsById(library_).AddNew();
    // For the first record, this subject becomes "【レコード追加】顧客 No.1": %E gives the event, %L the
    // library's name and %R the record's number.
    rule.CopyFrom({.mail = {{.users = {site_.GetUserId("hanako")},
                             .subject = "【%E】%L No.%R",
                             .tells_event = true,
                             .has_link = true}}});
    return rule;
  }
  // Found by number in each request, so no pointer outlives the request it came from. The result
  // is used unchecked: the rule must exist.
  HDBNotificationCondition& Rule() const {
    return *GetLibraryNotificationConditionsById(library_)->FindPart(rule_);
  }
  // Storing the record and telling the notifier are two steps here. Tests that need field values
  // in the record do both themselves.
  void AddRecord() const {
    RecordNotifier::Get().OnAdded(
        {.library = library_, .record = test_library::AddRecord(library_, {})});
  }
  // Joins all the system log files and converts them from Shift_JIS, so that tests can compare
  // with UTF-8 literals. With nothing logged the answer is empty.
  std::string ReadOperationLog() const {
    std::string text;
    for (const std::string& name : site_.ListFiles("xn5/log/system"))
      text += site_.Read("xn5/log/system/" + name);
    return std::string(ShiftJisToUtf8(text).View());
  }

  // Declared before site_, which is bound to it: members are initialised in this order, and both
  // before the constructor's body uses them.
  std::unique_ptr<Installation> owned_site_ = Install("a phrase that two companies share");
  Installation& site_ = *owned_site_;
  uint32_t library_ = 0;
  uint32_t rule_ = 0;
};

// Points the SMTP port at a sink that keeps each mail as numbered files, the message in 1.eml and
// its envelope in 1.json. MailingLibrary alone leaves the port to the test.
class LibraryMail : public MailingLibrary {
 protected:
  LibraryMail() {
    Do([&] { GetSettings().SetProperty("SMTPPort", uint16_t{servers_.sink}); });
  }

  // The text stays empty where there is no such file, and the tests take "" to mean that no such
  // mail was sent.
  std::string ReadSent(const std::string& name) const {
    std::string text;
    platform::ReadWholeFile(servers_.directory / ("sink/" + name), text);
    return text;
  }
  // Hanako fetches the mail from Dovecot. Answers how many mails her inbox has then.
  size_t Receive(const Installation& site, const std::string& mail) {
    // The counter runs on across installations, because they all fetch from the same server and
    // each delivery needs a name of its own.
    servers_.Deliver(std::to_string(1000 + ++delivered_), mail);
    site.Post("hanako", [&] {
      // The account is made once per installation; a second one would fetch the same mailbox
      // again.
      if (!GetMailServers().GetHead()) GetInbox(), AddAccount(servers_.pop3, servers_.sink);
    });
    site.Post("hanako", [] { CallCommand("Mail", "Receive"); });
    // Counts the whole inbox and not just what came now, so expected numbers add up over several
    // calls for one installation.
    return site.Post("hanako", [] { return ListSubjects(GetInbox()).size(); });
  }
  static size_t CountExternal(const Installation& site) {
    return site.Post("hanako", [] { return notify::ListExternalNotifys({}, 9).size(); });
  }

  MailServers servers_;
  int delivered_ = 0;
};

TEST_F(LibraryMail, AnotherProgramReadsItAndFindsTheDigestRight) {
  Do([&] { AddRecord(); });
  // Works out the digest apart from the code under test: each of our header values as it stands in
  // the raw mail, folds included, followed by "-", then the phrase, all through MD5. Digest is the
  // last of our headers, hence ours[:-1]. The third result shows that the long name really was
  // folded, so the folding is covered too.
  constexpr char kReadBack[] = R"(
import email, email.policy, hashlib, re, sys
raw = open(sys.argv[1], "rb").read()
mail = email.message_from_bytes(raw, policy=email.policy.default)
ours = re.findall(rb"^X-Tarvex-Notify-([\w-]+): (.*(?:\r\n .*)*)\r$", raw, re.M)
source = b"".join(value + b"-" for _, value in ours[:-1]) + b"a phrase that two companies share"
print(mail.defects, hashlib.md5(source).hexdigest() == mail["X-Tarvex-Notify-Digest"], b"\r\n " in dict(ours)[b"Name"])
for name in ["To", "Subject", "X-Mailer"] + ["X-Tarvex-Notify-" + name.decode() for name, _ in ours[:-1]]:
    print(name.removeprefix("X-Tarvex-Notify-"), mail[name])
print(*mail.get_content().splitlines()[1:3]))";
  const HString product =
      site_.Get("", [] { return GetCurrentSystem().GetProperty("ProductID").GetString(); });
  const HString link =
      HString::Formatted("http://in.example/mobigate.exe?page=DBRecord&did=%lu&rid=1", library_);
  // The unique ID joins product, library, record 1 and rule. The name is cut to 126 bytes, and the
  // last line is the second and third line of the body, joined by a space.
  const HString expected = HString::Formatted(
      "[] True True\nTo hanako@example.jp\nSubject 【レコード追加】顧客 No.1\nX-Mailer Tarvex "
      "Plexon 10.8\n"
      "App-Name Tarvex Plexon\nApp-Ver 10.8.4\nApp-URL %s\nApp-UniqueID %s-%lu-1-%lu-0\nDate "
      "%s\nName %s\n"
      "「顧客」にレコード(No.1)を追加しました %s\n",
      link, product, library_, rule_, FormatRfc822Date(site_.GetTimeStamp()),
      HString(kLongName, 126), link);
  // UTF-8 mode keeps Python's output independent of the locale of the machine.
  EXPECT_EQ(RunProgram({kPython, "-X", "utf8", "-c", kReadBack, servers_.directory / "sink/1.eml"}),
            expected.View());
}

// One and the same mail goes to three installations, and only the state of each decides what
// becomes of it.
TEST_F(LibraryMail, ItComesWithANoticeHereAndIsANotificationWhereThePhraseIsShared) {
  Do([&] { AddRecord(); });
  const std::string mail = ReadSent("1.eml");

  // Hanako already has a notice of the record in the installation that sent the mail, so here it
  // stays an ordinary mail and makes no second notification.
  EXPECT_EQ(Receive(site_, mail), 1u);
  EXPECT_EQ(CountExternal(site_), 0u);
  site_.Post("hanako", [&] {
    HTarget* notice = HPersonalLogic::FindRecordNotice(library_, 1);
    ASSERT_TRUE(notice);
    EXPECT_EQ(Text(*notice, "Type"), "external");
    EXPECT_EQ(Text(*notice, "Modifier"), std::string(kLongName, 126));
  });

  // With the same phrase the digest verifies, and the mail becomes a notification instead of
  // entering the inbox, which stays at 0.
  const auto partner = Install("a phrase that two companies share");
  EXPECT_EQ(Receive(*partner, mail), 0u);
  partner->Post("hanako", [&] {
    const auto entries = notify::ListExternalNotifys("Tarvex Plexon", 9);
    ASSERT_EQ(entries.size(), 1u);
    EXPECT_EQ(Text(*entries[0], "Subject"), "【レコード追加】顧客 No.1");
    EXPECT_THAT(Text(*entries[0], "URL"), HasSubstr("page=DBRecord"));
    EXPECT_EQ(entries[0]->GetProperty("CTime").GetLong(), site_.GetTimeStamp());
  });

  const auto stranger = Install("");
  EXPECT_EQ(Receive(*stranger, mail), 1u);
  EXPECT_EQ(CountExternal(*stranger), 0u);
}

TEST_F(LibraryMail, ItStaysAMailWithAChangedHeaderAndForWhoeverWantsNoNotifications) {
  for (int i = 0; i < 3; ++i) Do([&] { AddRecord(); });
  // Both addresses have 17 characters and differ in one letter, so nothing but the value changes
  // and the digest no longer fits. If the link were not in the mail, find would give npos and
  // replace would throw.
  const auto forged = [&](const char* name) {
    std::string mail = ReadSent(name);
    return mail.replace(mail.find("http://in.example"), 17, "http://on.example");
  };
  const auto partner = Install("a phrase that two companies share");
  EXPECT_EQ(Receive(*partner, forged("1.eml")), 1u);

  // An allowed host is enough by itself: the second mail becomes a notification although its
  // digest does not fit, and the inbox keeps its one mail.
  partner->Post("hanako", [] { AddAllowDomain("http://", "on.example"); });
  EXPECT_EQ(Receive(*partner, forged("2.eml")), 1u);
  EXPECT_EQ(CountExternal(*partner), 1u);

  // The third mail is unchanged and its digest fits, yet it joins the first in the inbox because
  // the user's own setting comes first.
  partner->Post("hanako", [] { SetUseNotify(false); });
  EXPECT_EQ(Receive(*partner, ReadSent("3.eml")), 2u);
}

TEST_F(LibraryMail, DesksShareOneMailAndEachPhoneGetsItsOwnLink) {
  Do([&] {
    SmartLogic::GetSystemSettings(true)->SetProperty("URL", "http://phone.example/m");
    SetNotifySmart(User("jiro"), true);
    SmartLogic::GetUserSettings(&User("jiro"))->SetProperty("Mail", "jiro@phone.example");
    Rule().AddUID(site_.GetUserId("jiro"));
    Rule().AddAddress("desk@example.jp");
    // A second rule for hanako must not bring her a second mail; the missing 3.json below shows
    // it.
    AddRule();
    AddRecord();
  });
  EXPECT_THAT(ReadSent("1.json"),
              testing::AllOf(HasSubstr("hanako@example.jp"), HasSubstr("desk@example.jp")));
  EXPECT_THAT(ReadSent("2.json"), HasSubstr(R"(["jiro@phone.example"])"));
  EXPECT_EQ(ReadSent("3.json"), "");
  // Undoes the transfer encoding, without which the link might not be readable in the file.
  constexpr char kPrintBody[] =
      "import email, sys; "
      "print(email.message_from_file(open(sys.argv[1])).get_payload(decode=True))";
  EXPECT_THAT(RunProgram({kPython, "-c", kPrintBody, servers_.directory / "sink/2.eml"}),
              testing::ContainsRegex("http://phone.example/m\\?sa=[^&]+&p=dbRC&did=[0-9]+&rid=1"));
}

// One bad address must not cost the others their mail, and a long list is spread over two
// envelopes.
TEST_F(LibraryMail, OfManyEachGetsItButThoseWhomTheServerRefuses) {
  Do([&] {
    HVector& addresses = GetOrCreateValues(Rule(), "Addresses");
    for (const char* refused : {"nobody@example.jp", "a b <"}) addresses.Add(refused);
    for (int i = 0; i < 120; ++i) addresses.Add(HString::Formatted("p%d@example.jp", i));
    AddRecord();
  });
  const std::string envelopes = ReadSent("1.json") + ReadSent("2.json");
  EXPECT_EQ(std::ranges::count(envelopes, '@'), 2 + 1 + 120);
  EXPECT_EQ(ReadSent("3.json"), "");
  // An address refused by the server is logged with the server's reply, a malformed one by itself.
  EXPECT_THAT(ReadOperationLog(),
              AllOf(HasSubstr("(nobody@example.jp: 550 No such user)"), HasSubstr("(a b <)")));
}

TEST_F(LibraryMail, ItNamesAClosedCompanyOnlyToThoseWhoMayReadIt) {
  Do([&] {
    User("jiro").SetProperty("Mail", "jiro@example.jp");
    const uint32_t book = AddressLogic::AddBook("Board");
    // Taro and hanako are given access to the book and jiro is not, which is what parts the two
    // mails below.
    AddressLogic::SetBookAccess(
        book, false,
        test_library::Form("%lu=100&%lu=100", site_.GetUserId("taro"), site_.GetUserId("hanako")));
    const uint32_t company = AddressLogic::CreateCompanyFromArguments(
        book, {test_library::Form("CompanyName=Secret&CompanyYomi=a")});
    const uint32_t field =
        CreateField(library_, test_library::Form("Type=AppAddress&Name=Customer"));
    // "%%" leaves a percent sign, so for field 5 the subject is "Sold to %5F", which stands for
    // that field's value.
    Rule().SetSubject(HString::Formatted("Sold to %%%luF", field));
    Rule().SetRecord(true), Rule().AddFID(field);
    Rule().AddUID(site_.GetUserId("jiro"));
    Rule().AddAddress("desk@example.jp");
    // AddRecord stores an empty record, so this one is made here with the company as its value.
    RecordNotifier::Get().OnAdded(
        {.library = library_, .record = test_library::AddRecord(library_, {{field, company}})});
  });
  EXPECT_THAT(ReadSent("1.json"),
              testing::AllOf(HasSubstr("hanako@example.jp"), HasSubstr("desk@example.jp")));
  EXPECT_THAT(ReadSent("2.json"), HasSubstr(R"(["jiro@example.jp"])"));
  EXPECT_EQ(ReadSent("3.json"), "");
  constexpr char kCount[] =
      "import email, email.policy, sys; "
      "mail = email.message_from_file(open(sys.argv[1]), policy=email.policy.default); "
      "print((mail['Subject'] + mail.get_content()).count('Secret'), end='')";
  // The name occurs once in the subject and once in the body for those who may read it. Jiro's
  // mail must hold it in neither place.
  for (const auto& [name, count] : {std::pair{"1.eml", "2"}, {"2.eml", "0"}})
    EXPECT_EQ(
        RunProgram({kPython, "-c", kCount, servers_.directory / ("sink/" + std::string(name))}),
        count);
}

TEST_F(LibraryMail, AFailureIsLoggedWithItsReasonAndTheRecordStays) {
  const auto set = [](const char* key, const HValue& value) {
    GetSettings().SetProperty(key, value);
  };
  const ReservedPort closed;
  // The faults pile up, since none is undone: each case must bring out its own reason with all the
  // earlier ones still in place. Keep the order when adding a case.
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { Rule().AddAddress("nobody@example.jp"); },
       "宛先のメールアドレスが受け付けられません(nobody@example.jp: 550 No such user)"},
      {[&] { set("SMTPPort", uint16_t{closed}); }, "送信メールサーバーに接続できません"},
      {[&] {
         // Bars only the closed port. The POP3 server of the next case has the same address and
         // must remain reachable, or its login could not fail.
         site_.Write("mailserver.ini", "[Black]\nSubnet=127.0.0.0/8:" + closed.ToString() + "\n");
       },
       "送信メールサーバーを使用できません(127.0.0.1)"},
      {[&] {
         set("POPBeforeSMTP", 1), set("POP3", "127.0.0.1"),
             set("POP3Port", uint16_t{servers_.pop3});
         set("Name", "hanako"), set("_Password", SealSecret("wrong"));
       },
       "受信メールサーバーの認証（POP before SMTP）に失敗しました"},
      {[&] { Rule().AddAddress("a b <"); }, "宛先のメールアドレスが受け付けられません(a b <)"},
      {[&] { set("Mail", "<"); }, "差出人のメールアドレスが正しくありません(<)"},
  };
  for (const auto& [spoil, reason] : cases) {
    // The fault is made in the same request as the record, so it already holds when that record's
    // mail is sent.
    Do([&] { spoil(), AddRecord(); });
    EXPECT_THAT(ReadOperationLog(), HasSubstr("(データベースID)" + std::to_string(library_) +
                                              "(データベース名)顧客(詳細)" + reason));
  }
  // Hanako got the first: it was another who was refused.
  EXPECT_THAT(ReadSent("1.json"), HasSubstr(R"(["hanako@example.jp"])"));
  EXPECT_EQ(ReadSent("2.eml"), "");
  // There is one record for each case, so the last has the number 6. It exists although its mail
  // failed.
  Do([&] { EXPECT_TRUE(FindLibraryRecord(GetLibraryRoot(library_), std::size(cases))); });
}

TEST_F(LibraryMail, ItLogsInByTheAccountForSmtpWhereThereIsOne) {
  const auto send_as = [&](const char* name_key, const char* password_key, const char* password) {
    Do([&] {
      GetSettings().SetProperty(name_key, "hanako");
      GetSettings().SetProperty(password_key, SealSecret(password));
      AddRecord();
    });
  };
  Do([&] {
    GetSettings().SetProperty("SMTPPort", uint16_t{servers_.smtp});
    GetSettings().SetProperty("SMTPAuth", 1);
    GetSettings().SetProperty("SMTPType", 1);
  });
  send_as("Name", "_Password", "himitsu");
  EXPECT_THAT(ReadSent("1.eml"), HasSubstr("rid=1"));

  // Spoils the general password, so the second mail can only get through with the account under
  // the SMTP keys.
  Do([] { GetSettings().SetProperty("_Password", SealSecret("wrong")); });
  send_as("SMTPName", "_SMTPPassword", "himitsu");
  EXPECT_THAT(ReadSent("2.eml"), HasSubstr("rid=2"));
  // An empty log shows that no login with the wrong password was tried and reported on the way.
  EXPECT_EQ(ReadOperationLog(), "");
}

TEST_F(LibraryMail, NoneLeavesOfARequestThatFails) {
  const auto failing = [&] {
    AddRecord();
    throw HServerException(kErrorInternal);
  };
  EXPECT_EQ(ErrorOf([&] { Do(failing); }), kErrorInternal);
  // A further request gives mail left waiting by the failed one a chance to go out, so that its
  // absence means it was dropped.
  Do([] {});
  EXPECT_EQ(ReadSent("1.eml"), "");
}

// Built on MailingLibrary because the mail server here is a bare socket that accepts the
// connection and never says a word.
TEST_F(MailingLibrary, WhileTheServerKeepsSilentAnotherUserSavesARecord) {
  const ReservedPort port;
  const int listener = socket(AF_INET, SOCK_STREAM, 0);
  const sockaddr_in address = GetLoopbackAddress(port);
  ASSERT_EQ(bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  listen(listener, 5);
  Do([&] { GetSettings().SetProperty("SMTPPort", uint16_t{port}); });

  EXPECT_TRUE(RunInParallel(2, [&](int index) {
    if (index == 0) return Do([&] { AddRecord(); });
    // Once a caller arrives, taro's request is in the middle of sending. The minute is only a
    // limit for a run in which nobody calls.
    pollfd caller = {listener, POLLIN, 0};
    ASSERT_EQ(poll(&caller, 1, 60'000), 1);
    const int connection = accept(listener, nullptr, nullptr);
    // Number 2 shows that taro's record is already stored, and that his wait for the server does
    // not keep hanako from writing.
    EXPECT_EQ(site_.Post("hanako", [&] { return test_library::AddRecord(library_, {}); }), 2u);
    // With no waiting time, 0 means that the sender has not hung up. Otherwise hanako might have
    // saved only after the wait was over, which would prove nothing.
    pollfd hung_up = {connection, POLLRDHUP, 0};
    EXPECT_EQ(poll(&hung_up, 1, 0), 0) << "the request has given up first";
    // Ends the silence, so that taro's request fails, logs the error and lets RunInParallel
    // return.
    close(connection);
  }));
  close(listener);
  EXPECT_THAT(ReadOperationLog(), HasSubstr("MailNotifyError"));
}

}  // namespace
