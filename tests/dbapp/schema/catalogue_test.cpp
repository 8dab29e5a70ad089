/*
 * Follows libraries through their whole life: made, copied by way of templates, put in the trash,
 * restored, purged and upgraded. It watches what happens to their records, attached files and
 * stores on the way. Every test starts with one library, one record and one attachment. Changes
 * are made in one request and mostly checked in a later one or in the listing of files, so that
 * only what was really stored counts.
 */
#include "apps/comments/attach_files.h"
#include "dbapp/core/names.h"
#include "dbapp/core/records/attachments.h"
#include "dbapp/schema/catalogue/templates.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/catalogue/upkeep.h"
#include "dbapp/schema/folders/folder.h"
#include "dbapp/schema/folders/library_iterator.h"
#include "dbapp/schema/notices/notification_condition.h"
#include "dbapp/schema/notices/notification_settings.h"
#include "dbapp/schema/reactions/record_comments.h"
#include "dbapp/schema/records/record_removal.h"
#include "dbapp/schema/temp_file_key.h"
#include "server/uploads.h"
#include "support/phone.h"
#include "system/data_system.h"
#include "test_library.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// A library with one record, which has a running number and an attached file.
class Catalogue : public testing::Test {
 protected:
  Catalogue() {
    site_.SetTime({2024, 5, 1, 9, 0});
    site_.Post("taro", [&] {
      library_ = MakeLibrary();
      code_ = CreateField(library_, Form("Type=String&Name=Code&Sort=1"));
      files_ = CreateField(library_, Form("Type=File&Name=Files"));
      HDBRecord& record = Fetch(AddRecord(library_, {{code_, "a"}}));
      // The upload becomes part of the running request, where Require finds it by its name below.
      AddUpload("File", "a.txt", "bytes");
      // The item comes before the file, because its id is part of the path under which the bytes
      // are saved.
      auto& item = AddMember<HTarget>(GetOrCreateRecordFileItems(record, files_));
      SaveUploadedRecordFile(HMultiPart::GetInstance().Require("File"),
                             BuildRecordFilePath(library_, 1, files_, item.GetOID()));
      // This field comes last so that a record already exists: SetExist gives record 1 the number
      // 5.
      running_ = CreateField(library_, Form("Type=Numbering&Name=No&Start=5&SetExist=1"));
    });
  }

  HDBRecord& Fetch(uint32_t number) { return GetRecord(GetLibraryRoot(library_), number); }
  // Lists the files of all libraries, so a copy made for a template or a second library would show
  // up too.
  std::set<std::string> ListAttachments() const { return site_.ListFiles("xn5/file/DB"); }
  std::set<std::string> ListStores() const { return site_.ListFiles("xn5/data/db"); }

  Installation site_{ListUsers({"taro", "hanako"})};
  uint32_t library_ = 0, code_ = 0, files_ = 0, running_ = 0;
};

TEST_F(Catalogue, AChangeAfterReadingThroughALookupIsStored) {
  // The page reads through InnerRead first and writes through Inner afterwards. The write has to
  // be stored although the library was already loaded for reading.
  site_.WritePage("late", R"(% set Library = DB.Databases[DID]
% set Seen = Library.InnerRead.Name
% set Library.Inner.UnitString = Seen
{{ Library.UnitNumber }}
)");
  Phone phone(site_);
  phone.LogIn("taro");
  EXPECT_THAT(phone.Post("p=late&DID=" + std::to_string(library_)).page, HasSubstr("Orders番号"));
  // A new request sees the name, so it was not just changed in memory.
  site_.Get("taro", [&] { EXPECT_EQ(GetLibrary(library_).GetUnitName(), "Orders"); });
}

TEST_F(Catalogue, ATemplateHasTheDesignAndTheSourceKeepsRecordsAndFiles) {
  const uint32_t id = site_.Post("hanako", [&] {
    return GetOrCreateTemplates().CreateFromLibrary(library_, {"Blank"}).GetOID();
  });
  site_.Post("hanako", [&] {
    HTarget& root = GetTemplates()->FindTemplate(id)->GetInner();
    EXPECT_EQ(root.GetProperty("Creater"), HValue("hanako"));
    // The template takes the fields without the records, and its running number begins at 5 again.
    // The source keeps its record and the 5 given to it.
    EXPECT_EQ(FindRecords(root)->GetEntryCount(), 0);
    EXPECT_EQ(GetField(root, running_).GetProperty("NextNumber"), HValue(5));
    EXPECT_EQ(GetValue(library_, 1, running_), HValue("5"));
    // A second template of the same name is refused.
    EXPECT_EQ(ErrorOf([&] { GetTemplates()->CreateFromLibrary(library_, {"Blank"}); }), 13920);
  });
  EXPECT_THAT(ListAttachments(), SizeIs(1));
}

TEST_F(Catalogue, ALibraryFromATemplateTakesRecordsOfItsOwn) {
  const uint32_t made = site_.Post("taro", [&] {
    // The source is open to creators only. The template passes these entries on, so the new
    // library also has to find records by their creators.
    SetLibraryAccessEntry(library_, "Creator", HDBRights::kRead);
    SetLibraryAccessEntry(library_, "All", 0);
    HDBTemplate& blank = GetOrCreateTemplates().CreateFromLibrary(library_, {"Blank"});
    const uint32_t library = blank.CreateLibrary(0, {"New"});
    EXPECT_EQ(ErrorOf([&] { blank.CreateLibrary(0, {"New"}); }), 13701);
    return library;
  });
  site_.Post("hanako", [&] {
    for (const char* code : {"z", "y"}) AddRecord(made, {{code_, code}});
  });
  site_.Get("hanako", [&] {
    // The field keeps its id in the copy, so code_ serves for both libraries. Record 2 has "y" and
    // comes before record 1 with "z".
    EXPECT_THAT(ListPage(BuildRecordRowSet(made, {.order = {code_}})), ElementsAre(2, 1));
    EXPECT_TRUE(CheckCreatorIndexForFields(GetLibraryRoot(made)));
    EXPECT_EQ(GetLibraryRoot(made).GetProperty("Template"), HValue());
    // Both libraries have a record 1, and the new one must not have overwritten the old.
    EXPECT_EQ(GetValue(library_, 1, code_), HValue("a"));
  });
  EXPECT_THAT(ListAttachments(), SizeIs(1));
}

TEST_F(Catalogue, ALibraryWhoseFolderIsGoneIsRestoredIntoTheGivenOne) {
  site_.Post("taro", [&] {
    MarkLibraryDeleted(library_);
    // The folder goes while the library is in the trash, so there is no old place to return to and
    // the given folder, 0 for the root, is used.
    AsCollection(&GetAllFolders())->Remove(GetLibraryFolder(library_));
    RestoreLibrary(0, library_);
    HDBLibraryIterator& libraries = NewLibraryIterator(GetRootFolder());
    EXPECT_EQ(libraries.Next()->GetOID(), library_);
    // The library must appear in the root once, not a second time through its lost folder.
    EXPECT_FALSE(libraries.HasNext());
    EXPECT_TRUE(GetDBDataSystem().HasDatabaseAccess(kMayRead, library_, 1, 0));
  });
}

TEST_F(Catalogue, ALibraryThatIsRestoredTwiceKeepsTheRemindersThatItHasGotMeanwhile) {
  site_.Post("taro", [&] {
    MarkLibraryDeleted(library_);
    RestoreLibrary(0, library_);
    GetOrCreateLibraryReminderConditionsById(library_).AddNew();
    // The library is no longer in the trash by now, so this call must not reset what was added
    // since the first one.
    RestoreLibrary(0, library_);
    EXPECT_TRUE(GetLibraryReminderConditionsById(library_));
  });
}

TEST_F(Catalogue, EveryStoredClassOfLibrariesResolves) {
  HStringArray names;
  names.AddSplit(
      "DBFolder DBDatabase DBFields DBField DBRecords DBRecord RecordsRelation DBViews DBView "
      "DBQueries DBQuery DBIndexMap DBIndexNode DBIndexRelationNode IndexRelation DBAccess "
      "DBCreateAccess DBAdvancedAccess DBFieldRelations DBFieldRelation DBTotalings DBTotaling "
      "DBGraphs DBGraph DBFormViews DBFormView DBDividers DBCalculator DBTimeCalculator DBMyLinks "
      "DBMyLink DBScripts DBScript DBDefault DBNotificationCondition DBNotificationConditionList "
      "DBTemplates DBTemplate DBLibraryLogConf DBMailRecordConf DBMailRecordConfDraft "
      "DBMailRecordFieldConf DBMailRecordFieldConfList DBMailRecordAdmitted "
      "DBMailRecordAdmittedList DBConditionFormat DBConditionFormats DBAllAccess DBRecordCopier "
      "DBRecordCopiers DBFeed DBFeeds HDBRecordComments HDBRecordComment DBCompositeIndexMap "
      "DBCompositeIndexNode DBCompositeIndexRelationNode CompositeIndexRelation "
      "DBRowConditionFormat DBRowConditionFormats",
      ' ');
  site_.Get("taro", [&] {
    for (const HString& name : names) {
      // Stored objects are made again by the name of their class. A null result is compared as "",
      // so that a failure shows which name did not resolve.
      const HPersist* object = GetDBStore().GetDatabase()->CreateObject(name);
      EXPECT_STREQ(object ? object->GetClassName() : "", name.GetText());
    }
  });
}

TEST_F(Catalogue, ARequestThatFailsLeavesNoStoreBehind) {
  const std::set<std::string> before = ListStores();
  // Makes two new stores, one for the template and one for the library, before the request fails.
  const auto make_and_fail = [&] {
    GetOrCreateTemplates().CreateFromLibrary(library_, {"Blank"});
    MakeLibrary("Second");
    throw HServerException(10204);
  };
  EXPECT_EQ(ErrorOf([&] { site_.Post("taro", make_and_fail); }), 10204);
  // The files have to go along with the undone changes, and the catalogue must not list the second
  // library either.
  EXPECT_EQ(ListStores(), before);
  site_.Get("taro", [&] { EXPECT_THAT(ListLibraryIds(), ElementsAre(library_)); });
}

TEST_F(Catalogue, TheTrashKeepsALibraryForADay) {
  // Old libraries are purged when another one is deleted, so this is what sets the purge going.
  const auto delete_another = [&] {
    site_.Post("taro", [&] { DeleteLibraryAndPurgeExpired(MakeLibrary("Other")); });
  };
  site_.Post("taro", [&] {
    // True means that the name is taken. A library in the trash gives its name free.
    EXPECT_TRUE(CheckNameInFolder(*GetLibraryFolder(library_), "Orders", 0));
    MarkLibraryDeleted(library_);
    EXPECT_FALSE(CheckNameInFolder(*GetLibraryFolder(library_), "Orders", 0));
  });
  // After exactly 86400 seconds the library is still kept, and its attachment with it. One second
  // more ends its day.
  site_.PassTime(86400);
  delete_another();
  EXPECT_THAT(ListAttachments(), SizeIs(1));
  site_.PassTime(1);
  delete_another();
  EXPECT_THAT(ListAttachments(), IsEmpty());
  // A clock that runs ahead ends nobody's days.
  site_.PassTime(365 * 86400);
  delete_another();
  // The three that are left are the others deleted above. Two of them had been in the trash for a
  // year at the last deletion and still were not purged by it.
  EXPECT_EQ(site_.Job([] { return PurgeAllLibraries().purged; }), 3);
  EXPECT_THAT(ListStores(), IsEmpty());
}

TEST_F(Catalogue, FilesAreCopiedAndDeletedWithTheirRecords) {
  // The new record 2 receives a copy of the file of record 1, so either can lose its own without
  // harm to the other.
  site_.Post("taro", [&] { CopyRecordFiles(Fetch(AddRecord(library_, {})), Fetch(1), files_); });
  EXPECT_THAT(ListAttachments(), SizeIs(2));
  site_.Post("taro", [&] { RemoveRecord(GetLibraryRoot(library_), Fetch(1)); });
  EXPECT_THAT(ListAttachments(), ElementsAre(HasSubstr("/2-")));
  site_.Post("taro", [&] {
    // The number 2 is still in use, so adding a record under it fails.
    EXPECT_EQ(ErrorOf([&] { AddLibraryRecord(GetLibraryRoot(library_), 2); }), 101);
    ClearLibraryRecordsById(library_, RunningNumbers::kGoOn);
    // Record numbers begin at 1 again after clearing, even with kGoOn.
    EXPECT_EQ(AddRecord(library_, {}), 1u);
  });
  EXPECT_THAT(ListAttachments(), IsEmpty());
}

TEST_F(Catalogue, TheFilesOfCommentsGoWithTheirRecords) {
  const std::string folder = "xn5/file/DB/" + std::to_string(library_) + "/Comment";
  // Adds a record with a comment and an entry for an attached file. The entry stores no bytes, so
  // the file is written by hand under the entry's id, which is returned.
  const auto add_commented = [&](const char* code) {
    const std::string entry = std::to_string(site_.Post("taro", [&] {
      auto& comments = GetOrCreateRecordComments(Fetch(AddRecord(library_, {{code_, code}})));
      HObject& comment = *comments.FindPart(comments.AddComment(1, "", 0));
      return AddAttachFileEntry(comment, "c.txt", 5, 0).GetOID();
    }));
    site_.Write(folder + "/" + entry, "bytes");
    return entry;
  };
  add_commented("goes");
  const std::string kept = add_commented("stays");
  site_.Post("taro", [&] {
    uint32_t position = 0;
    // The search finds the first of the two records, and the file of its comment goes with it.
    DeleteRecordsStep(library_, {.search_text = "goes"}, position);
  });
  EXPECT_THAT(site_.ListFiles(folder), ElementsAre(testing::EndsWith(kept)));
  site_.Post("taro", [&] { ClearLibraryRecordsById(library_, RunningNumbers::kGoOn); });
  EXPECT_THAT(ListAttachments(), IsEmpty());
}

TEST_F(Catalogue, ASearchForBlanksDeletesNothing) {
  site_.Post("taro", [&] {
    uint32_t position = 0;
    // An empty request would select every record. Two blanks are a search that finds nothing, so
    // they must not be treated as if no search had been given.
    DeleteRecordsStep(library_, {.search_text = "  "}, position);
    EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {})), ElementsAre(1));
  });
}

TEST_F(Catalogue, ManySelectedRecordsGoInSteps) {
  site_.Post("taro", [&] {
    for (int i = 0; i < 2500; ++i) AddRecord(library_, {{code_, "b"}});
    const uint32_t query = AddQuery(library_, code_, "b").GetOID();
    // Begins at 1 because the last call returns false and is not counted in the loop: true, true,
    // false makes 3 steps for the 2500 records.
    int steps = 1;
    for (uint32_t position = 0; DeleteRecordsStep(library_, {.query = query}, position);) ++steps;
    EXPECT_EQ(steps, 3);
    // Record 1 has the code "a", which the query does not find.
    EXPECT_THAT(ListPage(BuildRecordRowSet(library_, {.order = {"c"}})), ElementsAre(1));
  });
}

TEST_F(Catalogue, TheUpgradeMakesItemsOfOlderAttachments) {
  // In the older form the value is just the file name, and the path ends in the record number
  // without the id of an item.
  site_.Post("taro", [&] { AddRecord(library_, {{files_, "old.txt"}}); });
  const std::string older = std::to_string(library_) + "/" + std::to_string(files_) + "/2";
  site_.Write("xn5/file/DB/" + older, "older");
  site_.Job(UpgradeAllLibraryFiles);
  site_.Get("taro", [&] {
    HObject* item = GetRecordFileItems(Fetch(2), files_)->GetHead();
    // The size is taken from the file itself: "older" has 5 bytes.
    EXPECT_EQ(item->GetProperty("Size"), HValue(5));
    // The file has moved to the new path, which ends in the item's id, with its content unchanged.
    EXPECT_EQ(site_.Read("xn5/file/DB/" + older + "-" + std::to_string(item->GetOID())), "older");
  });
}

TEST_F(Catalogue, OnlyAnOlderVersionIsStamped) {
  // Sets a version, stamps the library in a second request and gives the error code, or 0 if there
  // was none.
  const auto stamp = [&](const char* version) {
    site_.Post("taro", [&] { GetLibraryRoot(library_).SetProperty("Version", version); });
    return ErrorOf([&] { site_.Get("taro", [&] { StampLibraryVersion(library_); }); });
  };
  EXPECT_EQ(stamp("11"), 13766);
  // Versions are compared as numbers. As text, "9.0" would come after "10.8" and count as newer.
  EXPECT_EQ(stamp("9.0"), 0);
  site_.Get("taro",
            [&] { EXPECT_EQ(GetLibraryRoot(library_).GetProperty("Version"), HValue("10.8")); });
}

TEST_F(Catalogue, ATemporaryKeyServesOnlyItsOwner) {
  const HString key = site_.Get("taro", [] { return HDBTempFileKey().GetText(); });
  // Reads the key in a request of the given user and tells whether it leads to a path there.
  const auto names_file = [&](const char* user, const HString& text) {
    return site_.Get(user, [&] { return HDBTempFileKey(text).GetPath().has_value(); });
  };
  EXPECT_TRUE(names_file("taro", key));
  EXPECT_FALSE(names_file("hanako", key));
  EXPECT_FALSE(names_file("", key));
  // This key leads to a path even for a visitor who is not logged in.
  EXPECT_TRUE(names_file("", "2-120-812-g7"));
  // The text becomes part of a path, so one of any other form gives none, such as the one whose
  // "/../" would lead out of the folder.
  for (const char* text : {"", "4-1-1-g1", "1-1-1-g1/../x", "1-1--1-g1", "1-1-1-g"}) {
    EXPECT_FALSE(names_file("taro", text)) << text;
  }
}

TEST_F(Catalogue, CopiesAreNumberedFromTheFirstFreeName) {
  site_.Post("taro", [&] {
    HDBFields& fields = GetOrCreateFields(GetLibraryRoot(library_));
    // A number after " - " is counted on from there, so "A - 1" leads to "A - 2". "A-1" lacks the
    // blanks and "B" is no number, so both names are kept whole and get " - 1" at the end.
    for (const auto& [name, copy] : {std::pair{"A - 1", "A - 2"},
                                     {"A - 2", "A - 3"},
                                     {"A-1", "A-1 - 1"},
                                     {"Plan - B", "Plan - B - 1"}}) {
      const uint32_t field = CreateField(library_, Form("Type=Text&Name=%s", name));
      EXPECT_EQ(MakeUniqueName(*fields.GetByOID(field), fields), copy);
    }
  });
}

}  // namespace
