/*
 * Takes a library's store and attachments out of a running installation and brings them in again,
 * through ImportLibraryFile as a library or through ImportTemplate as a template. Export writes
 * the backup into backup_, and Import runs as hanako, whom the library does not name. A successful
 * library import uses the backup up, so a test exports again before the next one, while a template
 * import leaves its file in place. The tests check what is kept in the same installation, what is
 * dropped in another, and that a failure leaves both sides as they were.
 */
#include "dbapp/search/conversion/import.h"

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/test_library.h"
#include "objectdb/stores/sqlite_database.h"
#include "server/uploads.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using testing::SizeIs;

namespace {

namespace fs = std::filesystem;

// A library that only taro may read, with a record, an attachment and a rule that mails him.
class LibraryImports : public testing::Test {
 protected:
  LibraryImports() {
    site_.Post("taro", [&] {
      library_ = MakeLibrary();
      code_ = CreateField(library_, Form("Type=String&Name=Code&Sort=1"));
      const uint32_t files = CreateField(library_, Form("Type=File&Name=Files"));
      // This is the library's first record, hence the number 1 in the path of its attachment
      // below. The item is added before the file is saved, because its id is part of that path.
      HDBRecord& record = GetRecord(GetLibraryRoot(library_), AddRecord(library_, {{code_, "a"}}));
      AddUpload("File", "a.txt", "bytes");
      auto& item = AddMember<HTarget>(GetOrCreateRecordFileItems(record, files));
      SaveUploadedRecordFile(HMultiPart::GetInstance().Require("File"),
                             BuildRecordFilePath(library_, 1, files, item.GetOID()));
      // Everybody loses all rights first, then taro alone gets reading back. An import that loses
      // these entries shows at once, as hanako can then read.
      SetLibraryAccessEntry(library_, "All", 0);
      SetLibraryAccessEntry(library_, GetVisitorId(), HDBRights::kRead);
      GetOrCreateLibraryNotificationConditionsById(library_).AddNew().AddUID(GetVisitorId());
      GetLibraryRoot(library_).SetPropertyText("Memo", "Who ordered what");
    });
  }

  // A backup of the library, whose root has that version.
  LibraryImport Export(const char* version = "10.8") {
    const HString file = backup_ / "orders.lmbx";
    // The version goes into the live library, not just into the copy, and stays there until the
    // next export. The copy is made after the request has returned, so that the store holds the
    // change.
    site_.Post("taro", [&] {
      HTarget& root = GetLibraryRoot(library_);
      root.SetPropertyText("Version", version);
    });
    fs::copy_file(GetStorePath(), file.GetText(), fs::copy_options::overwrite_existing);
    // Attachments go into Files below the folder that the import is given. Existing files are
    // overwritten, so a test can export repeatedly.
    fs::copy(site_.GetPath() + "xn5/file/DB/" + std::to_string(library_), backup_ / "Files",
             fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    return {.file = file, .attachments = backup_.Path(), .check_same_system = true};
  }

  std::string GetStorePath() const {
    return site_.GetPath() + "xn5/data/db/" + std::to_string(library_) + ".lmbx";
  }

  Installation site_{ListUsers({"taro", "hanako"})};
  TempDirectory backup_;
  uint32_t library_ = 0, code_ = 0;
};

uint32_t Import(const Installation& site, const LibraryImport& import) {
  return site.Post("hanako", [&] { return ImportLibraryFile(import); });
}

// Asks for whoever is logged in to the current request, so the answer depends on the user that the
// test passes to Get.
bool MayVisitorRead(HTarget& root) { return !GetDBAccess(root)->IsDenied(HDBRights::kRead); }

TEST_F(LibraryImports, ABackupComesBackWithRightsRulesAndAttachmentsAndIsConsumed) {
  const uint32_t id = Import(site_, Export());
  site_.Get("hanako", [&] {
    HTarget& root = GetLibraryRoot(id);
    // Memo was set on the library's root but is read from its catalogue entry here, so the import
    // has to carry it over.
    EXPECT_EQ(GetLibrary(id).GetProperty("Memo"), HValue("Who ordered what"));
    EXPECT_EQ(GetValue(id, 1, code_), HValue("a"));
    EXPECT_FALSE(MayVisitorRead(root));
    EXPECT_THAT(ListIds(&GetLibraryNotificationConditions(root)->ListParts()[0]->GetUIDs()),
                ElementsAre(site_.GetUserId("taro")));
  });
  const auto attachments = site_.ListFiles("xn5/file/DB/" + std::to_string(id));
  EXPECT_THAT(attachments, SizeIs(1));
  // The names are relative to each library's folder. Equal lists mean that the attachment kept its
  // place, and with it the id of its item.
  EXPECT_EQ(attachments, site_.ListFiles("xn5/file/DB/" + std::to_string(library_)));
  EXPECT_TRUE(fs::is_empty(backup_.Path()));
}

TEST_F(LibraryImports, AnotherInstallationForgetsWhomTheLibraryNamed) {
  const Installation other(ListUsers({"jiro", "hanako"}));
  // The library's ids belong to the first installation and may mean somebody else here. Access
  // entries are dropped, which opens the library to hanako. A rule survives if keep_notifications
  // is set, but without its recipients.
  for (const bool keeps_rules : {false, true}) {
    LibraryImport import = Export();
    import.keep_notifications = keeps_rules;
    const uint32_t id = Import(other, import);
    other.Get("hanako", [&] {
      HTarget& root = GetLibraryRoot(id);
      EXPECT_TRUE(MayVisitorRead(root));
      EXPECT_THAT(ListPage(BuildRecordRowSet(id, {.order = {code_}})), ElementsAre(1));
      const auto rules =
          ListMembers<HDBNotificationCondition>(GetLibraryNotificationConditions(root));
      EXPECT_THAT(rules, SizeIs(keeps_rules ? 1 : 0));
      for (auto* rule : rules) EXPECT_TRUE(rule->GetUIDs().IsEmpty());
    });
  }
}

TEST_F(LibraryImports, ANameThatIsTakenGetsTheNextNumber) {
  // Libraries and templates are numbered apart: in each round the template gets the same name as
  // the library imported just before it. The second export is needed because that import has used
  // up the first.
  for (const char* name : {"Orders", "Orders - 1", "Orders - 2"}) {
    const uint32_t id = Import(site_, Export());
    const LibraryImport again = Export();
    site_.Post("taro", [&] {
      EXPECT_EQ(GetLibrary(id).GetProperty("Name"), HValue(name));
      EXPECT_EQ(ImportTemplate(again.file).GetProperty("Name"), HValue(name));
    });
  }
}

TEST_F(LibraryImports, ATemplateHasTheDesignAloneAndMakesWorkingLibraries) {
  const HString file = Export("8").file;
  const uint32_t id = site_.Post("hanako", [&] { return ImportTemplate(file).GetOID(); });
  site_.Post("hanako", [&] {
    HDBTemplate& entry = *GetTemplates()->FindTemplate(id);
    EXPECT_EQ(entry.GetInner().GetProperty("Version"), HValue("9.0"));
    EXPECT_EQ(entry.GetInner().GetProperty("Creater"), HValue("hanako"));
    // The new library counts its records from 1, so the record of the source did not come along,
    // and neither did its rule. OriginalDID is the new library's own id.
    const uint32_t made = entry.CreateLibrary(0, {"New"});
    EXPECT_EQ(GetLibraryRoot(made).GetProperty("OriginalDID"), HValue(made));
    EXPECT_EQ(AddRecord(made, {{code_, "z"}}), 1u);
    EXPECT_THAT(ListPage(BuildRecordRowSet(made, {.order = {code_}})), ElementsAre(1));
    EXPECT_EQ(GetLibraryNotificationConditions(GetLibraryRoot(made)), nullptr);
  });
  EXPECT_TRUE(IsFile(file));
  // The one file is the attachment of the source. Neither the template nor the library made from
  // it has a copy.
  EXPECT_THAT(site_.ListFiles("xn5/file/DB"), SizeIs(1));
}

TEST_F(LibraryImports, OnlyVersionsThatAReleaseHadAreConverted) {
  // What the version becomes; null where it is refused.
  constexpr std::pair<const char*, const char*> kVersions[] = {
      {"", "9.0"},      {"2", "9.0"},     {"5.1", "9.0"},   {"9.0", "9.0"},    {"9.5", "9.5"},
      {"10.8", "10.8"}, {"4.5", nullptr}, {"8.5", nullptr}, {"10.9", nullptr},
  };
  for (const auto& [older, present] : kVersions) {
    SCOPED_TRACE(older);
    uint32_t id = 0;
    const LibraryImport import = Export(older);
    // Export writes the tested version into the store. For 5.1 the import succeeds and the library
    // ends at 9.0, while 9.5 stays as it is. For 8.5 it throws 13766, so id keeps its 0 and the
    // round ends there.
    EXPECT_EQ(ErrorOf([&] { id = Import(site_, import); }), present ? 0 : 13766);
    if (id == 0) continue;
    EXPECT_EQ(site_.Get("taro", [&] { return ReadLibraryVersion(id); }), HValue(present));
  }
}

TEST_F(LibraryImports, AFailedImportLeavesNoFileAndKeepsItsSource) {
  const HString refused = backup_ / "refused.lmbx";
  // Renamed so that the next export, which writes orders.lmbx again, does not replace the refused
  // store.
  fs::rename(Export("4.5").file.GetText(), refused.GetText());
  const HString no_library = backup_ / "empty.lmbx";
  // A sound database without a library in it, unlike the text file below, which is no database at
  // all. The errors differ accordingly, 501 against 401.
  ASSERT_TRUE(HSQLiteDatabase().MakeFile(no_library, "Other"));
  const LibraryImport sound = Export();
  const struct {
    HString file;
    int32_t library_error;
    int32_t template_error;
  } cases[] = {
      {backup_ / "missing", 401, 502}, {backup_.Write("text", std::string(5000, 'x')), 401, 401},
      {no_library, 501, 501},          {refused, 13766, 13766},
      {sound.file, 999, 999},  // the request fails afterwards
  };
  const auto stores = site_.ListFiles("xn5/data/db");
  const auto attachments = site_.ListFiles("xn5/file");
  for (const auto& each : cases) {
    SCOPED_TRACE(each.file.GetText());
    LibraryImport import = sound;
    import.file = each.file;
    const auto error_of = [&](const std::function<void()>& work) {
      // An error in the work ends the request with its own code. If the work succeeds, the 999
      // thrown after it fails the request instead, so the last case checks that a finished import
      // is undone as well.
      return ErrorOf([&] { site_.Post("taro", [&] { work(), throw HQXException(999); }); });
    };
    EXPECT_EQ(error_of([&] { ImportLibraryFile(import); }), each.library_error);
    EXPECT_EQ(error_of([&] { ImportTemplate(import.file); }), each.template_error);
    EXPECT_EQ(site_.ListFiles("xn5/data/db"), stores);
    EXPECT_EQ(site_.ListFiles("xn5/file"), attachments);
  }
  EXPECT_THAT(site_.Get("taro", ListLibraryIds), ElementsAre(library_));
  // After all the failed attempts the same backup can still be imported with its attachment, which
  // shows that none of them used it up.
  const uint32_t id = Import(site_, sound);
  EXPECT_THAT(site_.ListFiles("xn5/file/DB/" + std::to_string(id)), SizeIs(1));
}

}  // namespace
