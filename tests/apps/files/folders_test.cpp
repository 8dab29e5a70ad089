/*
 * Tests the folder tree of the cabinet: deep chains, loops, refused changes, logs, group and
 * hidden folders, sorting and the option list of a page. The tests build their tree through
 * requests by taro, then check it from inside a request with the cabinet functions, from outside
 * through a Phone, or both. MakeChain supplies the nested folders, whose ids run from the top
 * down, so chain.front() is the ancestor of the others.
 */
#include "apps/files/file_list.h"
#include "apps/files/sizes.h"
#include "apps/files/subscriptions.h"
#include "apps/files/trash.h"
#include "apps/files/unreached/folder_deletion.h"
#include "apps/users/user_logic.h"
#include "file_site.h"
#include "support/phone.h"

namespace {

class SharedFolders : public FileSite {
 protected:
  // Folders one below the other, the top one first.
  std::vector<uint32_t> MakeChain(int32_t length, uint32_t parent = 0) const {
    // The whole chain is made in one request. Assigning to parent inside push_back makes each new
    // folder the parent of the next, so a length of 3 gives f0 > f1 > f2.
    return site.Post("taro", [&] {
      std::vector<uint32_t> chain;
      for (int32_t i = 0; i < length; ++i) {
        chain.push_back(parent = CabinetAddFolder(HString::Formatted("f%d", i), "", parent));
      }
      return chain;
    });
  }
  static uint32_t GetParentId(uint32_t id) { return CabinetGetFolder(id).GetParent()->GetOID(); }
  // Joins the commands of the log in the order of the walk, each followed by a blank, so expected
  // strings end in a blank too.
  static HString ListLog(HObject& owner) {
    HString commands;
    for (HListWalk log(AsCollection(owner.GetObject("Logs"))); HObject* entry = log.Next();) {
      commands += entry->GetProperty("Command").GetString() + " ";
    }
    return commands;
  }
};

TEST_F(SharedFolders, AFolderSixtyLevelsDownKeepsItsRightsAndItsSize) {
  const std::vector<uint32_t> chain = MakeChain(60);
  const uint32_t file = MakeFile(chain.back(), "deep.txt");
  site.Post("taro", [&] {
    CabinetStoreFolderAccess(chain.front(), Rights({{taro, kManages}}));
    // The only file holds the four bytes of "text", so the size has to come up through all 60
    // levels.
    EXPECT_EQ(CabinetGetFolderTreeSize(CabinetGetRootFolder()), 4u);
    CabinetSubscribeFolderById(chain.front(), {.recursive = true});
    // A recursive subscription reaches 52 folders, indexes 0 to 51, and stops there although the
    // chain goes on to index 59.
    EXPECT_TRUE(CabinetIsFolderSubscriber(&CabinetGetFolder(chain[51]), taro));
    EXPECT_FALSE(CabinetIsFolderSubscriber(&CabinetGetFolder(chain[52]), taro));
  });
  EXPECT_FALSE(site.Get("jiro", [&] { return CabinetMayReadFile(file); }));

  Phone phone(site);
  phone.LogIn("taro");
  EXPECT_TRUE(phone.Get("p=files/folder&FID=" + std::to_string(chain.back())).Shows("deep.txt"));
  EXPECT_EQ(phone.Get("p=files/search&Text=f").error, 0);
  EXPECT_EQ(phone.Get("p=files/move&ID=" + std::to_string(file)).error, 0);
}

TEST_F(SharedFolders, EveryWalkEndsInALoopAndTheRepairLeavesATree) {
  for (const int32_t loop_length : {1, 3}) {
    const std::vector<uint32_t> chain = MakeChain(5);
    const uint32_t file = MakeFile(chain.back(), "below the loop");
    site.Post("taro", [&] {
      EXPECT_FALSE(CabinetHasFolderCycle());
      HSharedFolder& top = CabinetGetFolder(chain.front());
      // Closes the loop. With a length of 1 the folder f0 becomes its own parent; with 3 it hangs
      // below f2, giving f0 > f1 > f2 > f0, while f3 and f4 hang below the loop.
      top.SetParent(CabinetGetFolder(chain[loop_length - 1]));
      EXPECT_TRUE(CabinetHasFolderCycle());
      EXPECT_TRUE(CabinetIsInSubtree(chain.back(), top));
      // The walk upwards names each folder once and stops when it comes round, so the path reads
      // as it did before the loop.
      EXPECT_EQ(CabinetGetFolder(chain.back()).GetPath(), "f0 > f1 > f2 > f3 > f4");
      EXPECT_EQ(CabinetGetFolderTreeSize(top), 4u);
      int32_t count = 0;
      for (HListWalk walk(&top); walk.Next();) ++count;
      // Four matches f1 to f4: the top folder is not met again as its own descendant.
      EXPECT_EQ(count, 4);
      CabinetSubscribeFolder(top, {.recursive = true});
    });

    Phone phone(site);
    phone.LogIn("taro");
    // The page of a folder below the loop reports an error, while the page of a file in that same
    // folder still opens.
    EXPECT_EQ(phone.Get("p=files/folder&FID=" + std::to_string(chain.back())).error, 14923);
    EXPECT_EQ(phone.Get("p=files/file&ID=" + std::to_string(file)).error, 0);

    site.Post("taro", [&] {
      // Deleting recursively has to come to an end in the loop as well. The folders are still
      // there afterwards, as the check of the whole chain below shows.
      CabinetDeleteFolder(chain.front(), {.recursive = true});
      // A target that hangs in the loop itself cannot open it.
      CabinetRepairFolderTree(chain.back());
      EXPECT_FALSE(CabinetHasFolderCycle());
      // No folder may be lost by the repair. The next round also relies on it, since it starts by
      // expecting a tree without a loop.
      for (const uint32_t id : chain) EXPECT_TRUE(CabinetIsInSubtree(id, CabinetGetRootFolder()));
    });
  }
}

TEST_F(SharedFolders, WhatIsRefusedChangesNothing) {
  const std::vector<uint32_t> chain = MakeChain(3);
  site.Post("taro", [&] {
    const uint32_t group_root = CabinetGetGroupRootFolder(sales).GetOID();
    // Moving f0 into its own descendant f2, or into itself, would close a loop, so both return
    // false.
    EXPECT_FALSE(CabinetMoveFolder(chain[0], chain[2]));
    EXPECT_FALSE(CabinetMoveFolder(chain[0], chain[0]));
    EXPECT_FALSE(CabinetMoveFolder(group_root, chain[0]));
    // The new name must be dropped together with the impossible parent; the path checked below
    // would otherwise start with "other".
    EXPECT_FALSE(CabinetModifyFolder(chain[0], "other", "", chain[2]));
    EXPECT_FALSE(CabinetRenameFolder(0, "root"));
    EXPECT_FALSE(CabinetDeleteEmptyFolder(0));
    // f1 still holds f2 and so is not empty.
    EXPECT_FALSE(CabinetDeleteEmptyFolder(chain[1]));
    // An ordinary folder cannot be deleted as a hidden one, even when it is empty.
    EXPECT_FALSE(CabinetDeleteHiddenFolder(chain[2]));
    EXPECT_EQ(CabinetGetFolder(chain[2]).GetPath(), "f0 > f1 > f2");
  });
  // Adding has no folder to return when it is refused, so it ends the request with an error: one
  // for a blank name, another for an unknown parent.
  EXPECT_EQ(ErrorFor("taro", [] { CabinetAddFolder(" ", "", 0); }), 10204);
  EXPECT_EQ(ErrorFor("taro", [] { CabinetAddFolder("a", "", 9999); }), 501);

  Phone phone(site);
  phone.LogIn("taro");
  const std::string top = "&FID=" + std::to_string(chain[0]);
  EXPECT_TRUE(phone.Post("p=files/move&Move=1&PID=" + std::to_string(chain[2]) + top)
                  .Shows("移動できません"));
  EXPECT_TRUE(phone.Post("p=files/delete&Delete=1" + top).Shows("空ではない"));
}

TEST_F(SharedFolders, ChangesAreLoggedAndZeroMeansTheRootExceptForAChangedFolder) {
  const std::vector<uint32_t> chain = MakeChain(2);
  const uint32_t file = MakeFile(chain[1], "a.txt");
  site.Post("taro", [&] {
    HSharedFolder& folder = CabinetGetFolder(chain[1]);
    // As a parent, 0 leaves a changed folder where it is, here below f0. A new memo under the same
    // name adds no log entry, so only the creation and the later renaming are listed.
    CabinetModifyFolder(chain[1], "f1", "memo", 0);
    CabinetRenameFolder(chain[1], "renamed");
    EXPECT_EQ(folder.GetPath(), "f0 > renamed");
    EXPECT_EQ(folder.GetProperty("Memo"), HValue("memo"));
    EXPECT_EQ(ListLog(folder), "Create Rename ");
    // For a move, in contrast, 0 is the root.
    CabinetMoveFolder(chain[1], 0);
    EXPECT_EQ(GetParentId(chain[1]), CabinetGetRootFolder().GetOID());

    CabinetModifyFile(file, {.comment = ""}, chain[1]);
    CabinetModifyFile(file, {.comment = "checked"}, chain[1]);
    // For a file, 0 is the root here too, so this call both renames the file and takes it out of
    // the folder. The log gets one entry for it, Rename.
    CabinetModifyFile(file, {.subject = "Title"}, 0);
    EXPECT_EQ(ListLog(CabinetGetFile(file)), "Create Text Rename ");
    HString name;
    EXPECT_TRUE(CabinetGetFileFolderName(file, name));
    EXPECT_EQ(name, "（ルートフォルダ）");

    // A file in the trash does not keep its folder from counting as empty.
    CabinetRemoveFile(AddFile(chain[1], "trashed"));
    EXPECT_TRUE(CabinetDeleteEmptyFolder(chain[1]));
  });
}

TEST_F(SharedFolders, ADeletedGroupsFolderStaysWhileItHoldsSomething) {
  const uint32_t folder = site.Post("taro", [&] {
    AddArguments({{"GID", sales}, {"Name", "Offers"}});
    return CallCommand("File", "AddFolder").GetDWord();
  });
  site.Post("taro", [&] {
    EXPECT_EQ(CabinetGetFolder(folder).GetPath(), "Sales > Offers");
    // The folder of the group is the top level of what lies in it, not the root of the cabinet.
    EXPECT_EQ(CabinetGetFolder(folder).GetTopLevel(), &CabinetGetGroupRootFolder(sales));
    UserLogic::DeleteGroup(sales);
  });
  Phone phone(site);
  phone.LogIn("taro");
  EXPECT_TRUE(phone.Get("p=files/index").Shows("(Sales)"));
  // Offers was the last thing that the deleted group's folder held, so the index stops showing
  // that folder.
  site.Post("taro", [&] { CabinetDeleteEmptyFolder(folder); });
  EXPECT_FALSE(phone.Get("p=files/index").Shows("(Sales)"));
}

TEST_F(SharedFolders, HiddenFoldersAreFoundAgainByNameAndKey) {
  const uint32_t box = site.Post("taro", [] {
    EXPECT_EQ(CabinetFindHiddenFolder("Forum", 7), nullptr);
    return CabinetGetHiddenFolder("Forum", 7).GetOID();
  });
  site.Post("taro", [&] {
    // Finds the box made by the earlier request, since case does not matter in the name. The path
    // keeps the spelling of the first call.
    HSharedFolder& folder = CabinetGetHiddenFolder("forum", 7);
    EXPECT_EQ(folder.GetOID(), box);
    EXPECT_EQ(folder.GetPath(), "Forum > 7");
    // Reading is denied even to taro, in whose request the folder was made.
    EXPECT_TRUE(folder.IsHidden() && folder.IsDenied(kReads));
    EXPECT_TRUE(CabinetDeleteHiddenFolder(box));
    EXPECT_EQ(CabinetFindHiddenFolder("Forum", 7), nullptr);
  });
}

TEST_F(SharedFolders, FilesAreSortedByEachKeyAndEqualOnesByTheirIds) {
  // The three files differ so that each key gives a telling order: b has 2 bytes, d has 1 byte and
  // the subject "a", and C has 2 bytes again.
  const uint32_t first = MakeFile(0, "b", "22");
  site.PassTime(1);
  site.Post("jiro", [] { CabinetAddUploadedFile({.subject = "a"}, Upload("d", "1"), 0); });
  MakeFile(0, "C", "22");
  site.PassTime(1);
  // Changes no name, but makes hanako the last to touch b and gives it the latest time. Sorting by
  // user therefore runs hanako, jiro, taro, which is b, d, C.
  site.Post("hanako", [&] { CabinetRenameFile(first, "", ""); });

  // Each string lists the file names in ascending order, with case ignored. By size, d comes first
  // with 1 byte, then b before C by their ids. An unknown key gives the same order as Subject.
  const std::pair<const char*, std::string> kOrders[] = {
      {"Subject", "dbC"},   {"filename", "bCd"}, {"User", "bdC"},
      {"TimeStamp", "dCb"}, {"Size", "dbC"},     {"other", "dbC"},
  };
  site.Get("taro", [&] {
    HFileList& files = CabinetGetRootFolder().GetFiles();
    for (const bool reverse : {false, true}) {
      // Each entry is copied, because the reverse round turns the expected string round in place.
      // Equal files are reversed as well, so Size then gives C, b, d.
      for (auto [key, expected] : kOrders) {
        files.SetProperty("Sort", key);
        files.SetProperty("Reverse", reverse);
        HString names;
        for (HIterator* walk = files.GetIterator(); walk->HasNext();) {
          names += walk->Next()->GetProperty("FileName").GetString();
        }
        if (reverse) std::ranges::reverse(expected);
        EXPECT_EQ(names, expected) << key;
      }
    }
  });
}

TEST_F(SharedFolders, AFileOfThreeGigabytesIsTheLargest) {
  const uint32_t large = MakeFile(0, "a");
  MakeFile(0, "b");
  site.Get("taro", [&] {
    // The value is above 2147483647, the largest signed 32-bit number; compared as signed it would
    // be negative and sort as the smallest.
    CabinetGetFile(large).SetPropertyDWord("Size", 3'000'000'000);
    HFileList& files = CabinetGetRootFolder().GetFiles();
    files.SetProperty("Sort", "Size");
    files.SetProperty("Reverse", true);
    HObject& first = *files.GetIterator()->Next();
    EXPECT_EQ(first.GetOID(), large);
    // 3000000000 / 1024 is 2929687.5, which is rounded up.
    EXPECT_EQ(CallCommand("File", "GetSizeKB", {first.GetProperty("Size")}), HValue(2929688));
  });
}

TEST_F(SharedFolders, TheWayDownIsWrittenAsEscapedOptions) {
  const uint32_t top = MakeFolder("<b>&");
  const uint32_t below = MakeFolder("below", top);
  site.Post("taro", [&] { CabinetSubscribeFolderById(top, {}); });
  site.WritePage("options",
                 "% Command.ContentType()\n% Command.File.EnumParentFolders(Cabinet.Folders[FID])");
  Phone phone(site);
  phone.LogIn("taro");
  // The root gets no option. Each level adds one blank, the asterisk marks the folder that taro
  // subscribed to, and the folder asked for is selected.
  EXPECT_EQ(phone.Get("p=options&FID=" + std::to_string(below)).page,
            HString::Formatted("<option value=%lu>&nbsp;&lt;b&gt;&amp;*\n"
                               "<option value=%lu selected>&nbsp;&nbsp;below\n",
                               top, below));

  uint32_t deepest = below;
  for (int level = 3; level <= 15; ++level) deepest = MakeFolder("deeper", deepest);
  const std::string page = phone.Get("p=options&FID=" + std::to_string(deepest)).page;
  // The indentation stops at ten blanks although the folder is on level 15. Since the match begins
  // at the end of the tag, an eleventh blank would fail it.
  const std::string blanks = "&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;";
  EXPECT_TRUE(page.ends_with(" selected>" + blanks + "deeper\n")) << page;
}

}  // namespace
