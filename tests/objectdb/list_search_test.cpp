/*
 * Checks how a list search cuts pages out of a list, with or without a search text, and how it
 * steps through the list. The fixture fills a list, brings it back from the store and reads a page
 * as ids framed by two heads. The first number is the head of the page before, the last that of
 * the page after, and 0 stands where there is none. A head of 0 asks for the first page, -1 for
 * the last one, and an id for the page that begins there.
 */
#include "objectdb/search/list_search.h"

#include <gtest/gtest.h>

#include "memory_database.h"

namespace {

// A list of objects named "even" and "odd" by turns; their ids are 3, 4, 5 and so on.
class ListSearch : public ::testing::Test {
 protected:
  void Fill(int count) {
    store.GetRoot()->SetObject("List", list);
    for (int i = 0; i < count; ++i) {
      HTarget* object = store.NewObject<HTarget>();
      ASSERT_TRUE(list->Add(object));
      object->SetPropertyText("Name", i % 2 ? "odd" : "even");
    }
    // The pointer changes here, so a search that was given the list earlier has to be given it
    // again.
    list = store.Reload(list);
  }
  // The ids of a page from `head` on, and the heads before and after it.
  std::vector<int32_t> Page(int32_t head, int32_t rows = 10, const char* text = "") {
    HListSearch search;
    search.SetObject("Content", list);
    search.SetPropertyLong("Rows", rows);
    search.SetPropertyLong("HID", head);
    search.SetPropertyText("SearchText", text);
    search.GetSearchItems().Add("Name");
    // The previous head goes in front, so the first object of the page is at index 1.
    std::vector<int32_t> ids = {search.GetProperty("PID").GetLong()};
    for (HIterator* it = search.GetIterator(); it->HasNext();) {
      ids.push_back(static_cast<int32_t>(it->Next()->GetOID()));
    }
    ids.push_back(search.GetProperty("NID").GetLong());
    return ids;
  }

  MemoryDatabase store;
  HContainerList* list = store.NewObject<HContainerList>();
};

using Ids = std::vector<int32_t>;

TEST_F(ListSearch, CutsPagesFromBothEndsAndTheMiddle) {
  Fill(25);
  EXPECT_EQ(Page(0), (Ids{0, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13}));
  EXPECT_EQ(Page(13), (Ids{3, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23}));
  EXPECT_EQ(Page(-1), (Ids{8, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 0}));
  // Fewer than ten objects come before 5, so the page before begins at the first object, 3.
  EXPECT_EQ(Page(5), (Ids{3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}));
  // An id that isn't in the list gives an empty page without neighbours.
  EXPECT_EQ(Page(99), (Ids{0, 0}));
  list->SetPropertyLong("Reverse", 1);
  EXPECT_EQ(Page(0, 2), (Ids{0, 27, 26, 25}));
}

TEST_F(ListSearch, LetsOthersWalkTheListInItsDirection) {
  HListSearch search;
  EXPECT_EQ(search.FirstPosition(), -1);
  search.SetTargetList(list);
  EXPECT_EQ(search.FirstPosition(), -1) << "the list is empty";
  Fill(3);
  search.Reset();
  search.SetTargetList(list);
  for (bool reverse : {false, true}) {
    list->SetPropertyLong("Reverse", reverse);
    Ids forward, back;
    int32_t position = search.FirstPosition();
    while (position >= 0) forward.push_back(static_cast<int32_t>(search.StepForward(position)));
    // The walk ended with a negative position, and stepping on from there throws.
    EXPECT_THROW(search.StepForward(position), HInvalidArgumentException);
    for (position = search.LastPosition(); position >= 0;)
      back.push_back(static_cast<int32_t>(search.StepBack(position)));
    EXPECT_EQ(forward, reverse ? (Ids{5, 4, 3}) : (Ids{3, 4, 5}));
    EXPECT_EQ(back, reverse ? (Ids{3, 4, 5}) : (Ids{5, 4, 3}));
  }
}

TEST_F(ListSearch, CutsPagesOutOfWhatMatches) {
  Fill(10);
  // The odd objects are 4, 6, 8, 10 and 12. Two rows take 4 and 6, and the next match, 8, heads
  // the following page.
  EXPECT_EQ(Page(0, 2, "odd"), (Ids{0, 4, 6, 8}));
  EXPECT_EQ(Page(8, 2, "odd"), (Ids{4, 8, 10, 12}));
  EXPECT_EQ(Page(-1, 2, "odd"), (Ids{6, 10, 12, 0}));
  // No rows means no limit.
  EXPECT_EQ(Page(0, 0, "odd"), (Ids{0, 4, 6, 8, 10, 12, 0}));
  EXPECT_EQ(Page(0, 2, "nothing"), (Ids{0, 0}));
}

TEST_F(ListSearch, PagesForwardAndBackThroughTheSameObjects) {
  Fill(23);
  for (const char* text : {"", "odd"}) {
    std::vector<Ids> pages;
    // Follows the next heads until one is 0. The test for an empty vector is needed because the
    // first page is asked for with 0 as well.
    for (int32_t head = 0; pages.empty() || head != 0; head = pages.back().back()) {
      pages.push_back(Page(head, 3, text));
    }
    for (size_t i = pages.size() - 1; i > 0; --i)
      EXPECT_EQ(Page(pages[i].front(), 3, text)[1], pages[i - 1][1]);
  }
}

TEST_F(ListSearch, ExaminesNoMoreThanItMayAndFreesWhatItLoadedInVain) {
  Fill(20);
  HListSearch search;
  search.SetObject("Content", list);
  search.SetPropertyText("SearchText", "odd");
  search.GetSearchItems().Add("Name");
  search.SetPropertyLong("SearchNum", 5);
  // Examining five objects from position 1 covers ids 3 to 7, of which 4 and 6 match.
  search.SetPropertyLong("Pos", 1);
  // Loaded and held before the search runs, so it must stay although it doesn't match.
  const HObjectPointer kept(store.GetObject(3));
  EXPECT_EQ(search.GetProperty("Pos").GetLong(), 5);
  EXPECT_EQ(search.GetCount(), 2);
  EXPECT_NE(kept.Get(), nullptr);
  // Object 4 matched and is still loaded, so it costs no read. Object 5 was loaded in vain and
  // freed, so it has to be read again.
  store.reads = 0;
  store.GetObject(4);
  EXPECT_EQ(store.reads, 0);
  store.GetObject(5);
  EXPECT_EQ(store.reads, 1);
}

TEST_F(ListSearch, OutlivesItsObjectsAndItsList) {
  Fill(5);
  HListSearch search;
  search.SetObject("Content", list);
  search.SetPropertyLong("Rows", 3);
  HIterator* it = search.GetIterator();
  EXPECT_EQ(it->Next()->GetOID(), 3u);
  // The iterator stands right before this object and has to skip it once it is gone.
  store.GetObject(4)->Remove();
  EXPECT_EQ(it->Next()->GetOID(), 5u);
  EXPECT_TRUE(search.ContainsOID(5));
  store.Close();
  EXPECT_EQ(search.GetHead(), nullptr);
  EXPECT_FALSE(it->HasNext());
  // Setting a head must still work when the list no longer exists.
  search.SetPropertyLong("HID", 0);
  EXPECT_EQ(search.GetProperty("HID").GetLong(), 0);
}

TEST_F(ListSearch, TellsWhetherAnObjectMatches) {
  Fill(2);
  HListSearch search;
  search.GetSearchItems().Add("Name");
  search.SetPropertyText("SearchText", "EVEN");
  EXPECT_EQ(search.CallMethod("HitTest", {store.GetObject(3)}), HValue(1));
  EXPECT_EQ(search.CallMethod("HitTest", {store.GetObject(4)}), HValue());
  EXPECT_EQ(search.CallMethod("HitTest", {}), HValue());
}

TEST_F(ListSearch, FindsThePageBeforeWithEachCut) {
  Fill(25);
  HListSearch search;
  search.SetTargetList(list);
  search.SetProperty("Rows", 10);
  for (auto [head, previous] : {std::pair{13, 3}, {23, 13}}) {
    search.SetProperty("HID", head);
    // The same search is used twice, so a new head must replace the page cut before.
    EXPECT_EQ(search.GetProperty("PID").GetLong(), previous);
  }
}

TEST_F(ListSearch, JudgesTheObjectsThatItsClassResolves) {
  struct ByNeighbour : HListSearch {
    HObject* ResolveElement(uint32_t oid) const override {
      return HListSearch::ResolveElement(oid + 1);
    }
  } search;
  Fill(2);
  search.SetTargetList(list);
  search.SetProperty("SearchText", "odd");
  search.GetSearchItems().Add("Name");
  // Object 3 is judged by object 4, which is odd. Object 4 would match by itself, but its
  // neighbour 5 doesn't exist.
  EXPECT_TRUE(search.FindResult(3));
  EXPECT_FALSE(search.FindResult(4));
}

}  // namespace
