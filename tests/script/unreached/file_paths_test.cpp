#include "script/unreached/file_paths.h"

#include <gtest/gtest.h>

#include <vector>

#include "foundation/files/file_transaction.h"
#include "support/temp_directory.h"

TEST(FilePaths, LeadToStoredFilesAndNowhereElse) {
  const TempDirectory folder;
  const std::string root = folder / "file";
  SetFileDirectory(root);
  HString path = "before";
  EXPECT_TRUE(MakeFilePath(std::vector<HString>{"mail", "12", "1"}, path, false));
  EXPECT_EQ(path, root + "/mail/12/1");
  EXPECT_FALSE(std::filesystem::exists(root));

  EXPECT_TRUE(MakeFilePath(std::vector<HString>{"mail", "12", "1"}, path, true));
  EXPECT_TRUE(std::filesystem::is_directory(root + "/mail/12"));
  EXPECT_FALSE(std::filesystem::exists(root + "/mail/12/1"));
  EXPECT_TRUE(MakeFileDirectoryPath(std::vector<HString>{"memo", "1"}, path, true));
  EXPECT_EQ(path, root + "/memo");
  EXPECT_TRUE(std::filesystem::is_directory(root + "/memo"));

  EXPECT_FALSE(MakeFilePath({}, path, false));
  for (const char* part : {"..", "a/../../b", "a\\..\\b", "a\nb"}) {
    EXPECT_FALSE(MakeFilePath(std::vector<HString>{"mail", part}, path, true)) << part;
  }
  EXPECT_EQ(path, root + "/memo");
}
