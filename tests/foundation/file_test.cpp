/*
 * Exercises HFile, HStdioFile, HUploadTempFile and the path helpers on real files in a temporary
 * directory. A typical test writes a file through directory_, works on it through the class under
 * test, and compares the bytes on disk through Contents, which reads by another way. Failures show
 * in two forms: Open returns false and can fill an HFileException, while other operations throw
 * one, which CauseOf turns into a plain value to compare.
 */
#include "foundation/files/file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <string>

#include "support/temp_directory.h"

namespace {

class Files : public testing::Test {
 protected:
  // A failed read returns the error's message instead of contents, so the comparison in the
  // calling test fails and shows the reason.
  static std::string Contents(const HString& path) {
    std::string contents;
    const std::error_code error = platform::ReadWholeFile(path.GetText(), contents);
    return error ? error.message() : contents;
  }

  TempDirectory directory_;
};

// Gives kFileErrorNone when the operation returns normally. An exception of another type passes
// through and fails the test.
template <typename Operation>
int32_t CauseOf(Operation operation) {
  try {
    operation();
  } catch (const HFileException& error) {
    return error.GetCause();
  }
  return kFileErrorNone;
}

TEST_F(Files, FlagsDecideWhatBecomesOfAnExistingFile) {
  const struct {
    int32_t flags;
    const char* kept;  // null where opening fails
  } cases[] = {{0x8003, "old"}, {0xB003, "old"}, {0x9003, ""}, {0x9013, ""}, {0x29003, nullptr}};
  for (const auto& [flags, kept] : cases) {
    // Written anew in each round, since an earlier case may have emptied it.
    const HString path = directory_.Write("file", "old");
    HFile file;
    EXPECT_EQ(file.Open(path, flags), kept != nullptr) << std::hex << flags;
    file.Close();
    // Where opening is refused, the old text must still be there untouched.
    EXPECT_EQ(Contents(path), kept ? kept : "old") << std::hex << flags;
  }
}

TEST_F(Files, RefusalsTellTheirCause) {
  const HString path = directory_.Write("file", "text");
  HFile owner, other;
  HFileException error;
  // The owner stays open for the rest of the test, so its denial meets the other object although
  // both belong to the same process.
  ASSERT_TRUE(owner.Open(path, kFileReadWrite | kFileDenyAll));
  EXPECT_FALSE(other.Open(path, kFileRead, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorSharingViolation);
  // An object that is already open refuses a second Open without naming a cause. The error still
  // held the sharing violation, so this also shows that Open resets it.
  EXPECT_FALSE(owner.Open(path, kFileRead, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorNone);
  EXPECT_FALSE(other.Open("", kFileRead, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorBadPath);
  EXPECT_FALSE(other.Open(directory_ / "missing", kFileRead, &error));
  EXPECT_EQ(error.GetCause(), kFileErrorNotFound);
  // What is checked must be what is opened.
  EXPECT_FALSE(other.Open(path + std::string_view("\0.txt", 5), kFileRead, &error));
  // None of the opens above succeeded, so the object has no file and asking for its length throws.
  EXPECT_EQ(CauseOf([&] { other.GetLength(); }), kFileErrorInvalidFile);
}

TEST_F(Files, NumbersStandInEitherByteOrder) {
  HFile file;
  ASSERT_TRUE(file.Open(directory_.Write("numbers", ""), kFileReadWrite));
  file.WriteUInt16(0x1234, false);
  file.WriteInt32(-2, true);
  file.WriteDouble(1.5, false);
  // The flag true puts the lowest byte first, so -2 becomes FE FF FF FF, while false gives 12 34
  // and 3F F8 followed by six zeros. The length 2 + 4 + 8 = 14 is passed because the text would
  // otherwise end at the first zero byte.
  EXPECT_EQ(Contents(file.GetPath()),
            std::string("\x12\x34\xfe\xff\xff\xff\x3f\xf8\0\0\0\0\0\0", 14));
  file.SeekToBegin();
  EXPECT_EQ(file.ReadUInt16(true), 0x3412);
  EXPECT_EQ(file.ReadInt32(true), -2);
  EXPECT_EQ(file.ReadDouble(false), 1.5);
  // The file is cut to the bytes 12 34 and read from offset 1, so only 34 is left. The byte beyond
  // the end counts as zero, which gives 0x3400.
  file.Seek(1, SEEK_SET);
  file.SetLength(2);
  EXPECT_EQ(file.ReadUInt16(false), 0x3400);
}

TEST_F(Files, ALockedRegionKeepsOthersOutOfIt) {
  const HString path = directory_.Write("log", "");
  HFile first, second;
  ASSERT_TRUE(first.Open(path, kFileReadWrite));
  ASSERT_TRUE(second.Open(path, kFileReadWrite));
  // The file is empty, so a region may lie beyond its end. Locking also moves the position to the
  // start of the region.
  EXPECT_EQ(first.LockRange(100, 10), 0);
  EXPECT_EQ(first.GetPosition(), 100);
  // Byte 105 lies within 100 to 109. Both objects are in one process, so a lock must belong to the
  // open file and not to the process.
  EXPECT_EQ(CauseOf([&] { second.LockRange(105, 1); }), kFileErrorLockViolation);
  first.UnlockRange(100, 10);
  EXPECT_EQ(second.LockRange(105, 1), 0);
  // Without an open file the answer is -1, not an exception.
  EXPECT_EQ(HFile().LockRange(0, 1), -1);
}

TEST_F(Files, LinesComeWithoutTheirEndOrWithASingleFeed) {
  const std::string longest(600, 'x');
  HStdioFile file;
  ASSERT_TRUE(file.Open(directory_.Write("lines", "ab\r\n\n" + longest + "\r\nlast\r"),
                        kFileRead | kFileText));
  for (const bool keep_end : {false, true}) {
    file.SeekToBegin();
    const std::string end = keep_end ? "\n" : "";
    // CR LF comes back as nothing or as one feed. The lone CR at the end of the file is no line
    // end, so it stays in the text and no feed is added to it.
    for (const std::string& expected : {"ab" + end, end, longest + end, std::string("last\r")}) {
      HByteString line;
      EXPECT_TRUE(file.ReadString(line, keep_end));
      EXPECT_EQ(line, expected);
    }
    // Filled beforehand to show that reading at the end of the file clears the line.
    HByteString line = "old";
    EXPECT_FALSE(file.ReadString(line, keep_end));
    EXPECT_TRUE(line.IsEmpty());
  }
}

TEST_F(Files, LinesFillABufferInParts) {
  HStdioFile file;
  ASSERT_TRUE(file.Open(directory_.Write("lines", "abcd\r\n\nxy"), kFileRead));
  // Room for three characters and the terminator, so "abcd" arrives as "abc" and "d". An empty
  // text is an empty line; only null means the end.
  char buffer[4];
  for (const char* expected : {"abc", "d", "", "xy"})
    EXPECT_STREQ(file.ReadLine(buffer, sizeof buffer), expected);
  EXPECT_EQ(file.ReadLine(buffer, sizeof buffer), nullptr);
  // Offset 4 is the CR behind "abcd". With the end kept, both of its characters are returned.
  file.Seek(4, SEEK_SET);
  EXPECT_STREQ(file.ReadLine(buffer, sizeof buffer, true), "\r\n");
}

TEST_F(Files, TextForOlderPeersIsWrittenInTheirCharset) {
  HStdioFile file;
  ASSERT_TRUE(file.Open(directory_ / "text", kFileWrite | kFileCreate));
  // The result counts bytes written: two for the first character, and six for "&#233;", which
  // replaces the letter the charset lacks.
  EXPECT_EQ(file.WriteConverted("あé"), 8);
  file.Close();
  EXPECT_EQ(directory_.Read("text"), "\x82\xA0&#233;");
}

TEST_F(Files, BothTimesCanBeSet) {
  const HString path = directory_.Write("file", "");
  EXPECT_EQ(SetFileTimesUtf8(path, {.accessed = 1000, .modified = 2000}), 0);
  struct stat status;
  ASSERT_EQ(stat(path, &status), 0);
  EXPECT_EQ(status.st_atime, 1000);
  EXPECT_EQ(status.st_mtime, 2000);
  // A failure is returned as the errno value itself.
  EXPECT_EQ(SetFileTimesUtf8(directory_ / "none", {1, 2}), ENOENT);
}

TEST_F(Files, LinesAreWrittenThroughABuffer) {
  HStdioFile file;
  ASSERT_TRUE(file.Open(directory_.Write("log", "one\n"), 0x47013));
  EXPECT_EQ(file.WriteString("two\r\n"), 5);
  // Text written before the move must come out through the new object, once and ahead of "three".
  // The old one is closed but can be opened again, as happens below.
  HStdioFile moved = std::move(file);
  EXPECT_FALSE(file.IsOpen());
  moved.WriteString("three\n");
  moved.Commit();
  // 4 + 5 + 6 bytes: the line already in the file is kept and counted, and the new ones follow it.
  EXPECT_EQ(moved.GetLength(), 15);
  const HString path = moved.GetPath();
  moved.Close();
  EXPECT_EQ(Contents(path), "one\ntwo\r\nthree\n");

  // Writes to this Linux device fail for lack of space. The short text waits in the buffer, so the
  // error appears only when Close writes it out, and Close has to throw.
  ASSERT_TRUE(file.Open("/dev/full", kFileWrite | kFileText));
  file.WriteString("lost");
  EXPECT_EQ(CauseOf([&] { file.Close(); }), kFileErrorDiskFull);
}

TEST_F(Files, TheFirstLineTellsTheCoding) {
  // A byte order mark and decoration around the coding are skipped, but the name must end where
  // expected ("utf-8x" fails) and the line must begin with the given comment sign.
  const std::pair<const char*, bool> cases[] = {
      {";coding: utf-8\r\n[a]", true},   {"\xef\xbb\xbf;coding: utf-8", true},
      {"; -*- coding: utf-8 -*-", true}, {";coding: utf-8x", false},
      {"#coding: utf-8", false},         {"", false}};
  for (const auto& [text, expected] : cases) {
    HStdioFile file;
    ASSERT_TRUE(file.Open(directory_.Write("settings", text), kFileRead));
    EXPECT_EQ(file.HasCodingLine(";", "coding: utf-8"), expected) << text;
    // The check returns to the start, so the caller can read the file from its first byte.
    EXPECT_EQ(file.GetPosition(), 0);
  }
}

TEST_F(Files, AnUploadGoesToItsPlaceOrDisappears) {
  const HString target = directory_.Write("stored", "old");
  const HString folder = directory_ / "uploads";
  std::filesystem::create_directory(folder.GetText());
  {
    // The inner block ends the life of both objects before the folder is checked. The upload that
    // was never moved must take its temporary file with it.
    HUploadTempFile kept, dropped;
    ASSERT_TRUE(kept.Open(folder, 0));
    ASSERT_TRUE(dropped.Open(folder, 0));
    kept.Write("new", 3);
    kept.Close();
    EXPECT_EQ(Contents(kept.GetTempPath()), "new");
    // A failed move leaves the temporary file in place, so the next attempt succeeds and replaces
    // the old target. After that there is nothing left to move.
    EXPECT_FALSE(kept.MoveTo(directory_ / "missing/stored"));
    EXPECT_TRUE(kept.MoveTo(target));
    EXPECT_FALSE(kept.MoveTo(target));
  }
  EXPECT_EQ(Contents(target), "new");
  EXPECT_TRUE(std::filesystem::is_empty(folder.GetText()));
}

TEST_F(Files, AnOpenFileIsCopiedWholeAndStaysWhereItWas) {
  const std::string contents(100'000, 'c');
  HFile file;
  ASSERT_TRUE(file.Open(directory_.Write("log", contents), kFileReadWrite));
  file.Seek(7, SEEK_SET);
  const HString copy = directory_ / "copy";
  // The copy begins at the first byte although the file stands at 7, and that position is
  // restored. The same call then fails because the copy exists.
  EXPECT_TRUE(CopyOpenFileTo(file, copy, true));
  EXPECT_FALSE(CopyOpenFileTo(file, copy, true));
  EXPECT_EQ(Contents(copy), contents);
  EXPECT_EQ(GetFileSizeUtf8(copy), 100'000);
  // A directory has no file size and gives -1.
  EXPECT_EQ(GetFileSizeUtf8(directory_.Path()), -1);
  EXPECT_EQ(file.GetPosition(), 7);
}

TEST(FilePaths, NamesAndTitles) {
  // Both kinds of slash separate names, and the title ends before the last dot, so ".profile" has
  // an empty one. A path ending in a slash succeeds with an empty name; only the empty path is
  // refused.
  const struct {
    const char *path, *name, *title;
  } cases[] = {{"/a/b.tar.gz", "b.tar.gz", "b.tar"},
               {"C:\\docs\\plan.txt", "plan.txt", "plan"},
               {"/a/", "", ""},
               {".profile", ".profile", ""},
               {"README", "README", "README"}};
  for (const auto& [path, name, title] : cases) {
    HString found;
    EXPECT_TRUE(GetFileName(path, found));
    EXPECT_EQ(found, name);
    EXPECT_TRUE(GetFileTitle(path, found));
    EXPECT_EQ(found, title);
  }
  HString found;
  EXPECT_FALSE(GetFileName("", found));
}

}  // namespace
