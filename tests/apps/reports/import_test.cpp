/*
 * Imports reports from lines of text fields and checks what each field turns into, or with which
 * error the line is refused. One user runs the import, while the author is named in the line. The
 * first case traces a complete line into the stored report; the second goes through faulty lines
 * and then the limit on the number of reports.
 */
#include "apps/reports/import.h"

#include "apps/address/cards.h"
#include "apps/address/company_reports.h"
#include "office.h"

namespace {

using namespace HReportLogic;
using testing::ElementsAre;

class ReportImport : public ReportOffice {
 protected:
  // An empty vector gives a line without fields, which the import answers with -1. Other refusals
  // come back as error codes, and 0 means the report was entered.
  int32_t Import(const std::vector<std::string>& fields) {
    return site.Post("yuko", [&] {
      AddArguments("SSID=import");
      HStringList line;
      for (const std::string& field : fields) line.AddTail(field.c_str());
      return CreateReportFromArguments(line, line.GetHeadPosition());
    });
  }
};

TEST_F(ReportImport, ALineBecomesAReportOfItsAuthor) {
  const uint32_t company = AddCompany("Asahi");
  const std::string code = site.Get("taro", [&] {
    return std::string(AddressLogic::FindCard(company)->GetProperty("Sign").GetString().GetText());
  });
  const uint32_t first = AddItem("Type=String");
  // A file cannot come from a line, so this item takes no field: "one" goes to the item before it
  // and "two" to the one after.
  AddItem("Type=File");
  const uint32_t second = AddItem("Type=String");
  // A disabled item takes no field either. Here the date follows the members directly, while the
  // lines of the next test have one more field before it.
  site.Post("taro", [] { SetFormBuiltInItem("Partner", reports::ItemUse::kDisabled); });

  // The spaces around the subject are dropped and the account is matched regardless of case. The
  // first company is found by its code, whatever name follows the slash.
  ASSERT_EQ(Import({" Visit ", "TARO", "Sales", "2024/5/1 9:30", code + "/any; Nameless",
                    "hanako; Stranger", "2024/4/30", "10:00", "11:00", "A text", "one", "two",
                    "yes", "jiro;nobody"}),
            0);
  site.Get("taro", [&] {
    HReport& report = RequireClass<HReport>(GetReports().GetIterator()->Next());
    EXPECT_EQ(report.GetProperty("Subject"), HValue("Visit"));
    EXPECT_EQ(report.GetProperty("UID").GetDWord(), site.GetUserId("taro"));
    EXPECT_EQ(report.GetProperty("CTime").GetDateTime(), HDateTime(2024, 5, 1, 9, 30));
    EXPECT_EQ(report.GetProperty("EndTime"), HValue(HTime(11, 0)));
    EXPECT_EQ(report.GetValueAt(first), HValue("one"));
    EXPECT_EQ(report.GetValueAt(second), HValue("two"));
    EXPECT_TRUE(report.IsPrivate());
    EXPECT_TRUE(report.GetProperty("Company").GetString().View().ends_with("+"));
    // Companies and members that are not found stay in the report as entries with id 0. An unknown
    // name among those to notify is dropped, as there is nobody to tell.
    EXPECT_THAT(reports::ListEntryIds(report, "Companies", "CID"), ElementsAre(company, 0));
    EXPECT_THAT(reports::ListEntryIds(report, "Members", "UID"),
                ElementsAre(site.GetUserId("hanako"), 0));
    EXPECT_THAT(reports::IdList(report, "Notify").Get(), ElementsAre(site.GetUserId("jiro")));
    EXPECT_TRUE(AddressLogic::FindCardReport(company, report.GetOID()));
  });
}

TEST_F(ReportImport, ARefusedLineLeavesNoReport) {
  // 10204 answers a missing date, an empty subject and a company that is a bare slash; 16712 an
  // unknown company code; 10401 the 30th of February; 10404 an end before the start.
  const std::pair<std::vector<std::string>, int32_t> kCases[] = {
      {{}, -1},
      {{"Visit", "taro"}, 10204},
      {{"", "taro", "", "", "", "", "taro", "2024/5/1"}, 10204},
      {{"Visit", "taro", "", "", "99/Nobody", "", "taro", "2024/5/1"}, 16712},
      {{"Visit", "taro", "", "", "/", "", "taro", "2024/5/1"}, 10204},
      {{"Visit", "taro", "", "", "", "", "taro", "2024/2/30"}, 10401},
      {{"Visit", "taro", "", "", "", "", "taro", "2024/5/1", "18:00", "9:00"}, 10404},
  };
  for (const auto& [fields, error] : kCases) EXPECT_EQ(Import(fields), error);
  EXPECT_TRUE(site.Get("taro", [] { return GetReports().IsEmpty(); }));

  site.Configure("UpperLimit", "ReportCount", 1);
  const std::vector<std::string> of_strangers = {"Visit", "Gone", "",     "",
                                                 "",      "",     "Gone", "2024/5/1"};
  // People who have no account here do not stop a line, so this one uses up the limit of one
  // report. The same line is then refused with 16723.
  EXPECT_EQ(Import(of_strangers), 0);
  EXPECT_EQ(ErrorOf([&] { Import(of_strangers); }), 16723);
}

}  // namespace
