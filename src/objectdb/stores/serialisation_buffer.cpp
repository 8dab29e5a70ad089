/*
 * Keeps one record between a start, a cursor and a limit: typed operations move the cursor, and
 * the limit ends what may be read or filled. Filling methods first drop the earlier contents
 * through Free, which returns only owned memory to the pool. Writing goes through EnsureWritable
 * and Resize, which may move the block, so pointers and views into it do not outlast a write that
 * grows it.
 */
#include "objectdb/stores/serialisation_buffer.h"

#include <algorithm>
#include <cstring>

#include "foundation/exception.h"
#include "foundation/files/file.h"
#include "foundation/memory_pool.h"

namespace {

constexpr int64_t kLargestBuffer = 1 << 27;
constexpr int64_t kGrowthStep = 4096;

}  // namespace

void HDatabaseBuffer::Attach(const void* bytes, int32_t size) {
  Free();
  begin_ = cursor_ = static_cast<char*>(const_cast<void*>(bytes));
  limit_ = begin_ + std::max(size, 0);
  borrowed_ = true;
}

void HDatabaseBuffer::Allocate(int32_t size) {
  Free();
  if (size > 0) Resize(size);
}

void HDatabaseBuffer::LoadFrom(const void* bytes, int32_t size) {
  Allocate(size);
  if (size > 0) std::memcpy(begin_, bytes, static_cast<size_t>(size));
}

int32_t HDatabaseBuffer::ReadFrom(HFile& file, int32_t size) {
  Allocate(size);
  const int32_t count = size > 0 ? file.Read(begin_, size) : 0;
  // A short read lowers the limit, so the zeroed remainder is not taken for data.
  limit_ = begin_ + count;
  return count;
}

void HDatabaseBuffer::WriteTo(HFile& file) const {
  if (cursor_ > begin_) file.Write(begin_, static_cast<int32_t>(cursor_ - begin_));
}

void HDatabaseBuffer::Free() {
  if (!borrowed_) MemoryPoolFree(begin_);
  begin_ = cursor_ = limit_ = nullptr;
  borrowed_ = false;
}

std::string_view HDatabaseBuffer::GetRest() const {
  return {cursor_, static_cast<size_t>(limit_ - cursor_)};
}

std::string_view HDatabaseBuffer::GetWritten() const {
  return {begin_, static_cast<size_t>(cursor_ - begin_)};
}

void HDatabaseBuffer::PatchFirstLong(int32_t value) { std::memcpy(begin_, &value, sizeof value); }

void HDatabaseBuffer::EnsureWritable(int32_t size) {
  if (size <= limit_ - cursor_) return;
  const int64_t needed = (cursor_ - begin_) + int64_t{size};
  if (needed > kLargestBuffer) throw HToolsException(5);
  if (borrowed_) throw HToolsException(1);
  // Doubling starts at 4096 or more and ends on a multiple of it: a capacity of 5000 with 6000
  // needed becomes 10000, then 12288.
  int64_t capacity = std::max<int64_t>(GetCapacity(), kGrowthStep);
  while (capacity < needed) capacity *= 2;
  Resize(static_cast<int32_t>((capacity + kGrowthStep - 1) / kGrowthStep * kGrowthStep));
}

void HDatabaseBuffer::Resize(int32_t capacity) {
  const int32_t old_capacity = GetCapacity();
  // The cursor is kept as a distance because reallocation may move the block.
  const auto offset = cursor_ - begin_;
  begin_ = static_cast<char*>(MemoryPoolRealloc(begin_, static_cast<uint32_t>(capacity)));
  std::memset(begin_ + old_capacity, 0, static_cast<size_t>(capacity - old_capacity));
  cursor_ = begin_ + offset;
  limit_ = begin_ + capacity;
}

bool HDatabaseBuffer::ReadMore(void*, int32_t) {
  if (GetArchiveChecks()) throw HToolsException(3);
  return false;
}

bool HDatabaseBuffer::WriteMore(const void* bytes, int32_t size) {
  EnsureWritable(size);
  std::memcpy(cursor_, bytes, static_cast<size_t>(size));
  cursor_ += size;
  return true;
}

std::string_view HDatabaseBuffer::ReadName() {
  const std::string_view text = ReadTextInPlace();
  if (!text.empty()) return text;
  // An empty name also comes this way; the member keeps the converted text alive for the returned
  // view.
  name_ = ReadString();
  return name_;
}
