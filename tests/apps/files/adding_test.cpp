/*
 * Tests how files get into the store, from drafts, forms, objects and direct calls, and then the
 * size limits, the reading of text files and the stored size counts. The tests prepare drafts or
 * folders in requests of their own, run the operation in another, and compare error numbers,
 * stored properties and the files under xn5/file. ErrorFor gives 0 for a request that went
 * through, so a refused step can be followed by a check that it left nothing behind. The size
 * tests write totals by hand to reach values that real contents would make too large.
 */
#include "apps/files/size_limits.h"
#include "apps/files/sizes.h"
#include "apps/files/trash.h"
#include "file_site.h"
#include "foundation/files/file.h"
#include "objectdb/trees/number_maps.h"
#include "server/arguments.h"
#include "server/system.h"
#include "system/personal_logic.h"

namespace {

class NewFiles : public FileSite {
 protected:
  // Runs as a request of its own, so the draft is already stored when the request under test
  // begins.
  uint32_t MakeDraft(const HString& name, std::string_view bytes) const {
    return site.Post("taro", [&] {
      return HPersonalLogic::StoreUploadedFile(Upload(name, bytes).file, "", name);
    });
  }
  // The form carries one limit under its own key, and the matching setter is called. The other
  // limit is therefore the stored one, which is what the two are compared by.
  int32_t SetLimit(FileLimit limit, int32_t kilobytes) const {
    return ErrorFor("", [&] {
      HProperties form;
      form.SetValue(GetFileLimitKey(limit), kilobytes);
      (limit == FileLimit::kStandard ? CabinetSetStandardFileLimit
                                     : CabinetSetAttachedFileLimit)(form);
    });
  }
  static uint32_t GetHiddenFolder() { return CabinetGetHiddenFolder("Message").GetOID(); }
};

TEST_F(NewFiles, ADraftThatIsNamedTwiceIsMovedOnceAndLaterOnesArrive) {
  const uint32_t first = MakeDraft("a.txt", "first");
  const uint32_t second = MakeDraft("a.txt", "second");
  const auto ids = site.Post("taro", [&] {
    std::vector<uint32_t> added;
    // The repeated draft and the unknown id 9999 each give 0 instead of an error, so the loop goes
    // on and the last draft still arrives.
    for (const uint32_t draft : {first, first, 9999u, second}) {
      added.push_back(
          CabinetAddStoredFile({}, {"Personal", taro, draft, "a.txt"}, GetHiddenFolder()));
    }
    return added;
  });
  EXPECT_EQ(ids[1] + ids[2], 0u);
  EXPECT_EQ(ReadContent(ids[0]) + ReadContent(ids[3]), "firstsecond");
  EXPECT_EQ(site.ListFiles("xn5/file/Personal").size(), 0u);
}

TEST_F(NewFiles, TheDraftsOfAFormArriveTogetherOrNotAtAll) {
  const uint32_t a = MakeDraft("a.txt", "first");
  const uint32_t b = MakeDraft("b.txt", "second");
  const uint32_t lost = MakeDraft("c.txt", "third");
  // Takes away the content of the third draft but not its record, so the id is still known when
  // the form names it.
  site.Post("taro", [&] { RemoveFile(HPersonalLogic::GetDraftFilePath(lost)); });
  // The prefix ties a draft to its other fields. For id 12 and prefix y this gives
  // "File=12&FILE_ID12=y&", and ySubject then belongs to draft 12.
  const auto field = [](uint32_t id, const char* prefix) {
    return HString::Formatted("File=%lu&FILE_ID%lu=%s&", id, id, prefix);
  };
  // The refused forms must leave both drafts where they are, or the last row would have nothing to
  // add. In the fourth row b takes the name a.txt, which a brings in the same form.
  const std::pair<HString, int32_t> kForms[] = {
      {"Group=Sales", 10204},
      {field(a, "x") + field(9999, "y"), 10302},
      {field(a, ""), 101},
      {field(a, "x") + field(b, "y") + "ySubject=a.txt", 14901},
      {field(a, "x") + field(lost, "y"), 10302},
      {field(a, "x") + field(b, "y") + "ySubject=Title&yBacks=2", 0},
  };
  for (const auto& [form, error] : kForms) {
    const auto add = [&form = form] {
      AddArguments(form.View());
      CabinetAddDraftFiles(HCGIArgs::GetInstance(), 0);
    };
    EXPECT_EQ(ErrorFor("taro", add), error) << form;
    EXPECT_EQ(site.ListFiles("xn5/file/Cabinet").size(), error ? 0u : 2u);
  }
  site.Get("taro", [] {
    // Found by the subject it was given; the file name stays that of the upload.
    HObject& file = *CabinetFindFileByName(CabinetGetFiles(), "Title");
    EXPECT_EQ(file.GetProperty("FileName"), HValue("b.txt"));
    EXPECT_EQ(file.GetProperty("Backs"), HValue(2));
  });
}

TEST_F(NewFiles, OnlyAnObjectOfHisOwnStoreBringsItsFile) {
  const uint32_t draft = MakeDraft("photo.bin", "bytes");
  const uint32_t id = site.Post("taro", [&] {
    HTarget& object = HPersonalLogic::GetDraftFile(draft);
    object.SetProperty("Type", "image");
    // Neither the login user nor a session object, even one with a FileName, belongs to the draft
    // store. Both give 0 and add nothing.
    EXPECT_EQ(CabinetAddFileFromObject("", *GetCurrentLoginUser(), 0), 0u);
    HTarget& in_session = GetCurrentSystem().CreateSession().GetValues();
    in_session.SetProperty("FileName", "session.txt");
    EXPECT_EQ(CabinetAddFileFromObject("", in_session, 0), 0u);
    EXPECT_EQ(CabinetGetFiles().GetCount(), 0);

    const uint32_t added = CabinetAddFileFromObject("", object, 0);
    // The Type set on the draft above is carried over, while the subtype, which the test never
    // sets, reads octet-stream.
    EXPECT_EQ(CallCommand("File", "GetFileType", {CabinetFileValue(added)}), HValue("image"));
    EXPECT_EQ(CallCommand("File", "GetFileSubType", {CabinetFileValue(added)}),
              HValue("octet-stream"));
    return added;
  });
  EXPECT_EQ(ReadContent(id), "bytes");
}

TEST_F(NewFiles, TheStoreCountsTrashedFilesTooAndNeedsAName) {
  EXPECT_EQ(ErrorFor("taro", [] { CabinetAddFile({}, {"", 1}, 0); }), 10302);
  // One live file and one in the trash reach the limit of 2, so the third is refused. Counting
  // live files alone would give 1 and let it in.
  site.Configure("UpperLimit", "FileCount", 2);
  MakeFile(0, "a");
  site.Post("taro", [] { CabinetRemoveFile(AddFile(0, "b")); });
  EXPECT_EQ(ErrorFor("taro", [] { AddFile(0, "c"); }), 14926);
}

TEST_F(NewFiles, EachKindOfFolderHasItsLimitAndTheTwoMustAgree) {
  using enum FileLimit;
  // The attached limit may be at most 102400 and not above the standard one. With 102400 attached,
  // a standard of 2 is refused; once attached is 1 it passes, and 3 attached is then too much. The
  // table ends with 2 standard and 1 attached, which the checks below rely on.
  const std::tuple<FileLimit, int32_t, int32_t> kSteps[] = {
      {kStandard, 2, 10201},  {kAttached, 102401, 10201}, {kAttached, -1, 10201},
      {kAttached, 102400, 0}, {kStandard, 2, 10201},      {kAttached, 1, 0},
      {kStandard, 2, 0},      {kAttached, 3, 10201},      {kAttached, 0, 10201},
  };
  const uint32_t large = MakeDraft("large", std::string(1025, 'x'));
  for (const auto& [limit, kilobytes, error] : kSteps) {
    EXPECT_EQ(SetLimit(limit, kilobytes), error) << GetFileLimitKey(limit) << " " << kilobytes;
  }
  // Limits are in kilobytes and inclusive: 2 allows 2048 bytes and refuses 2049. In the hidden
  // folder the attached limit of 1 applies, with an error of its own.
  EXPECT_EQ(ErrorFor("taro", [] { AddFile(0, "a", std::string(2048, 'x')); }), 0);
  EXPECT_EQ(ErrorFor("taro", [] { AddFile(0, "b", std::string(2049, 'x')); }), 14905);
  EXPECT_EQ(ErrorFor("taro", [] { AddFile(GetHiddenFolder(), "c", std::string(1025, 'x')); }),
            14906);
  site.Get("taro", [&] {
    // Here the limit is in bytes, and 0 means none. The draft of 1025 bytes exceeds 1024 but not
    // 1025.
    for (const auto& [limit, exceeds] : {std::pair{0, false}, {1024, true}, {1025, false}}) {
      EXPECT_EQ(DraftFilesExceedLimit(std::array{large}, limit), exceeds) << limit;
    }
  });
}

TEST_F(NewFiles, HisOwnHiddenFolderTellsHisMemosOfEveryChange) {
  site.Post("taro", [&] {
    AddFile(CabinetGetHiddenFolder("Personal", jiro).GetOID(), "a");
    // Has to be checked before the next call, which creates this object in taro's root.
    EXPECT_EQ(HPersonalLogic::GetPersonalRoot().GetObject("Cabinet"), nullptr);
    AddFile(CabinetGetHiddenFolder("Personal", taro).GetOID(), "a");
    EXPECT_EQ(HPersonalLogic::GetPersonalRoot().GetObject("Cabinet")->GetProperty("FTime"),
              HValue::TimeStamp(site.GetTimeStamp()));
  });
}

TEST_F(NewFiles, OnlySmallPlainTextIsRead) {
  const uint32_t id = MakeFile(0, "note.txt", "本日は晴天なり。会議は十時からです。");
  site.Get("taro", [&] {
    HTarget& file = CabinetGetFile(id);
    const HString path[] = {"Cabinet", std::to_string(id)};
    // Leads back to the same folder, so the refusal is due to the ".." and not to an absent file.
    const HString unsafe[] = {"Cabinet/../Cabinet", std::to_string(id)};
    HString text;
    // The size is what the caller states, not what the file has: 10485760 is 10 MB and still read,
    // one byte more is not.
    EXPECT_TRUE(ReadAttachedTextFile(text, path, file, 10485760));
    EXPECT_EQ(text, "本日は晴天なり。会議は十時からです。");
    EXPECT_FALSE(ReadAttachedTextFile(text, path, file, 10485761));
    EXPECT_FALSE(ReadAttachedTextFile(text, unsafe, file, 1));
    file.SetProperty("FileName", "note.html");
    EXPECT_FALSE(ReadAttachedTextFile(text, path, file, 1));
    // The first read had filled the text, so an empty one shows that a refused read clears it.
    EXPECT_EQ(text, "");
  });
}

using FileSizes = FileSite;

TEST_F(FileSizes, ACountHasSixtyFourBitsAndNeverFallsBelowZero) {
  const uint32_t id = MakeFolder("Large");
  site.Post("taro", [&] {
    HSharedFolder& folder = CabinetGetFolder(id);
    HSharedFolder& root = CabinetGetRootFolder();
    for (HSharedFolder* older : {&folder, &root}) {
      // Sets TotalSize alone, without the separate size parts. The adjustment must start from it,
      // 5000 + 100 = 5100, and gives parts to the folder but not to the root.
      older->SetPropertyLong("TotalSize", 5000);
      CabinetAdjustFolderSize(*older, 100, CabinetSizeChange::kAdd);
      EXPECT_EQ(CabinetGetFolderFileSize(*older), 5100u);
      EXPECT_EQ(CabinetHasSizeParts(*older), older != &root);
    }
    // 2^32 bytes are one unit of the high part. TotalSize cannot hold that and stays at the
    // largest signed 32-bit number.
    CabinetSetFolderFileSize(folder, uint64_t{1} << 32);
    EXPECT_EQ(folder.GetProperty("_FileSizeHighPart"), HValue(1));
    EXPECT_EQ(folder.GetProperty("TotalSize"), HValue(2147483647));
    CabinetSetTrashSize(uint64_t{1} << 30);
    CabinetSetFolderFileSize(CabinetGetGroupRootFolder(sales), uint64_t{1} << 29);
    CabinetSetFolderFileSize(CabinetGetHiddenFolder("Forum"), uint64_t{1} << 33);
    // 4 GB in the folder, 1 GB in the trash and 0.5 GB in the group's root make 5.50; the 8 GB of
    // the hidden folder are left out.
    EXPECT_EQ(CabinetFolderSizeText(0, CabinetFolderScope::kWithSubfolders), "5.50GB");

    // Takes 8 GB from 4 GB, which in unsigned arithmetic would wrap round to a huge size.
    CabinetAdjustFolderSize(folder, uint64_t{1} << 33, CabinetSizeChange::kSubtract);
    EXPECT_EQ(CabinetGetFolderFileSize(folder), 0u);
  });
  // Below 1 GB sizes are rounded up to whole megabytes, so 1 byte is 1MB and 1048577 bytes are
  // 2MB. From 2^30 bytes on they are gigabytes with two decimals.
  const std::pair<uint64_t, const char*> kTexts[] = {
      {0, "0MB"}, {1, "1MB"}, {1048577, "2MB"}, {1073741823, "1024MB"}, {1073741824, "1.00GB"}};
  for (const auto& [bytes, text] : kTexts) EXPECT_EQ(FormatStorageSize(bytes), text);
}

}  // namespace
