/*
 * Checks which fields totalings and graphs accept for summing and for grouping, and what they keep
 * of their settings. The four field checks are compared as error numbers, with 0 for a field that
 * passes, first for plain fields and then for relation fields. The later tests feed whole settings
 * to SetFrom and read the result from a copy, so that CopyTo is tested along with it. Each test
 * works on a library of its own within one Edit.
 */
#include "dbapp/core/fields/field_relation.h"
#include "dbapp/schema/library_design.h"
#include "dbapp/schema/unreached/totals/graph.h"
#include "dbapp/schema/unreached/totals/totaling.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;

namespace {

using Totals = LibraryDesign;

TEST_F(Totals, TheTypeOfAFieldDecidesWhetherItIsSummedOrMakesGroups) {
  // The numbers are the errors of the four checks in the order in which they are called below. A
  // CheckBoxList, for example, passes only as the group of a graph, and a Date as either group but
  // never as a sum.
  constexpr struct {
    const char* type;
    int32_t total, graph_total, group, graph_group;
  } kCases[] = {
      {"Number", 0, 0, 0, 0},
      {"CountButton", 0, 0, 0, 0},
      {"Date", 13847, 13991, 0, 0},
      {"Text", 13847, 13991, 13847, 13992},
      {"CheckBoxList", 13847, 13991, 13847, 0},
      {"Relation", 501, 501, 501, 501},
      {nullptr, 13846, 13846, 0, 0},
  };
  Edit([&] {
    for (const auto& test : kCases) {
      SCOPED_TRACE(test.type ? test.type : "gone");
      // 9999 stands for a field that does not exist. Summing it fails with 13846, but both group
      // checks let it pass.
      const uint32_t field = test.type ? AddField(test.type) : 9999;
      EXPECT_EQ(ErrorOf([&] { CheckTotalingField(Root(), field); }), test.total);
      EXPECT_EQ(ErrorOf([&] { CheckGraphTotalingField(Root(), field); }), test.graph_total);
      EXPECT_EQ(ErrorOf([&] { CheckGroupField(Root(), field); }), test.group);
      EXPECT_EQ(ErrorOf([&] { CheckGraphGroupField(Root(), field); }), test.graph_group);
    }
  });
}

TEST_F(Totals, ARelationFieldCountsAsTheFieldThatItShows) {
  Edit([&] {
    const uint32_t other = MakeLibrary("Articles");
    const uint32_t their_key = CreateField(other, Form("Type=String&Name=Key"));
    // Joins the two libraries: FID is the field on this side, RDID and RFID are the other library
    // and its key. The fields made by show name this relation in RLID and the field they display
    // in RFID.
    auto& relation = AddMember<HDBFieldRelation>(
        GetOrCreateChild<HDBFieldRelations>(Root(), kFieldRelationsKey));
    relation.SetProperty("RDID", other);
    relation.SetProperty("RFID", their_key);
    relation.SetProperty("FID", AddField("String"));
    const auto show = [&](const char* type) {
      const uint32_t theirs = CreateField(other, Form("Type=%s&Name=%s", type, type));
      return CreateField(library_, Form("Type=Relation&Name=%s&RLID=%lu&RFID=%lu", type,
                                        relation.GetOID(), theirs));
    };
    // As what is summed in a totaling and in a graph, then as a group of each.
    const auto judge = [&](uint32_t field) {
      return std::vector{ErrorOf([&] { CheckTotalingField(Root(), field); }),
                         ErrorOf([&] { CheckGraphTotalingField(Root(), field); }),
                         ErrorOf([&] { CheckGroupField(Root(), field); }),
                         ErrorOf([&] { CheckGraphGroupField(Root(), field); })};
    };
    const uint32_t price = show("Number");
    const uint32_t tags = show("CheckBoxList");
    EXPECT_THAT(judge(price), ElementsAre(0, 0, 0, 0));
    EXPECT_THAT(judge(tags), ElementsAre(13847, 13991, 13847, 0));
    EXPECT_THAT(judge(show("Text")), ElementsAre(13847, 13991, 13847, 13992));

    HDBGraph& graph = GetOrCreateLibraryGraphs(library_).AddGraph();
    // Separate items are kept here because the field shown through the relation is a CheckBoxList.
    graph.AddGroupField(Root(), {.field = tags, .separate_items = 1});
    EXPECT_EQ(graph.GetSeparateItems(0), HValue(1));

    // Only graphs ask whether the visitor may follow the relation.
    OpenOnlyTo(GetField(GetLibraryRoot(other), their_key), "taro");
    // What was closed is the key of the relation, not the price itself. The second and fourth
    // places, which belong to the graph checks, turn from 0 into 501.
    EXPECT_THAT(judge(price), ElementsAre(0, 501, 0, 501));
  });
}

TEST_F(Totals, ATotalingClosesUpItsGroupsAndACopyKeepsTheirPlaces) {
  Edit([&] {
    const uint32_t price = AddField("Number");
    HDBTotalings& totalings = GetOrCreateLibraryTotalings(library_);
    HDBTotaling& totaling = totalings.AddTotaling();
    TotalingSettings settings{
        .name = "Sum", .type = "Total", .field = price, .groups = {{}, {price}}};
    // Takes settings by reference, so each call applies the changes made to it since the last one.
    const auto set = [&] { totaling.SetFrom(Root(), settings, NameCheck::kUtf8); };
    EXPECT_EQ(ErrorOf(set), 13843);
    settings.type = "Count";
    set();
    // A count sums no field, so price is dropped from the field id. It may now serve as the group
    // that was refused with 13843 while the type was Total.
    EXPECT_EQ(totaling.GetFieldID(), 0u);

    // The first group is empty on purpose. CTime moves up into its place and takes its flag and
    // its format along, so they are found under Graph1 and DateFormat1.
    settings.groups = {{}, {"CTime", true, "Month"}};
    settings.horizontal_field = "Creator";
    settings.horizontal_date_format = "Year";
    set();
    HDBTotaling& copy = totalings.AddTotaling();
    totaling.CopyTo(Root(), copy, CopiedName::kLeaveOut);
    EXPECT_EQ(Join(copy.GetObject("SubFIDs")), "CTime  ");
    EXPECT_EQ(copy.GetProperty("Graph1"), HValue(1));
    EXPECT_EQ(copy.GetProperty("DateFormat1"), HValue("Month"));
    EXPECT_EQ(copy.GetProperty("DateFormatH1"), HValue("Year"));
    EXPECT_EQ(copy.GetSortKey(), "r");
    EXPECT_EQ(copy.GetName(), "");
  });
}

TEST_F(Totals, AGraphKeepsWhatItsTypeCanShow) {
  Edit([&] {
    const uint32_t price = AddField("Number");
    const uint32_t tags = AddField("CheckBoxList");
    HDBGraph& graph = GetOrCreateLibraryGraphs(library_).AddGraph();
    // Goes to the limits or past them: 100 characters is the longest name, of 11 totalings at most
    // 10 stay, and of 4 groups 3. Separate items are asked for on both price and tags, but only
    // tags can have them.
    const GraphSettings full{.name = std::string(100, 'x'),
                             .stack_type = "normal",
                             .groups = {{price, {}, 1}, {tags, {}, 1}, {"CTime"}, {"MTime"}},
                             .totalings = std::vector<GraphTotaling>(11, {price, "Max"}),
                             .cross = {tags, {}, "on"}};
    // Starts from a fresh copy of full each time, so a change made for one call does not reach the
    // next.
    const auto set = [&](const char* type, auto change) {
      GraphSettings settings = full;
      settings.type = type;
      change(settings);
      return ErrorOf([&] { graph.SetFrom(Root(), settings, NameCheck::kUtf8); });
    };
    EXPECT_EQ(set("ring", [](auto&) {}), 10204);
    EXPECT_EQ(set("bar", [](auto& settings) { settings.name += "x"; }), 10201);
    EXPECT_EQ(set("bar", [](auto& settings) { settings.totalings.clear(); }), 10204);
    EXPECT_EQ(set("pivot", [](auto& settings) { settings.cross = {}; }), 10204);
    EXPECT_EQ(set("pivot", [&](auto& settings) { settings.cross = {AddField("File")}; }), 13993);

    const struct {
      const char* type;
      int32_t totalings;
      const char* stack;
      HValue cross;
    } kCases[] = {{"bar", 10, "normal", ""},
                  {"line", 10, "", ""},
                  {"pie", 1, "", ""},
                  {"pivot", 1, "", tags}};
    // The same graph is set again for each type, so whatever the new type cannot show must also go
    // from what the last one left. Only a bar keeps its stack type, and only a pivot its cross
    // field.
    for (const auto& test : kCases) {
      SCOPED_TRACE(test.type);
      EXPECT_EQ(set(test.type, [](auto&) {}), 0);
      HDBGraph& copy = GetOrCreateLibraryGraphs(library_).AddGraph();
      graph.CopyTo(Root(), copy, CopiedName::kCopy);
      EXPECT_EQ(copy.GetTotalingCount(), test.totalings);
      EXPECT_EQ(copy.GetStackType(), test.stack);
      EXPECT_EQ(copy.GetCrossFieldID(), test.cross);
      EXPECT_EQ(copy.GetGroupCount(), 3);
      EXPECT_EQ(copy.GetSeparateItems(0), HValue());
      EXPECT_EQ(copy.GetSeparateItems(1), HValue(1));
    }
    // Relies on pivot being the last case, since the graph still has that type here. The "on" of
    // the settings has become 1.
    EXPECT_EQ(graph.GetCrossSeparateItems(), HValue(1));
  });
}

}  // namespace
