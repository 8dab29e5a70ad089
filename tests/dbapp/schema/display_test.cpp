#include "dbapp/schema/catalogue/log_settings.h"
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/display/customize.h"
#include "dbapp/schema/display/links.h"
#include "dbapp/schema/unreached/appearance.h"
#include "library_design.h"
#include "mobile/local_request.h"
#include "server/uploads.h"

using namespace dbapp;
using namespace test_library;

namespace {

using LibraryDisplay = LibraryDesign;

TEST_F(LibraryDisplay, AFormSwitchesOffWhatItLeavesOut) {
  Edit([&] {
    HTarget& customize = GetOrCreateCustomize(Root());
    EXPECT_EQ(customize.GetProperty("Search"), HValue("on"));
    AddArguments("Memo=on&Sort=1&Menus=feed&Menus=csv&Menus=feed");
    UpdateCustomize(library_, HCGIArgs::GetInstance());
    for (const auto& [key, text] : {std::pair{"Memo", "on"},
                                    {"Search", ""},
                                    {"Help", "on"},
                                    {"NoInline", "on"},
                                    {"NoSort", ""}}) {
      EXPECT_EQ(customize.GetProperty(key).GetString(), text) << key;
    }
    EXPECT_EQ(Join(customize.GetObject("Menus")), "feed csv");
  });
}

TEST_F(LibraryDisplay, ChoicesOutsideTheirRangeFallBack) {
  Edit([&] {
    const auto set = [&](const char* form) {
      SetLibraryDesign(library_, Form(form), HMultiPart::GetInstance());
    };
    set("PatternType=3");
    set("PatternType=7&BackGroundPosition=5&BorderType=2&BackGroundColor=f0A");
    for (const auto& [key, value] : {std::pair<const char*, HValue>{"PatternType", 3},
                                     {"BackGroundPosition", 1},
                                     {"BackGroundRepeat", 2},
                                     {"BorderType", 2},
                                     {"BackGroundColor", "#f0A"}}) {
      EXPECT_EQ(Root().GetObject("Design")->GetProperty(key), value) << key;
    }
    EXPECT_EQ(ErrorOf([&] { set("BackGroundColor=ffff"); }), 10201);
  });
}

TEST_F(LibraryDisplay, AnIconMustBeAnImageAndComesAndGoesWithTheCommit) {
  const std::string png = "\x89PNG\r\n\x1a\n and so on";
  const std::string folder = "xn5/file/DB/" + std::to_string(library_);
  const auto upload = [&](const char* name, const std::string& bytes) {
    const auto work = [&] {
      AddUpload("Icon", name, bytes);
      SetLibraryIcon(library_, {.type = "File", .upload = HMultiPart::GetInstance().Find("Icon")});
    };
    return ErrorOf([&] { Edit(work); });
  };
  EXPECT_EQ(upload("a.txt", png), 13716);
  EXPECT_EQ(upload("a.png", "<script>"), 14002);
  EXPECT_EQ(upload("a.png", png), 0);
  EXPECT_EQ(site_.Read(folder + "/IconFile"), png);

  Edit([&] {
    EXPECT_EQ(GetLibrary(library_).GetProperty("IconFile"), HValue("a.png"));
    SetLibraryIcon(library_, {.remove_file = true});
    EXPECT_EQ(Root().GetProperty("IconFile"), HValue());
  });
  EXPECT_TRUE(site_.ListFiles(folder).empty());
}

TEST_F(LibraryDisplay, LinksLeadOnlyToLibrariesThatExistAndToSafeAddresses) {
  const uint32_t other = Edit([] { return MakeLibrary("Other"); });
  Edit([&] {
    EXPECT_EQ(AddLibraryLink(library_, other), AddLibraryLink(library_, other));
    EXPECT_EQ(ErrorOf([&] { AddURLLink(library_, " javascript:alert(1)", "x"); }), 14005);
    EXPECT_EQ(ErrorOf([&] { AddURLLink(library_, "HTTP://", "x"); }), 10204);
    NewLibraryLink(GetLibraryLinks(library_)).SetProperty("URL", "javascript:alert(1)");
    RemoveDisallowedLinks(Root());
    EXPECT_EQ(GetLibraryLinks(library_).GetCount(), 1);
  });
  Edit([&] { PurgeLibrary(other); });
  Edit([&] {
    const uint32_t link = AddURLLink(library_, " https://a.example/ ", "A");
    EXPECT_EQ(GetLibraryLinks(library_).GetOIDs(), Numbers{link});
    EXPECT_EQ(GetLibraryLinks(library_).GetHead()->GetProperty("URL"),
              HValue("https://a.example/"));
  });
}

TEST_F(LibraryDisplay, PurgingALogStopsAtTheFirstLaterEntry) {
  Edit([&] {
    auto& log = GetOrCreateChild<HTarget>(Root(), "Entries");
    auto& entries = GetOrCreateChild<HDWordMap>(log, "Logs");
    uint32_t number = 0;
    for (const int32_t day : {1, 2, 3, 1}) {
      GetOrCreateEntry<HTarget>(entries, ++number).SetProperty("Date", HDate(2024, 5, day));
    }
    log.SetProperty("TopNumber", 1);
    log.SetProperty("LastNumber", number);
    PurgeOldLogEntries(log, {2024, 5, 2});
    EXPECT_EQ(log.GetProperty("TopNumber"), HValue(3));
    EXPECT_EQ(entries.GetEntryCount(), 2);
  });
}

}  // namespace
