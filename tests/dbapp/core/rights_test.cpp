/*
 * Checks that the access check for single records and the lists of records agree on what a user
 * may do, whichever way a list is made. Each test starts with the same library of four records,
 * changes its entries as the editor, and then looks at it in requests of other users. The
 * expectations stand inside those requests because rights are judged for the user whose request is
 * running. Later tests cover closed folders, the trash, hidden fields and edit locks.
 */
#include "dbapp/core/access/rights.h"

#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/test_library.h"
#include "dbapp/search/drafts/search_draft.h"
#include "system/data_system.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The editor is "boss". Records 1 and 2 are taro's, 3 and 4 hanako's; the odd ones are "open".
class LibraryRights : public testing::Test {
 protected:
  LibraryRights() {
    site_.SetTime({2024, 5, 1, 9, 0});
    site_.Post("boss", [&] {
      library_ = MakeLibrary();
      state_ = CreateField(library_, Form("Type=String&Name=State&Sort=1"));
    });
    for (const char* user : {"taro", "hanako"}) {
      site_.Post(user, [&] {
        for (const char* state : {"open", "shut"}) AddRecord(library_, {{state_, state}});
      });
    }
  }

  // Runs as a request of its own, so the entry is in force for the requests that follow and not
  // for one that is already running.
  void Grant(const HValue& subject, int32_t rights) {
    site_.Post("boss", [&] { SetLibraryAccessEntry(library_, subject, rights); });
  }
  // The one query that is open to everybody finds "open".
  void LimitToQueries() {
    site_.Post("boss", [&] {
      GetOrCreateLibraryAllAccess(library_).GetOrCreateQueryAccess();
      HTarget& condition = GetOrCreateLibraryQueries(library_).AddNew().AddCondition(1);
      condition.SetProperty(HDBQuery::kField, state_);
      condition.SetProperty(HDBQuery::kText, "open");
    });
  }

  // Asks about each record separately. A user of 0 means the one whose request is running; another
  // id asks on behalf of that user.
  Numbers Admit(int32_t right, uint32_t user = 0) {
    HCGIArgs::GetInstance().SetValue("DID", library_);
    Numbers admitted;
    for (uint32_t number = 1; number <= 4; ++number) {
      if (GetDBDataSystem().HasDatabaseAccess(right, library_, number, user))
        admitted.push_back(number);
    }
    return admitted;
  }

  // Joins the pages and sorts the numbers, so the order of a list plays no part. A record that two
  // requests both find stays in twice and fails the comparison.
  Numbers List(std::initializer_list<RecordListRequest> requests) {
    Numbers listed;
    for (const RecordListRequest& request : requests) {
      std::ranges::copy(ListPage(BuildRecordRowSet(library_, request)), std::back_inserter(listed));
    }
    std::ranges::sort(listed);
    return listed;
  }

  // Compares every way to the records with the same expectation. Each search is made for "open"
  // and for "shut", since only both together cover all four records.
  void ExpectReads(const char* user, const Numbers& expected) {
    SCOPED_TRACE(user);
    const auto read = [&] {
      EXPECT_EQ(Admit(kMayRead), expected);
      EXPECT_EQ(List({{.search_text = "open"}, {.search_text = "shut"}}), expected);
      EXPECT_EQ(List({{}}), expected);
      EXPECT_EQ(List({{.order = {state_}}}), expected);
      HDBSearchDraft open, shut;
      open.AddTextCondition(1, state_, "open", "EQ");
      shut.AddTextCondition(1, state_, "shut", "EQ");
      EXPECT_EQ(List({{.query = &open}, {.query = &shut}}), expected);
    };
    site_.Get(user, read);
    site_.Post(user, read);
    // The empty name is a visitor who is not logged in, so there is no id to ask about.
    if (*user == '\0') return;
    // The editor asks here, yet the answer has to be that of the user who is passed in.
    site_.Get("boss", [&] { EXPECT_EQ(Admit(kMayRead, site_.GetUserId(user)), expected); });
  }

  Installation site_{ListUsers({"boss", "taro", "hanako", "jiro Audit"})};
  const Numbers all_ = {1, 2, 3, 4};
  uint32_t library_ = 0, state_ = 0;
};

TEST_F(LibraryRights, ListsSearchesAndTheAccessCheckAdmitTheSameRecords) {
  ExpectReads("", all_);
  // Closes the library to everybody but its editor; jiro gets in again through the group.
  Grant("All", 0);
  Grant(site_.GetGroupId("Audit"), HDBRights::kRead);
  for (const char* user : {"", "taro"}) ExpectReads(user, {});
  for (const char* user : {"boss", "jiro"}) ExpectReads(user, all_);

  // The creator's entry adds to the others: taro gains 1 and 2, while a visitor, who created
  // nothing, still sees no record.
  Grant("Creator", HDBRights::kRead);
  ExpectReads("", {});
  ExpectReads("taro", {1, 2});
  ExpectReads("hanako", {3, 4});

  // The stored query narrows what the entries grant. Jiro could read all four and keeps the open
  // ones, 1 and 3. Hanako could read 3 and 4 and keeps 3. The editor is not narrowed.
  LimitToQueries();
  ExpectReads("boss", all_);
  ExpectReads("jiro", {1, 3});
  ExpectReads("hanako", {3});
}

TEST_F(LibraryRights, CreatorsChangeAndDeleteTheirOwnRecordsOnly) {
  Grant("All", HDBRights::kRead);
  Grant("Creator", HDBRights::kFull);
  // Being the editor does not help with writing: All grants reading alone, and boss created none
  // of the records.
  site_.Post("boss", [&] { EXPECT_THAT(Admit(kMayWrite), IsEmpty()); });
  site_.Post("taro", [&] {
    EXPECT_THAT(Admit(kMayWrite), ElementsAre(1, 2));
    // Record 0 asks about the library as a whole, for which the creator's entry does not count.
    EXPECT_FALSE(GetDBDataSystem().HasDatabaseAccess(kMayWrite, library_, 0, 0));
    EXPECT_FALSE(MayClearLibrary(GetLibraryRoot(library_)));
    uint32_t position = 0;
    // An empty request selects everything, but the step removes only what taro may delete. False
    // means that no further step is needed.
    EXPECT_FALSE(DeleteRecordsStep(library_, {}, position));
    EXPECT_THAT(List({{}}), ElementsAre(3, 4));
  });
}

TEST_F(LibraryRights, AHiddenFolderOrTheTrashClosesALibraryEvenToItsEditor) {
  site_.Post("boss", [&] {
    // The folder now names taro alone, which outweighs the editor's rights in the library itself.
    SetAccessFromValues(GetOrCreateDBAccess(*GetLibraryFolder(library_)),
                        Form("%lu=15", site_.GetUserId("taro")));
    EXPECT_THAT(Admit(kMayRead), IsEmpty());
  });
  site_.Post("taro", [&] {
    EXPECT_EQ(Admit(kMayRead), all_);
    MarkLibraryDeleted(library_);
    EXPECT_THAT(Admit(kMayRead), IsEmpty());
    EXPECT_FALSE(GetDBDataSystem().HasDatabaseAccess(kMayRead, library_ + 100, 0, 0));
  });
}

TEST_F(LibraryRights, AFieldThatIsHiddenOrdersNoList) {
  site_.Post("boss", [&] {
    const uint32_t definition =
        CreateSortDefinition(library_, Form("Name=S&Count=1&FID1=%lu", state_));
    // The open records 3 and 1 come before the shut ones 4 and 2, with the higher number first
    // where the states are equal.
    EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {.order = {definition}})),
                ElementsAre(3, 1, 4, 2));
    SetAccessEntry(GetField(GetLibraryRoot(library_), state_), "All", 0);
    // An order by a hidden field would give its values away, so both keys fall back to descending
    // record numbers.
    for (const uint32_t key : {state_, definition}) {
      EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {.order = {key}})), ElementsAre(4, 3, 2, 1));
    }
    // The query asks for a hidden field and so finds nothing, where dropping its condition would
    // list everything.
    EXPECT_THAT(List({{.query = &AddQuery(library_, state_, "open")}}), IsEmpty());
  });
}

TEST_F(LibraryRights, OneEntryMustGrantAllThatIsAskedAndAStaleListNamesNobody) {
  Grant("All", 0);
  Grant(site_.GetUserId("jiro"), HDBRights::kRead);
  Grant(site_.GetGroupId("Audit"), HDBRights::kWrite);
  const auto is_denied = [&](int32_t rights) {
    return GetDBAccess(GetLibraryRoot(library_))->IsDenied(rights);
  };
  site_.Get("jiro", [&] {
    // Jiro's own entry grants reading and the group's grants writing. Either right is there when
    // asked for alone, but no single entry holds both.
    EXPECT_FALSE(is_denied(HDBRights::kRead) || is_denied(HDBRights::kWrite));
    EXPECT_TRUE(is_denied(HDBRights::kReadWrite));
  });
  // A job runs for no user and is denied nothing.
  site_.Job([&] { EXPECT_FALSE(is_denied(HDBRights::kFull)); });

  // The second makes the stamp later than the entries, which from then on name nobody. The new
  // entry for taro holds, but writing it does not bring jiro's old one back to life.
  site_.PassTime(1);
  site_.Post("boss", [&] { SetDBTimeStamp(GetDBStore(), "ConnectTime"); });
  site_.Get("jiro", [&] { EXPECT_TRUE(is_denied(HDBRights::kRead)); });
  Grant(site_.GetUserId("taro"), HDBRights::kRead);
  site_.Get("jiro", [&] { EXPECT_TRUE(is_denied(HDBRights::kRead)); });
  site_.Get("taro", [&] { EXPECT_FALSE(is_denied(HDBRights::kRead)); });
}

TEST_F(LibraryRights, ALockKeepsOthersOutUntilItRunsOut) {
  // Gives the error code, or 0 if all went well. Each call is a request of its own, so a lock has
  // to be stored to be seen by the next one. The session text is the same for all, which leaves
  // the user to tell the holders apart.
  const auto lock_and_check = [&](const char* user, bool locks) {
    return ErrorOf([&] {
      site_.Post(user, [&] {
        HDBRecord& record = GetRecord(GetLibraryRoot(library_), 1);
        if (locks) record.AcquireEditLock("session");
        record.CheckEditLock("session");
      });
    });
  };
  EXPECT_EQ(lock_and_check("taro", false), 13721);
  EXPECT_EQ(lock_and_check("taro", true), 0);
  // The lock still holds after 300 seconds and is free after 301. Its last holder may go on even
  // then, as long as nobody else has taken it.
  site_.PassTime(300);
  EXPECT_EQ(lock_and_check("hanako", true), 13720);
  EXPECT_EQ(lock_and_check("", true), 13720);
  site_.PassTime(1);
  EXPECT_EQ(lock_and_check("taro", false), 0);
  EXPECT_EQ(lock_and_check("", true), 0);
  EXPECT_EQ(lock_and_check("taro", false), 13720);
  for (const char* user : {"taro", "boss"}) {
    site_.Post(user, [&] {
      HDBRecord& record = GetRecord(GetLibraryRoot(library_), 1);
      // The visitor's lock stays when taro tries to release it, without an error, and goes when
      // the editor does.
      record.ForceReleaseEditLock(library_);
      EXPECT_EQ(record.IsEditLocked(), user == std::string("taro"));
    });
  }
}

}  // namespace
