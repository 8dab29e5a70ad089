/*
 * Exercises the folder tree that libraries are filed in: which folders a user sees unfolded, how
 * moves, names and deletions are checked, how access passes down, and which libraries a walk
 * reaches. The fixture builds four folders as boss, and the tests then act through site_ for a
 * named user, so one tree can be compared through several pairs of eyes. What a user has opened is
 * kept between his requests and does not show in another user's listing.
 */
#include "dbapp/schema/catalogue/trash.h"
#include "dbapp/schema/folders/folder_changes.h"
#include "dbapp/schema/folders/library_iterator.h"
#include "dbapp/schema/folders/open_folders.h"
#include "library_design.h"
#include "server/cookies.h"

using namespace dbapp;
using namespace test_library;
using testing::ElementsAre;

namespace {

// A holds B, which holds C; D stands beside A.
class LibraryFolders : public LibraryDesign {
 protected:
  LibraryFolders() {
    Edit([&] {
      // Parent 0 puts a folder at the top level. The order matters, since b_ and c_ need the id of
      // the folder above them.
      a_ = CreateDBFolder(0, {.name = "A"}).GetOID();
      b_ = CreateDBFolder(a_, {.name = "B"}).GetOID();
      c_ = CreateDBFolder(b_, {.name = "C"}).GetOID();
      d_ = CreateDBFolder(0, {.name = "D"}).GetOID();
    });
  }

  // The indent is part of the text, so blanks show the depth: in " A  B   C D" A and D stand at
  // the top with one blank, B has two and C three.
  static std::string ListTree() {
    HString text;
    for (HObject* folder : ListMembers<HObject>(&GetRootFolder())) {
      text += folder->GetProperty("Indent").GetString() + folder->GetProperty("Name").GetString();
    }
    return text.GetText();
  }
  // Works on the stores of the current request, so it has to be called inside Edit or Post.
  static uint32_t FileLibrary(uint32_t folder) {
    const uint32_t library = MakeLibrary();
    PutIntoFolder(GetLibrary(library), GetFolder(folder));
    return library;
  }
  // The flag is read within a request of that user, so the same folder can answer differently for
  // two users.
  bool IsHiddenFrom(const char* user, uint32_t folder) {
    return site_.Get(user, [&] { return HasFlag(GetFolder(folder), "DenyRead"); });
  }

  uint32_t a_ = 0, b_ = 0, c_ = 0, d_ = 0;
};

TEST_F(LibraryFolders, EachUserListsTheFoldersThatHeHasOpened) {
  // Only B is marked as open here. A above it is still closed, so the listing does not change.
  site_.Post("taro", [&] { AddOpenFolder(GetOpenFolders(), b_); });
  EXPECT_EQ(site_.Get("taro", ListTree), " A D");
  // This opens the folders above B as well, which is why both B and C appear.
  site_.Post("taro", [&] { OpenFolderPath(GetOpenFolders(), GetFolder(b_)); });
  EXPECT_EQ(site_.Get("taro", ListTree), " A  B   C D");
  EXPECT_EQ(site_.Get("hanako", ListTree), " A D");

  site_.Post("taro", [&] {
    EXPECT_EQ(GetFolder(c_).GetProperty("Path"), HValue("A > B > C"));
    // The last argument is the folder being looked at, and the result is the one to look at next.
    // Closing D leaves C in view, closing A hides C and so answers A, and a value such as "t" that
    // is no folder id comes back as it was.
    EXPECT_EQ(CloseFolder(GetOpenFolders(), d_, c_), HValue(c_));
    EXPECT_EQ(CloseFolder(GetOpenFolders(), a_, c_), HValue(a_));
    EXPECT_EQ(CloseFolder(GetOpenFolders(), b_, "t"), HValue("t"));
  });
  EXPECT_EQ(site_.Get("taro", ListTree), " A D");
}

TEST_F(LibraryFolders, AGuestKeepsHisInACookie) {
  site_.Get("", [&] {
    // The empty entry between the two colons is passed over: A is read as open, so B is listed.
    WriteSetCookie("DBFolder", HString::Formatted("%lu::%lu", a_, d_));
    EXPECT_EQ(ListTree(), " A  B D");
    // With nullptr for the list the changes go to the cookie's folders. A is open already and is
    // not entered twice, and D is taken out, which leaves A and B.
    AddOpenFolder(nullptr, b_);
    AddOpenFolder(nullptr, a_);
    CloseFolder(nullptr, d_, "t");
    SaveOpenFolderCookie();
    HString cookie;
    GetCookieValue("DBFolder", cookie);
    EXPECT_EQ(cookie, HString::Formatted("%lu:%lu", a_, b_));
  });
}

TEST_F(LibraryFolders, OpeningAllStopsAtHiddenFoldersAndAtElevenLevels) {
  Edit([&] {
    // For taro B stays in the listing with this access, but C below it no longer appears even
    // after opening all.
    SetFolderAccess(GetFolder(b_), Form("%lu=15&User=1", boss_));
    // D is level 1 and each new folder is named after its level, down to 12. The listing ends with
    // 11, so folder 12 exists but its parent was not opened.
    for (uint32_t level = 2, parent = d_; level <= 12; ++level) {
      parent = CreateDBFolder(parent, {.name = HValue(level).GetString()}).GetOID();
    }
  });
  site_.Post("taro", [] { OpenAllFolders(GetOpenFolders()); });
  const std::string tree = site_.Get("taro", ListTree);
  EXPECT_THAT(tree, testing::StartsWith(" A  B D  2   3"));
  EXPECT_THAT(tree, testing::EndsWith(" 11"));
}

TEST_F(LibraryFolders, RightsFollowAFolderToWhereItIsMadeOrMoved) {
  Edit([&] { SetFolderAccess(GetFolder(d_), Form("%lu=15", site_.GetGroupId("Sales"))); });
  // D now belongs to Sales. Boss is not in that group, so he may not move A into it, while taro
  // may.
  EXPECT_EQ(ErrorOf([&] { Edit([&] { MoveDBFolder(GetFolder(a_), d_); }); }), 13791);

  const uint32_t made = site_.Post("taro", [&] {
    EXPECT_TRUE(MoveDBFolder(GetFolder(a_), d_));
    // C lies below A, so this move would make a ring. It is refused by the result and not by an
    // error.
    EXPECT_FALSE(MoveDBFolder(GetFolder(a_), c_));
    return CreateDBFolder(c_, {.name = "E"}).GetOID();
  });
  // C came to D along with A, and E was made below C afterwards. Neither has an access list set
  // here, so both answers come from D.
  for (const uint32_t folder : {c_, made}) {
    EXPECT_TRUE(IsHiddenFrom("hanako", folder));
    EXPECT_FALSE(IsHiddenFrom("taro", folder));
  }

  // One call renames B and moves it to the top level. With that C and E leave D, and hanako can
  // read them again.
  site_.Post("taro", [&] { UpdateDBFolder(b_, GetRootFolder().GetOID(), {.name = "Moved"}); });
  EXPECT_FALSE(IsHiddenFrom("hanako", made));
  site_.Get("taro", [&] {
    EXPECT_EQ(GetFolder(made).GetPath(), "Moved > C > E");
    EXPECT_TRUE(GetFolder(a_).ListSubfolders().empty());
  });
}

TEST_F(LibraryFolders, NamesAreUniqueAndOnlyEmptyFoldersGo) {
  // Gives the code of the error raised, or 0 if the work went through.
  const auto error_of = [&](auto work) { return ErrorOf([&] { Edit(work); }); };
  const uint32_t library = Edit([&] { return FileLibrary(d_); });
  EXPECT_EQ(error_of([&] { CreateDBFolder(0, {.name = "A"}); }), 13701);
  // The byte 0xFF never occurs in valid UTF-8.
  EXPECT_EQ(error_of([&] { CreateDBFolder(0, {.name = "\xff"}); }), 10204);
  // D holds nothing but the library, so the clash is with the library's name: folders and
  // libraries in one place share their names.
  EXPECT_EQ(error_of([&] { UpdateDBFolder(c_, d_, {.name = "Orders"}); }), 13701);
  EXPECT_EQ(error_of([&] { UpdateDBFolder(a_, GetRootFolder().GetOID(), {.name = "D"}); }), 13701);
  // A folder that keeps its own name and place does not clash with itself.
  EXPECT_EQ(error_of([&] { UpdateDBFolder(b_, a_, {.name = "B", .memo = "kept"}); }), 0);
  // B holds a folder and D a library, and either is enough to refuse the deletion.
  EXPECT_EQ(error_of([&] { DeleteDBFolder(b_); }), 10103);
  EXPECT_EQ(error_of([&] { DeleteDBFolder(d_); }), 10103);

  Edit([&] {
    // A library marked as deleted no longer keeps its folder from being deleted, and afterwards it
    // has no folder at all.
    MarkLibraryDeleted(library);
    DeleteDBFolder(d_);
  });
  EXPECT_EQ(site_.Get("boss", ListTree), " A");
  EXPECT_EQ(Edit([&] { return GetLibraryFolder(library); }), nullptr);
}

TEST_F(LibraryFolders, AWalkOverLibrariesSkipsAllBelowAnUnreadableFolder) {
  const Numbers libraries = Edit([&] {
    // Only taro is entered in B's access list. C has none of its own, yet hanako misses the
    // library in it because the walk does not go below B.
    GetOrCreateDBAccess(GetFolder(b_)).SetValueAt(taro_, HDBRights::kRead);
    return Numbers{FileLibrary(a_), FileLibrary(c_), FileLibrary(d_)};
  });
  const auto walk = [] {
    Numbers ids;
    HDBLibraryIterator& all = NewLibraryIterator(GetRootFolder());
    while (all.HasNext()) ids.push_back(all.Next()->GetOID());
    // Going past the end raises an error, so HasNext has to be asked before each Next.
    EXPECT_EQ(ErrorOf([&] { all.Next(); }), 501);
    return ids;
  };
  EXPECT_EQ(site_.Get("taro", walk), libraries);
  EXPECT_THAT(site_.Get("hanako", walk), ElementsAre(libraries[0], libraries[2]));
}

}  // namespace
