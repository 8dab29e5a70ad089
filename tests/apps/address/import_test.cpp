/*
 * Checks that importing a person or company row either takes effect as a whole or is refused with
 * an error code and leaves the database unmodified. Rows are plain lists of strings, which Import
 * turns into arguments and runs inside a posted request, because the user's rights and the chosen
 * book decide the outcome. Each test first fills the address book and then compares the returned
 * codes and the stored fields. What a column means depends on the field settings, the item
 * definitions and the options, so these are set up before the rows are read.
 */
#include "address_book_test.h"
#include "apps/address/editing/import_rows.h"
#include "objectdb/stores/database.h"
#include "server/named_objects.h"

namespace {

using Row = std::vector<std::string>;

class AddressImport : public AddressBookTest {
 protected:
  // Both import functions share one signature, so either can be passed in. The property list is a
  // local variable, and its address is good only for the length of the call.
  int32_t Import(decltype(ImportPersonRow) import, const Row& row, const Fields& options = {}) {
    const HProperties list = MakeArguments(options);
    return import(MakeRow(row), &list);
  }

  // A person's eight columns, and then the company's.
  static Row AfterPerson(const Row& company, const char* reading = "あん") {
    // The reading is the third column, so a case can spoil the person's half while the company's
    // half stays valid, or the other way round.
    Row row = {"Ann", "", reading, "", "", "", "", ""};
    row.insert(row.end(), company.begin(), company.end());
    return row;
  }
};

TEST_F(AddressImport, ARefusedRowLeavesTheStoreAsItWas) {
  site.Post("taro", [this] {
    AddCompany("Acme", "あ", 0, {{"CompanySign", "A"}});
    AddCompany("Covert", "か", sales, {{"CompanySign", "S"}});
    // Added before the codes become ten digits wide. A row's 7 then fills up to 0000000007, the
    // code held here, and is refused with 15102.
    AddCompany("Long", "ら", 0, {{"CompanySign", "0000000007"}});
    SetFieldSetting(ItemKind::kCompany, "Sign", {.numbered = true, .digits = 10});
  });
  const Row changed = {"A", "Changed", "", "ち"}, fresh = {"", "New", "", "に"};
  // Each case holds the user, the row, the options and the expected code. The first pairs a valid
  // change of Acme with a bad reading of the person, so an import that wrote the company before
  // checking the person would leave the database modified.
  const std::tuple<uint32_t, Row, Fields, int32_t> cases[] = {
      {taro, AfterPerson(changed, "杏"), {}, 14003},
      {taro, AfterPerson(fresh, ""), {}, 10204},
      {taro, AfterPerson({"A", "Changed", "", "漢字"}), {}, 14003},
      {taro, AfterPerson({"B"}), {}, 10204},
      {taro, AfterPerson({"A", "Changed", "", "ち", "", "", "", "", "javascript:x"}), {}, 14005},
      {taro, AfterPerson({"7", "New", "", "に"}), {}, 15102},
      {taro,
       AfterPerson({"", "New", "", "に", "", "", "", "", "", "jiro; nobody"}),
       {{"Available", "Report"}},
       15112},
      {taro, AfterPerson(fresh), {{"BID", 9999}}, 15120},
      {jiro, AfterPerson({"S", "Changed", "", "ち"}), {{"BID", sales}}, 15122},
      {taro, AfterPerson(fresh), {{"BID", sales}, {"Private", 1}}, 15123},
      {taro, AfterPerson(changed), {{"BID", sales}}, 15124},
      {0, AfterPerson(fresh), {}, 10102},
      {hanako, AfterPerson(changed), {}, 15101},
  };
  // Needed for the last case: hanako can otherwise read the public cards, and her row would not
  // end in 15101.
  ClosePublicPart();
  for (const auto& each : cases) {
    site.Post(std::get<0>(each), [&] {
      const auto& [user, row, options, code] = each;
      EXPECT_EQ(Import(ImportPersonRow, row, options), code);
      EXPECT_FALSE(GetAddressRoot().GetDatabase()->IsModified()) << code;
    });
  }
  site.Post("taro", [this] {
    EXPECT_EQ(ImportCompanyRow({}, nullptr), -1);
    EXPECT_EQ(Import(ImportCompanyRow, {}), 10204);
    EXPECT_FALSE(GetAddressRoot().GetDatabase()->IsModified());
  });
}

TEST_F(AddressImport, ColumnsFollowTheSettings) {
  site.Post("taro", [this] {
    SetFieldSetting(ItemKind::kPerson, "Post", {.disabled = true});
    SetFieldSetting(ItemKind::kCompany, "Zip", {.disabled = true});
    // A file item takes no column: golf, the eighth value, goes to Hobby although Card was defined
    // first. The disabled Post and Zip have none either, so the company's code is the ninth value
    // and Tokyo directly follows the reading.
    AddItemDefinition(ItemKind::kPerson, {"Card", "File"});
    const uint32_t hobby = AddItemDefinition(ItemKind::kPerson, {"Hobby"});
    const uint32_t trade = AddItemDefinition(ItemKind::kCompany, {"Trade"});
    // UseBizTool adds three columns between the address and the telephone number, here "by train",
    // 20 and 300. In the last column user names match whatever their case, and the blank one
    // between the semicolons is skipped.
    EXPECT_EQ(
        Import(
            ImportPersonRow,
            {" Lee ", "Ann", "りー",      "あん",  "090",       "ann@x.example", "memo",
             "golf",  "7",   "Acme Inc.", "Sales", "あ",        "Tokyo",         "by train",
             "20",    "300", "03",        "04",    "http://a/", "steel",         "JIRO; ;hanako"},
            {{"UseBizTool", 1}, {"Available", "Report"}, {"Private", 1}, {"PrefixSuffix", "inc."}}),
        0);
    // The row's 7 is stored filled up with zeros to five digits.
    HRecord& company = *FindCompanyBySign("00007");
    HRecord& person = *AsRecord(address::ListPersonsOf(company).at(0));
    EXPECT_EQ(GetText(person, "SearchPerson"),
              "LeeAnn\nりーあん\n090\nann@x.example\nmemo\ngolf\n");
    EXPECT_EQ(GetText(company, "SearchCompany"),
              "Acme Inc.\nあ\nSales\nTokyo\n03\n04\nhttp://a/\nsteel\n");
    EXPECT_EQ(person.GetValueAt(hobby), HValue("golf"));
    EXPECT_EQ(company.GetValueAt(trade), HValue("steel"));
    EXPECT_TRUE(address::IsPrivate(person));
    // The ending given as PrefixSuffix is cut off regardless of case, which leaves acme of "Acme
    // Inc.".
    EXPECT_EQ(GetText(company, "NameKey"), "acme");
    EXPECT_EQ(GetText(company, "RouteTime"), "20");
    EXPECT_THAT(ListIds(company.GetObject("Users")), ElementsAre(jiro, hanako));
  });
}

TEST_F(AddressImport, ARowChangesTheCompanyOfItsCodeOrNameAndKeepsItsRoute) {
  site.Post("taro", [this] {
    const Fields in_book = {{"BID", sales}};
    HRecord& company =
        GetCompanyCard(AddCompany("Acme", "あ", sales, {{"CompanyRoutePath", "by train"}}));
    // The company received the code 00001 when it was added, so 1 finds it, and the row sets its
    // third column to East. The next row has no code and finds it by name and third column within
    // the same book.
    EXPECT_EQ(Import(ImportCompanyRow, {"1", "Acme", "East", "あ"}, in_book), 0);
    EXPECT_EQ(Import(ImportCompanyRow, {"", "Acme", "East", "あ", "100"}, in_book), 0);
    EXPECT_EQ(GetCards().GetCount(), 1);
    EXPECT_EQ(GetText(company, "Sign") + GetText(company, "Zip") + GetText(company, "RoutePath"),
              "00001100by train");

    // Another third column or another book makes a new company, and a person without company
    // columns makes none, so one company becomes three.
    EXPECT_EQ(Import(ImportCompanyRow, {"", "Acme", "West", "あ"}, in_book), 0);
    EXPECT_EQ(Import(ImportCompanyRow, {"", "Acme", "East", "あ"}), 0);
    EXPECT_EQ(Import(ImportPersonRow, AfterPerson({})), 0);
    EXPECT_EQ(GetCards().GetCount(), 3);
  });
}

TEST_F(AddressImport, AShortRowLeavesWhatItHasNoColumnForAndARowWithoutACodeTheCode) {
  site.Post("taro", [this] {
    SetFieldSetting(ItemKind::kCompany, "Sign", {.numbered = false});
    const uint32_t trade = AddItemDefinition(ItemKind::kCompany, {"Trade"});
    const uint32_t id = AddCompany("Acme", "あ", 0,
                                   {{"CompanySign", "A1"},
                                    {"CompanyAddress", "Tokyo"},
                                    {"CompanyTel", "03"},
                                    {"CompanyURL", "http://a/"},
                                    {HString::Formatted("%lu", trade), "steel"}});
    SetCompanyUsers(id, MakeArguments({{"Members", jiro}}));
    // Joins the fields in a fixed order, so that a lost value shows at its place. The final 1 says
    // that the company still has exactly one user.
    const auto tell = [&] {
      HRecord& company = GetCompanyCard(id);
      HString text;
      for (const char* key : {"Sign", "Yomi", "Zip", "Address", "Tel", "URL"}) {
        text += GetText(company, key) + " ";
      }
      return text + company.GetValueAt(trade).GetString() + " " +
             HValue(ListIds(company.GetObject("Users")).size() == 1).GetString();
    };
    const Fields options = {{"Available", "Report"}};
    // The row ends at the zip, so the fields behind it stay as they were, and the empty code
    // leaves A1 in place.
    EXPECT_EQ(Import(ImportCompanyRow, {"", "Acme", "", "い", "100"}, options), 0);
    EXPECT_EQ(tell(), "A1 い 100 Tokyo 03 http://a/ steel 1");
    // A column that is present but empty clears its field, while one beyond the end of the row
    // leaves it alone: the address goes, 04 replaces 03 and the URL stays. The two blanks in the
    // expected text enclose the empty address.
    EXPECT_EQ(Import(ImportCompanyRow, {"A1", "Acme", "", "い", "100", "", "04"}, options), 0);
    EXPECT_EQ(tell(), "A1 い 100  04 http://a/ steel 1");
    EXPECT_EQ(GetCards().GetCount(), 1);
  });
}

}  // namespace
