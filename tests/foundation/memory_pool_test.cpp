/*
 * Exercises the memory pool through its own functions and through the table of functions given to
 * SQLite. The tests cover rounding of sizes, contents that survive growth, separation of live
 * blocks, reuse of freed ones, and the two ways of reporting that memory cannot be had.
 */
#include "foundation/memory_pool.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <random>

#include "foundation/exception.h"

namespace {

TEST(MemoryPool, RoundsSizesUpAndKeepsContentsWhenABlockMoves) {
  auto* block = static_cast<char*>(MemoryPoolAlloc(20));
  // The 20 bytes are rounded up to 32, all of them usable, so growing to 30 leaves the block where
  // it is.
  EXPECT_EQ(MemoryPoolGetSize(block), 32u);
  std::memset(block, 'x', 32);
  EXPECT_EQ(MemoryPoolRealloc(block, 30), block);
  for (uint32_t size : {40u, 600u, 70000u}) {
    block = static_cast<char*>(MemoryPoolRealloc(block, size));
    EXPECT_EQ(std::string(block, 32), std::string(32, 'x'));
  }
  EXPECT_EQ(MemoryPoolRealloc(block, 0), nullptr);
  EXPECT_EQ(MemoryPoolAlloc(0), nullptr);
}

TEST(MemoryPool, LiveBlocksNeverOverlap) {
  std::mt19937 random(7);
  std::vector<std::pair<unsigned char*, uint32_t>> blocks(500);
  for (int step = 0; step < 50000; ++step) {
    const size_t at = random() % blocks.size();
    auto& [block, size] = blocks[at];
    // A block is filled with a mark taken from its slot. If the mark is still complete when the
    // block is freed, no block with another mark has written into it.
    const auto mark = static_cast<unsigned char>(at);
    if (block) {
      ASSERT_EQ(std::count(block, block + size, mark), size) << "step " << step;
      MemoryPoolFree(block);
    }
    size = 1 + random() % 700;
    block = static_cast<unsigned char*>(MemoryPoolAlloc(size));
    ASSERT_EQ(reinterpret_cast<uintptr_t>(block) % 8, 0u);
    std::memset(block, mark, size);
  }
  for (auto [block, size] : blocks) MemoryPoolFree(block);
}

#ifndef CHECKED_BUILD
TEST(MemoryPool, ReusesWhatWasFreed) {
  void* block = MemoryPoolAlloc(512);
  const uint64_t free_bytes = MemoryPoolFreeBytes();
  MemoryPoolFree(block);
  // Freeing gives back the 512 bytes and 8 more that the pool spends on the block.
  EXPECT_EQ(MemoryPoolFreeBytes(), free_bytes + 520);
  // 500 is rounded up to 512, so the freed block fits again.
  EXPECT_EQ(MemoryPoolAlloc(500), block);
  MemoryPoolFree(block);
}
#endif

TEST(MemoryPool, AnswersExhaustionByAnExceptionButToSqliteByNull) {
  EXPECT_THROW(MemoryPoolAlloc(UINT_MAX), HBadAllocException);
  void* block = kSqliteMemory.allocate(100);
  EXPECT_EQ(kSqliteMemory.get_size(block), 112);
  // SQLite expects null and not an exception. The refused call leaves the old block valid, and it
  // still has to be freed.
  EXPECT_EQ(kSqliteMemory.reallocate(block, -1), nullptr);
  kSqliteMemory.free(block);
}

}  // namespace
