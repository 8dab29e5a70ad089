/*
 * Checks how collected records are ordered by a field, cut into pages and removed. Both tests fill
 * the collection from a list of the whole library and read pages from it within the same edit.
 */
#include "dbapp/core/records/search_result.h"

#include "dbapp/schema/library_design.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;

namespace {

class SearchResults : public LibraryDesign {
 protected:
  // Records 1 to 5, by their prices.
  HDBSearchResultCollection& Collect(bool ascending) const {
    const uint32_t price = AddField("Number");
    for (const double value : {20, 10, 30, 20, 20}) AddRecord(library_, {{price, value}});
    auto& found = HDBSearchResultCollection::Create(Root(), {price, ascending});
    found.AddRecords(*AsCollection(BuildRecordRowSet(library_, {}))->GetIterator());
    return found;
  }
};

TEST_F(SearchResults, APageMayBeginAmongEqualValues) {
  Edit([&] {
    HDBSearchResultCollection& found = Collect(/*ascending=*/false);
    // Records 5, 4 and 1 share the price 20 and come by descending number. The ascending order is
    // the exact reverse.
    EXPECT_THAT(ListPage(&found), ElementsAre(3, 5, 4, 1, 2));
    found.SetProperty("Rows", 2);
    EXPECT_THAT(ListPage(&found), ElementsAre(3, 5));
    EXPECT_EQ(found.GetProperty("Prev"), HValue());
    EXPECT_EQ(found.GetProperty("Next"), HValue(4));

    // The value 20 fits three records, so the page needs the number 4 as well to know where among
    // them it begins.
    found.SetProperty("HID", found.GetProperty("NID"));
    found.SetProperty("Head", 20.0);
    EXPECT_THAT(ListPage(&found), ElementsAre(4, 1));
    EXPECT_EQ(found.GetProperty("Prev"), HValue(3));
    EXPECT_EQ(found.GetProperty("Next"), HValue(2));
    EXPECT_EQ(found.GetProperty("HitCount"), HValue(5));
  });
}

TEST_F(SearchResults, RecordsAreRemovedByTheirNumbers) {
  Edit([&] {
    HDBSearchResultCollection& found = Collect(/*ascending=*/true);
    EXPECT_THAT(ListPage(&found), ElementsAre(2, 1, 4, 5, 3));
    EXPECT_TRUE(found.RemoveByOID(4));
    // The number is gone, so a second removal reports false and changes nothing.
    EXPECT_FALSE(found.RemoveByOID(4));
    // The head is record 2, the cheapest.
    found.RemoveHead();
    EXPECT_THAT(ListPage(&found), ElementsAre(1, 5, 3));
    EXPECT_FALSE(found.GetByOID(2));
  });
}

}  // namespace
