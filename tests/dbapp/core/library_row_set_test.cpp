/*
 * Checks which records a library row set shows and counts, using an in-memory database and a stub
 * in place of the library's rules. The tests fill a map with titled records, set properties on a
 * row set over it, and then read its counts or its iterator. The stub registers itself when it is
 * constructed and clears the registration when it goes, so it has to be alive while a row set
 * works. Its flags decide whether the rows are narrowed to those that the stored queries permit.
 */
#include "dbapp/core/records/library_row_set.h"

#include <gtest/gtest.h>

#include "objectdb/memory_database.h"
#include "objectdb/trees/number_maps.h"

namespace {

class TitleContains : public HDBSearchCondition {
 public:
  explicit TitleContains(const HString& word) : word_(word) {}
  bool Evaluate(HObject* record) override {
    // Find gives a position, so a title that begins with the word yields 0 and has to count as a
    // match.
    return record->GetProperty("Title").GetString().Find(word_.GetText()) >= 0;
  }

 private:
  HString word_;
};

// A library that some may only search with the stored query "public".
class Rules : public HDBLibraryRules {
 public:
  Rules() { Register(this); }
  ~Rules() override { Register(nullptr); }

  // Takes the last word alone and needs at least one: "any public" looks for "public" and so finds
  // records 1 and 3.
  Condition CreateFromTextList(uint32_t, const std::vector<HString>& words, bool) override {
    return std::make_unique<TitleContains>(words.back());
  }
  Condition CreateFromText(uint32_t, const HString& text, bool) override {
    return std::make_unique<TitleContains>(text);
  }
  Condition CreateFromQuery(uint32_t, HObject* query, bool) override {
    return std::make_unique<TitleContains>(query->GetProperty("Word").GetString());
  }
  bool HasEditAccess(uint32_t) override { return may_edit; }
  Condition CreateFromNotificationRule(uint32_t, HObject&) override { return nullptr; }
  Condition CreateFromConditionFormat(uint32_t, HObject&) override { return nullptr; }
  std::optional<bool> IsQueryDenied(uint32_t, uint32_t) override { return is_denied; }
  // An empty list permits nothing. A user who is denied the plain list then gets no rows, not all
  // of them.
  std::vector<Condition> CreatePermittedQueries(uint32_t, uint32_t) override {
    std::vector<Condition> queries;
    if (has_query) queries.push_back(std::make_unique<TitleContains>("public"));
    return queries;
  }

  bool may_edit = false;
  bool is_denied = false;
  bool has_query = true;
};

}  // namespace

TEST(LibraryRowSet, ShowsWhatTheUserMaySee) {
  MemoryDatabase database;
  auto* map = database.NewObject<HDWordMap>();
  database.SetNamedObject(map, "Records");
  for (const auto& [key, title] : {std::pair{1, "public red"}, {2, "red"}, {3, "public"}}) {
    HTarget* record = database.NewObject<HTarget>();
    record->SetProperty("Title", title);
    map->Add(key, record);
  }
  Rules rules;

  struct Case {
    const char* what;
    bool may_edit, is_denied, has_query;
    const char* text;
    int32_t rows, hits;
  };
  // "red" finds records 1 and 2. With is_denied set, the stored query "public" lets only 1 and 3
  // through, so the same search keeps just record 1. An editor gets all three although is_denied
  // is set.
  for (const Case& c : {
           Case{"a plain page", false, false, true, "", 3, 0},
           {"a plain page of a restricted library", false, true, true, "", 2, 0},
           {"without any stored query", false, true, false, "", 0, 0},
           {"an editor", true, true, true, "", 3, 0},
           {"a search", false, false, true, "red", 2, 2},
           {"a restricted search", false, true, true, "red", 1, 1},
           {"several words", false, false, true, "any public", 2, 2},
       }) {
    SCOPED_TRACE(c.what);
    rules.may_edit = c.may_edit;
    rules.is_denied = c.is_denied;
    rules.has_query = c.has_query;
    HDBBaseRowSet<HDWordItem> rows;
    rows.SetMap(map);
    rows.SetProperty("DID", 1);
    rows.SetProperty("Rows", 10);
    rows.SetProperty("SearchText", c.text);
    // The hits are read before the iterator, because building the page sets the count back to 0. A
    // page without a search text has no hits even before that.
    EXPECT_EQ(rows.GetProperty("HitCount"), HValue(c.hits));
    rows.GetIterator();
    EXPECT_EQ(rows.GetCount(), c.rows);
    EXPECT_EQ(rows.GetProperty("HitCount"), HValue(0)) << "the page has been built";
  }
}

TEST(LibraryRowSet, ALimitedSearchGoesOnAtARecordThatTheUserMaySee) {
  MemoryDatabase database;
  auto* map = database.NewObject<HDWordMap>();
  database.SetNamedObject(map, "Records");
  // The search has to run upwards from key 1 for the values of Rest below to hold.
  map->SetProperty("Reverse", 0);
  for (const auto& [key, title] : {std::pair{1, "public red"}, {2, "red"}, {3, "public red"}}) {
    HTarget* record = database.NewObject<HTarget>();
    record->SetProperty("Title", title);
    map->Add(key, record);
  }
  Rules rules;
  // Record 1 uses up the limit of one hit, and Rest names the record where the search goes on.
  // That is 2 for a user without limits. If the plain list is denied, 2 is passed over, as its
  // title lacks "public", and Rest is 3.
  for (const auto& [is_denied, rest] : {std::pair{false, 2}, {true, 3}}) {
    rules.is_denied = is_denied;
    HDBBaseRowSet<HDWordItem> rows;
    rows.SetMap(map);
    rows.SetProperty("DID", 1);
    rows.SetProperty("Rows", 10);
    rows.SetProperty("SearchText", "red");
    rows.SetProperty("SearchNum", 1);
    EXPECT_EQ(rows.GetProperty("HitCount"), HValue(1));
    EXPECT_EQ(rows.GetProperty("IsCountPartial"), HValue(1));
    EXPECT_EQ(rows.GetProperty("Rest"), HValue(rest));
  }
}

TEST(LibraryRowSet, MakesItsConditionAnewForANewQuery) {
  MemoryDatabase database;
  auto* map = database.NewObject<HDWordMap>();
  database.SetNamedObject(map, "Records");
  HTarget* record = database.NewObject<HTarget>();
  record->SetProperty("Title", "red");
  map->Add(1, record);
  Rules rules;
  HDBBaseRowSet<HDWordItem> rows;
  rows.SetMap(map);
  rows.SetProperty("Rows", 10);
  HTarget* query = database.NewObject<HTarget>();
  // The same query object is changed and set again each time. A condition kept from the round
  // before would still find the record when the word is "blue".
  for (const auto& [word, count] : {std::pair{"red", 1}, {"blue", 0}, {"re", 1}}) {
    query->SetProperty("Word", word);
    ASSERT_TRUE(rows.SetObject("SearchExpr", query));
    rows.GetIterator();
    EXPECT_EQ(rows.GetCount(), count) << word;
  }
  // Emptying the row set must not leave it believing that the unchanged query is already in place.
  rows.RemoveAll();
  ASSERT_TRUE(rows.SetObject("SearchExpr", query));
  EXPECT_TRUE(rows.GetIterator()->HasNext()) << "it can search again";
  // The result tells whether the name is one that the row set accepts.
  EXPECT_TRUE(rows.SetObject("Fields", query));
  EXPECT_FALSE(rows.SetObject("Other", query));
}
