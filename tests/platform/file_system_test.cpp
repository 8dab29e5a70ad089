/*
 * Tries the platform's file functions on a real directory: sharing and locks, replacement of whole
 * files, private and temporary files, moves, copies and listings. The fixture gives each test its
 * own directory, with helpers to write a file, read it back and count what is there. Most
 * functions answer with an error code that is true on failure, so EXPECT_FALSE around such a call
 * means that it succeeded. Tests that need special rights or a second file system skip themselves
 * where these are not to be had.
 */
#include "platform/file_system.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <thread>

#include "support/temp_directory.h"

static int file_syncs = 0;

// Takes the place of the C library's function to count the syncs, and still performs each one
// through the kernel.
extern "C" int fsync(int file) {
  ++file_syncs;
  return static_cast<int>(syscall(SYS_fsync, file));
}

namespace {

using platform::Access;
using platform::Creation;
using platform::Durability;
using platform::Existing;
using platform::File;

class FileSystem : public testing::Test {
 protected:
  std::string Path(const std::string& name) const { return directory_ / name; }

  std::string Make(const std::string& name, const std::string& contents) const {
    EXPECT_FALSE(platform::WriteWholeFile(Path(name), contents));
    return Path(name);
  }

  static std::string Contents(const std::string& path) {
    std::string contents;
    const std::error_code error = platform::ReadWholeFile(path, contents);
    // Gives the error's text in place of the contents, so a failed read shows up in the
    // comparison.
    return error ? error.message() : contents;
  }

  std::size_t Count() const {
    std::vector<platform::DirectoryEntry> entries;
    EXPECT_FALSE(platform::ListDirectory(directory_.Path(), entries));
    return entries.size();
  }

  TempDirectory directory_;
};

TEST_F(FileSystem, AnExclusiveOpenerKeepsAllOthersOut) {
  const std::string path = Make("store", "precious");
  File reader, other;
  ASSERT_FALSE(reader.Open(path, {}));
  // Openers that do not ask to be exclusive can share the file, even one that writes.
  EXPECT_FALSE(other.Open(path, {.access = Access::kReadWrite}));
  other.Close();

  const platform::OpenMode empty_it = {
      .access = Access::kReadWrite, .creation = Creation::kEmpty, .exclusive = true};
  // The refusal must come before the file is emptied, or the reader would lose its contents; the
  // next check sees to that.
  EXPECT_TRUE(platform::IsSharingRefusal(other.Open(path, empty_it)));
  EXPECT_EQ(Contents(path), "precious");

  reader.Close();
  ASSERT_FALSE(other.Open(path, empty_it));
  EXPECT_EQ(other.Length(), 0u);
  // It works in the other direction too: while the exclusive opener has the file, a plain reader
  // is refused.
  EXPECT_TRUE(platform::IsSharingRefusal(reader.Open(path, {})));
}

TEST_F(FileSystem, RegionLocksHoldBetweenOpeningsOfOneProcess) {
  const std::string path = Make("log", "0123456789");
  File first, second;
  ASSERT_FALSE(first.Open(path, {.access = Access::kReadWrite}));
  ASSERT_FALSE(second.Open(path, {.access = Access::kReadWrite}));
  // Holds bytes 2 to 5, so below byte 5 is refused to the second opening and byte 6 is free.
  ASSERT_TRUE(first.LockRange(2, 4));
  EXPECT_FALSE(second.LockRange(5, 1));
  EXPECT_TRUE(second.LockRange(6, 1));
  // Another opening that closes must not release what the first holds.
  { File third(std::move(second)); }
  // POSIX locks owned by the process would be dropped when any of its descriptors for the file
  // closes, and would not conflict within one process. These must do neither.
  ASSERT_FALSE(second.Open(path, {.access = Access::kReadWrite}));
  EXPECT_FALSE(second.LockRange(2, 1));
  first.UnlockRange(2, 4);
  EXPECT_TRUE(second.LockRange(2, 1));
}

TEST_F(FileSystem, ReadersOfAReplacedFileFindItWhole) {
  const std::string path = Make("settings", std::string(50'000, 'a'));
  ASSERT_EQ(chmod(path.c_str(), 0640), 0);
  std::atomic<bool> done = false;
  std::thread writer([&] {
    // Each version consists of one letter and differs from the last in letter and length, so a
    // mixture of two would show.
    for (int i = 0; i < 50; ++i) Make("settings", std::string(50'000 + i, i % 2 ? 'a' : 'b'));
    done = true;
  });
  while (!done) {
    const std::string found = Contents(path);
    // Also catches a moment without the file, since the error text would be far shorter.
    ASSERT_GE(found.size(), 50'000u);
    ASSERT_EQ(found.find_first_not_of(found[0]), std::string::npos);
  }
  writer.join();
  // The replacement takes over the permissions of the file it replaces, and no unfinished file
  // stays beside it.
  EXPECT_EQ(platform::GetStatus(path)->permissions, 0640u);
  EXPECT_EQ(Count(), 1u);
}

TEST_F(FileSystem, OneProcessMakesAPrivateFileAndAllReadTheSame) {
  EXPECT_FALSE(platform::CreatePrivateDirectory(Path("keys")));
  EXPECT_FALSE(platform::CreatePrivateFile(Path("keys/key"), "first"));
  // Whoever comes second is told so and leaves the first contents alone, so all can read the same
  // key.
  EXPECT_EQ(platform::CreatePrivateFile(Path("keys/key"), "second"), std::errc::file_exists);
  EXPECT_EQ(Contents(Path("keys/key")), "first");
  EXPECT_EQ(platform::GetStatus(Path("keys"))->permissions, 0700u);
  EXPECT_EQ(platform::GetStatus(Path("keys/key"))->permissions, 0600u);
}

TEST_F(FileSystem, AFileStaysWithItsOwnerWhoeverWritesIt) {
  const std::string path = Make("settings", "old");
  if (chown(path.c_str(), 12345, 54321) != 0) GTEST_SKIP() << "only an administrator can do that";
  // Replacing the file must not hand it to the user who writes.
  Make("settings", "new");
  EXPECT_EQ(platform::GetStatus(path)->owner, 12345u);
}

// As where a container has folders of one disk mounted one by one.
TEST_F(FileSystem, WritesWhereUnfinishedFilesBeginInAnotherMount) {
  constexpr int kNotAllowed = 2;
  platform::CreateDirectory(Path("tmp"));
  // The mounts and the directory for unfinished files are changed in a child, so the other tests
  // keep theirs.
  const pid_t child = fork();
  if (child == 0) {
    const std::string tmp = Path("tmp");
    // A user namespace of its own lets the child mount without being an administrator. Binding the
    // folder onto itself makes it another mount, and rename does not work across mounts even on
    // one disk.
    if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0 ||
        mount(tmp.c_str(), tmp.c_str(), nullptr, MS_BIND, nullptr) != 0)
      _exit(kNotAllowed);
    // Ends the child by a signal if the write never returns, which the parent then sees as a
    // status other than 0.
    alarm(10);
    platform::SetUnfinishedDirectory(tmp);
    const bool is_written = !platform::WriteWholeFile(Path("a"), "whole", Durability::kLater);
    const bool is_on_disk = file_syncs > 0;  // before the only other copy goes
    std::vector<platform::DirectoryEntry> left;
    platform::ListDirectory(tmp, left);
    _exit(is_written && is_on_disk && left.empty() ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  if (WIFEXITED(status) && WEXITSTATUS(status) == kNotAllowed) GTEST_SKIP() << "may not mount";
  EXPECT_EQ(status, 0);
  // The target lies outside the bound folder, so the parent sees it although it does not share the
  // child's mounts.
  EXPECT_EQ(Contents(Path("a")), "whole");
}

TEST_F(FileSystem, MovesAndCopiesNeverLoseAFile) {
  const std::string a = Make("a", "from a"), b = Make("b", "from b");
  // A function pointer carries no default arguments, so the calls below spell out all four.
  for (auto operation : {&platform::Move, &platform::CopyFile}) {
    for (const Durability durability : {Durability::kLater, Durability::kOnDisk}) {
      EXPECT_EQ(operation(a, b, Existing::kKeep, durability), std::errc::file_exists);
      // Although replacing is allowed, a missing source must leave the target as it was.
      EXPECT_EQ(operation(Path("missing"), b, Existing::kReplace, durability),
                std::errc::no_such_file_or_directory);
    }
    EXPECT_EQ(Contents(b), "from b");
  }
  EXPECT_FALSE(platform::CopyFile(a, b, Existing::kReplace));
  EXPECT_EQ(Contents(b), "from a");
  EXPECT_FALSE(platform::Move(b, Path("c"), Existing::kKeep));
  EXPECT_EQ(Contents(Path("c")), "from a");
  EXPECT_FALSE(platform::IsFile(b));
  // Only a and c remain: b was moved, and no unfinished copy was left.
  EXPECT_EQ(Count(), 2u);
}

TEST_F(FileSystem, AMoveReachesAnotherFileSystem) {
  char other[] = "/dev/shm/move.XXXXXX";
  if (mkdtemp(other) == nullptr) GTEST_SKIP() << "no second file system here";
  const std::string source = Make("a", "travelled"), target = std::string(other) + "/a";
  // A rename cannot cross file systems, so the contents have to be copied before the source goes.
  EXPECT_FALSE(platform::Move(source, target));
  EXPECT_EQ(Contents(target), "travelled");
  EXPECT_FALSE(platform::IsFile(source));
  std::filesystem::remove_all(other);
}

TEST_F(FileSystem, AFileSystemThatReportsNoSizeIsNotAFullOne) {
  EXPECT_GT(platform::FreeDiskSpace(directory_.Path()), 0u);
  // No size is reported for /proc, and that must stay distinct from 0 bytes free.
  EXPECT_EQ(platform::FreeDiskSpace("/proc"), std::nullopt);
}

TEST_F(FileSystem, ListsEntriesByFullPathInOrder) {
  Make("b", "");
  Make("a", "");
  ASSERT_FALSE(platform::CreateDirectory(Path("c")));
  // The link's target is relative to the folder that holds the link, and is a directory.
  ASSERT_EQ(symlink("c", Path("link").c_str()), 0);
  std::vector<platform::DirectoryEntry> entries;
  // The extra slash must not turn up doubled in the paths of the entries.
  ASSERT_FALSE(platform::ListDirectory(directory_.Path() + "/", entries));
  std::string seen;
  for (const auto& entry : entries) {
    EXPECT_EQ(entry.path, Path(entry.name));
    seen += entry.name + (entry.is_directory ? "/" : "") + (entry.is_link ? "@ " : " ");
  }
  // A link to a directory counts as both, hence the two marks.
  EXPECT_EQ(seen, "a b c/ link/@ ");
}

TEST_F(FileSystem, ATemporaryFileGoesWithItsObject) {
  std::string path;
  {
    File file;
    ASSERT_FALSE(platform::CreateTemporaryFile(
        directory_.Path(), "upload", {.access = Access::kReadWrite, .remove_on_close = true}, file,
        path));
    file.Write("text", 4);
    // The duty to remove the file passes to the new object. The file is still there after the move
    // and goes when the block ends.
    File moved = std::move(file);
    EXPECT_EQ(Contents(path), "text");
  }
  EXPECT_EQ(Count(), 0u);
}

}  // namespace
