/*
 * Checks the paged and searched lists of reports against a plain filter over a copy kept in
 * memory. The fixture writes random reports and records each one as it goes; a test then sets
 * search properties on a row set, turns its pages both ways and compares the ids with what Select
 * picks from the copy. The received rows are held against the reports from newest to oldest, the
 * calendar rows against the same reports sorted by day. The last tests turn to single rules: when
 * a search runs again, how a condition's text is stored, and what a changed search keeps. Tests
 * that compare with the copy must call Fill first.
 */
#include <map>

#include "apps/reports/delivery.h"
#include "apps/reports/searches.h"
#include "objectdb/search/detailed_search.h"
#include "office.h"
#include "server/stored.h"
#include "support/random_steps.h"
#include "system/login_user.h"

namespace {

using namespace HReportLogic;

const std::vector<std::string> kWords = {"red", "green", "blue"};

// The expected side of each comparison, so no expected value is read back from the rows under
// test. `is_readable` is meant as seen by hanako.
struct Written {
  uint32_t id = 0;
  std::string author, subject, company, comment;
  int32_t day = 0, amount = 0;
  bool is_readable = true;
};
using Filter = std::function<bool(const Written&)>;

// Sixty reports on four days. Hanako has received them all, and may no longer read some.
class ReportRows : public ReportOffice {
 protected:
  void Fill() {
    std::map<std::string, uint32_t> cards;
    // Only the three words get a card. A report without a company looks up the empty word below,
    // for which the map makes the value 0.
    for (const std::string& word : kWords) cards[word] = AddCompany(word);
    for (int i = 0; i < 60; ++i) {
      // Braced initialisers are evaluated from left to right, so the random draws come in a fixed
      // order.
      Written report{.author = chance.OneIn(2) ? "taro" : "jiro",
                     .subject = chance.Pick(kWords),
                     .company = chance.OneIn(3) ? "" : chance.Pick(kWords),
                     .comment = chance.OneIn(2) ? "" : chance.Pick(kWords),
                     .day = chance.Between(1, 4),
                     .amount = chance.Below(10),
                     .is_readable = !chance.OneIn(4)};
      report.id =
          Write(report.author,
                "Subject=" + report.subject + "&SetDate=da.2024.5." + std::to_string(report.day) +
                    Field("CID", cards[report.company]) + Field(amount, report.amount) +
                    (report.is_readable ? "" : "&Private=1"));
      if (!report.comment.empty()) {
        Send(report.author, "Comment=" + report.comment + Field("RID", report.id), {"AddComment"});
      }
      // Private reports are delivered too, so the received rows hold some that the pages must
      // leave out.
      site.Post("taro",
                [&] { reports::Deliver(reports::GetReport(report.id), site.GetUserId("hanako")); });
      newest_first.insert(newest_first.begin(), report);
    }
    by_day = newest_first;
    // The sort has to be stable: within a day the newest stays first. Reports 1, 2 and 3 on days
    // 2, 4 and 2 stand as 3, 2, 1 before it and as 2, 3, 1 after it.
    std::ranges::stable_sort(by_day, std::greater(), &Written::day);
  }

  static Ids Select(const std::vector<Written>& all, const Filter& filter) {
    Ids ids;
    for (const Written& report : all) {
      // Hidden reports are dropped here, so a filter need not think of them, even one that answers
      // true for everything.
      if (report.is_readable && filter(report)) ids.push_back(report.id);
    }
    return ids;
  }

  // Depends on who is logged in, so it has to be called inside a request of the reader's.
  static HObject& Received() {
    return *GetReportUser(FindLoginUserId()).GetRelation("Received")->GetObject("RowSet");
  }
  static HObject& ByDay() {
    return *reports::GetRoot().GetRelation("Calendar")->GetObject("RowSet");
  }

  // Turns to the page whose head these two properties tell; false when there is none.
  static bool Turn(HObject& rows, const char* key, const char* id) {
    // Both values are read before either is set, so that they belong to the same page. A page
    // counts as present when at least one of the two is filled.
    const HValue head = rows.GetProperty(key), head_id = rows.GetProperty(id);
    if (head.IsEmpty() && head_id.IsEmpty()) return false;
    rows.SetProperty("Head", head);
    rows.SetProperty("HID", head_id);
    return true;
  }

  // From the first page to the last, and from the last full page back.
  void ExpectPages(HObject& rows, const Ids& expected) {
    const int32_t size = chance.Between(1, 7);
    rows.SetProperty("Rows", size);
    const bool is_by_day = &rows == &ByDay();
    // Taken before the first turn, as the way back starts from here once Head and HID have moved.
    const HValue last = rows.GetProperty("Last"), last_id = rows.GetProperty("LID");
    Ids joined;
    do {
      for (const uint32_t id : ListRows(&rows)) joined.push_back(id);
    } while (Turn(rows, "Next", "NID"));
    EXPECT_EQ(joined, expected);

    rows.SetProperty("Head", is_by_day ? last : HValue(-1));
    rows.SetProperty("HID", last_id);
    // Goes back by full pages counted from the end. With 10 ids and a size of 4, `first` is 6, 2
    // and -2, which gives the ids at 6 to 9, 2 to 5 and 0 to 3: the page at the front is filled up
    // and overlaps the one before it. With fewer ids than the size, the single page holds them
    // all.
    for (int32_t first = std::ssize(expected) - size;; first -= size) {
      const auto start = expected.begin() + std::max(first, 0);
      EXPECT_EQ(ListRows(&rows), Ids(start, start + std::min<int32_t>(size, expected.size())));
      // A page before this one must be offered exactly as long as `first` is above 0.
      ASSERT_EQ(Turn(rows, "Prev", "PID"), first > 0);
      if (first <= 0) break;
    }
  }

  // Adds a condition to the form, and answers what it means.
  Filter AddCondition(int place, std::string& form) {
    const std::string word = chance.Pick(kWords);
    const int32_t number = chance.Between(1, 4);
    const std::string day = "2024/5/" + std::to_string(number);
    // The filters capture by value because they outlive these locals. "Not equal" also accepts a
    // report whose company or comment is empty. The zeros before the number show that amounts are
    // compared as numbers: as text, 1 would come after 003.
    const struct {
      std::string field;
      int operation;
      std::string text;
      Filter filter;
    } kinds[] = {
        {"Subject", 1, word, [=](auto& r) { return r.subject == word; }},
        {"Company", 1, word, [=](auto& r) { return r.company == word; }},
        {"Company", 2, word, [=](auto& r) { return r.company != word; }},
        {"Member", 2, "jiro", [=](auto& r) { return r.author != "jiro"; }},
        {"Comment", 1, word, [=](auto& r) { return r.comment == word; }},
        {"Comment", 2, word, [=](auto& r) { return r.comment != word; }},
        {"Comment", 1, "", [=](auto& r) { return r.comment.empty(); }},
        {"Comment", 2, "", [=](auto& r) { return !r.comment.empty(); }},
        {"SetDate", 3, day, [=](auto& r) { return r.day == number; }},
        {"SetDate", 5, day, [=](auto& r) { return r.day >= number; }},
        {amount, 8, "00" + std::to_string(number), [=](auto& r) { return r.amount >= number; }},
    };
    // Every kind is built from the same word and number, and one is drawn; its filter and its form
    // text must mean the same.
    const auto& kind = chance.Pick(kinds);
    const std::string n = std::to_string(place);
    form += "&IID" + n + "=" + kind.field + Field("Expr" + n, kind.operation) + "&Text" + n + "=" +
            kind.text;
    return kind.filter;
  }

  Chance chance;
  // The new item's id serves as the field name, both when a report is written and in a condition.
  const std::string amount = std::to_string(AddItem("Type=String"));
  std::vector<Written> newest_first, by_day;
};

TEST_F(ReportRows, ThePagesJoinedAreThePlainFilter) {
  Fill();
  // The empty word sets no condition, so all readable rows are expected; it comes twice, with page
  // sizes drawn anew. "none" occurs in no report, which tests the empty result.
  for (const std::string word : {"", "", "red", "green", "blue", "none"}) {
    const Filter has_word = [&](const Written& r) {
      return word.empty() || r.subject == word || r.company == word || r.comment == word;
    };
    for (const auto& [get_rows, all] : {std::pair{&Received, &newest_first}, {&ByDay, &by_day}}) {
      SCOPED_TRACE(word);
      site.Get("hanako", [&] {
        // Called only now, inside hanako's request, because the received rows depend on the login.
        HObject& rows = get_rows();
        rows.SetProperty("SearchText", word.c_str());
        for (const char* name : {"Subject", "Company", "Comment"}) {
          AsVector(rows.GetObject("SearchItems"))->Add(name);
        }
        ExpectPages(rows, Select(*all, has_word));
      });
    }
  }

  // Stops at the first round that fails, so the trace shows the form that broke it.
  for (int round = 0; round < 60 && !HasFailure(); ++round) {
    const bool any = chance.OneIn(2);
    // The last two are left out: one has no operator, the other no item.
    std::string form = Field("OR", any) + "&CC=4&IID2=Subject&Expr2=0&IID3=99999&Expr3=1&Text3=x";
    // Places 0 and 1 are filled here, next to the fixed places 2 and 3; CC=4 counts all four.
    const Filter first = AddCondition(0, form), second = AddCondition(1, form);
    SCOPED_TRACE(form);
    site.Post("hanako", [&] {
      AddArguments(form);
      CallCommand("Report", "SetSearchCondition");
      // Ken has written none of the reports, so the rows come out right only if the second
      // expression replaces this one.
      ByDay().SetObject("SearchExpr", &MakeUserSearch(site.GetUserId("ken")));
      ByDay().SetObject("SearchExpr", GetPersonalReport().GetObject("Search"));
      ExpectPages(ByDay(), Select(by_day, [&](const Written& r) {
                    return any ? first(r) || second(r) : first(r) && second(r);
                  }));
    });
  }

  site.Get("hanako", [&] {
    ByDay().SetObject("SearchExpr", &MakeUserSearch(site.GetUserId("jiro")));
    ExpectPages(ByDay(), Select(by_day, [](const Written& r) { return r.author == "jiro"; }));

    HObject& wanted = GetReportSearchQuery();
    // "RE" is found in red and green whatever the case, but not in blue, hence the filter below.
    wanted.SetProperty("Subject", "RE");
    wanted.SetProperty("Creator", "taro");
    for (const char* name : {"Subject", "Creator"}) {
      AsVector(Received().GetObject("SearchItems"))->Add(name);
    }
    Received().SetProperty("SearchAND", 1);
    Received().SetObject("SearchExpr", &wanted);
    ExpectPages(Received(), Select(newest_first, [](const Written& r) {
                  return r.subject != "blue" && r.author == "taro";
                }));
  });
}

TEST_F(ReportRows, ALimitedSearchMissesNothingAndNamesNoHiddenReport) {
  Fill();
  // The ids that a limited search may give away.
  const Ids readable = Select(by_day, [](const Written&) { return true; });
  for (const int32_t most : {1, 5}) {
    site.Get("hanako", [&] {
      HObject& rows = ByDay();
      rows.SetProperty("Rows", 2);
      rows.SetProperty("SearchText", "red");
      rows.SetProperty("SearchNum", most);
      AsVector(rows.GetObject("SearchItems"))->Add("Subject");
      Ids found;
      int sealed = 0;
      // A page can end because more rows follow, which Next tells, or because the limit was met,
      // which Rest tells. Rest is tried only when there is no Next, and the search is over when
      // neither is there.
      do {
        // Set back before each page, so the limit checked below concerns this page alone.
        rows.SetProperty("Pos", 0);
        for (const uint32_t id : ListRows(&rows)) found.push_back(id);
        EXPECT_LE(rows.GetProperty("Pos").GetLong(), most);
        const HValue rest = rows.GetProperty("RestID");
        // A RestID that is text comes with an empty Rest and is counted as sealed. Otherwise it is
        // empty or the id of a report that hanako may read.
        if (rest.GetType() == HValue::kString) {
          EXPECT_TRUE(rows.GetProperty("Rest").IsEmpty());
          ++sealed;
        } else {
          EXPECT_TRUE(rest.IsEmpty() || std::ranges::count(readable, rest.GetDWord()) == 1);
        }
      } while (Turn(rows, "Next", "NID") || Turn(rows, "Rest", "RestID"));
      EXPECT_EQ(found, Select(by_day, [](const Written& r) { return r.subject == "red"; }));
      // With a limit of 1 the search must have stopped at a sealed place at least once; with 5 it
      // need not.
      EXPECT_TRUE(sealed > 0 || most > 1);
      for (const Written& report : by_day) {
        // A hidden report has to be reported as freed, while a readable one may be either.
        bool was_freed = false;
        reports::GetRoot().GetDatabase()->GetObject(report.id, &was_freed);
        EXPECT_TRUE(was_freed || report.is_readable);
      }
    });
  }
}

TEST_F(ReportRows, ASearchThatFindsNothingRunsOnce) {
  const uint32_t id = Write("taro", "Subject=red");
  site.Post("hanako", [&] {
    HReport& report = reports::GetReport(id);
    reports::Deliver(report, site.GetUserId("hanako"));
    Received().SetProperty("Rows", 2);
    Received().SetProperty("SearchText", "blue");
    AsVector(Received().GetObject("SearchItems"))->Add("Subject");
    EXPECT_TRUE(ListRows(&Received()).empty());
    // What it would find now shows whether it runs again.
    report.SetProperty("Subject", "blue");
    EXPECT_TRUE(ListRows(&Received()).empty());
    // Setting Rows makes the search run again, even with the value it already has.
    Received().SetProperty("Rows", 2);
    EXPECT_EQ(ListRows(&Received()), Ids{id});
  });
}

TEST_F(ReportRows, AConditionKeepsWhatItsOperatorCompares) {
  // An empty value marks the rows in which the text does not fit its operator.
  const HValue refused;
  // The same kind of text is kept in different types: "7" stays text under operator 1, while "007"
  // becomes the number 7 under operator 8. A date without a time stays a date, and one with a time
  // becomes a time stamp. The plus sign stands for a space, as in any form.
  const std::pair<const char*, HValue> kCases[] = {
      {"IID0=Subject&Expr0=1&Text0=7", "7"},
      {"IID0=SetDate&Expr0=3&Text0=2019/11/02", HDate(2019, 11, 2)},
      {"IID0=CTime&Expr0=5&Text0=2019/11/02", HDate(2019, 11, 2)},
      {"IID0=CTime&Expr0=5&Text0=2019/11/02+09:30",
       HValue::TimeStamp(HDateTime(2019, 11, 2, 9, 30).GetTime())},
      {"IID0=5&Expr0=8&Text0=007", 7},
      {"IID0=5&Expr0=8&Text0=1.5", 1.5},
      {"IID0=5&Expr0=8&Text0=many", refused},
      {"IID0=SetDate&Expr0=3&Text0=today", refused},
  };
  for (const auto& [form, stored] : kCases) {
    const auto save = [&] {
      AddArguments(form);
      // The count is far above what the form holds; the list made from it must not grow beyond the
      // form's own arguments.
      const uint32_t id = AddQuery({.name = "Saved", .rule = {.count = 1'000'000}}, Form());
      const auto conditions = ListMembers(GetQueries().GetByOID(id)->GetObject("Conditions"));
      EXPECT_LE(std::ssize(conditions), Form().GetCount());
      EXPECT_EQ(conditions.front()->GetProperty("Text"), stored) << form;
    };
    EXPECT_EQ(ErrorOf([&] { site.Post("taro", save); }), stored.IsEmpty() ? 16705 : 0) << form;
  }
}

TEST_F(ReportRows, AChangedSearchKeepsOnlyItsCreator) {
  const uint32_t id = site.Post("taro", [&] {
    AddArguments("IID0=Subject&Expr0=1&Text0=red" + User("Member", "jiro"));
    return AddQuery({.name = "Red", .rule = {.count = 1}, .is_limited = true}, Form());
  });
  // The request carries no conditions, members or limit, so a change that succeeds replaces them
  // with nothing.
  const auto change = [&](const char* name) {
    return ErrorOf([&] { site.Post("hanako", [&] { ModifyQuery(id, {.name = name}, Form()); }); });
  };
  // The name is a single full-width space, which counts as no name.
  EXPECT_EQ(change("　"), 10204);
  EXPECT_EQ(change("All"), 0);
  site.Get("taro", [&] {
    HObject& query = *GetQueries().GetByOID(id);
    // UID still names taro, who made the search, and MID names hanako, who changed it last.
    EXPECT_EQ(query.GetProperty("UID").GetDWord(), site.GetUserId("taro"));
    EXPECT_EQ(query.GetProperty("MID").GetDWord(), site.GetUserId("hanako"));
    EXPECT_FALSE(HasFlag(query, "Limited"));
    EXPECT_THAT(reports::IdList(query, "Users").Get(), testing::IsEmpty());
    EXPECT_THAT(ListMembers(query.GetObject("Conditions")), testing::IsEmpty());
  });

  site.Post("taro", [&] { RemoveQuery(id); });
  EXPECT_EQ(change("All"), 501);
}

}  // namespace
