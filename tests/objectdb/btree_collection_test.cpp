#include "objectdb/trees/btree_collection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "memory_database.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"

namespace {

// A map in which every third object says "wanted", and its collection.
template <class Map>
struct Listed {
  explicit Listed(MemoryDatabase& database) : map(*database.NewObject<Map>()) {
    database.SetNamedObject(&map, "Map");
  }

  HObject& rows() { return *map.GetObject("RowSet"); }
  HCollection& page() { return *AsCollection(&rows()); }

  void Add(const HValue& key, bool wanted = false) {
    HTarget* object = map.GetDatabase()->template NewObject<HTarget>();
    object->SetProperty("Title", wanted ? "This is WANTED" : "This is not");
    ASSERT_TRUE(map.Add(key, object));
  }
  void SearchFor(const char* text) {
    AsVector(rows().GetObject("SearchItems"))->Add("Title");
    rows().SetProperty("SearchText", text);
  }
  // The ids of the page that starts at the head that these properties name.
  std::vector<uint32_t> ReadPage(const char* key, const char* oid) {
    const HValue head = rows().GetProperty(key);
    const HValue head_oid = rows().GetProperty(oid);
    rows().SetProperty("Head", head);
    rows().SetProperty("HID", head_oid);
    return ReadPage();
  }
  std::vector<uint32_t> ReadPage() {
    std::vector<uint32_t> oids;
    for (HIterator* it = page().GetIterator(); it->HasNext();) oids.push_back(it->Next()->GetOID());
    return oids;
  }

  Map& map;
};

}  // namespace

// Whoever reads on page by page sees every entry once, and the same pages on the way back, whatever
// the keys are and whether or not somebody searches.
TEST(BTreeCollection, PagesAreTheSameOnTheWayBack) {
  const uint32_t seed = std::random_device()();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  for (int round = 0; round < 60; ++round) {
    MemoryDatabase database;
    Listed<HStringMap> list(database);
    const bool backward = round % 2 == 0;
    const bool searches = round % 4 < 2;
    const bool frees = round % 8 < 4;
    const int32_t count = static_cast<int32_t>(random() % 700);
    const size_t rows = 1 + random() % 40;
    SCOPED_TRACE(HString::Formatted("%ld entries, %ld rows", count, static_cast<int32_t>(rows)));
    for (int32_t i = 0; i < count; ++i) {
      const size_t key = random() % 12;
      list.Add(HString("abcdefghijkl", static_cast<int>(key)), random() % 3 == 0);
    }
    database.Commit();
    list.map.SetProperty("Reverse", backward);
    list.map.SetProperty("CanDeactivate", frees);
    if (searches) list.SearchFor("wanted");
    list.rows().SetProperty("Rows", static_cast<int32_t>(rows));

    std::vector<uint32_t> expected;
    HBTreeCursor<HStringItem> cursor(list.map);
    for (cursor.SeekStart(backward); cursor.Get(); cursor.Move(backward)) {
      HObject* object = list.map.GetItemObject(*cursor.Get());
      if (!searches || object->GetProperty("Title").GetString().Find("WANTED") >= 0) {
        expected.push_back(object->GetOID());
      }
    }

    std::vector<std::vector<uint32_t>> pages = {list.ReadPage()};
    EXPECT_TRUE(list.rows().GetProperty("PID").IsEmpty());
    while (!list.rows().GetProperty("NID").IsEmpty()) {
      ASSERT_LT(pages.size(), 1000u);
      pages.push_back(list.ReadPage("Next", "NID"));
    }
    std::vector<uint32_t> seen;
    for (const auto& page : pages) seen.insert(seen.end(), page.begin(), page.end());
    ASSERT_EQ(seen, expected);

    for (size_t back = pages.size() - 1; back-- > 0;) {
      ASSERT_EQ(list.ReadPage("Prev", "PID"), pages[back]);
    }
    EXPECT_TRUE(list.rows().GetProperty("PID").IsEmpty());
    if (pages.size() > 1) {
      const std::vector<uint32_t> last = list.ReadPage("Last", "LID");
      EXPECT_EQ(last, std::vector(expected.end() - static_cast<int32_t>(rows), expected.end()));
    }
  }
}

TEST(BTreeCollection, NamesTheHeadsOfThePagesAround) {
  MemoryDatabase database;
  Listed<HDWordMap> list(database);
  for (int32_t key = 1; key <= 25; ++key) list.Add(key);
  list.map.SetProperty("Reverse", 0);
  EXPECT_TRUE(list.ReadPage().empty()) << "no rows are asked for";
  list.rows().SetProperty("Rows", 10);

  // What "Prev", "Next" and "Last" say for a head; 0 stands for nothing.
  struct Case {
    int32_t head, previous, next, last;
  };
  for (const auto [head, previous, next, last] :
       {Case{0, 0, 11, 16}, {11, 1, 21, 16}, {21, 11, 0, 0}, {5, 1, 15, 16}, {26, 16, 0, 0}}) {
    SCOPED_TRACE(head);
    list.rows().SetProperty("Head", head != 0 ? HValue(head) : HValue());
    EXPECT_EQ(list.rows().GetProperty("Prev").GetLong(), previous);
    EXPECT_EQ(list.rows().GetProperty("Next").GetLong(), next);
    EXPECT_EQ(list.rows().GetProperty("Last").GetLong(), last);
  }
}

TEST(BTreeCollection, ListsTheEntriesOfOneKey) {
  MemoryDatabase database;
  Listed<HTimeStampMap> list(database);
  for (int i = 0; i < 300; ++i) list.Add(HValue::TimeStamp(i / 100));
  EXPECT_EQ(list.map.Seek(HValue::TimeStamp(1)), &list.rows());
  EXPECT_EQ(list.ReadPage().size(), 100u);
  list.map.Seek(HValue::TimeStamp(7));
  EXPECT_TRUE(list.ReadPage().empty());
}

TEST(BTreeCollection, ExaminesNoMoreObjectsThanItMay) {
  MemoryDatabase database;
  Listed<HDWordMap> list(database);
  for (int32_t key = 1; key <= 500; ++key) list.Add(key, key == 1);
  list.SearchFor("wanted");
  list.rows().SetProperty("Rows", 10);
  list.rows().SetProperty("SearchNum", 100);
  EXPECT_TRUE(list.rows().GetProperty("Initialized").IsEmpty());
  EXPECT_EQ(list.rows().GetProperty("Pos"), HValue(100));
  EXPECT_EQ(list.rows().GetProperty("Initialized"), HValue(1));
  EXPECT_TRUE(list.page().IsEmpty());
  list.rows().SetProperty("Head", HValue());
  EXPECT_TRUE(list.rows().GetProperty("Initialized").IsEmpty());
}

TEST(BTreeCollection, ALimitedSearchLeadsOnToWhatItHasNotExamined) {
  MemoryDatabase database;
  Listed<HDWordMap> list(database);
  for (int32_t key = 1; key <= 450; ++key) list.Add(key, key == 50 || key == 350);
  list.map.SetProperty("Reverse", 0);
  list.SearchFor("wanted");
  list.rows().SetProperty("Rows", 10);
  list.rows().SetProperty("SearchNum", 100);

  struct Case {
    int32_t head;
    size_t hits;
    int32_t previous, rest;
  };
  for (const auto [head, hits, previous, rest] :
       {Case{1, 1, 0, 101}, {101, 0, 50, 201}, {301, 1, 201, 401}, {401, 0, 301, 0}}) {
    SCOPED_TRACE(head);
    list.rows().SetProperty("Pos", 0);
    list.rows().SetProperty("Head", head);
    EXPECT_EQ(list.ReadPage().size(), hits);
    EXPECT_EQ(list.rows().GetProperty("Prev").GetLong(), previous);
    EXPECT_TRUE(list.rows().GetProperty("Next").IsEmpty());
    EXPECT_EQ(list.rows().GetProperty("Rest").GetLong(), rest);
    EXPECT_EQ(list.rows().GetProperty("RestID").IsEmpty(), rest == 0);
  }
}

TEST(BTreeCollection, FindsWhatAnExpressionDescribes) {
  MemoryDatabase database;
  Listed<HDWordMap> list(database);
  for (const int32_t key : {1, 2, 3}) {
    HRecord* record = database.NewObject<HRecord>();
    record->SetProperty("Name", key == 1 ? "Anna" : "Hannah");
    record->SetProperty("Age", key);
    record->SetValueAt(5, key == 3 ? "red" : "blue");
    ASSERT_TRUE(list.map.Add(key, record));
  }
  HRecord* wanted = database.NewObject<HRecord>();
  wanted->SetProperty("Name", "hann");
  wanted->SetProperty("Age", 3);
  wanted->SetValueAt(5, "RED");
  HVector* fields = AsVector(list.rows().GetObject("SearchItems"));
  list.rows().SetProperty("Rows", 10);

  const auto count = [&] {
    EXPECT_TRUE(list.rows().SetObject("SearchExpr", wanted));
    return list.ReadPage().size();
  };
  EXPECT_EQ(count(), 0u) << "there is nowhere to look";
  fields->Add("Name");
  EXPECT_EQ(count(), 2u);
  fields->Add("Age");
  EXPECT_EQ(count(), 2u) << "one of them is enough";
  list.rows().SetProperty("SearchAND", 1);
  EXPECT_EQ(count(), 1u);
  wanted->SetProperty("Age", 2);
  EXPECT_EQ(count(), 1u);
  fields->Add(5);
  EXPECT_EQ(count(), 0u);
  list.rows().RemoveObject("SearchExpr");
  EXPECT_EQ(list.ReadPage().size(), 3u);
}

// The page keeps ids: what goes away under it is passed over, and whoever held the list notices.
TEST(BTreeCollection, SurvivesWhatHappensToItsMap) {
  MemoryDatabase database;
  Listed<HDWordMap> list(database);
  for (int32_t key = 1; key <= 300; ++key) list.Add(key);
  list.rows().SetProperty("Rows", 4);
  const std::vector<uint32_t> page = list.ReadPage();

  HIterator* it = list.page().GetIterator();
  EXPECT_EQ(it->Next()->GetOID(), page[0]);
  list.map.Remove(299, page[1]);
  EXPECT_TRUE(it->HasNext());
  EXPECT_EQ(it->Next()->GetOID(), page[2]);
  database.Commit();
  for (const uint32_t oid : database.ListOIDs(3, 1000)) database.GetObject(oid)->Unload();
  EXPECT_TRUE(it->HasNext());
  EXPECT_EQ(it->Next()->GetOID(), page[3]);
  EXPECT_THROW(it->Next(), HInvalidArgumentException);
  EXPECT_EQ(list.page().GetByOID(page[1]), nullptr);

  HObjectPointer held(&list.rows());
  EXPECT_FALSE(list.map.Unload()) << "somebody holds its list";
  HBTreeCollection<HDWordItem> outer;
  outer.SetMap(&list.map);
  outer.SetProperty("Rows", 10);
  outer.GetIterator();
  EXPECT_EQ(outer.GetCount(), 10);
  database.CommitAndReload();
  EXPECT_EQ(held.Get(), nullptr);
  outer.SetProperty("Rows", 10);
  EXPECT_FALSE(outer.GetIterator()->HasNext());
}

TEST(BTreeCollection, LoadsOnlyTheNodesOnTheWay) {
  MemoryDatabase database;
  auto* map = database.NewObject<HDWordMap>();
  database.SetNamedObject(map, "Map");
  HTarget* object = database.NewObject<HTarget>();
  database.SetNamedObject(object, "Object");
  for (int32_t key = 0; key < 100000; ++key) map->AddLink(key, object);
  const uint32_t oid = object->GetOID();
  map = database.Reload(map);

  database.reads = 0;
  EXPECT_TRUE(map->ContainsKey(77777));
  EXPECT_LE(database.reads, 3) << "one node of each level";
  database.reads = 0;
  HObject* rows = map->GetObject("RowSet");
  rows->SetProperty("Rows", 20);
  rows->SetProperty("Head", 33333);
  EXPECT_TRUE(AsCollection(rows)->ContainsOID(oid));
  EXPECT_LE(database.reads, 6);
}
