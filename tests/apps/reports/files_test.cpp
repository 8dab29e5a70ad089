/*
 * Follows the bytes of uploaded files through drafts, saved drafts, reports and copies, by reading
 * the storage folders directly. Files of drafts lie in the Personal area and move to the Report
 * area on entry. Each case compares the whole content of an area, so a file left behind fails the
 * test as surely as a lost one.
 */
#include "apps/reports/draft.h"
#include "apps/reports/life_cycle.h"
#include "apps/reports/saved_drafts.h"
#include "office.h"

namespace {

using namespace HReportLogic;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

class ReportFiles : public ReportOffice {
 protected:
  template <class Work>
  auto InDraft(Work work) {
    // The comma runs AddArguments first and returns what the work answers. The SSID is the one
    // that Send uses, so both work on the same draft.
    return site.Post("taro", [&] { return AddArguments("SSID=report"), work(); });
  }
  void Upload(const std::string& bytes, const std::string& form = "") {
    InDraft([&] {
      AddArguments(Completed(form));
      // The upload's field is named by the number of the form item that takes it.
      AddUpload(std::to_string(item).c_str(), "plan.txt", bytes);
      CallCommand("Report", "SetDraft");
    });
  }
  // The bytes of every file in that area.
  std::vector<std::string> Stored(const std::string& area) {
    std::vector<std::string> contents;
    const std::string folder = "xn5/file/" + area + "/";
    for (const std::string& name : site.ListFiles(folder))
      contents.push_back(site.Read(folder + name));
    return contents;
  }
  // A file item's value in a report is the number under which its file is stored.
  std::string FileOf(uint32_t report_id) {
    const uint32_t file =
        site.Get("taro", [&] { return reports::GetReport(report_id).GetValueAt(item).GetDWord(); });
    return site.Read("xn5/file/Report/" + std::to_string(file));
  }

  const uint32_t item = AddItem("Type=File");
};

TEST_F(ReportFiles, KeepTheirBytesThroughDraftsEditsAndTemplates) {
  Send("taro", "", {"InitDraft"});
  Upload("mistake");
  Upload("first");
  const uint32_t saved = InDraft(SaveDraft);
  InDraft([&] { LoadSavedDraft(saved, DraftLink::kKeep); });
  // One file belongs to the saved draft and one to the draft loaded from it. The mistaken upload
  // went when the next one replaced it.
  EXPECT_THAT(Stored("Personal"), ElementsAre("first", "first"));
  // While the saved draft is loaded, saving it as a new one is refused with 501; it goes back by
  // UpdateSavedDraft.
  EXPECT_EQ(ErrorOf([&] { InDraft(SaveDraft); }), 501);
  Upload("second");
  InDraft([&] { UpdateSavedDraft(saved); });
  EXPECT_THAT(Stored("Personal"), ElementsAre("second"));

  InDraft([&] { LoadSavedDraft(saved, DraftLink::kKeep); });
  const uint32_t id = Send("taro", "", {"Entry"}).GetDWord();
  EXPECT_EQ(FileOf(id), "second");
  // Entry also removes the saved draft from which the report was written, and its file with it.
  EXPECT_THAT(Stored("Personal"), IsEmpty());
  EXPECT_FALSE(InDraft([&] { return FindSavedDraft(saved) != nullptr; }));

  // A report begun from another by SID gets a file of its own, so it still has its bytes after the
  // original changes.
  const uint32_t copy = Write("hanako", Field("SID", id));
  Send("taro", Completed(Field("RID", id)), {"InitDraft", "SetDraft", "Modify"});
  EXPECT_EQ(FileOf(id), "second");
  Send("taro", Field("RID", id), {"InitDraft"});
  Upload("third", Field("RID", id));
  Send("taro", Field("RID", id), {"Modify"});
  EXPECT_EQ(FileOf(id), "third");
  EXPECT_EQ(FileOf(copy), "second");
  EXPECT_THAT(Stored("Report"), UnorderedElementsAre("second", "third"));

  Send("taro", Completed(Field("RID", id) + Field("Remove", item)),
       {"InitDraft", "SetDraft", "Modify"});
  EXPECT_THAT(Stored("Report"), ElementsAre("second"));
  // Removing the item from the form deletes its files in the reports that had one.
  site.Post("taro", [&] { RemoveFormItem(item); });
  EXPECT_THAT(Stored("Report"), IsEmpty());
  EXPECT_THAT(Stored("Personal"), IsEmpty());
}

TEST_F(ReportFiles, GoWithAnAbandonedDraftAfterADay) {
  Upload("forgotten");
  site.PassTime(23 * 3600);
  // Another key begins another draft, leaving the forgotten one alone. Starting a draft is what
  // clears out old ones: at 23 hours it stays, at 25 hours it goes.
  Send("taro", "DRKey=other", {"InitDraft"});
  EXPECT_THAT(Stored("Personal"), ElementsAre("forgotten"));
  site.PassTime(2 * 3600);
  Send("taro", "DRKey=third", {"InitDraft"});
  EXPECT_THAT(Stored("Personal"), IsEmpty());
}

TEST_F(ReportFiles, GoWithTheReportsThatArePurged) {
  for (const char* bytes : {"old", "new"}) {
    site.PassTime(60);
    Send("taro", "", {"InitDraft"});
    Upload(bytes);
    Send("taro", "", {"Entry"});
  }
  // The limit is the very time of the second entry, so a report from that moment stays and the one
  // 60 seconds older goes.
  site.Post("taro", [&] { DeleteReportsBefore(site.GetTimeStamp()); });
  EXPECT_THAT(Stored("Report"), ElementsAre("new"));
  EXPECT_EQ(site.Get("taro", [] { return GetReports().GetCount(); }), 1);
}

}  // namespace
