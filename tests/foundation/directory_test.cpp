/*
 * Checks creating, removing and listing directories, and the path functions that work on names.
 * Tests that touch the disk run inside a temporary directory and use Visit to turn a listing into
 * one string, so that content and order are compared together. Path tests use tables and give the
 * output a marker text beforehand, which shows whether a refused call left it alone. The last test
 * moves the current directory of the process and has to put it back.
 */
#include "foundation/files/directory.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <vector>

#include "platform/environment.h"
#include "support/temp_directory.h"

namespace {

namespace fs = std::filesystem;

class Directories : public testing::Test {
 protected:
  // What is reported, relative to the directory.
  std::string Visit(const std::string& path, int32_t flags, bool recursive = false) {
    std::string seen;
    EnumerateDirectory(
        directory_ / path, flags,
        [&](const HString& entry, HDirectoryEntryKind kind) {
          // The relative path is worked out from the text alone, so a symbolic link shows under
          // its own name and not under its target.
          seen += fs::path(entry.GetText()).lexically_relative(directory_.Path()).string();
          seen += kind == kEntryDirectory ? "/ " : " ";
          // Returning true keeps the walk going; a false would end it.
          return true;
        },
        recursive);
    return seen;
  }

  TempDirectory directory_;
};

TEST_F(Directories, MissingParentsAreCreatedOrNothingIs) {
  EXPECT_FALSE(CreateDirectoryPath(directory_ / "a/b", false));
  // Backslashes separate like slashes, a closing separator is ignored, and a path that already
  // exists counts as success.
  EXPECT_TRUE(CreateDirectoryPath(directory_ / "a\\b/c/"));
  EXPECT_TRUE(CreateDirectoryPath(directory_ / "a/b/c"));
  EXPECT_TRUE(IsDirectory(directory_ / "a/b/c"));

  // The last name is longer than a file system takes: what was made on the way goes again.
  directory_.Write("a/new", "");
  EXPECT_FALSE(CreateDirectoryPath(directory_ / ("a/d/e/" + std::string(300, 'x'))));
  // "a/new" is a file, so nothing can be created below it.
  EXPECT_FALSE(CreateDirectoryPath(directory_ / "a/new/e"));
  EXPECT_EQ(Visit("a", kVisitAll), "a/b/ a/new ");
}

// Four processes race for the same parents. Whoever finds that another has just made a directory
// must treat it as done and go on, or its exit status is not 0.
TEST_F(Directories, RequestsThatCreateTheSamePathAllSucceed) {
  for (int round = 0; round < 20; ++round) {
    const HString path = directory_ / (std::to_string(round) + "/a/b/c");
    std::vector<pid_t> requests(4);
    for (pid_t& request : requests) {
      request = fork();
      // The child leaves through _exit so that it neither returns into the test runner nor runs
      // the fixture's teardown.
      if (request == 0) _exit(CreateDirectoryPath(path) ? 0 : 1);
    }
    for (const pid_t request : requests) {
      int status = -1;
      waitpid(request, &status, 0);
      EXPECT_EQ(status, 0);
    }
  }
}

TEST_F(Directories, RemovingATreeLeavesAloneWhatLinksLeadTo) {
  directory_.Write("precious/file", "");
  directory_.Write("tree/deep/deeper/file", "");
  // The link inside the tree leads to a directory outside it. Following it while removing would
  // delete precious/file.
  fs::create_symlink(directory_ / "precious", directory_ / "tree/link");
  EXPECT_FALSE(RemoveDirectory(directory_ / "tree"));
  EXPECT_TRUE(RemoveDirectoryTree(directory_ / "tree"));
  // RemoveDirectoryTree empties the directory but keeps it, so "tree/" is still listed. The order
  // shows that a level is reported in full before the walk goes deeper.
  EXPECT_EQ(Visit("", kVisitAll, true), "precious/ tree/ precious/file ");
  EXPECT_TRUE(RemoveDirectory(directory_ / "precious", true));
  EXPECT_FALSE(IsDirectory(directory_ / "precious"));
}

TEST_F(Directories, EntriesAreVisitedInOrderByKindAndPattern) {
  for (const char* name :
       {"logs/b.log", "logs/A.LOG", "logs/a.txt", "logs/old.log/c.log", "logs/\xe6\x97\xa5.log"})
    directory_.Write(name, "");
  // Patterns ignore case, while the order goes by bytes, so "A.LOG" comes before "a.txt" and the
  // non-ASCII name last. The pattern applies to the first level only: "c.log" has no l before
  // ".log", yet it is reported inside the matching "old.log". With kVisitFiles alone that
  // directory is neither reported nor entered.
  const struct {
    const char* path;
    int32_t flags;
    bool recursive;
    const char* expected;
  } cases[] = {
      {"logs", kVisitFiles, false, "logs/A.LOG logs/a.txt logs/b.log logs/\xe6\x97\xa5.log "},
      {"logs/*.log", kVisitFiles, true, "logs/A.LOG logs/b.log logs/\xe6\x97\xa5.log "},
      {"logs/*.LOG*", kVisitFiles, false, "logs/A.LOG logs/b.log logs/\xe6\x97\xa5.log "},
      {"logs/*l*.log", kVisitAll, true, "logs/old.log/ logs/old.log/c.log "},
      {"logs/*.log*x", kVisitAll, false, ""},
      {"logs/*", 0, false, ""},
  };
  for (const auto& [path, flags, recursive, expected] : cases)
    EXPECT_EQ(Visit(path, flags, recursive), expected) << path;

  int visits = 0;
  // The second visit returns false, which ends the walk at once and becomes the result.
  EXPECT_FALSE(
      EnumerateDirectory(directory_ / "logs", kVisitAll,
                         [&](const HString&, HDirectoryEntryKind) { return ++visits < 2; }));
  EXPECT_EQ(visits, 2);
}

TEST(Paths, Parents) {
  const std::pair<const char*, const char*> cases[] = {
      {"/a/b", "/a"}, {"/x", "/"}, {"a\\b", "a"}, {"a/b/", "a/b"}, {"x", "untouched"}};
  // A name without a separator has no parent: the call returns false and leaves the output as it
  // was. The parent of "/x" is the root itself.
  for (const auto& [path, expected] : cases) {
    HString parent = "untouched";
    const bool found = GetParentPath(path, parent);
    EXPECT_EQ(found, parent != "untouched") << path;
    EXPECT_EQ(parent, expected) << path;
  }
}

TEST(Paths, NormalFormNeverLeavesTheRoot) {
  const std::string current = fs::current_path().string();
  // ".." may lead back to the root, as in "/a/..", but "/.." would go above it and is refused.
  // Relative paths are completed from the current directory.
  const std::pair<std::string, std::string> cases[] = {
      {"/a/./b/../c", "/a/c"}, {"\\a\\\\b\\", "/a/b"}, {"/", "/"},
      {"/a/..", "/"},          {"/..", "refused"},     {"x/./y", current + "/x/y"}};
  for (const auto& [path, expected] : cases) {
    HString normal = "refused";
    NormalizePath(path, normal);
    EXPECT_EQ(normal, expected) << path;
  }
  HString directory;
  // The result is the directory that holds the named file, in full and with a closing slash.
  EXPECT_TRUE(GetFullPath("./tool", directory));
  EXPECT_EQ(directory, current + "/");
  EXPECT_TRUE(GetFullPath("/prog\\tool", directory));
  EXPECT_EQ(directory, "/prog/");
}

TEST(Paths, Relations) {
  // The relation is that of the first path to the second, judged on normal forms, so "/a//b/"
  // equals "/a/b". The common part is the deepest directory both share.
  const struct {
    const char *a, *b;
    HPathRelation relation;
    const char* common;
  } cases[] = {{"/a/b", "/a/b/d", kPathAbove, "/a/b"}, {"/a/b/d", "/a/./b", kPathBelow, "/a/b"},
               {"/a/x", "/a/y", kPathApart, "/a"},     {"/a", "/b", kPathApart, "/"},
               {"/a/b", "/a//b/", kPathSame, "/a/b"},  {"/..", "/a", kPathInvalid, ""}};
  for (const auto& [a, b, relation, expected] : cases) {
    HString common;
    EXPECT_EQ(ComparePaths(a, b, common), relation) << a << ' ' << b;
    EXPECT_EQ(common, expected) << a << ' ' << b;
  }
}

TEST(Paths, NamesFromOutsidePassAGate) {
  // A single name may hold dots and spaces, but no two dots in a row, no separator, no control
  // character and nothing beyond ASCII. A path part may hold slashes and other scripts, and ".."
  // is refused only where it is a whole component, so "a..b" and "..." pass.
  for (const char* name : {".profile", "a.b", "a b"}) EXPECT_TRUE(IsSafeFileName(name)) << name;
  for (const char* name : {".", "a..b", "a/b", "a\\b", "a\nb", "\xe6\x97\xa5"})
    EXPECT_FALSE(IsSafeFileName(name)) << name;
  for (const char* part : {"Address", "a/b", "a..b", "...", "\xe6\x97\xa5"})
    EXPECT_TRUE(IsSafePathPart(part)) << part;
  for (const char* part : {"..", "../a", "a\\..", "a/../b", "a\nb"})
    EXPECT_FALSE(IsSafePathPart(part)) << part;
}

TEST(UniqueNames, EqualNamesAreNumberedByTheirDistance) {
  UniqueNameList names;
  // The number is the distance to the previous equal name plus one. "memo" comes second and fifth,
  // so it gets 5 - 2 + 1 = 4. A name made this way counts as taken too.
  const std::pair<const char*, const char*> cases[] = {{"report.txt", "report.txt"},
                                                       {"memo", "memo"},
                                                       {"report.txt", "report (3).txt"},
                                                       {"report (3).txt", "report (3) (2).txt"},
                                                       {"memo", "memo (4)"}};
  for (const auto& [given, expected] : cases) EXPECT_EQ(names.MakeUnique(given), expected);
}

TEST_F(Directories, RelativePathsBeginWhereTheProcessStands) {
  const HString before = platform::CurrentDirectory();
  EXPECT_EQ(SetCurrentDirectoryUtf8(directory_.Path()), 0);
  // MakeDirectory returns an errno value on failure, EEXIST below, whereas a failed change of
  // directory returns -1.
  EXPECT_EQ(MakeDirectory("new"), 0);
  EXPECT_EQ(SetCurrentDirectoryUtf8("none"), -1);
  EXPECT_EQ(SetCurrentDirectoryUtf8(before), 0);
  EXPECT_TRUE(IsDirectory(directory_ / "new"));
  EXPECT_EQ(MakeDirectory(directory_ / "new"), EEXIST);
}

}  // namespace
