#include "system/personal_logic.h"

#include <gtest/gtest.h>

#include "foundation/files/file.h"
#include "installation.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/target.h"
#include "server/paths.h"
#include "system/system_hooks.h"

namespace {

constexpr int32_t kDay = 86400;

class PersonalLogicTest : public testing::Test {
 protected:
  PersonalLogicTest() { ann_.Post("_Login=1&_Name=Ann&Password=secret", WhoAmI); }

  // What Ann's request answers that may write.
  std::string Post(const Page& page, const std::string& query = "") {
    return ann_.Post("", page, query);
  }

  BareInstallation installation_;
  Browser ann_{installation_};
};

TEST_F(PersonalLogicTest, NobodyHasNothing) {
  const auto page = [] { return HPersonalLogic::GetPersonalRoot().GetProperty("x").GetString(); };
  EXPECT_EQ(Browser(installation_).Get(page), "error 501");
  EXPECT_EQ(ann_.Get(page), "");
}

TEST_F(PersonalLogicTest, AFormKeepsItsDraftForADay) {
  const auto draft = [](bool create) {
    return [create] {
      HTarget* draft = System().GetRequestDraft(create);
      if (!draft) return HString("none");
      const HString before = draft->GetProperty("Text").GetString();
      draft->SetProperty("Text", HCGIArgs::GetInstance().GetValue("Text"));
      return before;
    };
  };
  EXPECT_EQ(Post(draft(true), "DRKey=1"), "none");
  EXPECT_EQ(Post(draft(false), "SSID=x&DRKey=1"), "none");
  EXPECT_EQ(Post(draft(true), "SSID=x&DRKey=1&Text=first"), "");
  EXPECT_EQ(Post(draft(true), "SSID=x&DRKey=2&Text=other"), "");
  EXPECT_EQ(Post(draft(false), "SSID=x&DRKey=1&Text=second"), "first");
  EXPECT_EQ(Browser(installation_).Post("", draft(true), "SSID=x&DRKey=1"), "none");

  const auto age = [] {
    System().GetRequestDraft()->SetPropertyTimeStamp("TimeStamp",
                                                     System().GetRequestTime() - kDay - 9);
    return HString();
  };
  Post(age, "SSID=x&DRKey=1");
  EXPECT_EQ(Post(draft(true), "SSID=x&DRKey=3"), "");
  EXPECT_EQ(Post(draft(false), "SSID=x&DRKey=1"), "none");
  EXPECT_EQ(Post(draft(false), "SSID=x&DRKey=2"), "other");
}

// Uploads a text and answers the entry's path.
HString Upload(const char* text, const char* kind = "Report") {
  static HUploadTempFile file;  // lives until the commit, as those of forms do
  file.Open(GetTempDirectory(), 0);
  file.Write(text, static_cast<int32_t>(strlen(text)));
  const uint32_t id = HPersonalLogic::StoreUploadedFile(file, kind, "a.txt");
  return HString::Formatted("xn5/file/Personal/%lu/%lu", GetCurrentLoginUser()->GetOID(), id);
}

// An old form must never send another file than the one that it was filled in with.
TEST_F(PersonalLogicTest, AnUploadGoesWhenItIsUsedOrADayOldAndItsIdIsNeverGivenAgain) {
  static uint32_t kept;  // by a draft of an application
  GetSystemHooks().keeps_draft_file = {[](uint32_t id) { return id == kept; }};
  const auto get_id = [](const std::string& path) {
    return static_cast<uint32_t>(std::stoul(path.substr(path.rfind('/') + 1)));
  };
  const std::string old = Post([] { return Upload("old"); });
  const std::string in_draft = Post([] { return Upload("draft"); });
  const std::string used = Post([] { return Upload("used"); });
  kept = get_id(in_draft);
  Post([&] {
    for (const std::string& path : {old, in_draft}) {
      HPersonalLogic::GetDraftFile(get_id(path))
          .SetPropertyTimeStamp("TimeStamp", System().GetRequestTime() - kDay - 9);
    }
    HPersonalLogic::ForgetDraftFile(get_id(used));
    return HString();
  });
  const std::string next = Post([] { return Upload("next"); });
  for (const auto& [path, name] : {std::pair{old, "error 10302"},
                                   {in_draft, "a.txt 5"},
                                   {used, "error 10302"},
                                   {next, "a.txt 4"}}) {
    EXPECT_EQ(Post([&] {
                HTarget& file = HPersonalLogic::GetDraftFile(get_id(path));
                return file.GetProperty("FileName").GetString() + " " +
                       file.GetProperty("Size").GetString();
              }),
              name);
  }
  EXPECT_FALSE(installation_.Has(old));
  EXPECT_EQ(installation_.Read(in_draft) + installation_.Read(next), "draftnext");
  GetSystemHooks().keeps_draft_file = {};
}

TEST_F(PersonalLogicTest, UploadsHaveALimit) {
  Post([] {
    HTarget* cabinet = AsTarget(System().CreateObjectInDatabase("Object", "Plexon"));
    System().GetObject("Config")->SetObject("Cabinet", cabinet);
    cabinet->SetProperty("AttachedFileLimit", 1);
    return HString();
  });
  const auto upload = [](int size, const char* kind) {
    return [size, kind] {
      Upload(std::string(static_cast<size_t>(size), 'x').c_str(), kind);
      return HString("kept");
    };
  };
  EXPECT_EQ(Post(upload(1024, "Report")), "kept");
  EXPECT_EQ(Post(upload(1025, "Report")), "error 14906");
  EXPECT_EQ(Post(upload(1025, "Mail")), "kept");
  EXPECT_EQ(Post(upload(1025, "Form")), "kept");
}

TEST_F(PersonalLogicTest, StoredFilesAreUsedAgainOnlyByThoseWhoMayReadThem) {
  installation_.Write("xn5/file/Report/5/6", "report");
  installation_.Write("xn5/file/Mail/5/6", "mail");
  const auto reuse = [](const char* kind, uint32_t id) {
    return [kind, id] {
      GetSystemHooks().may_read_file = {
          {"Report", [](uint32_t first, uint32_t) { return first == 5; }}};
      const uint32_t entry = HPersonalLogic::ReuseFile("b.txt", kind, id, 6);
      return HString::Formatted("xn5/file/Personal/%lu/%lu", GetCurrentLoginUser()->GetOID(),
                                entry);
    };
  };
  EXPECT_EQ(installation_.Read(Post(reuse("Report", 5))), "report");
  EXPECT_EQ(Post(reuse("Report", 7)), "error 10103");
  EXPECT_EQ(Post(reuse("Mail", 5)), "error 10103");
}

TEST_F(PersonalLogicTest, LibrariesRememberWhatTheUserHasSeen) {
  Post([] {
    HPersonalLogic::SetRecordAccessTime(5, 1);
    HPersonalLogic::SetSmartViewField(5, "Name");
    return HString();
  });
  EXPECT_EQ(Post([] {
              const HValue time = HPersonalLogic::GetRecordAccessTime(5, 1);
              const int32_t age = System().GetRequestTime() - time.GetLong();
              return HString::Formatted(
                  "%d %s%s%s %s", time.GetType() == HValue::kTimeStamp && age >= 0 && age < 60,
                  HPersonalLogic::GetRecordAccessTime(5, 2).GetString(),
                  HPersonalLogic::GetRecordAccessTime(6, 1).GetString(),
                  HPersonalLogic::GetViewAccessTime(5).GetString(),
                  HPersonalLogic::GetSmartViewField(5).GetString());
            }),
            "1  Name");
}

TEST_F(PersonalLogicTest, NoticesOfRecordsAreUsedAgain) {
  const auto tell = [](uint32_t library, uint32_t record, const char* text) {
    HTarget& notice = HPersonalLogic::NewRecordNotice(library);
    notice.SetPropertyDWord("RNumber", record);
    notice.SetProperty("Data", text);
    return HString::Formatted("%lu", notice.GetOID());
  };
  const auto find = [](uint32_t library, uint32_t record) {
    HTarget* notice = HPersonalLogic::FindRecordNotice(library, record);
    return notice ? notice->GetProperty("Data").GetString() : HString("none");
  };
  const std::string id = Post([&] {
    tell(5, 0, "the library");
    tell(6, 1, "another library");
    return tell(5, 1, "the record");
  });
  EXPECT_EQ(
      Post([&] { return find(5, 1) + "," + find(5, 0) + "," + find(5, 2) + "," + find(6, 1); }),
      "the record,the library,none,another library");
  EXPECT_EQ(Post([&] {
              HPersonalLogic::RemoveRecordNotice(5, 1);
              HPersonalLogic::RemoveRecordNotice(5, 2);
              return find(5, 1) + "," + find(5, 0);
            }),
            "none,the library");
  EXPECT_EQ(Post([&] { return tell(6, 2, ""); }), id);
  EXPECT_EQ(Post([&] { return find(6, 2) + "," + find(5, 1); }), ",none");
}

}  // namespace
