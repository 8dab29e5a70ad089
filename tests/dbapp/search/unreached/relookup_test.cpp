/*
 * Tests the renewing of looked-up values: orders name an article by its code, and ReLookup fetches
 * the article's current price into them. The fixture makes both libraries, the relation and the
 * lookup; Run starts a renewal as a given user, and Prices returns the orders' prices to compare.
 * The tests cover the selection of orders, the rights on both libraries, and runs over many orders
 * that fail or are killed, after which ExpectNothingKept demands that no change remains.
 */
#include "dbapp/search/unreached/relookup.h"

#include "dbapp/core/fields/field_relation.h"
#include "dbapp/core/indexes/field_index.h"
#include "dbapp/search/bulk_library.h"
#include "dbapp/values/relations/relation_changes.h"
#include "support/processes.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using Kind = ReLookupScope::Kind;

namespace {

// Orders take the price of the article that their code names.
class ReLookups : public BulkLibrary {
 protected:
  static constexpr int32_t kManyOrders = 2500;
  // No article has this price, so an order that still shows it was left alone. That differs from
  // an empty price, which is what a renewal writes when it finds no article.
  static constexpr double kOldPrice = -1;

  ReLookups() {
    Edit([&] {
      articles_ = MakeLibrary("Articles");
      their_code_ = CreateField(articles_, Form("Type=String&Name=Code"));
      their_price_ = CreateField(articles_, Form("Type=Number&Name=Price"));
      code_ = CreateField(library_, Form("Type=String&Name=Code"));
      price_ = CreateField(library_, Form("Type=Number&Name=Price&Sort=1"));
      relation_ = AddFieldRelation(library_, {.name = "Article",
                                              .key_field = code_,
                                              .related_library = articles_,
                                              .related_key_field = their_code_});
      // From here on the price of an order is filled by the relation: its code is looked up among
      // the articles' codes, and their price is taken.
      SetFieldLookupById(library_, price_, relation_, their_price_);
    });
  }

  void AddArticle(const HString& code, double price) {
    AddRecord(articles_, {{their_code_, code}, {their_price_, price}});
  }
  // The price is given outright, so that the order starts with an outdated value.
  void AddOrder(const HString& code) { AddRecord(library_, {{code_, code}, {price_, kOldPrice}}); }
  // The article of order n costs n.
  void AddManyOrders() {
    Edit([&] {
      for (int32_t n = 1; n <= kManyOrders; ++n) {
        AddArticle(HValue(n).GetString(), n);
        // No price is given here, unlike in AddOrder, and it stays empty until a renewal.
        // ExpectNothingKept relies on this when it compares with as many empty values.
        AddRecord(library_, {{code_, HValue(n).GetString()}});
      }
    });
  }
  void Run(const ReLookupScope& scope = {}, const char* user = "boss") {
    site_.Post(user, [&] { ReLookup(library_, relation_, scope); });
  }
  std::vector<HValue> Prices() { return ListFieldValues(library_, price_); }
  void ExpectNothingKept() {
    EXPECT_TRUE(Prices() == std::vector<HValue>(kManyOrders));
    // Prices alone could look unchanged while the sort index already held entries of the undone
    // run, so the indexes are checked as well.
    EXPECT_TRUE(Edit([&] { return AreFieldIndexesComplete(Root()); }));
    EXPECT_EQ(CountLogLines(library_), 0);
    EXPECT_EQ(CountAlerts(), 0u);
  }

  uint32_t articles_ = 0, their_code_ = 0, their_price_ = 0;
  uint32_t code_ = 0, price_ = 0, relation_ = 0;
};

TEST_F(ReLookups, RefreshValuesAndAllThatFollowsFromThem) {
  uint32_t doubled = 0, sort = 0;
  Edit([&] {
    AddArticle("tea", 5);
    AddArticle("coffee", 3);
    for (const char* code : {"tea", "unknown", "coffee"}) AddOrder(code);
    // Two things depend on the price: a calculated field that doubles it, and a sort definition
    // that goes by this field and then by the time of change. Both must follow the new prices.
    doubled = CreateField(library_, Form("Type=Calc&Name=Two&Sort=1&CalcType=Operation"
                                         "&Operand1=%lu&Operator=Multi&Number2=2",
                                         price_));
    sort = CreateSortDefinition(library_, Form("Name=S&Count=2&FID1=%lu&FID2=MTime", doubled));
  });
  // Without this minute, the time of change could not be told from that of creation.
  site_.PassTime(60);
  Run({}, "taro");
  // No article has the code "unknown", so its old price is emptied, and the calculated field
  // counts that as 0.
  EXPECT_THAT(Prices(), ElementsAre(5.0, HValue(), 3.0));
  EXPECT_THAT(ListFieldValues(library_, doubled), ElementsAre(10.0, 0.0, 6.0));
  Edit([&] {
    for (const uint32_t order : {price_, doubled, sort}) {
      // Ascending by price, the empty one of order 2 comes first, then 3 and 5. All three orders
      // must give this result, as stale index entries would show up here.
      EXPECT_EQ(ListPage(BuildRecordRowSet(library_, {.order = {order, true}})),
                (Numbers{2, 3, 1}));
    }
    EXPECT_EQ(GetRecord(Root(), 1).GetProperty("MID"), HValue(taro_));
    EXPECT_EQ(GetRecord(Root(), 1).GetProperty("MTime"), GetRequestStamp());
  });
}

TEST_F(ReLookups, KeepToTheirScope) {
  const uint32_t query = Edit([&] {
    for (const char* code : {"a", "b", "c", "d"}) {
      AddArticle(code, 7);
      AddOrder(code);
    }
    return StoreQuery(code_, "c");
  });
  SaveDraft(code_, "b");
  // Neither search finds an order, and a run that changes nothing is not logged or announced.
  Run({Kind::kQuickSearch, "nowhere"});
  Run({Kind::kDraft, "2-0-0-g1"});
  EXPECT_EQ(CountLogLines(library_), 0);
  EXPECT_EQ(CountAlerts(), 0u);

  Run({Kind::kQuickSearch, "a"});
  EXPECT_THAT(Prices(), ElementsAre(7.0, kOldPrice, kOldPrice, kOldPrice));
  Run({Kind::kDraft, kDraftKey});
  Run({.kind = Kind::kQuery, .query = query});
  // The text, the draft and the query have renewed one order each. Order "d" has an article with
  // the same new price but was in none of the scopes.
  EXPECT_THAT(Prices(), ElementsAre(7.0, 7.0, 7.0, kOldPrice));
  EXPECT_EQ(ErrorOf([&] { Edit([&] { ReLookup(library_, 9999); }); }), 501);
}

TEST_F(ReLookups, FindTheirRecordsByAFieldThatTheVisitorMayOnlyRead) {
  const uint32_t query = Edit([&] {
    AddArticle("tea", 5);
    AddOrder("tea");
    BuildSortIndex(library_, code_);
    // Reading the code is enough, as it serves to find the orders and the article; what gets
    // written is the price.
    SetAccessEntry(Field(code_), "All", HDBRights::kRead);
    return StoreQuery(code_, "tea");
  });
  Run({.kind = Kind::kQuery, .query = query}, "taro");
  EXPECT_THAT(Prices(), ElementsAre(5.0));
}

TEST_F(ReLookups, ChangeNothingThatTheVisitorMayNotReadThereOrWriteHere) {
  Edit([&] {
    AddArticle("tea", 5);
    AddOrder("tea");
  });
  // Each part is closed in turn: the articles, their price, the orders and the orders' price. They
  // are functions because each request has to fetch the object anew.
  const std::function<HObject&()> kParts[] = {
      [&]() -> HObject& { return GetLibraryRoot(articles_); },
      [&]() -> HObject& { return GetField(GetLibraryRoot(articles_), their_price_); },
      [&]() -> HObject& { return Root(); },
      [&]() -> HObject& { return Field(price_); },
  };
  for (const auto& part : kParts) {
    Edit([&] { OpenOnlyTo(part(), "boss"); });
    Run({}, "taro");
    EXPECT_THAT(Prices(), ElementsAre(kOldPrice)) << &part - kParts;
    // The part is opened again before the next is closed, so each one has to stop the renewal by
    // itself.
    Edit([&] { part().RemoveObject("Access"); });
  }
  // With nothing closed the same user gets the new price, so the results in the loop were due to
  // the rights.
  Run({}, "taro");
  EXPECT_THAT(Prices(), ElementsAre(5.0));
}

TEST_F(ReLookups, EmptyNoValueThatMayComeFromARecordHiddenFromTheVisitor) {
  Edit([&] {
    AddArticle("tea", 5);
    for (const char* code : {"tea", "coffee", "unknown"}) AddOrder(code);
  });
  site_.Post("taro", [&] { AddArticle("coffee", 3); });
  Edit([&] {
    // Taro now sees just the articles that a query finds, and the query added below finds coffee.
    // The tea article exists but is hidden from him.
    GetOrCreateLibraryAllAccess(articles_).GetOrCreateQueryAccess();
    HDBSearchDraft draft;
    draft.AddTextCondition(1, their_code_, "coffee", "EQ");
    SetConditionsFromDraft(GetOrCreateLibraryQueries(articles_).AddNew(), draft);
  });
  Run({}, "taro");
  // For taro, "tea" and "unknown" look the same, as he finds an article for neither. Emptying them
  // could destroy a good value, so both keep the old price.
  EXPECT_THAT(Prices(), ElementsAre(kOldPrice, 3.0, kOldPrice));

  Edit([&] {
    GetLibraryRoot(articles_).RemoveObject("AllAccess");
    SetLibraryAccessEntry(articles_, "All", 0);
    SetLibraryAccessEntry(articles_, boss_, HDBRights::kFull);
    // Now the rights go by creator: taro made article 2, coffee, and can read that one alone. The
    // result must be the same as with the query.
    SetLibraryAccessEntry(articles_, "Creator", HDBRights::kRead);
    EditRecord(articles_, 2, {{their_price_, 4.0}});
  });
  Run({}, "taro");
  EXPECT_THAT(Prices(), ElementsAre(kOldPrice, 4.0, kOldPrice));
  // Boss can read all articles, so a code without one is certain to have none, and just now the
  // price of "unknown" is emptied.
  Run();
  EXPECT_THAT(Prices(), ElementsAre(5.0, 4.0, HValue()));
}

TEST_F(ReLookups, OverSeveralBatchesKeepNothingWhenTheyEndInADuplicate) {
  AddManyOrders();
  Edit([&] {
    // Prices must now differ, but article 1 costs as much as article 2. Orders 1 and 2 would both
    // get 2, which fails the whole run with 13952.
    Field(price_).SetProperty("NotDuplicate", 1);
    EditRecord(articles_, 1, {{their_price_, 2.0}});
  });
  EXPECT_EQ(ErrorOf([&] { Run(); }), 13952);
  ExpectNothingKept();

  Edit([&] { EditRecord(articles_, 1, {{their_price_, 1.0}}); });
  Run();
  std::vector<HValue> expected;
  for (int32_t n = 1; n <= kManyOrders; ++n) expected.emplace_back(static_cast<double>(n));
  EXPECT_TRUE(Prices() == expected);
  // However many batches the orders take, the run is logged and announced once. The failed attempt
  // before it has added nothing.
  EXPECT_EQ(CountLogLines(library_), 1);
  EXPECT_EQ(CountAlerts(), 1u);
}

// A batch that committed would be the first commit, and the kill would come before the second.
TEST_F(ReLookups, OverSeveralBatchesKeepNothingWhenTheyAreKilled) {
  AddManyOrders();
  int kills = 0;
  // Each round stops the run before a later commit, the first, then the second and so on, until it
  // has fewer commits than that and finishes. After every kill all prices must still be empty; the
  // finished run then gives order 1 its price of 1.
  while (RunAndKill(KillPoint::kBeforeCommit, kills + 1, [&] { Run(); })) {
    ++kills;
    ExpectNothingKept();
  }
  EXPECT_GE(kills, 1);
  EXPECT_EQ(Prices().front(), HValue(1.0));
}

}  // namespace
