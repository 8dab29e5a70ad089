/*
 * Checks two ways of reading a file through a buffer: byte by byte in both directions, and as
 * decoded characters. Files are written with lengths that place the interesting bytes around 4096,
 * where a buffer edge would show. The tests also follow the position, which counts bytes even when
 * characters are read.
 */
#include "foundation/files/file_reader.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "support/temp_directory.h"

namespace {

TEST(FileIterator, WalksOverAFileOfAnyLengthBothWays) {
  const TempDirectory directory;
  for (const int32_t length : {0, 1, 4094, 4095, 4096, 8190, 10000}) {
    std::string bytes(length, 0);
    // The values repeat every 251 bytes, which does not divide 4096, so a block read from the
    // wrong place would not match. They stay below 251, which keeps 255 free as the answer beyond
    // either end.
    for (int32_t i = 0; i < length; ++i) bytes[i] = static_cast<char>(i * 7 % 251);
    HFile file;
    ASSERT_TRUE(file.Open(directory.Write("a", bytes), 0x8001));
    HFileIterator at;
    at.Attach(&file);
    for (int32_t i = 0; i < length; ++i, at.Next()) {
      ASSERT_EQ(at.GetCurrent(), static_cast<uint8_t>(bytes[i])) << i << " of " << length;
      ASSERT_EQ(at.PeekNext(), i + 1 < length ? static_cast<uint8_t>(bytes[i + 1]) : 255);
    }
    EXPECT_TRUE(at.IsAtEnd());
    EXPECT_FALSE(at.IsValid());
    EXPECT_EQ(at.Next(), 255);
    EXPECT_EQ(at.GetPosition(), length);

    // The iterator starts where the file stands, so the file is moved to its end before the walk
    // backwards.
    file.Seek(0, SEEK_END);
    at.Attach(&file);
    for (int32_t i = length - 1; i >= 0; --i) {
      ASSERT_EQ(at.PeekPrevious(), static_cast<uint8_t>(bytes[i])) << i << " of " << length;
      ASSERT_EQ(at.Previous(), static_cast<uint8_t>(bytes[i])) << i << " of " << length;
    }
    EXPECT_TRUE(at.IsAtBegin());
    EXPECT_EQ(at.Previous(), 255);
  }
  HFile file;
  ASSERT_TRUE(file.Open(directory.Write("a", "abc"), 0x8001));
  HFileIterator start, at;
  start.Attach(&file);
  // The copy moves on its own: it goes to 2 and back to 1 while start stays at 0, so the
  // difference is -1.
  at = start;
  EXPECT_EQ(at.Advance().Advance().GetCurrent(), 'c');
  EXPECT_EQ(at.Retreat().GetCurrent(), 'b');
  EXPECT_EQ(start.Difference(at), -1);
  HFileIterator detached;
  EXPECT_THROW(detached.Next(), HFileException);
}

TEST(ConvertingFileReader, DecodesCharactersCutByItsBuffer) {
  struct Case {
    const char* charset;
    std::string character;
    int32_t code_point;
  };
  const TempDirectory directory;
  for (const Case& c : {Case{"Shift_JIS", "\x82\xA0", 0x3042}, {"UTF-8", "😀", 0x1F600}}) {
    // With 4095 bytes in front, only the first byte of the character lies within the first 4096,
    // and the rest has to come from the next read.
    for (int32_t before = 4092; before <= 4095; ++before) {
      HFile file;
      ASSERT_TRUE(
          file.Open(directory.Write("a", std::string(before, 'x') + c.character + "y"), 0x8001));
      HUcnvFileReader reader;
      reader.Attach(&file, c.charset);
      for (int32_t i = 0; i < before; ++i) ASSERT_EQ(reader.Next(), 'x');
      EXPECT_EQ(reader.GetPosition(), before) << c.charset;
      EXPECT_EQ(reader.Next(), c.code_point) << c.charset;
      const int64_t behind = before + static_cast<int64_t>(c.character.size());
      EXPECT_EQ(reader.GetPosition(), behind) << c.charset << " at " << before;
      reader.Detach();
      // The reader may have read ahead, so Detach sets the file to just behind the last character
      // delivered, for instance 4095 + 4 = 4099.
      EXPECT_EQ(file.GetPosition(), behind) << c.charset << " at " << before;
    }
  }
}

TEST(ConvertingFileReader, LeavesOutTheMarkAtTheStartAndTakesCharactersBack) {
  const TempDirectory directory;
  HFile file;
  // The literal is split because a hexadecimal escape would otherwise take the letter a as another
  // digit. Only the mark at the very start is dropped; the second arrives as a character.
  ASSERT_TRUE(file.Open(directory.Write("a",
                                        "\xEF\xBB\xBF"
                                        "a\xEF\xBB\xBF"),
                        0x8001));
  HUcnvFileReader reader;
  reader.Attach(&file);
  EXPECT_EQ(reader.Next(), 'a');
  EXPECT_EQ(reader.Next(), 0xFEFF);
  // A character taken back need not come from the file, but it must be a code point, and those end
  // at 0x10FFFF.
  EXPECT_TRUE(reader.Unget(0x1F600));
  EXPECT_EQ(reader.Next(), 0x1F600);
  EXPECT_EQ(reader.Next(), -1);
  EXPECT_TRUE(reader.IsAtEnd());
  EXPECT_FALSE(reader.Unget(0x110000));
}

}  // namespace
