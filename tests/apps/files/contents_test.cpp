/*
 * Checks the file store against a plain model under random steps, then locks, version logs, killed
 * requests, the trash and folder deletion in fixed scenarios. In the random test a step predicts
 * the error from the model, runs the real operation in one request, and changes the model only
 * when that request has committed. Compare then holds records, sizes and the contents on disk
 * against the model. The fixed tests judge by error numbers, log properties and the files under
 * xn5/file/Cabinet. Two of them kill a running request with RunAndKill and look at what later
 * requests find.
 */
#include <algorithm>
#include <map>

#include "apps/files/errors.h"
#include "apps/files/logs.h"
#include "apps/files/sizes.h"
#include "apps/files/trash.h"
#include "apps/files/unreached/folder_deletion.h"
#include "apps/files/versions.h"
#include "file_site.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/text/charset.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "support/phone.h"
#include "support/processes.h"
#include "support/random_steps.h"

namespace {

constexpr int32_t kDay = 86400;
// Thrown by the test itself. It must differ from the errors that the steps expect, or a cut-off
// request would look like a refused one.
constexpr int32_t kCutOff = 99;

// What the store should hold, said in the plainest way.
struct Version {
  // The object id of the version's entry. Once a version is kept, its content lies on disk under
  // this number, while the current content lies under the file's own id.
  uint32_t entry;
  std::string file_name;
  std::string bytes;
};
struct File {
  // Stays set when the file is removed, as Restore brings it back to this folder.
  uint32_t folder;
  Version current;
  std::vector<Version> kept{};  // the oldest first
  // Shown instead of the file name; while it is empty, the file name shows.
  std::string subject{};
  // The largest number of old versions that an update leaves in kept.
  int32_t backs = 0;
  bool is_locked = false;
  // The time of the removal, or 0 while the file is live.
  int32_t removed_at = 0;

  std::string GetName() const { return subject.empty() ? current.file_name : subject; }
  // Kept versions count too: a current content of 3 bytes with kept ones of 5 and 4 makes 12.
  uint64_t GetSize() const {
    uint64_t size = current.bytes.size();
    for (const Version& version : kept) size += version.bytes.size();
    return size;
  }
};

class RandomFiles : public FileSite {
 protected:
  RandomFiles() {
    SetSwitch("UseLock", 1);
    SetSwitch("UseBack", 1);
    // Matches the two days that Purge allows a file in the trash.
    SetSwitch("Dusts", 2);
    // The root stands under parent 0, which no other folder has; DeleteTree knows it by that.
    parents[site.Post("taro", [] { return CabinetGetRootFolder().GetOID(); })] = 0;
  }

  // One request, which now and then fails when all its work is done. True when it has committed.
  bool Try(int32_t error, const std::function<void()>& work) {
    // Only a step that should succeed is cut off, about one in six. The throw comes after the
    // work, so the store has all of it to undo, and the false returned keeps the caller from
    // touching the model.
    const bool is_cut_off = error == 0 && chance.OneIn(6);
    const int32_t result = ErrorFor("taro", [&] {
      work();
      if (is_cut_off) throw HServerException(kCutOff);
    });
    EXPECT_EQ(result, is_cut_off ? kCutOff : error);
    return result == 0;
  }
  // The same for a file, which must be live.
  bool TryOn(const File& file, int32_t error, const std::function<void()>& work) {
    // A removed file overrides whatever other error the step had worked out.
    return Try(file.removed_at ? kErrorObjectMissing : error, work);
  }

  // Gives the error to expect if a file takes this name in this folder. Live files of one folder
  // must differ in name; those in the trash do not count. The except id lets a file keep its own
  // name, and 0 leaves nobody out.
  int32_t CheckName(const std::string& name, uint32_t folder, uint32_t except) const {
    const bool is_taken = std::ranges::any_of(files, [&](const auto& other) {
      const auto& [id, file] = other;
      return id != except && !file.removed_at && file.folder == folder && file.GetName() == name;
    });
    return is_taken ? cabinet::kErrorNameTaken : 0;
  }
  // Five names for all files, so that clashes are frequent.
  std::string PickName() { return "name" + std::to_string(chance.Below(5)); }
  Version NewVersion() {
    // The running number at the front makes each content unique, so Compare notices when two are
    // swapped. The entry stays 0 until the store has given one.
    return {0, PickName(), std::to_string(++contents) + std::string(chance.Below(40), '\xff')};
  }
  static uint32_t GetCurrentEntry(uint32_t id) {
    return cabinet::FindCurrentVersion(CabinetGetFile(id))->GetOID();
  }

  void AddFolder() {
    const uint32_t parent = chance.Pick(parents).first;
    uint32_t id = 0;
    // A cut-off request has set the id as well, so the folder enters the model only on success.
    if (Try(0, [&] { id = CabinetAddFolder("folder", "", parent); })) parents[id] = parent;
  }

  void Add() {
    File file{.folder = chance.Pick(parents).first, .current = NewVersion()};
    // Taken over by the store even while versions are switched off, unlike a later change in
    // Modify.
    file.backs = chance.Below(4);
    uint32_t id = 0;
    const bool is_done = Try(CheckName(file.GetName(), file.folder, 0), [&] {
      id = CabinetAddUploadedFile({.backs = file.backs},
                                  Upload(file.current.file_name, file.current.bytes), file.folder);
      file.current.entry = GetCurrentEntry(id);
    });
    if (is_done) files.emplace(id, file);
  }

  void Update(uint32_t id, File& file) {
    Version next = NewVersion();
    // An unlocked file is updated without a lock in about one of eight cases, to meet the refusal.
    // Otherwise the lock is taken in the same request, so a failure takes it back and is_locked
    // stays right.
    const bool takes_lock = !file.is_locked && !chance.OneIn(8);
    // A file with a subject keeps its shown name whatever is uploaded, so no clash can arise.
    int32_t error = file.subject.empty() ? CheckName(next.file_name, file.folder, id) : 0;
    // Replaces a name clash found above, since the lacking lock is reported first.
    if (!file.is_locked && !takes_lock) error = cabinet::kErrorNotLocked;
    const bool is_done = TryOn(file, error, [&] {
      if (takes_lock) CabinetLockFile(id);
      CabinetUpdateFile(id, "", "", Upload(next.file_name, next.bytes));
      next.entry = GetCurrentEntry(id);
    });
    if (!is_done) return;
    // With backs at 2 and v1 and v2 kept, replacing v3 gives v1, v2, v3 and then drops v1. With
    // backs at 0 the replaced version goes at once. While versions are switched off, the kept ones
    // stay untouched.
    if (keeps_versions) file.kept.push_back(file.current);
    while (keeps_versions && std::ssize(file.kept) > file.backs) file.kept.erase(file.kept.begin());
    file.current = next;
    file.is_locked = false;
  }

  void RollBack(uint32_t id, File& file) {
    if (file.kept.empty()) {
      // With nothing kept, the current entry is named instead, and it does not count as a version
      // to return to.
      TryOn(file, cabinet::kErrorVersionNotKept,
            [&] { CabinetRollbackFile(id, file.current.entry, ""); });
      return;
    }
    const auto source = file.kept.begin() + chance.Below(file.kept.size());
    // A copy, because the content comes back under a new entry, which is read inside the request.
    Version next = *source;
    const int32_t error = file.subject.empty() ? CheckName(next.file_name, file.folder, id) : 0;
    const bool is_done = TryOn(file, error, [&] {
      CabinetRollbackFile(id, source->entry, "");
      next.entry = GetCurrentEntry(id);
    });
    if (!is_done) return;
    // The erase must come before the push, which may reallocate and leave source dangling. With v1
    // and v2 kept and v3 current, a return to v1 leaves v2 and v3. The number kept does not
    // change, so nothing is trimmed, and this holds with versions switched off too.
    file.kept.erase(source);
    file.kept.push_back(std::exchange(file.current, next));
    file.is_locked = false;
  }

  void Modify(uint32_t id, File& file) {
    // All changes go to a copy that replaces the file after the commit. Way 0 renames, way 1
    // moves, and way 2 does both and sets backs. No lock error is expected, as a lock does not
    // stop these.
    File next = file;
    next.subject = chance.OneIn(2) ? PickName() : "";
    const int32_t backs = chance.Below(4);
    const int32_t way = chance.Below(3);
    if (way != 0) next.folder = chance.Pick(parents).first;
    if (way == 1) next.subject = file.subject;
    // The call passes backs in any case, but the store ignores it while versions are off. A
    // smaller number does not trim the kept versions here; the next update does.
    if (way == 2 && keeps_versions) next.backs = backs;
    const bool is_done = TryOn(file, CheckName(next.GetName(), next.folder, id), [&] {
      if (way == 0) CabinetRenameFile(id, next.subject, "");
      if (way == 1) CabinetMoveFile(id, next.folder);
      if (way == 2) CabinetModifyFile(id, {.subject = next.subject, .backs = backs}, next.folder);
    });
    if (is_done) file = next;
  }

  void SwitchLock(uint32_t id, File& file) {
    // CabinetLockFile returns a value and needs the cast, as both sides of the conditional must be
    // void.
    const auto work = [&] { file.is_locked ? CabinetUnlockFile(id) : void(CabinetLockFile(id)); };
    if (TryOn(file, 0, work)) file.is_locked = !file.is_locked;
  }

  void Remove(uint32_t id, File& file) {
    if (!TryOn(file, file.is_locked ? cabinet::kErrorLocked : 0, [&] { CabinetRemoveFile(id); })) {
      return;
    }
    // A removal is what empties the trash; the passing of days alone does not. Erasing other
    // entries of the map leaves the reference to this file valid.
    Purge();
    file.removed_at = site.GetTimeStamp();
    // Added at the end, so the trash stays in order of removal.
    trash.push_back(id);
  }

  void Restore(uint32_t id, File& file) {
    // A live file cannot be restored, nor can one whose folder is gone; both give the same error.
    // Hence Try and not TryOn, which expects a live file.
    const bool can_return = file.removed_at && parents.contains(file.folder);
    const int32_t error =
        can_return ? CheckName(file.GetName(), file.folder, id) : kErrorObjectMissing;
    if (!Try(error, [&] { CabinetRestoreFile(file.folder, id, ""); })) return;
    file.removed_at = 0;
    std::erase(trash, id);
  }

  // Drops files from the oldest on and stops at the first that is recent and still has its folder,
  // so a later one without a folder waits behind it. A file removed exactly two days ago is still
  // recent; one second more and it goes.
  void Purge() {
    while (!trash.empty()) {
      const File& file = files.at(trash.front());
      const bool is_recent = file.removed_at >= site.GetTimeStamp() - 2 * kDay;
      if (is_recent && parents.contains(file.folder)) return;
      files.erase(trash.front());
      trash.erase(trash.begin());
    }
  }

  void DeleteTree() {
    const auto [top, parent] = chance.Pick(parents);
    const auto work = [top = top] {
      EXPECT_FALSE(CabinetDeleteFolder(top, {.recursive = true, .remove_folders = true}));
    };
    // The root can be chosen too, and must then be refused.
    if (!Try(parent == 0 ? cabinet::kErrorCannotEmptyFolder : 0, work)) return;
    // Must run before the folders leave parents. Otherwise trashed files of this tree would count
    // as homeless now, while the store lets them go at a later purge.
    Purge();
    std::set<uint32_t> tree{top};
    // A folder is younger than its parent.
    for (const auto& [id, above] : parents) {
      // The map goes through the ids upwards, so one pass is enough: with 3 under the top folder
      // 2, and 5 under 3, folder 3 is in the tree before 5 is looked at.
      if (tree.contains(above)) tree.insert(id);
    }
    // Live files of the tree vanish without passing through the trash. Those already in it stay,
    // but can no longer be restored.
    std::erase_if(files,
                  [&](auto& f) { return !f.second.removed_at && tree.contains(f.second.folder); });
    // The top folder itself stays; only those below it go.
    tree.erase(top);
    for (const uint32_t id : tree) parents.erase(id);
  }

  void Compare() const {
    std::map<std::string, std::string> expected, stored;
    std::map<uint32_t, uint64_t> sizes;  // the trash's under 0
    for (const auto& [id, file] : files) {
      expected[std::to_string(id)] = file.current.bytes;
      for (const Version& kept : file.kept) expected[std::to_string(kept.entry)] = kept.bytes;
      // No folder has the id 0, so the trash can use it. A folder's sum covers its own files and
      // not those of its subfolders.
      sizes[file.removed_at ? 0 : file.folder] += file.GetSize();
    }
    for (const std::string& name : site.ListFiles("xn5/file/Cabinet")) {
      stored[name] = site.Read("xn5/file/Cabinet/" + name);
    }
    // Comparing whole maps finds a content that was lost, one left over and one under the wrong
    // number alike.
    EXPECT_EQ(stored, expected);

    site.Get("taro", [&] {
      EXPECT_EQ(CabinetGetFiles().GetCount(), std::ssize(files));
      EXPECT_EQ(CabinetGetFolders().GetCount(), std::ssize(parents));
      EXPECT_EQ(CabinetGetTrashSize(), sizes[0]);
      for (const auto& [id, parent] : parents) {
        EXPECT_EQ(CabinetGetFolderFileSize(CabinetGetFolder(id)), sizes[id]) << id;
      }
      for (const auto& [id, file] : files) {
        // A file in the trash belongs to no folder, so none is found for it.
        HSharedFolder* folder = cabinet::FindFolderOf(CabinetGetFile(id));
        EXPECT_EQ(folder ? folder->GetOID() : 0, file.removed_at ? 0 : file.folder);
        EXPECT_EQ(cabinet::GetDisplayName(CabinetGetFile(id)), file.GetName());
      }
    });
  }

  // The file is picked when the step runs, not when the list of steps is built. While there are no
  // files the step does nothing.
  std::function<void()> OnAnyFile(void (RandomFiles::*step)(uint32_t, File&)) {
    return [this, step] {
      if (files.empty()) return;
      auto& [id, file] = chance.Pick(files);
      (this->*step)(id, file);
    };
  }

  // The switch of versions assigns keeps_versions inside the call, so model and store get the same
  // value. The day that passes moves just the clock and leaves the trash alone.
  void Run(int32_t count) {
    chance.TakeSteps(
        count,
        {{"add a folder", 2, [&] { AddFolder(); }},
         {"add", 6, [&] { Add(); }},
         {"update", 14, OnAnyFile(&RandomFiles::Update)},
         {"roll back", 7, OnAnyFile(&RandomFiles::RollBack)},
         {"modify", 6, OnAnyFile(&RandomFiles::Modify)},
         {"lock", 2, OnAnyFile(&RandomFiles::SwitchLock)},
         {"remove", 6, OnAnyFile(&RandomFiles::Remove)},
         {"restore", 6, OnAnyFile(&RandomFiles::Restore)},
         {"delete a tree", 1, [&] { DeleteTree(); }},
         {"switch versions", 1, [&] { SetSwitch("UseBack", keeps_versions = !chance.OneIn(3)); }},
         {"a day passes", 2, [&] { site.PassTime(kDay); }}},
        [&] { Compare(); });
  }

  Chance chance;
  // From each folder's id to that of its parent.
  std::map<uint32_t, uint32_t> parents;
  std::map<uint32_t, File> files;
  // The ids of removed files, the oldest removal first, as Purge expects.
  std::vector<uint32_t> trash;
  // Mirrors the UseBack switch and must start as the constructor sets it.
  bool keeps_versions = true;
  int32_t contents = 0;
};

TEST_F(RandomFiles, TheDiskHoldsExactlyThePresentAndKeptContentsAndSizesEqualARecount) {
  Run(1000);
  site.Post("taro", [] {
    // Spoils two totals, so the comparison below passes only if the recount really replaces them.
    CabinetSetFolderFileSize(CabinetGetRootFolder(), 12345);
    CabinetSetTrashSize(12345);
    CabinetRecountAllSizes();
  });
  Compare();
}

using Versions = FileSite;

TEST_F(Versions, LocksCountInVisibleFoldersWhileTheirHolderExists) {
  const uint32_t file = MakeFile(0, "plan.txt");
  const auto update = [](uint32_t id) { CabinetUpdateFile(id, "", "", Upload("plan.txt", "new")); };
  EXPECT_FALSE(site.Post("taro", [&] { return CabinetLockFile(file); }));
  SetSwitch("UseLock", 1);
  EXPECT_TRUE(site.Post("taro", [&] { return CabinetLockFile(file); }));
  // A second lock is refused even to the holder himself.
  EXPECT_EQ(ErrorFor("taro", [&] { CabinetLockFile(file); }), 14902);
  EXPECT_EQ(ErrorFor("jiro", [&] { update(file); }), 14902);
  // The lock is checked before the version: jiro is stopped by it, while taro gets as far as error
  // 501 for an entry that is not a version.
  EXPECT_EQ(ErrorFor("jiro", [&] { CabinetRollbackFile(file, 1, ""); }), 14902);
  EXPECT_EQ(ErrorFor("taro", [&] { CabinetRollbackFile(file, 1, ""); }), 501);

  // Gives the lock to an id that no user has. It then counts for nothing, and jiro can take it.
  site.Post("taro", [&] { CabinetGetFile(file).SetPropertyLong(cabinet::kEditor, 9999); });
  EXPECT_TRUE(site.Post("jiro", [&] { return CabinetLockFile(file); }));

  site.Post("taro", [&] {
    const uint32_t hidden = CabinetGetHiddenFolder("Message").GetOID();
    // Jiro still holds the lock, yet taro's update goes through, because locks do not count in a
    // hidden folder.
    CabinetMoveFile(file, hidden, CabinetAccessCheck::kSkip);
    CabinetStoreFileAccess(file, Rights({{taro, kManages}}));
    update(file);
  });
  EXPECT_EQ(ReadContent(file), "new");
  site.Post("", [&] {
    // Files of a hidden folder are deleted at once: no record, no bytes in the trash and nothing
    // on disk.
    CabinetRemoveFolderFiles(CabinetGetHiddenFolder("Message").GetOID());
    EXPECT_EQ(CabinetFindFile(file), nullptr);
    EXPECT_EQ(CabinetGetTrashSize(), 0u);
  });
  EXPECT_EQ(site.ListFiles("xn5/file/Cabinet").size(), 0u);
}

TEST_F(Versions, TheLogsTellWhatCameBack) {
  SetSwitch("UseBack", 1);
  const uint32_t folder = MakeFolder("Plans");
  const int32_t start = site.GetTimeStamp();
  const uint32_t file = site.Post("taro", [&] {
    return CabinetAddUploadedFile({.group = "Sales", .backs = 2}, Upload("a.txt", "one"), folder);
  });
  site.PassTime(60);
  site.Post("jiro", [&] {
    // Fetched before the update, after which another version is the current one.
    HObject& first = *cabinet::FindCurrentVersion(CabinetGetFile(file));
    CabinetUpdateFile(file, "", "", Upload("b.txt", "three"));
    // Goes back to the first version and passes "Other", but the new entry keeps the group Sales.
    // BID and BTime name the entry brought back and its time, and RID on that entry points to the
    // rollback.
    CabinetRollbackFile(file, first.GetOID(), "Other");
    HObject& rollback = *cabinet::FindCurrentVersion(CabinetGetFile(file));
    EXPECT_EQ(rollback.GetProperty("BID"), HValue(first.GetOID()));
    EXPECT_EQ(rollback.GetProperty("BTime"), HValue::TimeStamp(start));
    EXPECT_EQ(rollback.GetProperty("Group"), HValue("Sales"));
    EXPECT_EQ(first.GetProperty("RID"), HValue(rollback.GetOID()));
    CabinetRemoveFile(file, {.comment = "obsolete"});
  });
  // The content of a removed file can still be read while it is in the trash.
  EXPECT_EQ(ReadContent(file), "one");
  // The file was removed from Plans, so the root is refused as the place to return to.
  EXPECT_EQ(ErrorFor("taro", [&] { CabinetRestoreFile(0, file, ""); }), 501);

  site.PassTime(60);
  site.Post("taro", [&] {
    HCollection& log = *AsCollection(CabinetGetFolder(folder).GetObject("Logs"));
    // Must be taken before the restoring, which adds a new last entry to the log.
    HObject& removal = *log.GetTail();
    CabinetRestoreFile(folder, file, "");
    EXPECT_EQ(removal.GetProperty("Data"), HValue("obsolete"));
    EXPECT_EQ(removal.GetProperty("FileName"), HValue("a.txt"));
    // The removal entry gets the time of the return, 60 + 60 seconds after the start. The new
    // entry points back to the removal at start + 60.
    EXPECT_EQ(removal.GetProperty("RTime"), HValue::TimeStamp(start + 120));
    EXPECT_EQ(log.GetTail()->GetProperty("BTime"), HValue::TimeStamp(start + 60));
  });
}

TEST_F(Versions, KeepTheirContentsWhenTheReplacementBeforeWasKilled) {
  SetSwitch("UseBack", 1);
  const uint32_t file =
      site.Post("taro", [] { return CabinetAddUploadedFile({.backs = 5}, Upload("a", "one"), 0); });
  const auto replace = [&](const char* bytes) {
    site.Post("taro", [&] { CabinetUpdateFile(file, "", "", Upload("a", bytes)); });
  };
  // The request is killed with its file steps still to do, after which the next replacement runs
  // as usual.
  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeFileSteps, 1, [&] { replace("two"); }));
  replace("three");
  EXPECT_EQ(ReadContent(file), "three");
  std::set<std::string> contents;
  for (const std::string& name : site.ListFiles("xn5/file/Cabinet")) {
    contents.insert(site.Read("xn5/file/Cabinet/" + name));
  }
  // "two" is expected too: the replacement that was cut short still counts as a version, and the
  // next one must not write over its content.
  EXPECT_EQ(contents, (std::set<std::string>{"one", "two", "three"}));
}

using FileRemoval = FileSite;

TEST_F(FileRemoval, AWrongClockNeitherEndsTheDaysInTheTrashNorPutsThemOff) {
  const uint32_t files[] = {MakeFile(0, "a"), MakeFile(0, "b"), MakeFile(0, "c"), MakeFile(0, "d")};
  // Counts the contents on disk after the removal, those in the trash included.
  const auto count_after_removal = [&](uint32_t id) {
    site.Post("taro", [&] { CabinetRemoveFile(id); });
    return site.ListFiles("xn5/file/Cabinet").size();
  };
  site.SetTime({2034, 5, 1, 9, 0});
  // The clock is ten years ahead at the first removal and goes back before the second. That
  // neither drops a file early nor lets the first stay until 2034: at the third removal, two days
  // later, both are gone.
  EXPECT_EQ(count_after_removal(files[0]), 4u);
  site.SetTime({2024, 5, 1, 9, 0});
  EXPECT_EQ(count_after_removal(files[1]), 4u);
  site.SetTime({2024, 5, 3, 9, 0});
  EXPECT_EQ(count_after_removal(files[2]), 2u);
  site.SetTime({2034, 5, 3, 9, 0});
  // The leap to 2034 makes the third file look ten years old, yet it stays along with the fourth.
  EXPECT_EQ(count_after_removal(files[3]), 2u);
}

TEST_F(FileRemoval, EmptiesTheTrashAlsoWhereFilesAreSeldomDeleted) {
  const uint32_t files[] = {MakeFile(0, "a"), MakeFile(0, "b"), MakeFile(0, "c")};
  int32_t month = 1;
  for (const uint32_t file : files) {
    site.SetTime({2024, month, 1, 9, 0});
    site.Post("taro", [&] { CabinetRemoveFile(file); });
    month += 2;
  }
  // Two months lie between the removals, so each one clears the file before it and only the last
  // is left.
  EXPECT_EQ(site.ListFiles("xn5/file/Cabinet").size(), 1u);
}

TEST_F(FileRemoval, IsWrittenToTheOperationLog) {
  site.Write("xn5/data/log/logger.ini", "[Global]\nStoreLimit=1w\n[Cabinet]\nDelete=1\n");
  const std::string id = std::to_string(MakeFile(0, "plan.txt"));
  Phone phone(site);
  phone.LogIn("taro");
  EXPECT_EQ(phone.Post("p=files/delete&Delete=1&ID=" + id).error, 0);
  const uint32_t folder = MakeFolder("Archive");
  site.Post("taro", [&] { CabinetDeleteFolder(folder, {.recursive = true}); });

  const std::string name = *site.ListFiles("xn5/log/system").begin();
  // The log is in Shift-JIS, while the texts searched for are in UTF-8.
  const HString log = ShiftJisToUtf8(site.Read("xn5/log/system/" + name));
  EXPECT_GE(log.Find(("(ファイルID)" + id + "(ファイル名)plan.txt").c_str()), 0) << log;
  // The folder was empty, so this line tests the flags: 1 for subfolders included, 0 for nothing
  // left undeleted.
  const HString emptied = HString::Formatted(
      "(フォルダID)%lu(フォルダ名)Archive(サブフォルダを含む)1(未削除あり)0", folder);
  EXPECT_GE(log.Find(emptied), 0) << log;
}

using FolderDeletion = FileSite;

TEST_F(FolderDeletion, KilledBetweenTwoBatchesItLeavesRecordsAndContentsTogether) {
  const uint32_t top = MakeFolder("Archive");
  site.Post("taro", [&] {
    // Makes 25 folders of 100 files, 2500 in all. Each file has a size of 1 and a content of one
    // byte written under its id, so the size of the tree equals the number of files.
    for (int32_t i = 0; i < 25; ++i) {
      const uint32_t folder = CabinetAddFolder("part", "", top);
      for (int32_t j = 0; j < 100; ++j) {
        const HTarget& file = CabinetAddFile({}, {std::to_string(j), 1}, folder);
        site.Write("xn5/file/Cabinet/" + std::to_string(file.GetOID()), "x");
      }
    }
  });
  const auto delete_all = [&] {
    site.Post("taro",
              [&] { CabinetDeleteFolder(top, {.recursive = true, .remove_folders = true}); });
  };
  // Records, recorded size and contents on disk must all agree on the number left, and records and
  // contents on the ids too.
  const auto expect_left = [&](size_t count) {
    std::set<std::string> records;
    site.Get("taro", [&] {
      for (HMapWalk all(&CabinetGetFiles()); HObject* file = all.Next();) {
        records.insert(std::to_string(file->GetOID()));
      }
      EXPECT_EQ(CabinetGetFolderTreeSize(CabinetGetFolder(top)), count);
    });
    EXPECT_EQ(records.size(), count);
    EXPECT_TRUE(records == site.ListFiles("xn5/file/Cabinet"));
  };

  // Killed before its second commit, the deletion has finished one batch of 1000 and leaves 1500.
  // The next run is killed after the file steps of its first batch, which leaves 500. The asserts
  // matter because these numbers hold only if the kill took place.
  ASSERT_TRUE(RunAndKill(KillPoint::kBeforeCommit, 2, delete_all));
  expect_left(1500);
  ASSERT_TRUE(RunAndKill(KillPoint::kAfterFileSteps, 1, delete_all));
  expect_left(500);
  delete_all();
  expect_left(0);
  // With remove_folders the emptied subfolders go as well, while the top folder can still be
  // opened.
  EXPECT_FALSE(site.Get("taro", [&] { return CabinetGetFolder(top).HasContents(); }));
}

TEST_F(FolderDeletion, AtItsDeadlineItTellsWhetherSomethingIsLeft) {
  using enum CabinetDeletionResult;
  const uint32_t top = MakeFolder("Archive");
  MakeFile(top, "a");
  MakeFile(MakeFolder("first", top), "b");
  MakeFile(MakeFolder("last", top), "c");
  // The deadline is the present moment, so it has passed as soon as a call begins. Each call still
  // gets something done, and the three folders with one file each are empty after the third. The
  // fourth finds nothing to do.
  for (const auto expected : {kSomethingLeft, kSomethingLeft, kDoneAtDeadline, kDone}) {
    site.Post("taro", [&] {
      int32_t counter = 0;
      EXPECT_EQ(CabinetDeleteFolderContents(top, {.recursive = true}, CurrentTimeStamp(), counter),
                expected);
    });
  }
}

TEST_F(FolderDeletion, OfTheRootOnlyItsOwnFilesGoAndHiddenFoldersAreRefused) {
  MakeFile(0, "a");
  const uint32_t kept = MakeFile(MakeFolder("below"), "b");
  const uint32_t hidden =
      site.Post("taro", [] { return CabinetGetHiddenFolder("Forum").GetOID(); });
  // The root cannot be emptied with its subfolders. A hidden folder and an unknown id are refused
  // with the same error, even without them.
  EXPECT_EQ(ErrorFor("taro", [] { CabinetDeleteFolder(0, {.recursive = true}); }), 14922);
  EXPECT_EQ(ErrorFor("taro", [&] { CabinetDeleteFolder(hidden, {}); }), 14922);
  EXPECT_EQ(ErrorFor("taro", [] { CabinetDeleteFolder(9999, {}); }), 14922);
  // Without the recursive option the root is allowed: "a" goes, and "b" in the folder below stays.
  site.Post("taro", [] { CabinetDeleteFolder(0, {}); });
  EXPECT_EQ(site.ListFiles("xn5/file/Cabinet"), std::set{std::to_string(kept)});
}

}  // namespace
