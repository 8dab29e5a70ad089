// The allocator of everything small and short-lived: string buffers, list nodes, map tables, and
// all memory of SQLite. Blocks up to 512 bytes come from free lists by size and cost a few
// instructions; larger ones come from the heap behind the same face. What the lists have taken
// from the heap stays with them, for a process serves one request. One thread only.
//
// In the checked build every block comes from the heap, so that the sanitizers see each of them.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

// A block of at least `size` bytes, aligned to 8; null for size 0.
// Throws HBadAllocException when the heap is exhausted.
void* MemoryPoolAlloc(uint32_t size);

// Gives a block back. Null is allowed.
void MemoryPoolFree(void* block);

// The block with room for `size` bytes, moved if need be, its contents kept. A null block is a new
// one; size 0 frees. When it throws HBadAllocException, the old block is as it was.
void* MemoryPoolRealloc(void* block, uint32_t size);

// The usable size of a block: what was asked for, rounded up to a multiple of 16. 0 for null.
uint32_t MemoryPoolGetSize(const void* block);

// The size that a request for `size` bytes really gets.
constexpr uint32_t MemoryPoolRoundUp(uint32_t size) { return (size + 15) & ~15u; }

// Bytes taken from the heap for small blocks, and how many of them are free.
uint64_t MemoryPoolTotalBytes();
uint64_t MemoryPoolFreeBytes();

// The pool for the standard library's containers: std::vector<T, HPoolAllocator<T>>.
template <class T>
struct HPoolAllocator {
  using value_type = T;

  HPoolAllocator() = default;
  template <class Other>
  HPoolAllocator(const HPoolAllocator<Other>&) {}

  T* allocate(size_t count) {
    static_assert(alignof(T) <= 8);
    const size_t size = std::min<size_t>(count, UINT32_MAX) * sizeof(T);
    return static_cast<T*>(
        MemoryPoolAlloc(static_cast<uint32_t>(std::min<size_t>(size, UINT32_MAX))));
  }
  void deallocate(T* block, size_t) { MemoryPoolFree(block); }
  bool operator==(const HPoolAllocator&) const { return true; }
};

// The pool as SQLite's allocator: SQLite's `sqlite3_mem_methods`, member by member, so that
//   sqlite3_config(SQLITE_CONFIG_MALLOC, &kSqliteMemory)
// installs it before the library is first used. These routines answer null when memory is
// exhausted: an exception must not pass through the library's C code.
struct SqliteMemoryMethods {
  void* (*allocate)(int size);
  void (*free)(void* block);
  void* (*reallocate)(void* block, int size);
  int (*get_size)(void* block);
  int (*round_up)(int size);
  int (*initialise)(void* data);
  void (*shut_down)(void* data);
  void* data;
};
extern const SqliteMemoryMethods kSqliteMemory;
