/*
 * Checks the manager that spreads objects over numbered database files and picks one to write to.
 * The fixture is itself the opener that the manager calls to find, create and open files in a
 * temporary folder. Several managers, and once a second process, work on the same files to test
 * locking and the choice of a member. Changes reach the other managers after CommitAll, and
 * CloseAll gives the files up.
 */
#include "objectdb/stores/database_manager.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>

#include "objectdb/model/class_registry.h"
#include "objectdb/model/target.h"
#include "temporary_folder.h"

namespace {

class DatabaseManager : public ::testing::Test, public HDatabaseOpener {
 protected:
  DatabaseManager() {
    RegisterObjectDatabaseClasses();
    // The manager's own file and the members both lie in this folder, which has to exist before a
    // file can be created in it.
    std::filesystem::create_directory(folder / "message");
  }

  bool OpenDatabase(HDatabaseEntry& entry, int32_t busy_seconds) override {
    const HString path = GetDatabasePath(entry);
    // A missing file gives false instead of an exception, which keeps it apart from a file that is
    // there but cannot be opened.
    if (!HSQLiteDatabase::Exists(path)) return false;
    HDatabaseException error;
    const int32_t mode = entry.access_request == HDatabaseEntry::kRead ? HDatabase::kReadOnly
                                                                       : HDatabase::kReadWrite;
    if (entry.store.Open(path, mode, &error, busy_seconds)) return true;
    // A lock held by someone else becomes 102 and other failures 401, so the manager can wait for
    // the first kind and pass over the second.
    throw HServerException(error.GetCause() == kFileErrorLockViolation ? 102 : 401);
  }
  void CreateDatabase(HDatabaseEntry& entry, const HString& root_name) override {
    // The last id known goes into the new file, so that a replacement does not start numbering
    // from the beginning.
    entry.store.MakeFile(GetDatabasePath(entry), root_name, nullptr, entry.last_id);
  }
  HString GetDatabasePath(const HDatabaseEntry& entry) override {
    return folder / entry.name.GetText();
  }
  void ReportDatabaseError(HDatabaseEntry&) override {}

  std::unique_ptr<HDistDatabaseManager> NewManager() {
    return std::make_unique<HDistDatabaseManager>(
        *this, HDistDatabaseManager::Place{"Message", "MessageMgr", "DatabaseMgr"},
        HDistDatabaseManager::Place{"Message", "Message", "Message"});
  }

  TemporaryFolder folder;
};

TEST_F(DatabaseManager, GrowsButNeverShrinks) {
  auto manager = NewManager();
  EXPECT_EQ(manager->GetDatabaseMax(), 10);
  EXPECT_THROW(manager->SetDatabaseMax(9), HServerException);
  manager->SetDatabaseMax(12);
  // The new maximum has to be written and the file closed before another manager can read it.
  manager->CommitAll();
  manager->CloseAll();
  EXPECT_EQ(NewManager()->GetDatabaseMax(), 12);
  EXPECT_TRUE(std::filesystem::exists(folder / "message/messagemgr"));
}

TEST_F(DatabaseManager, WritesWhereNobodyElseDoes) {
  auto first = NewManager(), second = NewManager();
  int32_t mine = 0, again = 0, other = 0;
  ASSERT_EQ(first->OpenForWrite(mine), HDistDatabaseManager::kOpened);
  ASSERT_EQ(first->OpenForWrite(again), HDistDatabaseManager::kOpened);
  // A manager that already has a member open for writing gives the same one again. The second
  // manager must get another, as this one is in use.
  EXPECT_EQ(mine, again);
  ASSERT_EQ(second->OpenForWrite(other), HDistDatabaseManager::kOpened);
  EXPECT_NE(mine, other);

  AsMap(first.get())->Seek(HValue(mine).GetString())->SetPropertyLong("N", 7);
  first->CommitAll();
  first->CloseAll();
  EXPECT_EQ(second->GetMemberRoot(mine)->GetProperty("N"), HValue(7));
  EXPECT_EQ(second->GetMemberRoot(0), nullptr);
  // Members are numbered from 1 to the maximum, 10 here, so 0 and 11 both give null.
  EXPECT_EQ(second->GetMemberRoot(11), nullptr);

  HDatabaseFileInfo* member = second->FindMember(mine);
  EXPECT_EQ(member->last_result, HDatabaseFileInfo::kOpened);
  EXPECT_GE(member->last_attempt, member->file->modified);
  EXPECT_EQ(second->FindMember(11), nullptr);
  member = first->FindMember(1);
  EXPECT_TRUE(member->IsFileMissing());
  EXPECT_EQ(member->last_result, HDatabaseFileInfo::kNotTried);
  // Opening a missing member creates its file, so the question below gets the other answer.
  first->OpenMemberWait(*member);
  EXPECT_FALSE(first->FindMember(1)->IsFileMissing());

  first->CloseAll();
  second->CloseAll();
  first->SetAccessType(0, HDatabaseEntry::kRead);
  EXPECT_EQ(first->OpenForWrite(again), HDistDatabaseManager::kFailed);
}

TEST_F(DatabaseManager, WaitsForAFreeMemberAndPassesOverDamagedOnes) {
  auto manager = NewManager();
  ASSERT_EQ(manager->GetDatabaseMax(), 10);
  for (int number = 1; number <= 10; ++number) {
    const std::string path = folder / "message/message" + std::to_string(number);
    // The odd files are damaged and the even ones are real stores, so just five members can be
    // written to.
    if (number % 2) {
      std::ofstream(path) << "no store";
    } else {
      HSQLiteDatabase store;
      ASSERT_TRUE(store.Create(path.c_str(), HDatabase::kReadWrite));
      store.SetNamedObject(store.NewObject<HTarget>(), "Message");
      ASSERT_TRUE(store.Commit());
    }
  }
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  // A second process is needed because file locks of this kind count per process: within one, they
  // would not show the same conflict.
  const pid_t other = fork();
  if (other == 0) {
    HSQLiteDatabase stores[11];
    for (int number = 2; number <= 10; number += 2)
      stores[number].Open((folder / "message/message" + std::to_string(number)).c_str(),
                          HDatabase::kReadWrite);
    // The byte tells the parent that all five stores are open. After a tenth of a second store 6
    // is freed while the others stay held for 0.7 seconds more, so 6 is the one to get. _exit
    // skips the parent's cleanup, which the child has inherited.
    _exit(write(ready[1], "", 1) == 1 && usleep(100'000) == 0 && stores[6].Close() &&
          usleep(700'000) == 0);
  }
  char byte;
  ASSERT_EQ(read(ready[0], &byte, 1), 1);
  int32_t number = 0;
  EXPECT_EQ(manager->OpenForWrite(number), HDistDatabaseManager::kOpened);
  EXPECT_EQ(number, 6);
  waitpid(other, nullptr, 0);
}

// SQLite then opens it for reading only, and says so at the first commit.
int RefuseToWriteTheFirst(const char* path, int flags, int mode) {
  // The comparison with the end of the path leaves "message10" alone. Opening for reading passes,
  // so just the attempt to write fails.
  if (std::string_view(path).ends_with("message1") && (flags & O_ACCMODE) != O_RDONLY) {
    errno = EACCES;
    return -1;
  }
  return open(path, flags, mode);
}

TEST_F(DatabaseManager, AMemberThatCannotBeSavedTakesOnlyItsTurn) {
  for (int number = 1; number <= 10; ++number) {
    const std::string path = folder / "message/message" + std::to_string(number);
    ASSERT_TRUE(HSQLiteDatabase().MakeFile(path.c_str(), "Message"));
    // Gives the files rising times, so member 1 is the oldest and its turn comes first.
    platform::SetTimes(path, number, number);
  }
  const auto write = [this] {
    int32_t number = 0;
    EXPECT_EQ(NewManager()->OpenForWrite(number), HDistDatabaseManager::kOpened);
    return number;
  };
  EXPECT_EQ(write(), 1);  // nothing is committed
  EXPECT_EQ(write(), 2);

  // Makes member 1 the oldest again, so it would be next. As it cannot be written and 2 has had
  // its turn, the choice must fall on 3.
  platform::SetTimes(folder / "message/message1", 1, 1);
  sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
  const sqlite3_syscall_ptr usual = files->xGetSystemCall(files, "open");
  files->xSetSystemCall(files, "open",
                        reinterpret_cast<sqlite3_syscall_ptr>(RefuseToWriteTheFirst));
  EXPECT_EQ(write(), 3);
  // The replaced call applies to the whole process, so it has to be put back for the tests that
  // follow.
  files->xSetSystemCall(files, "open", usual);
}

TEST_F(DatabaseManager, AMemberThatTakesThePlaceOfALostOneGivesOtherIds) {
  const auto add = [this] {
    auto manager = NewManager();
    HDatabase& store = *AsPersist(manager->GetMemberRoot(1))->GetDatabase();
    HPersist* const object = store.NewObject<HTarget>();
    EXPECT_TRUE(object->MakePersistent());
    return object->GetOID();
  };
  const HString path = folder / "message/message1";
  ASSERT_TRUE(HSQLiteDatabase().MakeFile(path, "Message"));
  const uint32_t old = add();
  std::filesystem::remove(path.GetText());
  auto manager = NewManager();
  manager->OpenMemberWait(*manager->FindMember(1));
  manager->CloseAll();
  // The replacement starts more than a million ids above the last one seen, so an id kept from the
  // lost file does not name an object in the new one.
  EXPECT_GT(add(), old + 1'000'000);
}

TEST_F(DatabaseManager, AMemberHasItsObjectAsSoonAsItHasItsFile) {
  // All that a request leaves which is killed right after it has placed the file.
  ASSERT_TRUE(HSQLiteDatabase().MakeFile(folder / "message/message1", "Message"));
  EXPECT_NE(NewManager()->GetMemberRoot(1), nullptr);
}

}  // namespace
