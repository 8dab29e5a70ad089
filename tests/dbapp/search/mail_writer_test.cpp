/*
 * Tests the text of notification mails, which a writer builds from two things: the event, saying
 * what happened to which record, and the rule, saying what to watch and which parts to send.
 * WithRule prepares a library with one record and one comment, adds an empty rule and runs the
 * test's work inside the same edit. Each test then changes the rule or the event and makes a new
 * writer for each text it compares. Subject, event sentence, links and body are covered in turn.
 */
#include "dbapp/search/mail/mail_writer.h"

#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/text/date_text.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "system/system_logic.h"

namespace {

using Kind = HDBMailEventKind;
using Type = NotificationRuleType;

class LibraryMailText : public LibraryDesign {
 protected:
  // Record 1 of "顧客" has a comment with the number 4.
  template <class Work>
  void WithRule(Work work) {
    // The work runs inside the edit because it uses the rule by reference and needs the record and
    // the comment just made.
    Edit([&] {
      GetLibrary(library_).SetProperty("Name", "顧客");
      Root().SetProperty("UnitString", "件");
      // Only the scheme and host of this setting turn up in the links; the path is replaced by
      // that of the page.
      HSystemLogic::GetMailConfig()->SetProperty("URL", "http://in.example/x");
      memo_ = AddField("Text");
      Field(memo_).SetProperty("Name", "メモ");
      // The value has a line break, a placeholder and more than twenty characters, so it shows how
      // a subject and a body treat the same text differently.
      test_library::AddRecord(library_,
                              {{memo_, "一行目\n%L と二行目はとても長くて切られてしまう"}});
      comment_ = GetOrCreateRecordComments(dbapp::GetRecord(Root(), 1)).AddComment(4, "了解", 0);
      work(GetOrCreateLibraryNotificationConditions(Root()).AddNew());
    });
  }
  HDBNotificationMailWriter Writer(LibraryMailEvent event, HDBNotificationCondition& rule) const {
    event.library = library_;
    return {event, rule};
  }
  // Puts the time and the acting user before the sentence. An empty sentence stays empty, since an
  // event without a sentence must not leave a lone heading.
  static HString Told(const HString& sentence) {
    return sentence.IsEmpty() ? sentence
                              : DBFormatNowText(false) + " に boss さんが\n" + sentence + "\n";
  }

  uint32_t memo_ = 0;
  uint32_t comment_ = 0;
};

TEST_F(LibraryMailText, TheSubjectIsFilledInOnePass) {
  WithRule([&](HDBNotificationCondition& rule) {
    rule.SetSubject(HString::Formatted("【%%E】%%L No.%%R %%%luF %%X%%", memo_));
    // The %L inside the memo stays, as inserted values are not searched for placeholders. The memo
    // is put on one line and cut after 20 characters, and the unknown %X% is left alone.
    EXPECT_EQ(Writer({.kind = Kind::kAdded, .record = 1}, rule).WriteSubject(),
              "【レコード追加】顧客 No.1 一行目 %L と二行目はとても長くて切ら... %X%");
    // The event names no record, so %R and the field are empty and only the spaces around them
    // remain.
    EXPECT_EQ(Writer({.kind = Kind::kCopied}, rule).WriteSubject(),
              "【レコードコピー】顧客 No.  %X%");

    rule.SetSubject("%E");
    rule.SetType(Type::kFieldChanged);
    // For a rule on a field or a value, %E tells what the rule watches instead of the plain event.
    EXPECT_EQ(Writer({.kind = Kind::kEdited}, rule).WriteSubject(), "指定フィールド更新");
    rule.SetType(Type::kValue);
    EXPECT_EQ(Writer({.kind = Kind::kAdded}, rule).WriteSubject(), "指定レコード値");
    // Kind 11 has no words of its own, and the rule's type, still kValue, does not supply any.
    EXPECT_EQ(Writer({.kind = Kind{11}}, rule).WriteSubject(), "");
  });
}

TEST_F(LibraryMailText, EachEventHasItsSentenceOrNoneWhenItsSubjectIsGone) {
  WithRule([&](HDBNotificationCondition& rule) {
    auto& relation = AddMember<HDBFieldRelation>(
        GetOrCreateChild<HDBFieldRelations>(Root(), dbapp::kFieldRelationsKey));
    relation.SetProperty("Name", "住所");
    const uint32_t source = test_library::MakeLibrary("名簿");
    const auto replaced = [](uint32_t field, bool is_set_value) {
      return LibraryMailEvent{.kind = Kind::kBulkEdited,
                              .count = 3,
                              .field = field,
                              .find_text = "旧",
                              .replace_text = "新",
                              .is_set_value = is_set_value};
    };
    // The word 件 for a record comes from the library's UnitString. Record 2 was never added, so a
    // deletion must take its number from the event. Field 0 stands for all fields and gives the
    // wording of a replacement even when is_set_value is true. A field, relation or comment that
    // is not found gives no sentence.
    const std::pair<LibraryMailEvent, const char*> cases[] = {
        {{.kind = Kind::kAdded, .record = 1}, "「顧客」に件(No.1)を追加しました"},
        {{.kind = Kind::kEdited, .record = 1}, "「顧客」の件(No.1)を編集しました"},
        {{.kind = Kind::kDeleted, .record = 2}, "「顧客」の件(No.2)を削除しました"},
        {{.kind = Kind::kBulkDeleted}, "「顧客」の件を一括削除しました"},
        {replaced(memo_, true), "「顧客」の「メモ」フィールドで「新」に 3 個変更しました"},
        {replaced(memo_, false), "「顧客」の「メモ」フィールドで「旧」を「新」に 3 個置換しました"},
        {replaced(0, true), "「顧客」の全フィールドで「旧」を「新」に 3 個置換しました"},
        {replaced(9999, true), ""},
        {{.kind = Kind::kRelookup, .relation = relation.GetOID()},
         "「顧客」で再ルックアップ「住所」を実行しました"},
        {{.kind = Kind::kRelookup, .relation = 9999}, ""},
        {{.kind = Kind::kCsvImport, .count = 5}, "「顧客」へ CSV ファイルを読み込みました(5 件)"},
        {{.kind = Kind::kCopied, .source_library = source, .count = 5},
         "「名簿」から「顧客」へ件をコピーしました(5 件)"},
        {{.kind = Kind::kMailImport, .count = 5}, "「顧客」へメールを読み込みました(5 件)"},
        {{.kind = Kind::kComment, .record = 1, .comment = comment_},
         "「顧客」の件(No.1)にコメント(No.4)を追加しました"},
        {{.kind = Kind::kComment, .record = 1, .comment = 9999}, ""},
        {{.kind = Kind::kWorkerAssigned, .record = 1, .worker = taro_},
         "「顧客」:件(No.1)の処理者を\ntaro さんに割り当てました"},
    };
    for (const auto& [event, sentence] : cases)
      EXPECT_EQ(Writer(event, rule).EventText(), Told(sentence));
  });
}

TEST_F(LibraryMailText, ARuleOnAFieldSaysWhatItWatches) {
  WithRule([&](HDBNotificationCondition& rule) {
    const auto text = [&] {
      return Writer({.kind = Kind::kEdited, .record = 1}, rule).EventText();
    };
    const HString start = "「顧客」:件(No.1)の\nフィールド「メモ」";
    rule.SetFieldId(HValue(memo_).GetString());
    rule.SetType(Type::kFieldChanged);
    EXPECT_EQ(text(), Told(start + "を更新しました"));

    rule.SetType(Type::kValue);
    // The %s belongs to the value and must come out unchanged, not be taken for a format.
    rule.SetValue("至急%s");
    EXPECT_EQ(text(), Told(start + "に「至急%s」と同じ値を設定しました"));
    // With an operator the sentence no longer quotes the value, although it is still set. "ST" has
    // no sentence.
    rule.SetOperator("ON");
    EXPECT_EQ(text(), Told(start + "をチェック済みにしました"));
    rule.SetOperator("ST");
    EXPECT_EQ(text(), "");
  });
}

TEST_F(LibraryMailText, TheBodyHasTheWantedPartsThatFitTheEvent) {
  WithRule([&](HDBNotificationCondition& rule) {
    const LibraryMailEvent commented{.kind = Kind::kComment, .record = 1, .comment = comment_};
    rule.SetFooter("以上");
    // No part is switched on yet, so only the footer is left, after a line break.
    EXPECT_EQ(Writer(commented, rule).WriteBody(), "\n以上");

    rule.SetEvent(true), rule.SetURL(true), rule.SetRecord(true), rule.SetRecordComment(true);
    // The unknown field is left out of the record's content without a trace. The memo appears in
    // full here, with its line break.
    rule.AddFID(9999), rule.AddFID(memo_);
    const HString record =
        HString::Formatted("/mobigate.exe?page=DBRecord&did=%lu&rid=1", library_);
    EXPECT_EQ(Writer(commented, rule).WriteBody(),
              Told("「顧客」の件(No.1)にコメント(No.4)を追加しました") + "http://in.example" +
                  record +
                  "\n\n件内容:\n[メモ]\n一行目\n%L "
                  "と二行目はとても長くて切られてしまう\n\n\nコメント内容:\n了解\n以上");
    // After a deletion the link leads to the library instead of the record, and the contents of
    // record and comment are left out although the rule wants them and the event names both.
    EXPECT_EQ(Writer({.kind = Kind::kDeleted, .record = 1, .comment = comment_}, rule).WriteBody(),
              Told("「顧客」の件(No.1)を削除しました") +
                  HString::Formatted("http://in.example/mobigate.exe?page=DBView&did=%lu\n\n以上",
                                     library_));

    // A second address for outside use gives both links a heading of their own. Until now the
    // single link stood without one.
    HSystemLogic::GetMailConfig()->SetProperty("RemoteURL", "https://out.example/x");
    EXPECT_EQ(Writer(commented, rule).UrlText(0),
              "アクセスURL\r\nhttp://in.example" + record +
                  "\r\nアクセスURL（外部）\r\nhttps://out.example" + record + "\r\n");
  });
}

}  // namespace
