/*
 * Exercises the ways a picture is recognised: by the ending of its name, by its first bytes, and,
 * for a JPEG, by the orientation stored in its Exif notes. The checks that only ask return a
 * value, while those beginning with Require throw an HQXException. Test files are spelled as
 * hexadecimal text, which Bytes turns into the bytes written to the temporary directory.
 */
#include "foundation/files/image_file.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"
#include "memory_archive.h"
#include "support/temp_directory.h"

namespace {

TEST(ImageFile, IsKnownByItsName) {
  // Only what follows the last dot counts, in either case, and it must match whole. That is why
  // "a.jp" fails below, as does "png", which has no dot.
  for (const char* name : {"PHOTO.JPEG", "a.b.gif", "x.pjpeg"})
    EXPECT_TRUE(IsImageFileName(name)) << name;
  for (const char* name : {"photo.jpeg.txt", "photo.", "png", "", "a.jp"}) {
    EXPECT_FALSE(IsImageFileName(name)) << name;
    EXPECT_THROW(RequireImageFileName(name), HQXException);
  }
  EXPECT_TRUE(IsScriptFileName("a.JS"));
  EXPECT_THROW(RequireScriptFileName("a.json"), HQXException);
}

TEST(ImageFile, IsKnownByItsFirstBytes) {
  const TempDirectory directory;
  // A signature counts only when complete: FF D8 FF is enough, FF D8 is not.
  const std::pair<const char*, bool> kCases[] = {
      {"FF D8 FF", true},
      {"89 50 4E 47 0D 0A 1A 0A 00", true},
      {"47 49 46 38 39 61", true},
      {"FF D8", false},
      {"89 50 4E 47 0D 0A 1A", false},
      {"", false},
      {"3C 73 76 67 3E 3C 2F", false},
  };
  for (const auto& [bytes, is_image] : kCases) {
    EXPECT_EQ(GetImageFileType(directory.Write("file", Bytes(bytes))), is_image) << bytes;
  }
  EXPECT_THROW(RequireImageFile(directory / "missing"), HQXException);
}

// Each file begins as a JPEG does; what follows are its first segments.
TEST(ImageFile, TellsHowACameraWasHeld) {
  const std::string kNotes = "FF E1 00 22 45 78 69 66 00 00 ";
  const std::string kBigEndian =
      "4D 4D 00 2A 00 00 00 08 00 02 01 0F 00 02 00 00 00 01 41 00 00 00 ";
  // The second and third cases differ from the first by one byte each: a value of 9 is out of
  // range, and field type 4 stands where 3 is needed, so both give 0. The notes that begin with 49
  // 49 store the low byte first, so their 8 is written 08 00. A segment length of 0, less than the
  // length field itself, must end the search.
  const std::pair<std::string, int32_t> kCases[] = {
      {kNotes + kBigEndian + "01 12 00 03 00 00 00 01 00 06 00 00", 6},
      {kNotes + kBigEndian + "01 12 00 03 00 00 00 01 00 09 00 00", 0},
      {kNotes + kBigEndian + "01 12 00 04 00 00 00 01 00 06 00 00", 0},
      {kNotes + "49 49 2A 00 0A 00 00 00 FF FF 01 00 12 01 03 00 01 00 00 00 08 00", 8},
      {"FF E0 00 04 4A 46 " + kNotes + kBigEndian + "01 12 00 03 00 00 00 01 00 03 00 00", 3},
      // Only the first notes count, and the picture itself is not searched.
      {"FF E1 00 08 68 74 74 70 3A 2F " + kNotes + kBigEndian +
           "01 12 00 03 00 00 00 01 00 06 00 00",
       0},
      {"FF DA 00 02 " + kNotes + kBigEndian + "01 12 00 03 00 00 00 01 00 06 00 00", 0},
      {kNotes + kBigEndian, 0},
      {"FF E0 00 00 FF E0 00 00", 0},
  };
  const TempDirectory directory;
  for (const auto& [segments, orientation] : kCases) {
    EXPECT_EQ(GetJpegExifOrientation(directory.Write("photo", Bytes("FF D8 " + segments))),
              orientation)
        << segments;
  }
  // A file that cannot be read gives 0, as if it had no orientation.
  EXPECT_EQ(GetJpegExifOrientation(directory / "missing"), 0);
}

}  // namespace
