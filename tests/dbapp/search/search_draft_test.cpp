/*
 * Tests that a search draft survives being saved to a text file and loaded again, that it can be
 * built from typed words and dates, and that it can be exchanged with a stored query. Describe
 * turns a draft or a query into one string, so both are compared in the same way. In the fixture,
 * Save and Load act as one user with one key and share draft_; since loading replaces what the
 * draft held, the string that Load returns reflects the file and not the values set before.
 */
#include "dbapp/search/drafts/search_draft.h"

#include "dbapp/schema/library_design.h"
#include "dbapp/schema/temp_file_key.h"

using namespace dbapp;

namespace {

// A query or a draft as the condition factory reads it: "1|~ 12 EQ a; 2& ...", where "|" is the OR
// flag and "~" the fuzzy one.
std::string Describe(HObject& query) {
  HString text;
  for (int32_t group = 1; group <= HDBQuery::kGroupCount; ++group) {
    const auto conditions =
        ListMembers<HObject>(query.GetObject(HDBQuery::GetConditionsKey(group)));
    const bool is_or = HasFlag(query, HDBQuery::GetOrKey(group));
    // A group with neither conditions nor the OR flag is left out, even if it is fuzzy. With the
    // OR flag alone it still shows, as in "1|".
    if (conditions.empty() && !is_or) continue;
    text.AppendFormat("%d%s%s", group, is_or ? "|" : "&",
                      HasFlag(query, HDBQuery::GetFuzzyKey(group)) ? "~" : "");
    for (HObject* condition : conditions) {
      for (const char* key : {"FID", "Expr", "Text"}) {
        // The space is written even for an empty property, so a missing one can be seen: "1&  CO
        // a;" has two spaces because the condition has no FID.
        text += HString(" ") + condition->GetProperty(key).GetString();
      }
      text += ";";
    }
  }
  return text.GetText();
}

class SearchDrafts : public LibraryDesign {
 protected:
  static constexpr char kKey[] = "1-20-300-g7";
  static constexpr char kFile[] = "xn5/file/DB/File/1/1-20-300-g7";

  void Save() {
    site_.Get("taro", [&] { draft_.Save(kKey); });
  }
  std::string Load() {
    site_.Get("taro", [&] { draft_.LoadFromKey(kKey); });
    return Describe(draft_);
  }

  HDBSearchDraft draft_;
};

// In the expected file, a group is its OR and fuzzy flags, then for each condition an empty line
// and six values: FID, text, operator, day span value, day span operator and day value. A line
// with a tab parts the groups. The first condition sets no day values and gets 1, an empty line
// and 0.
TEST_F(SearchDrafts, LieInAFileOneValueALineAndMoveUpBehindAnEmptyGroup) {
  draft_.SetOR(1, true);
  draft_.AddTextCondition(1, 12, "東京", "EQ");
  draft_.SetFuzzy(3, true);
  HDBSearchDraftCondition& span = *draft_.AddCondition(3);
  span.SetFID("CTime");
  span.SetDaySpanValue(-3);
  span.SetDaySpanExpr("MB");
  span.SetDayValue(7);
  Save();
  EXPECT_EQ(site_.Read(kFile),
            "1\r\n0\r\n\r\n12\r\n東京\r\nEQ\r\n1\r\n\r\n0\r\n\t\r\n"
            "0\r\n1\r\n\r\nCTime\r\n\r\n\r\n-3\r\nMB\r\n7\r\n");

  // Saving leaves the draft itself as it was, with its gap at group 2. The file has no trace of
  // the gap, so what was group 3 is loaded as group 2.
  EXPECT_EQ(draft_.GetLastGroup(), 3);
  EXPECT_EQ(Load(), "1| 12 EQ 東京;2&~ CTime  ;");
  EXPECT_EQ(draft_.GetLastGroup(), 2);
  EXPECT_EQ(draft_.GetGroup(1)->GetHead()->GetProperty("FID"), HValue(12));
  HObject& loaded = *draft_.GetGroup(2)->GetHead();
  EXPECT_EQ(loaded.GetProperty("DaySpanValue"), HValue(-3));
  EXPECT_EQ(loaded.GetProperty("DaySpanExpr"), HValue("MB"));
  EXPECT_EQ(loaded.GetProperty("DayValue"), HValue(7));
}

// Values are told apart by their lines, so a line break inside a text would shift all that follow;
// each is stored as a space. A text that is just a tab must not be read as the line between two
// groups.
TEST_F(SearchDrafts, KeepTheirShapeWhateverATextHolds) {
  draft_.AddTextCondition(1, 12, "a\r\nb\nc", "CO");
  draft_.AddTextCondition(1, 13, "\t", "NC");
  Save();
  EXPECT_EQ(Load(), "1& 12 CO a b c; 13 NC \t;");
}

TEST_F(SearchDrafts, TakeWhatIsWholeOfAFile) {
  draft_.AddTextCondition(1, 1, "replaced", "EQ");
  // There is no file yet, and loading must then empty the draft instead of leaving "replaced" in
  // it.
  EXPECT_EQ(Load(), "");
  Save();
  // Flags alone make a group. A condition that breaks off is dropped, as "6, b, EQ" is for want of
  // its three day values, while the whole one before it stays. Empty groups in a file keep their
  // places, so the third is still "3|", and a fourth is ignored. Plain line feeds are read as
  // well.
  for (const auto& [file, expected] :
       {std::pair{"1\n0\n", "1|"},
        {"0\n0\n\n5\na\nEQ\n1\n\n0\n\n6\nb\nEQ\n", "1& 5 EQ a;"},
        {"0\n0\n\t\n0\n0\n\t\n1\n0\n\t\n0\n0\n\n5\nfourth\nEQ\n1\n\n0\n", "3|"}}) {
    site_.Write(kFile, file);
    EXPECT_EQ(Load(), expected) << file;
  }
}

TEST_F(SearchDrafts, AreKeptFromOtherUsersAndPaths) {
  draft_.AddTextCondition(1, 12, "a", "EQ");
  const HString key = site_.Get("taro", [] { return HDBTempFileKey().GetText(); });
  site_.Get("taro", [&] {
    draft_.Save(key);
    draft_.Save("1/../../x");
  });
  // Two saves leave one file: the key with a path in it writes none here.
  EXPECT_EQ(site_.ListFiles("xn5/file/DB").size(), 1u);
  // Hanako comes first because her load empties draft_, so the condition found for taro afterwards
  // must come from his file.
  for (const auto& [user, expected] : {std::pair{"hanako", ""}, {"taro", "1& 12 EQ a;"}}) {
    site_.Get(user, [&] { draft_.LoadFromKey(key); });
    EXPECT_EQ(Describe(draft_), expected);
  }
}

TEST(SearchDraft, IsMadeOfWordsAndOfValidDates) {
  HDBSearchDraft draft;
  draft.SetOR(1, true);
  // The wide space parts words as a plain one does, and quotes hold "b c" together. The words
  // replace the whole draft, including the OR flag set before.
  draft.SetFromSearchText("a　\"b c\"");
  EXPECT_EQ(Describe(draft), "1&  CO a;  CO b c;");
  draft.SetFromSearchText(" one ");
  // A range becomes two conditions, AE for its start and BE for its end. If one end is an empty
  // date, neither is added, and a moment without a valid time adds nothing either.
  draft.AddDateRange(2, 5, {2024, 2, 1}, {2024, 2, 29});
  draft.AddDateRange(2, 5, {2024, 2, 1}, HDate());
  draft.AddDateTimeEquals(3, "MTime", {2024, 2, 1, 9, 5, 7});
  draft.AddDateTimeEquals(3, "MTime", {HDate(2024, 2, 1), HTime()});
  draft.AddTextCondition(4, 5, "no such group", "EQ");
  const char* expected =
      "1&  CO one;2& 5 AE 2024/2/1; 5 BE 2024/2/29;3& MTime EQ 2024/2/1 9:05:07;";
  EXPECT_EQ(Describe(draft), expected);

  HDBSearchDraft copy;
  // Copying a draft onto itself must not lose its conditions, as clearing the target before
  // reading the source would.
  draft.CopyFrom(draft);
  copy.CopyFrom(draft);
  EXPECT_EQ(Describe(copy), expected);
}

TEST_F(SearchDrafts, ReplaceTheConditionsOfAQueryAndComeBackFromIt) {
  Edit([&] {
    HDBQuery& query = GetOrCreateLibraryQueries(library_).AddNew();
    // A condition with Login set stands for the visitor, so the draft gets the name "boss" as its
    // text, with no FID or operator.
    for (const int32_t group : {1, 1, 1, 2}) query.AddCondition(group).SetProperty("Login", 1);
    query.SetOrFlag(2, 1);
    draft_.LoadFromObject(query);
    EXPECT_EQ(Describe(draft_), "1&   boss;   boss;   boss;2|   boss;");

    draft_.Clear();
    draft_.AddTextCondition(1, "0012", "a", "EQ");
    draft_.AddTextCondition(3, "CTime", 5, "NE");
    draft_.SetOR(3, true);
    // The query's old conditions and flags go, among them the OR flag of group 2. The FID "0012"
    // arrives as the number 12.
    SetConditionsFromDraft(query, draft_);
    EXPECT_EQ(Describe(query), "1& 12 EQ a;3| CTime NE 5;");
    EXPECT_EQ(query.GetConditionList(1)->GetHead()->GetProperty("FID"), HValue(12));

    // The third group lies behind one that is missing.
    draft_.LoadFromObject(query);
    EXPECT_EQ(Describe(draft_), "1& 12 EQ a;");
    draft_.Clear();
    SetConditionsFromDraft(query, draft_);
    EXPECT_EQ(Describe(query), "");
  });
}

}  // namespace
