/*
 * Checks what a reader gets from address lists: which cards, in which order, on which page and
 * with which links to the neighbouring pages. A list is opened on an index with properties such as
 * a book, a row of readings, search words or a stored query, and the IDs it yields are compared
 * with those worked out from the cards added before. Users with different rights read the same
 * cards, so hidden ones must be missing from pages, links and search results alike. Further tests
 * cover limited searches, an index stored with an older header, and sorted lists of companies and
 * reports.
 */
#include <algorithm>

#include "address_book_test.h"
#include "apps/address/company_reports.h"
#include "apps/address/lists/indexes.h"
#include "apps/address/lists/sorted_lists.h"
#include "apps/address/queries.h"
#include "server/stored.h"
#include "support/random_steps.h"

namespace {

using AddressLists = AddressBookTest;

// With 240 persons spread over eight readings below, pages this small begin and end in the middle
// of equal keys.
constexpr int32_t kRows = 4;

// How a kind of list is paged.
struct Paging {
  // The property that tells where to begin: 0 for the first page, -1 for the last one, or the ID
  // of a card.
  const char* start;
  // Answers the first card of the page before, or 0 on a page that begins with the first card.
  const char* previous;
  // Answers the first card of the page behind, or 0 when nothing follows.
  const char* next;
};

// The pages from the first on and from the last back must both give these cards.
void CheckPages(HMap& index, const Fields& settings, const Paging& paging, const Ids& expected) {
  // The slice is cut off at the end: of ten cards, part(8) holds two, and an empty list gives an
  // empty page.
  const auto part = [&](size_t first) {
    return Ids(expected.begin() + first,
               expected.begin() + std::min(first + kRows, expected.size()));
  };
  // The list is told start and must come to the position place. With ten cards and place 6, the
  // next link is 0, because 6 + 4 reaches the end, and the previous link is the card at 2. From
  // place 2 the previous link is the card at 0, not one before the beginning.
  const auto check_page = [&](int32_t start, size_t place) {
    HObject* list = OpenList(index, settings);
    list->SetProperty("Rows", kRows);
    list->SetProperty(paging.start, start);
    EXPECT_EQ(ListIdsOf(list), part(place)) << "from " << place;
    const size_t behind = place + kRows;
    EXPECT_EQ(list->GetProperty(paging.next).GetDWord(),
              behind < expected.size() ? expected[behind] : 0);
    // A list that fits on one page and is opened with -1 names its own first card as the previous
    // one, as EachCodeListsItsKana shows, so the link is not compared in that case.
    if (place > 0 || start != -1) {
      EXPECT_EQ(list->GetProperty(paging.previous).GetDWord(),
                place > 0 ? expected[place - std::min<size_t>(place, kRows)] : 0);
    }
  };
  check_page(0, 0);
  // The last page is counted back from the end and is full if it can be: ten cards give place 6,
  // not 8.
  check_page(-1, expected.size() - std::min<size_t>(expected.size(), kRows));
  // A page may begin at any card, not just at multiples of kRows.
  for (size_t place = 0; place < expected.size(); ++place) {
    check_page(static_cast<int32_t>(expected[place]), place);
  }
}

TEST_F(AddressLists, PagesHoldExactlyTheCardsOfTheirReaderAmongEqualKeysAndHiddenCards) {
  struct Entry {
    uint32_t id, book, owner;
    // The position in the table of readings below, which serves as the sort key of the expected
    // order.
    size_t reading;
    bool is_marked;
  };
  // In the order of their keys, with the row of each.
  const std::vector<std::pair<const char*, int32_t>> readings = {
      {"あ", 1}, {"お", 1}, {"か", 2}, {"か き", 2}, {"かき", 2}, {"ん", 10}, {"a", 56}, {"z", 56}};
  Chance chance;
  const Ids books = {0, 0, sales, board};
  std::vector<Entry> persons, companies;
  for (int batch = 0; batch < 20; ++batch) {
    // Of four batches, two are taro's, one is hanako's and one is jiro's. That makes 200 persons
    // and 200 companies from taro, and 20 private persons from each of the other two, who add no
    // companies.
    const uint32_t owner = batch % 4 == 1 ? hanako : batch % 4 == 3 ? jiro : 0;
    site.Post(owner ? owner : taro, [&] {
      for (int i = 0; i < (owner ? 4 : 20); ++i) {
        Entry entry{0, owner ? 0 : chance.Pick(books), owner, size_t(chance.Below(readings.size())),
                    chance.OneIn(2)};
        const char* reading = readings[entry.reading].first;
        entry.id = AddPerson("Name", reading, {entry.book, 0, owner != 0},
                             {{"Mail", entry.is_marked ? "marked@x.example" : ""}});
        persons.push_back(entry);
        if (owner) continue;
        // The marked name is written in full width, and the head "a" must find it nevertheless.
        entry.id = AddCompany(entry.is_marked ? "ＡＢ" : "B", reading, entry.book);
        companies.push_back(entry);
      }
    });
  }
  // The sort is stable because cards with equal keys are expected in the order in which they were
  // added. The companies need no sorting: the name index is asked for a single name, so the order
  // of adding is already theirs.
  std::ranges::stable_sort(persons, {}, &Entry::reading);

  for (const uint32_t user : {hanako, jiro}) {
    for (const int32_t book : {-1, 0, int32_t(sales), int32_t(board)}) {
      SCOPED_TRACE(testing::Message() << "user " << user << ", book " << book);
      const auto pick = [&](const std::vector<Entry>& entries, auto wanted) {
        Ids ids;
        for (const Entry& entry : entries) {
          // jiro may not read board and hanako may not read sales, and a private person shows only
          // to its owner.
          const bool is_open = entry.book != (user == jiro ? board : sales) &&
                               (entry.owner == 0 || entry.owner == user);
          if (is_open && (book == -1 || entry.book == uint32_t(book)) && wanted(entry))
            ids.push_back(entry.id);
        }
        return ids;
      };
      const auto is_marked = [](const Entry& entry) { return entry.is_marked; };
      site.Get(user, [&] {
        // The book reaches the lists through the request, since none of the settings below has a
        // BID.
        AddArguments({{"BID", book}});
        const Paging by_card{"First", "Prev", "Next"};
        // Row 0 stands for all rows. No reading lies in row 3, which must give empty pages with
        // links of 0.
        for (const int32_t row : {0, 1, 2, 3, 10, 56}) {
          CheckPages(GetPersonIndex(), {{"Head", row}}, by_card,
                     pick(persons, [&](const Entry& entry) {
                       return row == 0 || readings[entry.reading].second == row;
                     }));
        }
        CheckPages(GetPersonIndex(), {{"SearchText", "MARKED"}, {"SearchItems", "All"}}, by_card,
                   pick(persons, is_marked));
        CheckPages(GetPersonIndex(), {{"Mail", 1}}, by_card, pick(persons, is_marked));
        // Asked for all books at once, the name index lists nothing, even though matching
        // companies exist.
        CheckPages(GetNameIndex(), {{"Head", "a"}}, {"HID", "PID", "NID"},
                   book == -1 ? Ids() : pick(companies, is_marked));
      });
    }
  }
}

TEST_F(AddressLists, TheirOwnBookWinsOverThatOfTheRequest) {
  uint32_t in_public = 0, in_sales = 0, company = 0;
  site.Post("taro", [&] {
    in_public = AddPerson("A", "a");
    in_sales = AddPerson("B", "b", {sales, 0, false});
    company = AddCompany("B", "b", sales);
  });
  site.Get("taro", [&] {
    AddArguments({{"BID", sales}});
    // 0 and -1 are answers of the list itself and win over the sales of the request. Only an empty
    // value falls back to the request.
    const std::pair<HValue, Ids> cases[] = {
        {0, {in_public}}, {-1, {in_public, in_sales}}, {HValue(), {in_sales}}};
    for (const auto& [book, expected] : cases) {
      EXPECT_EQ(ListIdsOf(OpenList(GetPersonIndex(), {{"Rows", 9}, {"BID", book}})), expected);
    }
    EXPECT_EQ(ListIdsOf(OpenList(GetNameIndex(), {{"Head", "b"}, {"BID", 0}})), Ids());
    EXPECT_EQ(ListIdsOf(OpenList(GetNameIndex(), {{"Head", "b"}, {"BID", HValue()}})),
              Ids{company});
  });
}

TEST_F(AddressLists, EachCodeListsItsKana) {
  site.Post("taro", [] {
    std::map<std::string, uint32_t> ids;
    for (const char* reading : {"ア", "ぎ", "や", "ゆ", "よ", "ら", "ろ", "わ"}) {
      ids[reading] = AddPerson("Name", reading);
    }
    // Codes 11 to 55 count five places to a row: 11 + 5 * (row - 1) + place. き is at place 1 of
    // row 2, which gives 17, and ぎ is filed with it; row 8 begins at 46 with や. Its places without
    // a kana, 47 and 49, keep their codes and list nothing. A small code such as 9 lists a whole
    // row.
    const std::pair<int32_t, Ids> cases[] = {
        {11, {ids["ア"]}}, {17, {ids["ぎ"]}}, {46, {ids["や"]}}, {47, {}},
        {48, {ids["ゆ"]}}, {49, {}},          {50, {ids["よ"]}}, {51, {ids["ら"]}},
        {55, {ids["ろ"]}}, {57, {}},          {-1, {}},          {9, {ids["ら"], ids["ろ"]}}};
    for (const auto& [code, expected] : cases) {
      EXPECT_EQ(ListIdsOf(OpenList(GetPersonIndex(), {{"Head", code}, {"Rows", 9}})), expected)
          << code;
    }
    // The three cards of row 8 fit on one page, and Prev then names the first card of that same
    // page.
    HObject* only_page = OpenList(GetPersonIndex(), {{"Head", 8}, {"Rows", 9}, {"First", -1}});
    EXPECT_EQ(only_page->GetProperty("Prev"), HValue(ids["や"]));
    // Last is the end of the page, not of the list: with two rows it is ゆ, though よ follows.
    EXPECT_EQ(
        OpenList(GetPersonIndex(), {{"Head", 8}, {"Rows", 2}, {"First", 0}})->GetProperty("Last"),
        HValue(ids["ゆ"]));
  });
}

// Holds a few cards whose links cross the borders of rights. Bob is public, but his company lies
// in board; the insider lies in board, but belongs to the public Acme; Friend is jiro's private
// person at Acme. taro may read board and jiro may not, while Friend is hidden from taro.
class AddressSearch : public AddressBookTest {
 protected:
  AddressSearch() {
    site.Post("taro", [this] {
      rank = AddItemDefinition(ItemKind::kPerson, {.name = "Rank"});
      acme = AddCompany("Acme", "あ", 0, {{"CompanySign", "X1"}, {"CompanyTel", "555"}});
      secret_company = AddCompany("Covert", "か", board);
      ann = AddPerson("Ann", "あ", {0, acme}, {{"FirstName", "Lee"}, {NameOf(rank), 7}});
      bob = AddPerson("Bob", "か", {0, secret_company}, {{"Memo", "met at acme"}});
      AddPerson("Insider", "さ", {board, acme});
    });
    // Posted by jiro, because a private card belongs to the user who adds it.
    own = site.Post("jiro", [this] { return AddPerson("Friend", "た", {0, acme, true}); });
  }

  Ids Search(uint32_t user, bool companies, const char* where, const char* text,
             bool combined = false) {
    return site.Get(user, [&] {
      return ListIdsOf(
          OpenList(companies ? GetCompanyIndex() : GetPersonIndex(), {{"Company", companies},
                                                                      {"SearchAll", combined},
                                                                      {"SearchItems", where},
                                                                      {"SearchText", text}}));
    });
  }

  // Each condition is its subject, its operator and its text.
  Ids Query(uint32_t user, bool companies, bool any,
            const std::vector<std::array<HValue, 3>>& conditions) {
    // A post, because the query is stored first; the list then receives the stored object as its
    // SearchExpr.
    return site.Post(user, [&] {
      HProperties form;
      int32_t count = 0;
      for (const auto& [subject, operation, text] : conditions) {
        // The three parts of a condition share a number counted from 0, so the first one is IID0,
        // Expr0 and Text0. After the loop, count is the number of conditions that AddQuery is
        // told.
        const HString number = NameOf(count++);
        form.SetValue(HString("IID") + number, subject);
        form.SetValue(HString("Expr") + number, operation);
        form.SetValue(HString("Text") + number, text);
      }
      const uint32_t id = AddQuery(0, {"Query", any, count, false, form});
      HObject* list = OpenList(companies ? GetCompanyIndex() : GetPersonIndex(),
                               {{"Company", companies}, {"SearchAll", 1}});
      list->SetObject("SearchExpr", GetQueries(0).GetByOID(id));
      return ListIdsOf(list);
    });
  }

  uint32_t rank = 0, acme = 0, secret_company = 0, ann = 0, bob = 0, own = 0;
};

TEST_F(AddressSearch, FindsCardsByTheirOwnWordsAndThoseOfRelatedCardsThatTheUserMayRead) {
  for (const bool combined : {false, true}) {
    SCOPED_TRACE(combined);
    // ann and own match through their company and bob through his memo. The insider would match as
    // well, but jiro may not read that card.
    EXPECT_EQ(Search(jiro, false, "All", "ACME", combined), (Ids{ann, bob, own}));
    // The words may come from different cards: annlee is the person's name and 555 the company's
    // telephone number.
    EXPECT_EQ(Search(jiro, false, "All", "annlee 555", combined), Ids{ann});
    EXPECT_EQ(Search(jiro, true, "All", "x1", combined), Ids{acme});
    EXPECT_EQ(Search(jiro, true, "All", "friend", combined), Ids{acme});
    EXPECT_THAT(Search(taro, true, "All", "friend", combined), IsEmpty());
    EXPECT_EQ(Search(taro, true, "All", "insider", combined), Ids{acme});
    EXPECT_THAT(Search(jiro, true, "All", "insider", combined), IsEmpty());
    // Both users may read bob, but the word stands on his company, which only taro may read.
    EXPECT_EQ(Search(taro, false, "All", "covert", combined), Ids{bob});
    EXPECT_THAT(Search(jiro, false, "All", "covert", combined), IsEmpty());
  }
  // Here only the person's own words count, so bob's memo matches and ann's company does not.
  EXPECT_EQ(Search(jiro, false, "Person", "acme"), Ids{bob});
  EXPECT_THAT(Search(jiro, false, "Person", "acme", true), IsEmpty());
  EXPECT_EQ(Search(jiro, true, "Company", "555"), Ids{acme});
  EXPECT_EQ(Search(jiro, false, "Memo", "met"), Ids{bob});

  // Disabling a field also takes it out of the search for cards that were saved before.
  site.Post("", [] { SetFieldSetting(ItemKind::kCompany, "Tel", {.disabled = true}); });
  EXPECT_THAT(Search(jiro, true, "All", "555"), IsEmpty());
  ClosePublicPart();
  EXPECT_THAT(Search(jiro, false, "All", "ann"), IsEmpty());
}

TEST_F(AddressSearch, QueriesCombineConditionsOnBothSides) {
  // The text 007 finds the rank 7, so this operator compares numbers and not characters.
  EXPECT_EQ(Query(jiro, false, false, {{rank, 8, "007"}, {"CompanyName", 1, "acm"}}), Ids{ann});
  // ann meets only the first condition and bob only the second, so "any" gives both of them and
  // requiring all, as in the next line, gives none.
  EXPECT_EQ(Query(jiro, false, true, {{rank, 8, 7}, {"Memo", 1, "met"}}), (Ids{ann, bob}));
  EXPECT_THAT(Query(jiro, false, false, {{rank, 8, 7}, {"Memo", 1, "met"}}), IsEmpty());
  EXPECT_EQ(Query(jiro, true, false, {{HString("Person") + NameOf(rank), 8, 7}}), Ids{acme});
  // The subject goes from the company to a person, back to the company and on to a person again.
  EXPECT_EQ(Query(jiro, true, false, {{"PersonCompanyPersonName", 3, "Friend"}}), Ids{acme});
  EXPECT_THAT(Query(taro, true, false, {{"PersonName", 3, "Friend"}}), IsEmpty());
  EXPECT_THAT(Query(jiro, false, false, {{"CompanyName", 3, "Covert"}}), IsEmpty());
  // Operator 0 takes its condition out. Otherwise the second one, which acme does not meet, would
  // leave the list empty.
  EXPECT_EQ(Query(jiro, true, false, {{"MTime", 5, "2024/5/1"}, {"Name", 0, "skipped"}}),
            Ids{acme});
  // A query without conditions finds nothing rather than everything.
  EXPECT_THAT(Query(jiro, true, false, {}), IsEmpty());
}

TEST_F(AddressSearch, ALimitCountsTheReadableCardsThatWereExamined) {
  site.Get("jiro", [this] {
    // By their readings the persons come as ann, bob, the insider and own. The limit of two is
    // used up by ann and bob, so the search stops before it reaches own.
    HObject* list = OpenList(GetPersonIndex(),
                             {{"SearchItems", "All"}, {"SearchText", "acme"}, {"SearchNum", 2}});
    EXPECT_EQ(ListIdsOf(list), (Ids{ann, bob}));
    EXPECT_EQ(list->GetProperty("Pos"), HValue(2));
    EXPECT_TRUE(list->GetProperty("Rest").IsEmpty()) << "a sealed one needs no key";
    const HValue rest = list->GetProperty("RestID");
    EXPECT_EQ(ListIdsOf(OpenList(GetPersonIndex(), {{"Rows", 9}, {"First", rest}})), Ids{own})
        << "the insider's card is hidden";
  });
}

TEST_F(AddressSearch, ALimitedSearchGoesOnBehindACardThatHasGoneAndBackToThePageBefore) {
  const auto search = [this](const HValue& first) {
    return OpenList(GetPersonIndex(), {{"SearchItems", "All"},
                                       {"SearchText", "acme"},
                                       {"SearchNum", 1},
                                       {"Rows", 10},
                                       {"First", first}});
  };
  // Kept outside the requests, because it is used once more after bob has been deleted.
  HValue rest;
  site.Get("jiro", [&] {
    // The format is the number followed by the letter x, not a hexadecimal one. Such a value is no
    // valid start, so the search begins with the first card.
    EXPECT_EQ(ListIdsOf(search(HString::Formatted("%lux", own))), Ids{ann}) << "a damaged link";
    HObject* list = search(0);
    EXPECT_EQ(ListIdsOf(list), Ids{ann});
    rest = list->GetProperty("RestID");
    // One card is examined at a time, so rest leads to bob, and his page leads back to ann and on
    // to own.
    list = search(rest);
    EXPECT_EQ(ListIdsOf(list), Ids{bob});
    const HValue previous = list->GetProperty("PID"), next = list->GetProperty("RestID");
    EXPECT_EQ(ListIdsOf(search(previous)), Ids{ann});
    EXPECT_EQ(ListIdsOf(search(next)), Ids{own});
  });
  site.Post("taro", [this] { DeletePerson(bob); });
  // The value in rest still marks a place in the order although its card is gone, so the search
  // goes on with the card behind it.
  site.Get("jiro", [&] { EXPECT_EQ(ListIdsOf(search(rest)), Ids{own}); });
}

TEST_F(AddressLists, AnIndexWithTheOlderHeaderIsSortedAnew) {
  site.Post("taro", [] {
    const uint32_t latin = AddPerson("A", "a"), kana = AddPerson("B", "あ");
    HDatabase* store = GetAddressRoot().GetDatabase();
    auto* node = store->NewObject<HAddressNode>();
    // These keys have the Latin letter before the half-width kana, the reverse of the order that
    // the index must show in the end.
    node->items = {{{{latin, "A"}}}, {{{kana, "ｱ"}}}};
    node->MakePersistent();
    // Builds the older header: the number 2, then the ID of the node. The node is made persistent
    // first because the header refers to it by its ID, and the buffer is rewound so that ReadBody
    // starts at the beginning.
    HDatabaseBuffer header;
    header.WriteLong(2);
    header.WriteDWord(node->GetOID());
    header.Rewind();
    auto* index = store->NewObject<HAddressStringRelation>();
    index->ReadBody(header);
    index->MakePersistent();
    EXPECT_EQ(ListIdsOf(OpenList(*index, {{"Rows", 9}})), (Ids{kana, latin}));
  });
}

TEST_F(AddressLists, AListOfCompaniesKeepsTheOrderOfTheirKeysAndRefusesOneWithout) {
  site.Post("taro", [] {
    HObject* list = GetOrCreateRelation(&GetAddressConfig(), "Listed", kOneToMany, "List",
                                        HAddressCompanyList::kClassName);
    Ids ids;
    // 9 must come before 10, which is true of numbers but not of text, and the two companies with
    // 10 keep the order in which they were added. Add answers false for the empty key, and that
    // company is not listed.
    for (const HValue& key : {HValue(10), HValue(9), HValue(10), HValue()}) {
      HRecord& company = GetCompanyCard(ids.emplace_back(AddCompany("Acme", "あ")));
      company.SetProperty("CompanyKey", key);
      EXPECT_EQ(AsCollection(list)->Add(&company), !key.IsEmpty());
    }
    EXPECT_THAT(ListIdsOf(list), ElementsAre(ids[1], ids[0], ids[2]));
  });
}

TEST_F(AddressLists, ReportsOfACompanyRunFromTheNewestToTheOldest) {
  site.Post("taro", [] {
    const uint32_t company = AddCompany("Acme", "あ");
    uint32_t report_id = 0;
    // Reports 1 to 4 get the days 1, 3, 2 and 2. Once report 1 is removed, 2 comes first with day
    // 3, then 4 before 3, because the later added of two on the same day is listed first.
    for (const int day : {1, 3, 2, 2})
      EXPECT_TRUE(AddCardReport(company, {2024, 3, day}, ++report_id));
    EXPECT_FALSE(AddCardReport(company + 999, {2024, 3, 1}, 9));
    // An unknown card merely answers false, while an impossible date raises an error, even with 0
    // as the card.
    EXPECT_EQ(ErrorOf([] { AddCardReport(0, {2024, 13, 1}, 9); }), 10401);
    RemoveCardReport(company, 1);
    // There is no report 9, so this removal must change nothing.
    RemoveCardReport(company, 9);
    Ids reports;
    for (HObject* link :
         ListMembers<HTarget>(AsCollection(GetCompanyCard(company).GetObject("Reports")))) {
      reports.push_back(link->GetProperty("RID").GetDWord());
    }
    EXPECT_THAT(reports, ElementsAre(2, 4, 3));
    EXPECT_EQ(FindCardReport(company, 2)->GetProperty("SetDate"), HValue(HDate(2024, 3, 3)));
  });
}

}  // namespace
