/*
 * Tests which records a bulk deletion takes, whom it spares and what it leaves behind in numbers,
 * indexes, log and alerts. Records differ by colour, and the fixture prepares a query for blue and
 * a draft for green, so the first letters that Left returns show which selection was used.
 * DeleteRecords takes a text, a draft key and a query, in this order of precedence.
 */
#include "dbapp/search/unreached/bulk_deletion.h"

#include "dbapp/core/indexes/field_index.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/search/bulk_library.h"

using namespace dbapp;
using namespace test_library;

namespace {

class BulkDeletion : public BulkLibrary {
 protected:
  BulkDeletion() {
    Edit([&] {
      colour_ = CreateField(library_, Form("Type=String&Name=Colour&Sort=1"));
      query_ = StoreQuery(colour_, "blue");
    });
    SaveDraft(colour_, "green");
  }

  // The user matters because he becomes the creator of the three records, which decides below who
  // may delete them.
  void Fill(const char* user = "boss") {
    site_.Post(user, [&] {
      for (const char* colour : {"red", "green", "blue"}) AddRecord(library_, {{colour_, colour}});
    });
  }
  // The first letters of the colours that are left.
  std::string Left() {
    std::string letters;
    for (const HValue& colour : ListFieldValues(library_, colour_)) letters += colour.View().at(0);
    return letters;
  }
  uint32_t NextNumber() {
    return Edit([&] { return AddRecord(library_, {{colour_, "new"}}); });
  }

  uint32_t colour_ = 0;
  uint32_t query_ = 0;
};

TEST_F(BulkDeletion, GoesByTheFirstSelectionThatIsGivenAndNeverByNone) {
  // The text wins over the draft, and the draft over the query. A key that is given but leads to
  // no draft deletes nothing; it must not fall through to "all" in the next column. "task" without
  // task settings and the number 0 delete nothing either, while "ALL" in any case and an empty
  // query take everything.
  const struct {
    const char* text;
    const char* key;
    HValue query;
    const char* left;
  } kCases[] = {
      {"red", kDraftKey, query_, "gb"},
      {"", kDraftKey, query_, "rb"},
      {"", "", query_, "rg"},
      {"", "2-0-0-g1", "all", "rgb"},
      {"", "no key", {}, "rgb"},
      {"", "", "task", "rgb"},
      {"", "", 0, "rgb"},
      {"", "", "ALL", ""},
      {"", "", {}, ""},
  };
  for (const auto& [text, key, query, left] : kCases) {
    // Clearing with kGoOn lets the numbers run on from case to case, so the 1 expected after the
    // loop can come just from DeleteRecords, which emptied the library in the last case.
    Edit([&] { ClearLibraryRecordsById(library_, RunningNumbers::kGoOn); });
    Fill();
    Edit([&] { DeleteRecords(library_, text, key, query); });
    EXPECT_EQ(Left(), left) << text << "|" << key << "|" << query.GetString();
  }
  EXPECT_EQ(NextNumber(), 1u);
  EXPECT_EQ(ErrorOf([&] { Edit([&] { DeleteRecords(library_, "", "", 9999); }); }), 501);
}

TEST_F(BulkDeletion, OfAllRecordsSparesThoseOfOtherCreators) {
  Edit([&] {
    SetLibraryAccessEntry(library_, "All", HDBRights::kRead | HDBRights::kCreate);
    SetLibraryAccessEntry(library_, "Creator", HDBRights::kRead | HDBRights::kDelete);
  });
  Fill("jiro");
  Fill("taro");
  // Jiro's records are 1 to 3 and taro's 4 to 6. Taro may delete as a creator, so 4 to 6 go, and
  // since the library is not empty the next number is 7 and not 1.
  site_.Post("taro", [&] { DeleteRecords(library_, "", "", "all"); });
  EXPECT_EQ(Left(), "rgb");
  EXPECT_EQ(NextNumber(), 7u);
}

TEST_F(BulkDeletion, OfAllRecordsSparesWhatTheVisitorsQueriesDoNotFind) {
  Fill();
  // With query access, taro sees what the library's query finds, which is blue. "all" then means
  // all that he can see, so red and green stay.
  Edit([&] { GetOrCreateLibraryAllAccess(library_).GetOrCreateQueryAccess(); });
  site_.Post("taro", [&] { DeleteRecords(library_, "", "", "all"); });
  EXPECT_EQ(Left(), "rg");
}

TEST_F(BulkDeletion, FollowsTheTaskFilterOfTheRequest) {
  Edit([&] {
    const auto add = [&](const char* type) {
      return CreateField(library_, Form("Type=%s&Name=%s", type, type));
    };
    const TaskFields fields = {add("User"), add("Select"), colour_};
    ConfigureTask(library_, fields);
    AddRecord(library_, {{colour_, "red"}, {fields.worker, "taro"}});
    AddRecord(library_, {{colour_, "green"}, {fields.worker, "jiro"}});
  });
  Edit([&] {
    // The word "task" carries no filter itself; the worker is read from the request's arguments,
    // which must be in place before the call. Only the red record is taro's.
    HCGIArgs::GetInstance().Assign(Form("DID=%lu&QID=task&UID=%lu", library_, taro_));
    DeleteRecords(library_, "", "", "task");
  });
  EXPECT_EQ(Left(), "g");
}

TEST_F(BulkDeletion, GoesThroughSeveralStepsAndIsToldOnceAlsoWhenItIsRepeated) {
  Edit([&] {
    // Every sixth record is red, which makes 500 red and 2500 green ones.
    for (int32_t i = 0; i < 3000; ++i) AddRecord(library_, {{colour_, i % 6 ? "green" : "red"}});
  });
  // The second time finds no green record, and must add neither a log line nor an alert to those
  // of the first.
  for (int time = 1; time <= 2; ++time) {
    Edit([&] { DeleteRecords(library_, "", kDraftKey, {}); });
    EXPECT_EQ(Left(), std::string(500, 'r'));
  }
  EXPECT_TRUE(Edit([&] { return AreFieldIndexesComplete(Root()); }));
  EXPECT_EQ(CountLogLines(library_), 1);
  EXPECT_EQ(CountAlerts(), 1u);
}

}  // namespace
