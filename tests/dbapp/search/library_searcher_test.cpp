/*
 * Tests a search that may spread over several requests: one starts it, later ones go on at the
 * library whose id the former returned, and the hits gather in a draft found by the request's key.
 * The fixture fills one folder with three libraries, and Search and Result each run in a request
 * of taro's. Because Result makes its own request, it sees only what the search has stored. A
 * replaced access hook moves the clock forward to make a search break off.
 */
#include "dbapp/search/drafts/library_searcher.h"

#include "dbapp/core/access/rights.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/folders/folder_changes.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/schema/temp_file_key.h"
#include "dbapp/search/drafts/library_search_draft.h"
#include "system/data_system.h"
#include "system/system_hooks.h"

using namespace dbapp;
using namespace test_library;

namespace {

// While it lives, every access check takes four seconds.
class SlowLibraries {
 public:
  SlowLibraries() : check_(GetSystemHooks().has_database_access) {
    // The clock is set forward instead of waited for, so the test itself stays fast. The former
    // hook is kept in check_ and has to be put back, or later tests would get the slow one too.
    GetSystemHooks().has_database_access = [](auto... arguments) {
      StopClock(CurrentTimeStamp() + 4);
      return HasAccessToRecord(arguments...);
    };
  }
  ~SlowLibraries() { GetSystemHooks().has_database_access = check_; }

 private:
  decltype(SystemHooks::has_database_access) check_;
};

class LibrarySearch : public LibraryDesign {
 protected:
  LibrarySearch() {
    Edit([&] {
      request_.folder = CreateDBFolder(0, {.name = "Sales"}).GetOID();
      // Each library gets one record, "green tea", while the request looks for "TEA", so the hits
      // also depend on a search that ignores case.
      for (const char* name : {"Tea", "Coffee", "Cocoa"}) {
        libraries_.push_back(AddLibrary(GetFolder(request_.folder), name, "green tea"));
      }
    });
    request_.text = "TEA";
    request_.key = site_.Get("taro", [] { return HDBTempFileKey().GetText(); });
  }

  uint32_t AddLibrary(HDBFolder& folder, const char* name, const char* record) {
    HDBDatabase& entry = AddCatalogueEntry(folder);
    entry.SetProperty("Name", name);
    SetAccessFromValues(GetOrCreateAccessChild(entry, HDBDatabase::kEditAccess),
                        Form("%lu=15", boss_));
    HDBField& field = CreateFieldObject(CreateLibraryRoot(entry), HDBFieldType::kString);
    AddRecord(entry.GetOID(), {{field.GetOID(), record}});
    return entry.GetOID();
  }

  uint32_t Search(uint32_t from = 0) {
    return site_.Get("taro", [&] {
      HDBLibrarySearcher& searcher = HDBLibrarySearcher::GetInstance();
      // A start id of 0 begins a new search, and any other id goes on at that library. The result
      // is the id to pass next time, or 0 when the search is complete.
      const uint32_t next = from ? searcher.Continue(request_, from) : searcher.Start(request_);
      // The searcher has to let go of the libraries it opened. Only the three from the constructor
      // are checked, not those a test adds.
      for (const uint32_t id : libraries_) EXPECT_FALSE(GetDBDataSystem().FindLibraryStore(id));
      return next;
    });
  }
  uint32_t SearchSlowly(uint32_t from = 0) {
    const SlowLibraries slow;
    return Search(from);
  }
  // What the next request reads: "searched/covered" and the names of the hits.
  std::string Result() {
    return site_.Get("taro", [&] {
      HObject& draft = GetLibrarySearchDraft(request_.key);
      HString text =
          draft.GetProperty("Count").GetString() + "/" + draft.GetProperty("LibCount").GetString();
      for (auto ids = AsVector(draft.GetObject("dids"))->GetIterator(); ids->HasNext();) {
        text += HString(" ") + GetLibrary(ids->Next().GetDWord()).GetProperty("Name").GetString();
      }
      return std::string(text.View());
    });
  }

  LibrarySearchRequest request_;
  Numbers libraries_;
};

TEST_F(LibrarySearch, FindsNamesAndMemosInReadableFolders) {
  Edit([&] {
    GetLibrary(libraries_[1]).SetProperty("Memo", "no tea");
    OpenOnlyTo(GetLibraryRoot(libraries_[1]), "hanako");
    HDBFolder& open = CreateDBFolder(request_.folder, {.name = "Open"});
    AddLibrary(open, "Teapots", "");
    MarkLibraryDeleted(AddLibrary(open, "Old tea", ""));
    HDBFolder& closed = CreateDBFolder(request_.folder, {.name = "Closed"});
    AddLibrary(closed, "Secret tea", "");
    OpenOnlyTo(closed, "hanako");
  });
  request_.in_name = true;
  EXPECT_EQ(Search(), 0u);
  // The folders below are not covered yet, and the records saying "green tea" do not count while
  // only names are searched.
  EXPECT_EQ(Result(), "3/3 Tea");
  request_.in_memo = request_.with_subfolders = true;
  EXPECT_EQ(Search(), 0u);
  // Covered are the first three, "Teapots" and the deleted "Old tea", which is not searched: 4 of
  // 5. The library in the closed folder is not even covered. Coffee is found by its memo although
  // only hanako may open its root.
  EXPECT_EQ(Result(), "4/5 Tea Coffee Teapots");

  request_.folder = 9999;
  EXPECT_EQ(ErrorOf([&] { Search(); }), 501);
}

TEST_F(LibrarySearch, FindsOnlyRecordsThatTheVisitorMayRead) {
  Edit([&] {
    OpenOnlyTo(GetLibraryRoot(libraries_[0]), "hanako");
    OpenOnlyTo(*ListFields(GetLibraryRoot(libraries_[1])).front(), "hanako");
    AddLibrary(GetFolder(request_.folder), "Teapots", "brown");
  });
  request_.in_records = true;
  EXPECT_EQ(Search(), 0u);
  // Tea is closed as a whole and Coffee in its only field, yet both count as searched. "Teapots"
  // would match by name only, and names are not asked for.
  EXPECT_EQ(Result(), "4/4 Cocoa");
}

TEST_F(LibrarySearch, GoesOnInTheNextRequestWhenItTakesLong) {
  request_.in_records = true;
  // One library is enough to use up the time of a slow request, so three requests are needed. The
  // last returns 0 because nothing follows.
  EXPECT_EQ(SearchSlowly(), libraries_[1]);
  EXPECT_EQ(Result(), "1/3 Tea");
  EXPECT_EQ(SearchSlowly(libraries_[1]), libraries_[2]);
  EXPECT_EQ(SearchSlowly(libraries_[2]), 0u);
  EXPECT_EQ(Result(), "3/3 Tea Coffee Cocoa");
}

TEST_F(LibrarySearch, IsCompleteAlsoWhenTheLibraryToGoOnAtHasGone) {
  request_.in_records = true;
  ASSERT_EQ(SearchSlowly(), libraries_[1]);
  Edit([&] { MarkLibraryDeleted(libraries_[1]); });
  // Coffee was the library to go on at. The search passes over it to Cocoa, and Coffee stays in
  // the total: 2 of 3.
  EXPECT_EQ(Search(libraries_[1]), 0u);
  EXPECT_EQ(Result(), "2/3 Tea Cocoa");

  ASSERT_EQ(SearchSlowly(), libraries_[2]);
  // A new start has dropped the old hits, so Tea is not listed twice. An id that the search does
  // not know must still lead to Cocoa.
  EXPECT_EQ(Search(9999), 0u);
  EXPECT_EQ(Result(), "2/3 Tea Cocoa");
}

TEST_F(LibrarySearch, LeavesALibraryOpenThatTheRequestHasChanged) {
  request_.in_records = true;
  Edit([&] {
    AddRecord(libraries_[0], {});
    // Called directly, since Search expects the libraries to be closed afterwards. Here the first
    // one holds an uncommitted record, number 2, which would be lost if the searcher closed the
    // library.
    HDBLibrarySearcher::GetInstance().Start(request_);
  });
  EXPECT_TRUE(Edit([&] { return FindLibraryRecord(GetLibraryRoot(libraries_[0]), 2) != nullptr; }));
}

}  // namespace
