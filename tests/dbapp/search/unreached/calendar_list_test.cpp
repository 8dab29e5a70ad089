/*
 * Tests how records are sorted into the months of a calendar list by the date column of a view.
 * The fixture makes one date field and one view; PlaceBy changes the view's column, and List
 * builds the list as taro and returns the record numbers of each month. The months begin with the
 * one that holds the given date. Rights on the date field and an optional query narrow what is
 * listed.
 */
#include "dbapp/search/unreached/calendar_list.h"

#include "dbapp/core/indexes/field_index.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/schema/queries/query.h"
#include "dbapp/schema/views/view.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class CalendarLists : public LibraryDesign {
 protected:
  CalendarLists() {
    Edit([&] {
      day_ = AddSortedField("Date");
      HDBView& view = GetOrCreateChild<HDBViews>(Root(), kViewsKey).AddNew();
      view.SetDateFID(day_);
      // When a list is asked for 0 months, it takes this number from the view, so List returns
      // three months by default.
      view.SetDateUnit(3);
      view_ = view.GetOID();
    });
  }

  // The field gets its sort index here, as the calendar places records by this column.
  uint32_t AddSortedField(const char* type) {
    const uint32_t field = AddField(type);
    BuildSortIndex(library_, field);
    return field;
  }
  void PlaceBy(const HValue& column) {
    Edit([&] { GetLibraryView(Root(), view_).SetProperty("DateFID", column); });
  }
  std::vector<Numbers> List(const HDate& date, int32_t months = 0, uint32_t query = 0) {
    return site_.Get("taro", [&] {
      // With the default query of 0 the list covers the whole library.
      HDBCalendarListRecordIDArray list(
          library_, FindMember<HObject>(GetLibraryQueries(library_), query), view_, date, months);
      std::vector<Numbers> all(static_cast<size_t>(list.GetMonthCount()));
      for (int32_t month = 0; Numbers & numbers : all) {
        // Counts and numbers are fetched by method name, so these calls test the named methods
        // too. Months and records are both counted from 0.
        for (int32_t i = 0; i < list.CallMethod("GetRecordCount", {month}).GetLong(); ++i) {
          numbers.push_back(list.CallMethod("GetRecordID", {month, i}).GetDWord());
        }
        ++month;
      }
      return all;
    });
  }

  uint32_t day_ = 0;
  uint32_t view_ = 0;
};

TEST_F(CalendarLists, SortRecordsIntoTheirMonthsAlsoBeyondAYear) {
  Edit([&] {
    for (const HValue& day : {HValue(HDate(2024, 1, 31)), HValue(HDate(2023, 11, 1)), HValue(),
                              HValue(HDate(2023, 10, 31)), HValue(HDate(2024, 1, 2)),
                              HValue(HDate(2024, 2, 1)), HValue(HDate(2024, 11, 5))}) {
      AddRecord(library_, {{day_, day}});
    }
  });
  // The list starts with the whole of November although the date is the 20th, so record 2 of the
  // 1st is in it. January is sorted by date, not by number: 5 is of the 2nd, 1 of the 31st.
  // Records 4 and 6 lie a day outside, and 3 has no date.
  EXPECT_THAT(List({2023, 11, 20}), ElementsAre(Numbers{2}, IsEmpty(), Numbers{5, 1}));
  // Thirteen months reach from November 2023 to November 2024. The two Novembers must stay apart,
  // with record 2 in the first and 7 in the last.
  const std::vector<Numbers> long_span = List({2023, 11, 20}, 13);
  EXPECT_EQ(long_span.front(), Numbers{2});
  EXPECT_EQ(long_span.back(), Numbers{7});
  EXPECT_THAT(List({2025, 1, 1}, 1), ElementsAre(IsEmpty()));

  site_.Get("taro", [&] {
    const HDBCalendarListRecordIDArray list(library_, nullptr, view_, {2023, 11, 1}, 1);
    // A month outside the list answers 0, but a wrong position inside an existing month throws:
    // November has one record, so position 1 is too high.
    EXPECT_EQ(list.GetRecordID(1, 0), 0u);
    EXPECT_THROW(list.GetRecordID(0, 1), HInvalidArgumentException);
    EXPECT_EQ(ErrorOf([&] { HDBCalendarListRecordIDArray(library_, nullptr, 9999, {}, 1); }), 501);
  });
}

TEST_F(CalendarLists, GoByTheRecordsOwnTimesOrByAReadableFieldOfDates) {
  const uint32_t moment = Edit([&] { return AddSortedField("DateTime"); });
  const uint32_t text = Edit([&] { return AddSortedField("String"); });
  Edit([&] { AddRecord(library_, {{moment, HDateTime(2024, 7, 1, 0, 0)}, {text, "2024/5/1"}}); });
  site_.SetTime({2024, 6, 30, 23, 59});
  // An edit without values still sets the time of change, here to the last minute of June.
  Edit([&] { EditRecord(library_, 1, {}); });

  const Numbers it = {1}, none;
  // The months are May, June and July. Without a column the time of creation counts, which is in
  // May; midnight of July 1 belongs to July. A text field is not used even if its text looks like
  // a date, and an unknown field leaves the months empty.
  for (const auto& [column, months] : {std::pair{HValue(), std::vector{it, none, none}},
                                       {"MTime", {none, it, none}},
                                       {moment, {none, none, it}},
                                       {text, {none, none, none}},
                                       {9999, {none, none, none}}}) {
    PlaceBy(column);
    EXPECT_EQ(List({2024, 5, 31}), months) << column.GetString();
  }
  PlaceBy(moment);
  // A date that the visitor may not read must not be given away by the record's place in the
  // calendar.
  Edit([&] { OpenOnlyTo(Field(moment), "hanako"); });
  EXPECT_THAT(List({2024, 7, 1}, 1), ElementsAre(IsEmpty()));
}

TEST_F(CalendarLists, HoldEachRecordOfAQueryOnceAcrossPages) {
  Numbers wanted;
  const uint32_t query = Edit([&] {
    const uint32_t kind = AddField("String");
    // Days repeat every three records and every fourth record is unwanted, so the query finds 1125
    // of 1500, spread over three dates.
    for (int32_t i = 0; i < 1500; ++i) {
      const bool is_wanted = i % 4 != 0;
      const uint32_t number =
          AddRecord(library_, {{day_, HDate(2024, 5, 1 + i % 3)}, {kind, is_wanted ? "a" : "b"}});
      if (is_wanted) wanted.push_back(number);
    }
    return AddQuery(library_, kind, "a").GetOID();
  });
  EXPECT_EQ(List({2024, 5, 1}).front().size(), 1500u);
  Numbers found = List({2024, 5, 1}, 1, query).front();
  // The list is in order of date and wanted in order of number, hence the sorting. Comparing the
  // whole lists also shows a record that was missed or listed twice.
  std::ranges::sort(found);
  EXPECT_EQ(found, wanted);
}

}  // namespace
