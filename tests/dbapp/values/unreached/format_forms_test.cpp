/*
 * Checks how request arguments become the stored column formats of a view and the settings of a
 * graph. The fixture creates a library with one view, and ListStored reads back which settings a
 * column holds. Formats can be set in two ways: a request for several columns stores what suits
 * each column's type, while a direct call for one column stores whatever it is given. The graph
 * test instead reads its settings from the arguments of the current request.
 */
#include "dbapp/schema/formats/view_format.h"
#include "dbapp/schema/views/view.h"
#include "dbapp/schema/views/view_changes.h"
#include "dbapp/values/shown_values.h"
#include "dbapp/values/unreached/format_form.h"
#include "dbapp/values/unreached/graph_form.h"

namespace {

using test_library::Form;

constexpr char kEverything[] =
    "Width=80&BgColor=red&Chop=5&Size=12&Color=blue&Bold=1&Underline=1&FieldNameColor=green"
    "&EnableRichText=on&FormatType=1&Type=ym&FormatFile=1&Inline=1";

class FormatForms : public ShownValues {
 protected:
  FormatForms() {
    view = site.Post("taro", [&] { return CreateLibraryView(library, "All"); });
  }

  HTarget& Format(const HValue& key) const {
    return GetFormatOf(GetLibraryView(Root(), view), key);
  }

  // The names of the settings that are stored for a column, of those that depend on its type.
  std::string ListStored(const HValue& key) const {
    // Where the first name is null, the setting lies on the format itself and not in one of its
    // parts.
    constexpr std::pair<const char*, const char*> kSettings[] = {
        {"Cell", "Width"}, {"Cell", "Chop"},   {"Cell", "NoWrap"},     {"Font", "Size"},
        {"Font", "Color"}, {"Style", "Bold"},  {"Style", "Underline"}, {nullptr, "EnableRichText"},
        {nullptr, "Type"}, {nullptr, "Inline"}};
    // Each name is preceded by a space and the sequence is that of the table, so the expected
    // texts must follow both. A part that does not exist counts as not stored.
    std::string names;
    for (const auto& [part, name] : kSettings) {
      HObject* holder = part ? Format(key).GetObject(part) : &Format(key);
      if (holder && !holder->GetProperty(name).IsEmpty()) names += std::string(" ") + name;
    }
    return names;
  }

  uint32_t view = 0;
};

// The same request goes to all the columns, so the differences come from their types alone. NoWrap
// is stored although the request does not name it, because Wrap is absent.
TEST_F(FormatForms, ARequestGivesEachColumnWhatAppliesToIt) {
  site.Post("taro", [&] {
    const std::pair<HValue, const char*> columns[] = {
        {AddField("Type=Text"), " Width Chop NoWrap Size Color Bold Underline EnableRichText"},
        {AddField("Type=String"), " Width Chop NoWrap Size Color Bold Underline"},
        {AddField("Type=Boolean"), " Width"},
        {AddField("Type=File"), " Width NoWrap Size Bold"},
        {AddField("Type=Date"), " Width Size Color Bold Underline"},
        {"MTime", " Width Size Color Bold Underline Type"},
        {"RNumber", " Width Size Color Bold Underline"},
        {"Creator", " Width Chop NoWrap Size Color Bold Underline"},
    };
    HProperties request = Form(kEverything);
    for (const auto& [key, stored] : columns) request.Add("FIDS")->value = key;
    SetViewFormatsFromRequest(library, view, request);
    for (const auto& [key, stored] : columns) EXPECT_EQ(ListStored(key), stored) << key.GetString();

    EXPECT_EQ(ErrorOf([&] { SetViewFormatsFromRequest(library, view, Form("FIDS=9999")); }), 501);
    // An unknown type makes the whole request fail. This spoils the first column's field and
    // therefore comes last.
    Field(columns[0].first.GetDWord()).SetProperty("Type", "Riddle");
    EXPECT_EQ(ErrorOf([&] { SetViewFormatsFromRequest(library, view, request); }), 13702);
  });
}

TEST_F(FormatForms, ACallWritesEverythingAndAbsentValuesRestoreTheDefaults) {
  const uint32_t field = site.Post("taro", [&] { return AddField("Type=Boolean"); });
  site.PassTime(60);
  site.Post("taro", [&] {
    // A Boolean column takes just the width from a request, but this call stores the rest as well.
    // The minute that has passed shows that the library's MTime is renewed.
    SetViewFormat(library, view, field, Form(kEverything));
    EXPECT_EQ(Root().GetProperty("MTime"), dbapp::GetRequestStamp());
    EXPECT_EQ(ListStored(field),
              " Width Chop NoWrap Size Color Bold Underline EnableRichText Type Inline");
    EXPECT_EQ(Format(field).GetObject("FieldName")->GetProperty("Color"), HValue("green"));
    EXPECT_EQ(Format(field).GetObject("Thumbnail"), nullptr);

    // Left-out values are removed, and with Wrap set the Cell part has nothing to hold and
    // disappears. Type and Inline stay, as FormatType and FormatFile are not sent. FormatThumbnail
    // takes effect even with an empty value.
    SetViewFormat(library, view, field, Form("Wrap=1&FormatThumbnail=&Thumbnail=1&ThumbHeight=30"));
    EXPECT_EQ(ListStored(field), " Type Inline");
    EXPECT_EQ(Format(field).GetObject("Cell"), nullptr);
    HObject& thumbnail = Require(Format(field).GetObject("Thumbnail"));
    EXPECT_TRUE(thumbnail.GetProperty("Width").IsEmpty());
    EXPECT_EQ(thumbnail.GetProperty("Height"), HValue("30"));

    // 1.5 is neither the id of a field nor a name such as "MTime".
    EXPECT_EQ(ErrorOf([&] { SetViewFormat(library, view, 1.5, {}); }), 101);
  });
}

TEST_F(FormatForms, TheGroupsAndTotalingsOfAGraphCloseUp) {
  site.Post("taro", [&] {
    // The numbers in the names leave gaps that the result must not have. The empty GFID1 is
    // skipped, so GFID2 becomes the first group; TFID1 has no TType1 and is dropped, so the
    // totalings 3 and 10 become the first and second. Count needs no field and gets 0. GFID4 and
    // TType11 add nothing.
    AddArguments(
        "Name=Sales&GT=pivot&GFID1=&GFID2=CTime&DateFormatGFID2=ym&IsSeparateItemsGFID2=on&GFID4=9"
        "&TFID1=4&TType3=Max&TFID3=5&TType10=Count&TType11=Min&CFID=6&DateFormatCFID=y&Order=1");
    const GraphSettings graph = ReadGraphSettings();
    EXPECT_EQ(graph.name + " " + graph.type, "Sales pivot");
    ASSERT_EQ(graph.groups.size(), 1u);
    EXPECT_EQ(graph.groups[0].field, HValue("CTime"));
    EXPECT_EQ(graph.groups[0].date_format, HValue("ym"));
    EXPECT_EQ(graph.groups[0].separate_items, HValue(1));
    EXPECT_THAT(graph.totalings, testing::ElementsAre(testing::FieldsAre(5u, "Max"),
                                                      testing::FieldsAre(0u, "Count")));
    EXPECT_EQ(graph.cross.field, HValue(6));
    EXPECT_EQ(graph.cross.date_format, HValue("y"));
    EXPECT_TRUE(graph.order);
  });
}

}  // namespace
