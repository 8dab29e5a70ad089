/*
 * Writes numbers and texts into a growing buffer, reads them back from borrowed blocks and files,
 * and compares the exact bytes. A text is stored with its length in front, in a current form or in
 * older ones that are still read but no longer written. Files written by the buffer must be
 * readable through the file archive too. Failures arrive as exceptions, told apart by code or
 * cause.
 */
#include "objectdb/stores/serialisation_buffer.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <tuple>

#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "objectdb/stores/file_archive.h"

namespace {

TEST(SerialisationBuffer, GrowsInDoublingStepsUpToItsLimit) {
  HDatabaseBuffer buffer;
  const std::string block(4096, 'x');
  buffer.WriteBytes(block.data(), 4096);
  EXPECT_EQ(buffer.GetCapacity(), 4096);
  // The first block fills the capacity exactly, so four more bytes force the next step.
  buffer.WriteLong(7);
  EXPECT_EQ(buffer.GetCapacity(), 8192);
  // 4100 bytes written plus 30000 make 34100, which is more than 32768, so doubling ends at 65536.
  buffer.EnsureWritable(30000);
  EXPECT_EQ(buffer.GetCapacity(), 65536);
  EXPECT_EQ(buffer.GetWritten(), block + std::string("\7\0\0\0", 4));
  try {
    // The request is beyond the limit and must fail before the capacity changes.
    buffer.EnsureWritable(1 << 27);
    FAIL();
  } catch (const HToolsException& e) {
    EXPECT_EQ(e.GetCode(), 5);
  }
  EXPECT_EQ(buffer.GetCapacity(), 65536);
}

TEST(SerialisationBuffer, ReadsABorrowedBlockUpToItsEnd) {
  HDatabaseBuffer buffer;
  // After the first number three bytes are left, one too few for another.
  buffer.Attach("\5\0\0\0abc", 7);
  EXPECT_EQ(buffer.ReadLong(), 5);
  try {
    buffer.ReadLong();
    FAIL();
  } catch (const HToolsException& e) {
    EXPECT_EQ(e.GetCode(), 3);
  }
  // Without checks the short read yields 0 instead of throwing. The switch is not tied to this
  // buffer, so it is turned on again at once for whatever runs next.
  SetArchiveChecks(false);
  EXPECT_EQ(buffer.ReadLong(), 0);
  SetArchiveChecks(true);
  // A borrowed block belongs to somebody else and must not be written to or grown.
  try {
    buffer.EnsureWritable(4);
    FAIL();
  } catch (const HToolsException& e) {
    EXPECT_EQ(e.GetCode(), 1);
  }
}

TEST(SerialisationBuffer, KeepsTextsInTheirStoredForm) {
  using namespace std::string_literals;
  // Longer than 65535, so that the length needs more than 16 bits.
  const std::string long_text(70000, 'x');
  // What is read, the text, and what is written back.
  const std::tuple<std::string, std::string, std::string> kCases[] = {
      {"\0\0\xFE\xFF\0\0"s, "", "\0\0\xFE\xFF\0\0"s},
      {"\0\0\0\0"s, "", "\0\0\xFE\xFF\0\0"s},
      {"\2\0\0\0\x82\xA0"s, "\u3042", "\3\0\xFE\xFF\0\0\u3042"s},
      {"\x70\x11\xFE\xFF\1\0"s + long_text, long_text, "\x70\x11\xFE\xFF\1\0"s + long_text},
  };
  for (const auto& [stored, text, written] : kCases) {
    HDatabaseBuffer buffer;
    buffer.Attach(stored.data(), static_cast<int32_t>(stored.size()));
    const HString read = buffer.ReadString();
    EXPECT_EQ(read, text);
    EXPECT_EQ(buffer.GetRemaining(), 0);
    HDatabaseBuffer copy;
    copy.WriteString(read);
    EXPECT_EQ(copy.GetWritten(), written);
  }
}

TEST(SerialisationBuffer, PassesThroughFiles) {
  HTempFile file;
  ASSERT_TRUE(file.Open(std::filesystem::temp_directory_path().string(), kFileRemoveOnClose));
  HDatabaseBuffer buffer;
  // Holds the place of the total size, which is known only after the text is written: 4 + 6 + 4 =
  // 14.
  buffer.WriteLong(0);
  buffer.WriteString("text");
  buffer.PatchFirstLong(static_cast<int32_t>(buffer.GetWritten().size()));
  buffer.WriteTo(file);
  file.SeekToBegin();
  // The 100 is an upper bound, and the 14 bytes that the file has are what is returned.
  EXPECT_EQ(buffer.ReadFrom(file, 100), 14);
  EXPECT_EQ(buffer.ReadLong(), 14);
  EXPECT_EQ(buffer.ReadString(), "text");
  EXPECT_EQ(buffer.GetRemaining(), 0);

  file.SeekToBegin();
  HFileArchive archive(file);
  EXPECT_EQ(archive.ReadLong(), 14);
  EXPECT_EQ(archive.ReadString(), "text");
  // Reading has left the file at offset 14, so this text lands there, right behind the first one.
  archive.WriteString("more");
  archive.WriteShort(0xFFFF);
  file.Seek(14, SEEK_SET);
  EXPECT_EQ(archive.ReadString(), "more");
  try {
    // Only the two bytes of the short are left, which is not enough for a long.
    archive.ReadLong();
    FAIL();
  } catch (const HFileException& e) {
    EXPECT_EQ(e.GetCause(), kFileErrorEndOfFile);
  }
}

}  // namespace
