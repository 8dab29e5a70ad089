#include "objectdb/stores/record_heap.h"

#include <limits>
#include <map>

#include "foundation/files/file.h"

namespace {

constexpr int32_t kHeaderSize = 16;
constexpr int32_t kBlockHead = 12;
constexpr int32_t kBlockFrame = kBlockHead + 4;  // the block's own position stands behind its data
constexpr int32_t kSmallestRest = 32;
constexpr int32_t kNone = -1;

struct FileHeader {
  uint32_t state;
  int32_t first_block;
  int32_t free_head;
  int32_t unused;
};

// Runs a step on the file; its failure becomes the exception that callers of a store expect.
template <class Step>
auto Checked(const Step& step) {
  try {
    return step();
  } catch (const std::system_error& error) {
    ThrowFileException(error.code());
  }
}

}  // namespace

void HRecordHeap::Open(platform::File file) {
  Close();
  file_ = std::move(file);
  length_ = Checked([&] { return static_cast<int64_t>(file_.Length()); });
  if (length_ == 0) return;
  FileHeader header;
  Read(0, &header, sizeof header);
  state_ = header.state;
  first_block_ = header.first_block;
  free_head_ = header.free_head;
}

void HRecordHeap::Close() { *this = HRecordHeap(growth_unit_); }

void HRecordHeap::Read(int64_t position, void* bytes, int32_t size) const {
  if (position < 0 || position > length_) throw HFileException(kFileErrorBadSeek);
  const size_t count = Checked([&] { return file_.ReadAt(position, bytes, size); });
  if (count != static_cast<size_t>(size)) throw HFileException(kFileErrorEndOfFile);
}

void HRecordHeap::Write(int64_t position, const void* bytes, int32_t size) {
  if (position < 0 || position > length_) throw HFileException(kFileErrorBadSeek);
  Checked([&] { file_.WriteAt(position, bytes, size); });
  if (journaling_) changes_.emplace_back(position, size);
}

bool HRecordHeap::IsSound() const {
  std::map<int64_t, Block> free_blocks;
  Block block;
  for (int64_t start = kHeaderSize; start < length_; start += int64_t{block.size} + kBlockFrame) {
    if (!ReadBlock(start, block)) return false;
    if (block.previous != 0 || block.next != 0) free_blocks[start] = block;
  }
  for (int32_t start = free_head_, previous = kNone; start != kNone;) {
    const auto listed = free_blocks.extract(start);
    if (!listed || listed.mapped().previous != previous) return false;
    previous = std::exchange(start, listed.mapped().next);
  }
  return free_blocks.empty();
}

int32_t HRecordHeap::Allocate(int32_t size) {
  if (size < 1 || size > std::numeric_limits<int32_t>::max() - kBlockFrame)
    throw HFileException(kFileErrorGeneric);
  int32_t start = free_head_;
  // A damaged list may run in a circle.
  for (int64_t steps = length_ / kBlockFrame; start != kNone && steps >= 0; --steps) {
    Block block;
    if (!ReadBlock(start, block) || !block.IsFree()) throw HFileException(kFileErrorInvalidFile);
    if (block.size >= size) return TakeFrom(start, block, size);
    start = block.next;
  }
  if (start != kNone) throw HFileException(kFileErrorInvalidFile);
  return Grow(size);
}

// The front of a free block becomes the used one, and what is left takes its place in the list.
int32_t HRecordHeap::TakeFrom(int32_t start, const Block& block, int32_t size) {
  if (block.size - size < kSmallestRest) {
    Relink(block, block.next, block.previous);
    WriteBlock(start, {block.size});
  } else {
    const int32_t rest = start + size + kBlockFrame;
    Relink(block, rest, rest);
    WriteBlock(rest, {block.size - size - kBlockFrame, block.previous, block.next});
    WriteBlock(start, {size});
  }
  return start + kBlockHead;
}

int32_t HRecordHeap::Grow(int32_t size) {
  const int64_t start = length_ ? length_ : kHeaderSize;
  int64_t end = start + size + kBlockFrame;
  if (growth_unit_ > 0) end = ((end - 1) / growth_unit_ + 1) * growth_unit_;
  if (end > std::numeric_limits<int32_t>::max()) throw HFileException(kFileErrorGeneric);
  Checked([&] { file_.SetLength(end); });
  length_ = end;

  const int32_t position = static_cast<int32_t>(start);
  const int32_t whole = static_cast<int32_t>(end - start) - kBlockFrame;
  if (whole - size < kSmallestRest) {
    WriteBlock(position, {whole});
  } else {
    WriteBlock(position, {size});
    PushFree(position + size + kBlockFrame, whole - size - kBlockFrame);
  }
  if (first_block_ == kNone) {
    first_block_ = position + kBlockHead;
    header_changed_ = true;
  }
  return position + kBlockHead;
}

void HRecordHeap::Free(int32_t position) {
  int32_t start = position - kBlockHead;
  Block block;
  if (!ReadBlock(start, block) || block.previous != 0 || block.next != 0) return;

  Block following;
  const int64_t end = int64_t{start} + block.size + kBlockFrame;
  const bool joins_following = ReadBlock(end, following) && following.IsFree();

  Block preceding;
  int32_t preceding_start = kNone;
  if (start > kHeaderSize) Read(start - 4, &preceding_start, 4);
  const bool joins_preceding = preceding_start < start && ReadBlock(preceding_start, preceding) &&
                               preceding.IsFree() &&
                               preceding_start + preceding.size + kBlockFrame == start;

  if (joins_following) block.size += following.size + kBlockFrame;
  if (joins_preceding) {
    if (joins_following) {
      Relink(following, following.next, following.previous);
      ReadBlock(preceding_start, preceding);  // the two may have been neighbours in the list
    }
    preceding.size += block.size + kBlockFrame;
    WriteBlock(preceding_start, preceding);
  } else if (joins_following) {
    Relink(following, start, start);
    WriteBlock(start, {block.size, following.previous, following.next});
  } else {
    PushFree(start, block.size);
  }
}

void HRecordHeap::PushFree(int32_t start, int32_t size) {
  WriteBlock(start, {size, kNone, free_head_});
  if (free_head_ != kNone) Write(free_head_ + 4, &start, 4);
  free_head_ = start;
  header_changed_ = true;
}

void HRecordHeap::Relink(const Block& block, int32_t from_previous, int32_t from_next) {
  if (block.previous != kNone) {
    Write(block.previous + 8, &from_previous, 4);
  } else {
    free_head_ = from_previous;
    header_changed_ = true;
  }
  if (block.next != kNone) Write(block.next + 4, &from_next, 4);
}

bool HRecordHeap::ReadBlock(int64_t start, Block& block) const {
  if (start < kHeaderSize || start + kBlockFrame > length_) return false;
  Read(start, &block, sizeof block);
  if (block.size < 1 || start + block.size + kBlockFrame > length_) return false;
  int32_t own_start;
  Read(start + kBlockHead + block.size, &own_start, 4);
  return own_start == start;
}

void HRecordHeap::WriteBlock(int32_t start, const Block& block) {
  Write(start, &block, sizeof block);
  Write(int64_t{start} + kBlockHead + block.size, &start, 4);
}

void HRecordHeap::Flush() {
  if (header_changed_) {
    const FileHeader header = {state_, first_block_, free_head_, 0};
    Write(0, &header, sizeof header);
    header_changed_ = false;
  }
  Checked([&] { file_.Sync(); });
}

void HRecordHeap::WriteState(uint32_t state) {
  state_ = state;
  Checked([&] {
    file_.WriteAt(0, &state_, sizeof state_);
    file_.Sync();
  });
}

void HRecordHeap::BeginJournal() {
  WriteState(state_ | kWriting);
  changes_.clear();
  journaling_ = true;
}

void HRecordHeap::EndJournal(const std::string& mirror) {
  journaling_ = false;
  try {
    if (!changes_.empty()) CopyChanges(mirror);
  } catch (const HFileException&) {
    // The file itself is whole, and the mirror is marked as one that is not.
  }
  changes_.clear();
  WriteState(0);
}

void HRecordHeap::CopyChanges(const std::string& mirror) {
  platform::File copy;
  platform::OpenMode mode;
  mode.access = platform::Access::kReadWrite;
  mode.exclusive = true;
  uint32_t copy_state = 0;
  if (copy.Open(mirror, mode)) return;
  Checked([&] {
    if (copy.ReadAt(0, &copy_state, 4) != 4 || copy_state & kWriting) return;
    // The data file is whole from here on.
    WriteState(kMirroring);
    copy_state |= kWriting;
    copy.WriteAt(0, &copy_state, 4);
    copy.Sync();
    std::vector<char> bytes;
    for (auto [position, size] : changes_) {
      if (position == 0) position += 4, size -= 4;  // the copy keeps its own mark
      bytes.resize(size);
      Read(position, bytes.data(), size);
      copy.WriteAt(position, bytes.data(), size);
    }
    copy_state = 0;
    copy.WriteAt(0, &copy_state, 4);
    copy.Sync();
    copy.Close();
  });
}
