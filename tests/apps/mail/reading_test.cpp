#include "apps/mail/mailbox/filters.h"
#include "apps/mail/mailbox/news.h"
#include "apps/mail/mailbox/subscriptions.h"
#include "apps/mail/sending/attachments.h"
#include "apps/mail/sending/mail_text.h"
#include "apps/notify/history/histories.h"
#include "foundation/text/text_checks.h"
#include "mail_site.h"
#include "objectdb/stores/database.h"
#include "support/phone.h"

namespace {

using ReadingMail = MailSite;

HMail& GetMail(uint32_t id) { return RequireClass<HMail>(GetElement(id)); }

std::vector<std::string> ListAttachments(HMail& mail, const HArgs& arguments = {}) {
  std::vector<std::string> names;
  HObject* parts = mail.CallMethod("GetAllAttachmentParts", arguments).GetObject();
  for (HListWalk walk(AsCollection(parts)); HObject* part = walk.Next();) {
    names.push_back(Text(*part, "MultipartPath") + " " + Text(*part, "Name"));
  }
  return names;
}

TEST_F(ReadingMail, TheTextIsChosenAmongThePartsAndTheRestAreAttachments) {
  const std::string plain = TextPart("plain", "plain");
  const std::string html = TextPart("html", "<p>html</p>");
  const std::string both = Multipart("alternative", {plain, html});
  const std::string photo = "Content-Type: image/jpeg\r\n\r\n\xFF\xD8";
  const std::string named = "Content-Type: text/plain; name=b.txt\r\n\r\nnamed";
  std::string deep = plain;
  for (int level = 0; level < 12; ++level) deep = Multipart("mixed", {deep});
  const struct {
    std::string source;
    const char* text;
    const char* html;
    std::vector<std::string> attachments;
  } cases[] = {
      {"Subject: x\r\n\r\nbare\r\n", "bare", "", {}},
      {html, "html", "<p>html</p>", {}},
      {both, "plain", "<p>html</p>", {}},
      {Multipart("mixed", {both, FilePart("a b.pdf", "1")}),
       "plain",
       "<p>html</p>",
       {".1 a_b.pdf"}},
      {Multipart("mixed", {plain, FilePart("b.txt", "2", "text/plain")}),
       "plain",
       "",
       {".1 b.txt"}},
      {Multipart("mixed", {plain, plain}), "plain\r\nplain", "", {}},
      {Multipart("mixed", {plain, both}), "plain\r\nplain", "", {}},
      {Multipart("mixed", {plain, "Content-Type: message/rfc822\r\n\r\n" + plain}),
       "plain",
       "",
       {".1 notitle.eml"}},
      {Multipart("mixed", {plain, FilePart("c", "3", "text/csv; name=multipart.csv")}),
       "plain",
       "",
       {".1 c"}},
      {deep, "", "", {".0.0.0.0.0.0.0.0.0.0.0 notitle"}},
      // Behind a photo, and behind what a mailing list puts in front.
      {Multipart("mixed", {photo, plain}), "plain", "", {".0 image.jpg"}},
      {Multipart("mixed", {plain, html, plain}), "plain\r\nhtml\r\nplain", "", {}},
      {Multipart("mixed", {photo, Multipart("alternative", {plain, Multipart("related", {html})})}),
       "plain",
       "<p>html</p>",
       {".0 image.jpg"}},
      // A program that writes the HTML around its files.
      {Multipart("alternative", {plain, Multipart("mixed", {html, photo, html})}),
       "plain",
       "<p>html</p>\r\n<p>html</p>",
       {".1.1 image.jpg"}},
      // A text that is a file, and one that only has a name because the mail begins with it.
      {Multipart("mixed", {FilePart("a.txt", "file", "text/plain"), plain}),
       "plain",
       "",
       {".0 a.txt"}},
      {Multipart("mixed", {plain, named}), "plain", "", {".1 b.txt"}},
      {Multipart("mixed", {named, plain}), "named\r\nplain", "", {}},
      {Multipart("mixed", {photo, named}), "named", "", {".0 image.jpg", ".1 b.txt"}},
      {Multipart("mixed", {"Content-Disposition: attachment\r\n\r\nno type", plain}),
       "plain",
       "",
       {".0 notitle.txt"}},
      // Unnamed parts that phones open by their names.
      {Multipart("alternative",
                 {plain, html, "Content-Type: text/calendar; method=REQUEST\r\n\r\n"}),
       "plain",
       "<p>html</p>",
       {".2 invite.ics"}},
      // The same once more, for programs that can show it.
      {Multipart("alternative", {plain, "Content-Type: text/x-amp-html\r\n\r\n<p>live</p>", html}),
       "plain",
       "<p>html</p>",
       {}},
      {Multipart("report", {plain, "Content-Type: message/delivery-status\r\n\r\nStatus: 5.1.1"}),
       "plain",
       "",
       {".1 notitle.txt"}},
      {"Content-Type: multipart/mixed; boundary=none\r\n\r\nno delimiter", "no delimiter", "", {}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.source);
    const uint32_t id = Store(each.source);
    Do([&] {
      EXPECT_EQ(TrimmedView(Text(GetMail(id), "Data")), each.text);
      EXPECT_EQ(Text(GetMail(id), "HtmlData"), each.html);
      EXPECT_EQ(ListAttachments(GetMail(id)), each.attachments);
      EXPECT_EQ(GetMail(id).GetProperty("IsBareFile"), HValue());
    });
  }
}

TEST_F(ReadingMail, APlainTextThatSaysNothingDoesNotHideTheLetter) {
  std::string letter;
  for (int i = 0; i < 15; ++i) letter += "ご注文ありがとうございます。";
  const std::string html = "<p>" + letter + "</p>";
  const std::string hint = "このメールはHTML形式です。";
  const std::tuple<std::string, std::string, std::string, std::string> cases[] = {
      {" \r\n\u3000\u00A0\u200B\uFEFF\r\n", html, letter, html},
      {hint, html, letter, html},
      {hint, "<p>HTML</p>", hint, "<p>HTML</p>"},
      {letter, "<img src='cid:logo'>", letter, ""},  // a forward quotes HTML, where there is any
      {" ", "<a href='https://a.example/'><img></a>", "https://a.example/",
       "<a href='https://a.example/'><img></a>"}};
  for (const auto& [plain, rich, text, quoted] : cases) {
    const uint32_t id =
        Store(Multipart("alternative", {TextPart("plain", plain), TextPart("html", rich)}));
    EXPECT_EQ(Do([&] { return std::string(TrimmedView(GetMail(id).PeekText())); }), text);
    EXPECT_EQ(TrimmedView(Read(id, "Data")), text);
    EXPECT_EQ(Read(id, "HtmlData"), quoted);
  }
}

TEST_F(ReadingMail, AMailThatIsNothingButATextFileShowsItAndKeepsIt) {
  const uint32_t id = Store("Subject: x\r\n" + FilePart("a.txt", "file", "text/plain"));
  EXPECT_EQ(Read(id, "Data"), "file");
  EXPECT_EQ(Read(id, "IsBareFile") + Read(id, "FileAttached"), "11");
  Do([&] { EXPECT_EQ(CollectForwardFiles(id, false)->GetCount(), 1); });
}

TEST_F(ReadingMail, ListsTellOfFilesWhereThePageShowsAny) {
  const std::string plain = TextPart("plain", "x");
  const std::string signature = FilePart("smime.p7s", "1", "application/pkcs7-signature");
  const std::pair<std::string, bool> cases[] = {
      {plain, false},
      {Multipart("alternative", {plain, TextPart("html", "x")}), false},
      {Multipart("mixed", {plain, plain}), false},
      {"Content-Type: multipart/mixed; boundary=none\r\n\r\nx", false},
      {Multipart("mixed", {plain, FilePart("a", "1")}), true},
      {Multipart("signed", {plain, signature}), true},
      {FilePart("a.pdf", "%PDF", "application/pdf"), true}};
  Phone phone(site);
  phone.LogIn("taro");
  for (const auto& [source, brings_files] : cases) {
    const uint32_t id = Store("Subject: x\r\n" + source);
    const std::string query = "&ETS=" + Read(id, "CTime") + "&EID=" + Id(id);
    EXPECT_EQ(phone.Get("p=mail/folder").Shows("添付あり"), brings_files) << source;
    EXPECT_EQ(phone.Get("p=mail/read" + query).Shows("添付ファイル"), brings_files) << source;
    Do([&] { DeleteElementPermanently(id); });
  }
}

TEST_F(ReadingMail, StoredMailIsReadAnewByTheRulesOfToday) {
  const uint32_t id = Store(Multipart("mixed", {FilePart("a", "1"), TextPart("plain", "letter")}));
  // As older releases have stored it.
  Do([&] {
    HMail& mail = GetMail(id);
    mail.UpgradeScheme();
    mail.SetProperty("Data", "");
    mail.SetProperty("CharSet", "UTF-8");
    mail.RemoveProperty("FileAttached");
    GetOrCreateValues(mail, "ContentParts").RemoveAll();
    EXPECT_THAT(ListAttachments(mail), ElementsAre(".0 a", ".1 notitle.txt"));
  });
  EXPECT_EQ(Read(id, "FileAttached"), "1");
  for (const char* charset : {"-", "UTF-8"}) {
    Do([&] {
      GetMail(id).SetProperty("Data", "");
      GetMail(id).CallMethod("Reload", {charset});
      EXPECT_THAT(ListAttachments(GetMail(id)), ElementsAre(".0 a"));
    });
    EXPECT_EQ(Read(id, "Data"), "letter");
  }
}

TEST_F(ReadingMail, PartsTellWhatTheyAreAndAreFoundByTheirPath) {
  const std::string picture("\xFF\xD8\x00\xA4\xA2", 5);
  const uint32_t id = Store(Multipart(
      "mixed",
      {TextPart("plain", "あ"),
       Multipart("related", {"Content-ID: <p1>\r\nContent-Disposition: INLINE; filename=p.jpg\r\n" +
                             FilePart("ignored", picture, "IMAGE/JPEG; x=y")})}));
  Do([&] {
    HMail& mail = GetMail(id);
    HObject& part = *mail.CallMethod("GetPartFromPath", {"1..0"}).GetObject();
    for (const auto& [name, value] : {std::pair{"Type", "image/jpeg"},
                                      {"MIMEType", "IMAGE/JPEG"},
                                      {"SubType", "JPEG"},
                                      {"ParentType", "multipart/related"},
                                      {"ContentId", "p1"},
                                      {"IsInline", "1"},
                                      {"Size", "5"},
                                      {"TextData", ""}}) {
      EXPECT_EQ(Text(part, name), value) << name;
    }
    EXPECT_EQ(mail.GetByOID(1), &part);
    EXPECT_EQ(Text(*mail.GetByOID(0), "TextData"), "あ");
    EXPECT_EQ(mail.FindPartByPath(".1.0")->GetBytes(), picture);
    EXPECT_EQ(mail.FindPartByPath(""), &mail);
    for (const char* path : {".2", ".x", ".-1", ".0.0", ".99999999999"}) {
      EXPECT_EQ(mail.FindPartByPath(path), nullptr) << path;
    }
    EXPECT_THAT(ListAttachments(mail, {1}), IsEmpty());
    EXPECT_THAT(ListAttachments(mail, {0, 0}), ElementsAre(".0 notitle.txt", ".1.0 p.jpg"));
  });
}

TEST_F(ReadingMail, ItsTextIsKeptOnceReadAndCanBeReadInAnotherCharset) {
  const uint32_t id =
      Store("Content-Type: text/plain; charset=\"Shift_JIS\"\r\n\r\n\xA4\xA2\xA4\xA4\r\n");
  const auto reload = [&](const char* charset) {
    Do([&] { GetMail(id).CallMethod("Reload", {charset}); });
    return Read(id, "Data") + " " + Read(id, "CharSet");
  };
  EXPECT_EQ(reload("EUC-JP"), "あい EUC-JP");
  EXPECT_EQ(reload(""), "あい EUC-JP");
  reload("x-unknown");
  EXPECT_EQ(Read(id, "ConvertFailure"), "1");
  EXPECT_EQ(reload("-"), "､｢､､ Shift_JIS");
  EXPECT_EQ(Read(id, "ConvertFailure"), "");
  RemoveFile(site.GetPath() + Files() + "/" + std::to_string(id));
  EXPECT_EQ(reload("EUC-JP"), "､｢､､ ");
}

TEST_F(ReadingMail, OlderMailHoldsItsSourceInTheStore) {
  const uint32_t id = Do([] {
    HTarget& mail = NewElement(mail::kReceivedMail, kMailEpoch);
    auto* source = mail.GetDatabase()->NewObject<HMailSource>();
    source->GetEntity().Load("Reply-To: desk@example.jp\r\n\r\nolder");
    mail.SetObject("Source", source);
    return mail.GetOID();
  });
  EXPECT_EQ(Read(id, "Data"), "older");
  EXPECT_EQ(Read(id, "ReplyTo"), "desk@example.jp");
}

TEST_F(ReadingMail, AnAnswerBeginsWithWhatTheMailTells) {
  const uint32_t id = Store(MakeMail(
      "RE:x", 0,
      "From: Ken <ken@example.jp>\r\nTo: Taro@Example.jp,\r\n =?UTF-8?B?5bGx55SwLCDoirE=?= "
      "<hana@example.jp>\r\nCc: Group: jiro@example.jp, KEN@example.jp, Jiro@example.jp;\r\n",
      "one\r\ntwo\r\n"));
  EXPECT_EQ(ErrorIn([&] { Text(GetMail(id), "ReplyCc"); }), 501);
  Do([] { AddAccount(1, 1); });
  for (const auto& [name, value] :
       {std::pair{"ReplyCc", "\"山田, 花\" <hana@example.jp>, jiro@example.jp"},
        {"ReplyTo", "Ken <ken@example.jp>"},
        {"ReplySubject", "Re: RE:x"},
        {"ForwardSubject", "Fwd: RE:x"},
        {"ReplyContents", "> one\r\n> two"},
        {"FromName", "Ken"},
        {"FromMail", "ken@example.jp"},
        {"SizeKB", "1"}}) {
    EXPECT_EQ(Read(id, name), value) << name;
  }
  EXPECT_EQ(Read(Store("Subject: rE: y\r\n\r\n"), "ReplySubject"), "rE: y");

  const uint32_t html = Store("Subject: <b>\r\n" + TextPart("html", "hi<script>x()</script>"));
  const mail::MailText quote = Do([&] { return BuildQuote(GetMail(html)); });
  EXPECT_TRUE(quote.is_html);
  EXPECT_THAT(quote.text.GetText(), AllOf(HasSubstr("Subject: &lt;b&gt;<br>\r\n"),
                                          HasSubstr(" +09:00"), Not(HasSubstr("x()"))));
}

TEST_F(ReadingMail, ACommaInTheSendersNameMakesNoSecondRecipient) {
  const std::pair<std::string, const char*> cases[] = {
      {"From: =?UTF-8?B?5bGx55SwLCDoirE=?= <h@example.jp>", "\"山田, 花\" <h@example.jp>"},
      {"Reply-To: =?UTF-8?Q?Doe=2C_J?= <j@example.jp>", "\"Doe, J\" <j@example.jp>"},
      {"From: \"Doe, J\" <j@example.jp>", "\"Doe, J\" <j@example.jp>"},
      {"From: =?UTF-8?Q?Re=3AZero?= <r@example.jp>", "\"Re:Zero\" <r@example.jp>"},
      {"From: =?UTF-8?Q?=E5=B1=B1=2C_=E8=8A=B1_=40=E6=9D=B1?= <h@example.jp>",
       "\"山, 花 @東\" <h@example.jp>"},
      {"From: =?UTF-8?Q?19=22_=5C?= <r@example.jp>", "\"19\\\" \\\\\" <r@example.jp>"},
      {"From: =?UTF-8?Q?=E5=B1=B1?= <y@example.jp>", "山 <y@example.jp>"},
      {"Reply-To: a@example.jp, B <b@example.jp>", "a@example.jp, B <b@example.jp>"}};
  for (const auto& [field, recipients] : cases) {
    EXPECT_EQ(Read(Store(field + "\r\n\r\nx"), "ReplyTo"), recipients);
  }
}

TEST_F(ReadingMail, HeaderTextsWithoutACharsetAreReadLikeTheirOwnWriters) {
  const std::pair<std::string, std::string> words[] = {
      {"\x95\x5C\x8E\x86", "Shift_JIS"}, {"\xC9\xBD\xBB\xE6", "EUC-JP"}, {"表紙", "UTF-8"}};
  Do([] { AddAccount(1, 1); });
  for (const auto& [bytes, charset] : words) {
    SCOPED_TRACE(charset);
    const uint32_t id =
        Store("Subject: " + bytes + "\r\nFrom: " + bytes + " <a@example.jp>\r\nCc: " + bytes +
              " <b@example.jp>\r\n" + Multipart("mixed", {FilePart(bytes + ".txt", "1")}));
    EXPECT_EQ(Read(id, "Subject"), "表紙");
    EXPECT_EQ(Read(id, "FromName"), "表紙");
    EXPECT_EQ(Read(id, "ReplyCc"), "\"表紙\" <b@example.jp>");
    Do([&] { EXPECT_THAT(ListAttachments(GetMail(id)), ElementsAre(".0 表紙.txt")); });
  }
  // As older releases have stored it.
  const uint32_t id = Store("Subject: \x95\x5C\r\n\r\n");
  Do([&] {
    GetMail(id).SetProperty("Subject", "\uFFFD\\");
    GetMail(id).CallMethod("Reload", {"-"});
  });
  EXPECT_EQ(Read(id, "Subject"), "表");
  std::string repeated;
  while (repeated.size() < (256 << 10)) repeated += "表";
  EXPECT_THAT(Read(Store("Subject: " + repeated + "\r\n\r\n"), "Subject"),
              testing::StartsWith("表表"));
}

TEST_F(ReadingMail, TheLinksOfHtmlStandBelowItsText) {
  const uint32_t id = Store(TextPart(
      "html",
      "<a href='https://a.example/?x=1&amp;y=2'>here</a> <a href='https://a.example/?x=1&amp;"
      "y=2'>again</a> <a href='http://b.example/'>http://b.example/</a> <a href='#top'>up</a>"));
  EXPECT_EQ(Read(id, "Data"), "here again http://b.example/ up\n\nhttps://a.example/?x=1&y=2");
}

TEST_F(ReadingMail, TheTitleOfAnEventIsItsSummaryOrElseItsMenu) {
  const std::string longest(1000, 'x');  // that a form may send
  for (const auto& [lines, title] : {std::pair<std::string, std::string>{"", "Visit"},
                                     {"SUMMARY:Plan\r\n", "Plan"},
                                     {"SUMMARY:" + longest + "y\r\n", longest}}) {
    const std::string event = "BEGIN:VCALENDAR\r\nX-TX-EVENT:Visit\r\n" + lines;
    const uint32_t id = Store(Multipart("mixed", {FilePart("e.vcs", event, "text/calendar")}));
    Do([&] {
      CallCommand("Mail", "OutputVCalendarValues", {id, ".0"});
      EXPECT_EQ(Form().GetValue("Detail").GetString(), title);
    });
  }
}

TEST_F(ReadingMail, OnlyAnEventThatIsProposedCanBeEntered) {
  const auto store = [&](const std::string& lines) {
    return Store("Subject: x\r\n" +
                 Multipart("alternative",
                           {TextPart("plain", "x"),
                            "Content-Type: text/calendar; charset=UTF-8\r\n\r\nBEGIN:VCALENDAR\r\n"
                            "VERSION:2.0\r\n" +
                                lines + "\r\nEND:VCALENDAR\r\n"}));
  };
  const std::string event =
      "BEGIN:VEVENT\r\nDTSTART:20240502T000000Z\r\nLOCATION:B1\r\nDESCRIPTION:memo\r\nEND:VEVENT";
  Phone phone(site);
  phone.LogIn("taro");
  const std::tuple<std::string, bool, bool> cases[] = {{"METHOD:REQUEST\r\n" + event, true, false},
                                                       {"METHOD:CANCEL\r\n" + event, false, true},
                                                       {"METHOD:REPLY\r\n" + event, false, false}};
  for (const auto& [lines, is_offered, is_cancelled] : cases) {
    SCOPED_TRACE(lines);
    const uint32_t id = store(lines);
    const Answer page = phone.Get("p=mail/read&ETS=" + Read(id, "CTime") + "&EID=" + Id(id));
    EXPECT_EQ(page.Shows("スケジュールに登録する"), is_offered);
    EXPECT_EQ(page.Shows("この予定は取り消されました"), is_cancelled);
    EXPECT_EQ(phone.Get("p=schedule/dates&Part=.1&MailID=" + Id(id)).error == 0, is_offered);
  }
  // A mail that is nothing but the invitation.
  const uint32_t bare =
      Store("Subject: x\r\nContent-Type: text/calendar\r\n\r\nBEGIN:VCALENDAR\r\n" + event +
            "\r\nEND:VCALENDAR\r\n");
  EXPECT_TRUE(phone.Get("p=mail/read&ETS=" + Read(bare, "CTime") + "&EID=" + Id(bare))
                  .Shows("スケジュールに登録する"));
  EXPECT_EQ(phone.Get("p=schedule/dates&Part=.&MailID=" + Id(bare)).error, 0);

  const uint32_t id = store(event + "\r\n" + event);
  const Answer form = phone.Get("p=schedule/dates&Part=.1&MailID=" + Id(id));
  EXPECT_TRUE(form.Shows("ほかに1件の予定")) << form.page;
  EXPECT_TRUE(form.Shows("場所: B1")) << form.page;
}

TEST_F(ReadingMail, AnAttachedMailLeavesNoFileWhenTheStoreIsOnlyRead) {
  const uint32_t id =
      Store(Multipart("mixed", {TextPart("plain", "see"),
                                FilePart("in.eml", MakeMail("inner"), "message/rfc822")}));
  const auto open = [&] {
    EXPECT_EQ(GetIncludedMail(id, ".0"), nullptr);
    HMail& inner = *GetIncludedMail(id, ".1");
    EXPECT_EQ(Text(inner, "Subject") + " " + Text(inner, "Data"), "inner text");
    EXPECT_EQ(GetElement(inner.GetOID()), nullptr);
  };
  const auto before = site.ListFiles(Files());
  site.Get("taro", open);
  EXPECT_EQ(site.ListFiles(Files()), before);
  Do(open);
  EXPECT_EQ(site.ListFiles(Files()).size(), before.size() + 1);
  Do(ClearIncludedMails);
  EXPECT_EQ(site.ListFiles(Files()), before);
}

TEST_F(ReadingMail, UnreadMailOfSubscribedFoldersIsNewsUntilItIsOpened) {
  const uint32_t older = Store(MakeMail("older", 1));
  const uint32_t newer = Store(MakeMail("newer", 2));
  const uint32_t filed = Store(MakeMail("filed", 3));
  const uint32_t folder = Do([&] {
    const uint32_t id = CreateFolder("own", "", 0);
    MoveElements({&filed, 1}, id);
    return id;
  });
  const auto list_news = [&] {
    return site.Get("taro", [] {
      std::vector<uint32_t> ids;
      HPersonalNotifiedMail news;
      for (HListWalk walk(&news); HObject* mail = walk.Next();) ids.push_back(mail->GetOID());
      return ids;
    });
  };
  const auto open = [&](uint32_t id) {
    return Do([&] {
      HObject* entry = AddNoticeHistory("Mail", {id});
      MarkRead(id);
      return entry ? Text(*entry, "HistoryCreator") + ": " + Text(*entry, "HistoryData") : "";
    });
  };
  EXPECT_THAT(list_news(), ElementsAre(filed, newer, older));
  Do([&] { SetSubscribed(GetFolder(folder), false); });
  EXPECT_EQ(open(newer), "Ken: text");
  EXPECT_THAT(list_news(), ElementsAre(older));
  EXPECT_EQ(open(newer), "");
  EXPECT_EQ(open(filed), "");
}

std::vector<std::string> ListHostileMails() {
  std::string deep = "x";
  for (int level = 0; level < 60; ++level) deep = Multipart("mixed", {deep});
  const std::string script = "<script>alert(1)</script>";
  std::string crowd;
  for (int i = 0; i < 3000; ++i) crowd += "someone" + std::to_string(i) + "@example.jp,\r\n ";
  // Whoever looks for such addresses in such a text is busy for minutes.
  std::string address, echoes;
  for (int i = 0; i < 500; ++i) address += "http://a";
  for (int i = 0; i < 100; ++i) echoes += "<a href='" + address + std::to_string(i) + "'>";
  for (int i = 0; i < 200; ++i) echoes += address;
  return {
      "no header at all",
      "\r\n\r\n",
      std::string("Subject: a\0b\r\nFrom: \0\r\n\r\n\0\0text", 30),
      "Subject: \xFF\xFE\x1B$B\r\nFrom: \"open <\xE3\x81\r\nTo: (((<<<\r\nDate: "
      "\xFF\r\n\r\n\xFF\xC0",
      "Subject: =?x?B?====?= =?UTF-8?Q?=0D=0ABcc:_x?= =?UTF-8?B?\r\nDate: 31 Feb 9999 "
      "99:99\r\n\r\nx",
      "Date: Thu, 01 Jan 1970 00:00:00 +0000\r\nSubject: first second\r\n\r\nx",
      "Date: Thu, 01 Jan 1970 00:00:00 +0900\r\nSubject: a device without a clock\r\n\r\nx",
      "Subject: " + script + "\r\nFrom: " + script + "\r\nTo: " + script + "\r\n" +
          TextPart("html", script),
      "Subject: " + std::string(600'000, 's') + "\r\nFrom: " + std::string(600'000, 'f') +
          "\r\n\r\nx",
      "To: " + crowd + "\r\nCc: " + crowd + "\r\n\r\n" + std::string(300'000, 'x'),
      "Folder: x\r\nRead: 1\r\nPrefix: ../..\r\nReceived: a\r\nReceived: b\r\n\r\nx",
      "Content-Type: multipart/mixed\r\n\r\nno boundary",
      "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\nContent-Type: "
      "text/plain\r\n\r\nopen",
      "Content-Type: text/plain; charset=\"../../none\"\r\nContent-Transfer-Encoding: "
      "base64\r\n\r\n*=*",
      FilePart("bare.pdf", "%PDF"),
      deep,
      TextPart("html", echoes),
      Multipart("mixed", std::vector<std::string>(900, FilePart("many", "x"))),
      Multipart("mixed",
                {FilePart("../../../x.html", script, "text/html"),
                 FilePart("=?UTF-8?Q?a=0D=0ASet-Cookie:_x=3D1?=", "x"),
                 FilePart("c.vcf", "BEGIN:VCARD\r\nN:" + script, "text/x-vcard"),
                 FilePart("e.vcs", "BEGIN:VCALENDAR\r\nDTSTART:" + script, "text/calendar"),
                 FilePart("m.eml", "", "message/rfc822")}),
  };
}

// The targets of a page's links to a page of mail.
std::vector<std::string> ListLinks(const Answer& answer, const std::string& page) {
  std::vector<std::string> links;
  for (size_t at = 0; (at = answer.page.find("p=mail/" + page + "&", at)) != std::string::npos;) {
    HString link = answer.page.substr(at, answer.page.find('"', at) - at);
    at += link.GetLength();
    link.Replace("&amp;", "&");
    links.emplace_back(link.View());
  }
  return links;
}

TEST_F(ReadingMail, AttachmentsComeWithAWarningWhereTheInstallationWantsIt) {
  const uint32_t id = Store(Multipart("mixed", {TextPart("plain", "x"), FilePart("a", "1")}));
  Phone phone(site);
  phone.LogIn("taro");
  const auto warns = [&] {
    const Answer page =
        phone.Get("p=mail/read&ETS=" + Read(id, "CTime") + "&EID=" + std::to_string(id));
    EXPECT_TRUE(page.Shows("添付ファイル"));
    return page.Shows("差出人を確かめてから");
  };
  EXPECT_FALSE(warns());
  Do([] { SetSystemSettings(Form("DLWarning=1")); });
  EXPECT_TRUE(warns());
}

TEST_F(ReadingMail, AFieldOfTheHeadNeverStandsForWhatTheSystemNotes) {
  Do([] {
    AddAccount(1, 1);
    StoreSystemSpamFilter(
        Form("ConditionCount=4&Type0=MailAccountID&Type1=RTime&Type2=DataPath&Type3=X-Own"));
  });
  const uint32_t id = Store("MailAccountID: 99\r\nRTime: 98\r\nDataPath: 97\r\nX-Own: 96\r\n\r\nx");
  EXPECT_EQ(Read(id, "X-Own"), "96");
  EXPECT_NE(Read(id, "MailAccountID"), "99");
  EXPECT_NE(Read(id, "RTime"), "98");
  EXPECT_NE(Read(id, "DataPath"), "97");
}

TEST_F(ReadingMail, BrokenAndHostileMailIsStoredListedAndShown) {
  const std::vector<std::string> sources = ListHostileMails();
  Do([] {
    AddAccount(1, 1);
    StoreSystemSpamFilter(
        Form("ConditionCount=4&Type0=Folder&Type1=Read&Type2=Prefix&Type3=Received"));
  });
  for (const std::string& source : sources) Store(source);
  ASSERT_EQ(Subjects("Inbox").size(), sources.size());
  EXPECT_EQ(Do([] { return GetInbox().GetProperty("UnreadCount").GetLong(); }),
            std::ssize(sources));

  Phone phone(site);
  phone.LogIn("taro");
  const auto show = [&](const std::string& query) {
    const Answer answer = phone.Get(query);
    EXPECT_EQ(answer.error, 0) << query;
    EXPECT_FALSE(answer.Shows("<script")) << query;
    return answer;
  };
  const std::vector<std::string> mails = ListLinks(show("p=mail/folder"), "read");
  ASSERT_EQ(mails.size(), sources.size());
  show("p=mail/search&Words=x");
  for (const std::string& link : mails) {
    const Answer page = show(link);
    for (const char* next : {"write", "attached"}) {
      for (const std::string& each : ListLinks(page, next)) {
        if (each.find("forward") == each.npos) show(each);
      }
    }
    std::vector<std::string> files = ListLinks(page, "part");
    files.resize(std::min<size_t>(files.size(), 5));
    for (const std::string& each : files) {
      const Answer file = phone.Get(each);
      EXPECT_THAT(file.GetHead("Content-Disposition"),
                  testing::StartsWith(
                      file.GetHead("Content-Type") == "application/pdf" ? "" : "attachment"))
          << each;
      EXPECT_THAT(file.GetHead("Set-Cookie"), Not(HasSubstr("x=1")));
    }
  }
}

}  // namespace
