#include "foundation/memory_pool.h"

#include <cstdlib>
#include <cstring>

#include "foundation/exception.h"

namespace {

#ifdef CHECKED_BUILD
constexpr uint32_t kLargestPooled = 0;
#else
constexpr uint32_t kLargestPooled = 512;
#endif
constexpr uint32_t kRefill = 20;  // blocks that an empty list asks for at once
constexpr uint32_t kLargestChunk = 10 << 20;

// Stands before every block. Its 8 bytes keep the block aligned to 8.
struct Header {
  uint32_t size;
  uint32_t reserved;
};

struct FreeBlock {
  Header header;
  FreeBlock* next;
};

// Chunks are linked only so that leak checkers find them.
struct Chunk {
  Chunk* next;
};

FreeBlock* free_blocks[kLargestPooled / 16 + 1];
char* chunk_begin;
char* chunk_end;
Chunk* chunks;
uint64_t total_bytes;
uint64_t free_bytes;

Header* HeaderOf(void* block) { return static_cast<Header*>(block) - 1; }

void AddFree(char* at, uint32_t size) {
  auto* block = reinterpret_cast<FreeBlock*>(at);
  block->header.size = size;
  block->next = free_blocks[size / 16];
  free_blocks[size / 16] = block;
}

// Makes a free block that is larger than needed the place to carve from; false when there is none.
bool ReuseLargerBlock(uint32_t size) {
  for (uint32_t larger = size + 16; larger <= kLargestPooled; larger += 16) {
    FreeBlock* block = free_blocks[larger / 16];
    if (!block) continue;
    free_blocks[larger / 16] = block->next;
    chunk_begin = reinterpret_cast<char*>(block);
    chunk_end = chunk_begin + larger + sizeof(Header);
    return true;
  }
  return false;
}

// Chunks grow with the pool, so that a large working set takes few calls of the heap.
bool AddChunk(uint32_t wanted_now) {
  uint64_t wanted = 2 * wanted_now + ((total_bytes / 16 + 15) & ~uint64_t{15});
  if (wanted > kLargestChunk) wanted = kLargestChunk;
  const size_t size = (wanted + sizeof(Chunk) + 4096) & ~size_t{4095};
  auto* chunk = static_cast<Chunk*>(std::malloc(size));
  if (!chunk) return false;
  chunk->next = chunks;
  chunks = chunk;
  chunk_begin = reinterpret_cast<char*>(chunk + 1);
  chunk_end = reinterpret_cast<char*>(chunk) + size;
  total_bytes += size - sizeof(Chunk);
  free_bytes += size - sizeof(Chunk);
  return true;
}

// Carves up to kRefill blocks and puts them on their list; false when memory is exhausted.
bool Refill(uint32_t size) {
  const uint32_t whole = size + sizeof(Header);
  if (chunk_end - chunk_begin < whole) {
    const auto rest = static_cast<uint32_t>(chunk_end - chunk_begin);
    if (rest >= sizeof(Header) + 16) AddFree(chunk_begin, (rest - sizeof(Header)) & ~15u);
    chunk_begin = chunk_end = nullptr;
    const bool mostly_free = total_bytes < 2 * free_bytes;
    if (!(mostly_free && ReuseLargerBlock(size)) && !AddChunk(kRefill * whole)) return false;
  }
  uint32_t count = static_cast<uint32_t>((chunk_end - chunk_begin) / whole);
  if (count > kRefill) count = kRefill;
  // From the last to the first: the list then hands them out in the order of their addresses.
  for (uint32_t i = count; i-- > 0;) AddFree(chunk_begin + i * whole, size);
  chunk_begin += count * whole;
  return true;
}

// Null when memory is exhausted or `size` is 0.
void* Allocate(uint32_t size) {
  if (size == 0 || size > UINT32_MAX - 15 - sizeof(Header)) return nullptr;
  size = MemoryPoolRoundUp(size);
  if (size > kLargestPooled) {
    auto* header = static_cast<Header*>(std::malloc(size + sizeof(Header)));
    if (!header) return nullptr;
    header->size = size;
    return header + 1;
  }
  FreeBlock*& first = free_blocks[size / 16];
  if (!first && !Refill(size)) return nullptr;
  FreeBlock* block = first;
  first = block->next;
  free_bytes -= size + sizeof(Header);
  return &block->header + 1;
}

void* Reallocate(void* block, uint32_t size) {
  if (!block) return Allocate(size);
  if (size == 0) return MemoryPoolFree(block), nullptr;
  const uint32_t old_size = HeaderOf(block)->size;
  if (old_size >= size) return block;
  void* moved = Allocate(size);
  if (!moved) return nullptr;
  std::memcpy(moved, block, old_size);
  MemoryPoolFree(block);
  return moved;
}

}  // namespace

void* MemoryPoolAlloc(uint32_t size) {
  void* block = Allocate(size);
  if (!block && size) throw HBadAllocException();
  return block;
}

void MemoryPoolFree(void* block) {
  if (!block) return;
  Header* header = HeaderOf(block);
  if (header->size > kLargestPooled) return std::free(header);
  free_bytes += header->size + sizeof(Header);
  AddFree(reinterpret_cast<char*>(header), header->size);
}

void* MemoryPoolRealloc(void* block, uint32_t size) {
  void* moved = Reallocate(block, size);
  if (!moved && size) throw HBadAllocException();
  return moved;
}

uint32_t MemoryPoolGetSize(const void* block) {
  return block ? (static_cast<const Header*>(block) - 1)->size : 0;
}

uint64_t MemoryPoolTotalBytes() { return total_bytes; }
uint64_t MemoryPoolFreeBytes() { return free_bytes; }

const SqliteMemoryMethods kSqliteMemory = {
    [](int size) { return size > 0 ? Allocate(static_cast<uint32_t>(size)) : nullptr; },
    MemoryPoolFree,
    [](void* block, int size) {
      return size > 0 ? Reallocate(block, static_cast<uint32_t>(size)) : nullptr;
    },
    [](void* block) { return static_cast<int>(MemoryPoolGetSize(block)); },
    [](int size) { return static_cast<int>(MemoryPoolRoundUp(static_cast<uint32_t>(size))); },
    [](void*) { return 0; },
    [](void*) {},
    nullptr,
};
