/*
 * Tests that a task search takes its filters from the request or from a given status, and which
 * requests count as task searches at all. SetUpTasks turns the library into a task list with five
 * records, and the tests build a draft from the filters, run it as taro and compare the numbers of
 * the records found. The draft is handed over by pointer, so each row set is read while its draft
 * is still alive.
 */
#include "dbapp/search/tasks/task_search.h"

#include "dbapp/schema/library_design.h"
#include "dbapp/schema/tasks/task_settings.h"
#include "dbapp/search/drafts/search_draft.h"

using namespace test_library;

namespace {

class TaskSearches : public LibraryDesign {
 protected:
  void SetUpTasks() {
    Edit([&] {
      const TaskFields fields = {AddField("User"), AddField("Select"), AddField("String"),
                                 AddField("Date"), AddField("Date")};
      ConfigureTask(library_, fields);
      SetTaskStatuses(library_, "new", "done\ndropped");
      // Records are numbered 1 to 5 in the order of these calls, and the expected lists below rely
      // on it. A day of 0 leaves the date empty, and the fifth record has no values at all.
      const auto add = [&](const char* worker, const char* status, int32_t start, int32_t due) {
        const auto day = [](int32_t of_may) {
          return of_may ? HValue(HDate(2024, 5, of_may)) : HValue();
        };
        AddRecord(library_, {{fields.worker, worker},
                             {fields.status, status},
                             {fields.starting, day(start)},
                             {fields.deadline, day(due)}});
      };
      add("taro", "new", 0, 9);
      add("taro", "new", 11, 12);
      add("taro", "done", 11, 10);
      add("hanako", "dropped", 10, 11);
      add("", "", 0, 0);
    });
  }
};

TEST_F(TaskSearches, TheRequestSelectsByWorkerStatusDeadlineAndStart) {
  SetUpTasks();
  const std::string taro = "UID=" + std::to_string(taro_);
  // UID goes before UText, but an unknown UID such as 9999 is ignored. UText is decoded twice:
  // "%256F" becomes "%6F" and then "o". "no" asks for an empty field, "a" for tasks that are not
  // done, including those without a status, and "d" for both done statuses. SDate and EDate bound
  // the deadline, both days included. Starting drops tasks that start on the 11th but keeps those
  // without a start; with a worker and "d" together it no longer narrows, so record 3 stays.
  const std::pair<std::string, Numbers> cases[] = {
      {taro + "&UText=hanako", {1, 2, 3}},
      {"UText=hanak%256F", {4}},
      {"UID=no", {5}},
      {"Status=a", {1, 2, 5}},
      {"Status=d", {3, 4}},
      {"Status=no", {5}},
      {"SText=done", {3}},
      {"UID=9999&SText=done", {3}},
      {"SDate=da.2024.5.10&EDate=da.2024.5.11", {3, 4}},
      {"Starting=1", {1, 4, 5}},
      {taro + "&Status=a&Starting=1", {1}},
      {"Status=d&Starting=1", {4}},
      {taro + "&Status=d&Starting=1", {3}},
  };
  for (const auto& [query, expected] : cases) {
    const Numbers found = site_.Get("taro", [&] {
      AddArguments(query);
      HDBSearchDraft draft;
      BuildTaskSearchDraftFromRequest(library_, draft);
      return ListPage(BuildRecordRowSet(library_, {.query = &draft}));
    });
    // The order of the records is left open, since just the selection is tested.
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(expected)) << query;
  }
}

// No statuses are set here. The empty list of done ones must make "d" find nothing, not
// everything, and "a" must still find the record without a status.
TEST_F(TaskSearches, WithoutADoneStatusNoTaskIsDone) {
  Edit([&] {
    ConfigureTask(library_, {AddField("User"), AddField("Select"), AddField("String")});
    AddRecord(library_, {});
  });
  const auto find = [&](const char* status) {
    return site_.Get("taro", [&] {
      HDBSearchDraft draft;
      BuildTaskSearchDraft(library_, draft, {.status = status});
      return ListPage(BuildRecordRowSet(library_, {.query = &draft}));
    });
  };
  EXPECT_EQ(find("d"), Numbers{});
  EXPECT_EQ(find("a"), Numbers{1});
}

TEST_F(TaskSearches, AWordInThePlaceOfAQueryAsksForThem) {
  const auto asks = [&](uint32_t library, const HValue& query) {
    return site_.Get("taro", [&] {
      AddArguments({{"DID", library}, {"QID", query}});
      return IsTaskSearchRequest();
    });
  };
  // The same word means nothing in a library that is not set up for tasks, so this has to be asked
  // before SetUpTasks.
  EXPECT_FALSE(asks(library_, "mine"));
  SetUpTasks();
  EXPECT_TRUE(asks(library_, "mine"));
  EXPECT_FALSE(asks(0, "mine"));
  // "All", an empty value and a number keep their meaning as ordinary queries; "mine" counts
  // although it is no set word here.
  for (const HValue& query : {HValue("All"), HValue(""), HValue(12)}) {
    EXPECT_FALSE(asks(library_, query));
  }
}

}  // namespace
