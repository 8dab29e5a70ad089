/*
 * Tests the log a library keeps of what is done to its records: a writer turns an event into one
 * CSV line, which reaches the file of its day when the request commits. The fixture switches on
 * eight actions in the library's settings, and these decide what RecordLog passes on. The tests
 * follow a line from its detail and extra column through quoting and Shift_JIS to a file that
 * several processes share, and then remove old files. The expected times need a test clock that
 * stands still.
 */
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/forms/form_view.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/search/logs/log_files.h"
#include "dbapp/search/logs/log_writers.h"
#include "dbapp/values/record_events.h"
#include "foundation/text/charset.h"
#include "support/mail_servers.h"
#include "support/processes.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class LibraryLog : public LibraryDesign {
 protected:
  LibraryLog() {
    Edit([&] {
      title_ = AddField("Text");
      Field(title_).SetProperty("Name", "件名");
      secret_ = AddField("String");
      for (const char* action :
           {"RecordList", "RecordView", "AddRecord", "EditRecord", "DeleteRecord", "ReLookup",
            "AddRecordComment", "DeleteRecordComment"}) {
        Settings().SetProperty(action, 1);
      }
    });
  }

  HDBLibraryLogConf& Settings() const { return GetOrCreateLibraryLogConf(library_); }
  // The key in list has to belong to the type List, as "Views" does to HDBViews, because the list
  // is created under that key when the library has none.
  template <class List, class Part>
  Part& AddPart(const char* list, const char* name) const {
    Part& part = AddMember<Part>(GetOrCreateChild<List>(Root(), list));
    part.SetProperty("Name", name);
    return part;
  }
  std::string Directory() const { return "xn5/file/DB/logs/" + std::to_string(library_); }
  std::string ReadLog() const { return site_.Read(Directory() + "/log20240510.csv"); }
  // For tests that compare text. The first test compares the raw bytes instead, so that it does
  // not depend on this conversion.
  std::string ReadLogAsText() const { return std::string(ShiftJisToUtf8(ReadLog()).View()); }

  uint32_t title_ = 0;
  uint32_t secret_ = 0;
};

TEST_F(LibraryLog, ALineHasEightQuotedFieldsInShiftJisAndWaitsForTheCommit) {
  // The line for record 11 is written before the request fails, and it must not appear in the
  // file.
  const auto failing = [&] {
    HDBDeleteRecordLogWriter(library_, 11).Write();
    throw HServerException(kErrorInternal);
  };
  EXPECT_EQ(ErrorOf([&] { site_.Post("taro", failing); }), kErrorInternal);
  site_.Post("taro", [&] {
    dbapp::FindUser(taro_)->SetProperty("Name", "Ré");
    HDBDeleteRecordLogWriter(library_, 12).Write();
    // Still empty inside the request, because the line waits for the commit.
    EXPECT_EQ(ReadLog(), "");
  });
  // Without a visitor the fields for the user's id and name are empty, and record 0 leaves the
  // detail empty.
  site_.Get("", [&] { HDBDeleteRecordLogWriter(library_, 0).Write(); });

  const std::string record = "\x83\x8c\x83\x52\x81\x5b\x83\x68";
  const std::string action = record + "\x8d\xed\x8f\x9c";
  const std::string start = R"("2024/05/10","09:00:00","",)";
  // Eight fields: date, time, an empty one, user id, user name, action, detail and the extra
  // column. The é of the new name does not exist in Shift_JIS and becomes a numeric reference.
  EXPECT_EQ(ReadLog(), start + '"' + std::to_string(taro_) + R"(","R&#233;",")" + action +
                           R"(",")" + record + "ID=12\",\"\"\r\n" + start + R"("","",")" + action +
                           "\",\"\",\"\"\r\n");
}

TEST_F(LibraryLog, WhatTheEditorsTellIsLoggedUnderItsOwnSwitch) {
  const auto tell_all = [&] {
    RecordLog& log = RecordLog::Get();
    log.OnAdded(library_, 1, 0);
    log.OnEdited(library_, 2, 0);
    log.OnDeleted(library_, 3);
    log.OnCommentAdded(library_, 4, 7);
    log.OnCommentDeleted(library_, 5, 0);
  };
  // Five events are told but four lines follow, as editing is switched off. The other actions keep
  // their switches.
  Edit([&] { Settings().SetProperty("EditRecord", 0), tell_all(); });
  // Without the settings object no event is logged. The pattern below must match the whole file,
  // so a fifth line would fail the test.
  Edit([&] { Root().RemoveObject("Log"), tell_all(); });
  EXPECT_THAT(ReadLogAsText(),
              testing::MatchesRegex(
                  "[^\n]*\"レコード登録\",\"レコードID=1\",\"\"\r\n"
                  "[^\n]*\"レコード削除\",\"レコードID=3\",\"\"\r\n"
                  "[^\n]*\"レコードコメント書き込み\",\"レコードID=4,コメント番号=7\",\"\"\r\n"
                  "[^\n]*\"レコードコメント削除\",\"レコードID=5\",\"\"\r\n"));
}

TEST_F(LibraryLog, TheDetailNamesViewsQueriesAndOrders) {
  Edit([&] {
    const uint32_t form = AddPart<HDBFormViews, HDBFormView>("FormViews", "標準").GetOID();
    const uint32_t view = AddPart<HDBViews, HDBView>("Views", "一覧").GetOID();
    HDBView& calendar = AddPart<HDBViews, HDBView>("Views", "暦");
    calendar.SetKind(HDBView::Kind::kCalendar);
    const uint32_t query = AddPart<HDBQueries, HDBQuery>("Queries", "未完").GetOID();
    const uint32_t sort = AddPart<HContainerList, HTarget>("Sorts", "優先順").GetOID();
    const uint32_t relation =
        AddPart<HDBFieldRelations, HDBFieldRelation>("FieldRelations", "顧客").GetOID();
    // An id that belongs to no view, query or field.
    constexpr uint32_t kGone = 9999;

    // The writer is taken by value and by any type, so that one helper serves the writers for
    // lists, deletions and lookups, which share these two members.
    const auto searched = [](auto writer, uint32_t query, const char* text) {
      writer.query = query;
      writer.quick_search = text;
      return writer.GetDetail();
    };
    const auto sorted = [&](uint32_t view, const HValue& key, bool ascending) {
      HDBRecordListLogWriter writer(library_, view);
      // The key is text: a letter code such as "M", or the id of a field or of a stored order.
      writer.sort_key = key.GetString();
      writer.ascending = ascending;
      return writer.GetDetail();
    };
    // An id of 0 leaves its part out, while an id that finds nothing is written as "(すべて)". A list
    // in an existing view also names its order, by default the record number descending. A field
    // or letter code gets a direction, a stored order only its name, and an unknown key or a
    // calendar view has no order at all.
    const std::pair<HString, const char*> cases[] = {
        {HDBAddRecordLogWriter(library_, 12, form).GetDetail(), "レコードID=12,ビュー=標準"},
        {HDBRecordViewLogWriter(library_, 12, kGone).GetDetail(), "レコードID=12,ビュー=(すべて)"},
        {HDBEditRecordLogWriter(library_, 0, form).GetDetail(), "ビュー=標準"},
        {searched(HDBRecordListLogWriter(library_, 0), 0, ""), ""},
        {searched(HDBRecordListLogWriter(library_, kGone), kGone, ""),
         "ビュー=(すべて),絞り込み=(すべて)"},
        {searched(HDBRecordListLogWriter(library_, view), query, "東"),
         "ビュー=一覧,絞り込み=未完,簡易検索=東,ソート=レコード番号/降順"},
        {searched(HDBDeleteAllLogWriter(library_), 0, "東"), "簡易検索=東"},
        {searched(HDBReLookupLogWriter(library_, relation), query, ""),
         "リレーション=顧客,絞り込み=未完"},
        {sorted(view, "M", false), "ビュー=一覧,ソート=更新日時/降順"},
        {sorted(view, title_, true), "ビュー=一覧,ソート=件名/昇順"},
        {sorted(view, sort, true), "ビュー=一覧,ソート=優先順"},
        {sorted(view, kGone, true), "ビュー=一覧"},
        {sorted(calendar.GetOID(), "m", true), "ビュー=暦"},
    };
    for (const auto& [detail, expected] : cases) EXPECT_EQ(detail, expected);
  });
}

TEST_F(LibraryLog, TheExtraColumnHasShortValuesThatPullInNothingElse) {
  Edit([&] {
    const HString lure = HString::Formatted("%%%luF", secret_);
    // If the title field had the id 5, this would read "件名:%5F 100% %9999F %05F". Only %5F is
    // replaced; the lone percent sign, the unknown field and the id with a leading zero stay as
    // they are, which is what rest expects.
    Settings().SetProperty("Extend",
                           HString::Formatted("件名:%%%luF 100%% %%9999F %%0%luF", title_, title_));
    const HString rest = HString::Formatted(" 100%% %%9999F %%0%luF", title_);
    const auto extra = [&](const HString& title) {
      const uint32_t record = test_library::AddRecord(library_, {{title_, title}, {secret_, "秘"}});
      return HDBRecordViewLogWriter(library_, record).GetExtra();
    };
    // The line break becomes one space and counts: 5 characters, the space and 14 more make the 20
    // that are kept before "...".
    EXPECT_EQ(extra("一二三四五\r\n七八九十一二三四五六七八九十余"),
              "件名:一二三四五 七八九十一二三四五六七八九十..." + rest);
    // The title itself holds the placeholder of the secret field. An inserted value is not scanned
    // again, so "秘" does not get into the log.
    EXPECT_EQ(extra(lure), "件名:" + lure + rest);
    // There is no record 99, so the field's value is empty and the rest of the text stays.
    EXPECT_EQ(HDBRecordViewLogWriter(library_, 99).GetExtra(), "件名:" + rest);
  });
}

TEST_F(LibraryLog, EightProcessesWriteWholeLinesThatNoSearchTextCanForge) {
  EXPECT_TRUE(RunInParallel(8, [&](int process) {
    for (int request = 0; request < 5; ++request) {
      site_.Get("taro", [&] {
        for (int line = 0; line < 20; ++line) {
          HDBRecordListLogWriter writer(library_, 0);
          // The text tries to end its field and its line early. In Shift_JIS the second byte of 表
          // is a backslash, which would upset escaping done byte by byte. The 5000 letters make
          // lines long enough for a write in pieces to mix with those of other processes.
          writer.quick_search = HString::Formatted("%d.%d.%d\",\"表\r\n\"😀\n%s", process, request,
                                                   line, HString(std::string(5000, 'x')));
          writer.Write();
        }
      });
    }
  }));
  // The strict reader raises an error on broken quoting. Each of the 8 * 5 * 20 = 800 texts is
  // different, so 800 rows with an equal set mean that no line was lost or doubled. Line breaks
  // come back as spaces and the emoji as a numeric reference.
  constexpr char kReadBack[] = R"(
import csv, sys
rows = list(csv.reader(open(sys.argv[1], encoding="cp932", newline=""), strict=True))
sent = {f'簡易検索={p}.{r}.{n}","表 "&#128512; ' + "x" * 5000 for p in range(8) for r in range(5) for n in range(20)}
print(len(rows), {len(row) for row in rows}, {row[6] for row in rows} == sent))";
  EXPECT_EQ(
      RunProgram({kPython, "-c", kReadBack, site_.GetPath() + Directory() + "/log20240510.csv"}),
      "800 {8} True\n");
}

TEST_F(LibraryLog, ALineThatCannotBeWrittenCostsTheRequestNothing) {
  // With a file of this name the directory cannot be made, so every attempt to write the log
  // fails.
  site_.Write(Directory(), "a file in the place of the directory");
  Edit([&] { HDBAddRecordLogWriter(library_, test_library::AddRecord(library_, {})).Write(); });
  // The request has still committed its record; the failure shows only in the error log.
  EXPECT_TRUE(Edit([&] { return FindLibraryRecord(Root(), 1) != nullptr; }));
  EXPECT_THAT(site_.Read("errorlog.txt"), HasSubstr("LibraryLog Error"));
  // A failure is told apart from 0, which would mean that there was nothing to remove.
  EXPECT_EQ(Edit([&] { return RemoveLogsUpTo(library_, {2024, 5, 10}); }), -1);
}

TEST_F(LibraryLog, OldLogsGoAndOtherFilesStay) {
  for (const char* name :
       {"log20191102.csv", "log20191103.csv", "log20191104.csv", "log20191340.csv", "log.csv"}) {
    site_.Write(Directory() + "/" + name, "text");
  }
  // The day given is included, so the files of the 2nd and the 3rd go. A name with month 13 is no
  // date, and that file stays, as does the one without a date.
  EXPECT_EQ(Edit([&] { return RemoveLogsUpTo(library_, {2019, 11, 3}); }), 2);
  EXPECT_THAT(site_.ListFiles(Directory()),
              ElementsAre("log.csv", "log20191104.csv", "log20191340.csv"));
}

}  // namespace
