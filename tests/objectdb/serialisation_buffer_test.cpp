#include "objectdb/serialisation_buffer.h"

#include <gtest/gtest.h>

#include "foundation/exception.h"

namespace {

TEST(SerialisationBuffer, GrowsInDoublingStepsUpToItsLimit) {
  HDatabaseBuffer buffer;
  const std::string block(4096, 'x');
  buffer.WriteBytes(block.data(), 4096);
  EXPECT_EQ(buffer.GetCapacity(), 4096);
  buffer.WriteLong(7);
  EXPECT_EQ(buffer.GetCapacity(), 8192);
  buffer.EnsureWritable(30000);
  EXPECT_EQ(buffer.GetCapacity(), 65536);
  EXPECT_EQ(buffer.GetWritten(), block + std::string("\7\0\0\0", 4));
  try {
    buffer.EnsureWritable(1 << 27);
    FAIL();
  } catch (const HToolsException& e) {
    EXPECT_EQ(e.GetCode(), 5);
  }
  EXPECT_EQ(buffer.GetCapacity(), 65536);
}

TEST(SerialisationBuffer, ReadsABorrowedBlockUpToItsEnd) {
  HDatabaseBuffer buffer;
  buffer.Attach("\5\0\0\0abc", 7);
  EXPECT_EQ(buffer.ReadLong(), 5);
  try {
    buffer.ReadLong();
    FAIL();
  } catch (const HToolsException& e) {
    EXPECT_EQ(e.GetCode(), 3);
  }
  SetArchiveChecks(false);
  EXPECT_EQ(buffer.ReadLong(), 0);
  SetArchiveChecks(true);
  try {
    buffer.EnsureWritable(4);
    FAIL();
  } catch (const HToolsException& e) {
    EXPECT_EQ(e.GetCode(), 1);
  }
}

}  // namespace
