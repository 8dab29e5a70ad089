#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "platform/file_system.h"

// A file divided into blocks of any size that are allocated and freed like memory: the ground of
// the single-file stores.
//
// A block is known by the position of its data. Failures of the disk and of the file's structure
// throw HFileException.
class HRecordHeap {
 public:
  // The file grows by multiples of the unit; 0 lets it grow by exactly what is needed.
  explicit HRecordHeap(int32_t growth_unit) : growth_unit_(growth_unit) {}

  // Takes over an open file and reads its header; an empty file becomes a heap at first use.
  void Open(platform::File file);
  // Forgets everything that was not written.
  void Close();
  bool IsOpen() const { return file_.IsOpen(); }

  // Whether blocks fill the file, and exactly the free ones are linked in both directions. Reads
  // the head of every block.
  bool IsSound() const;

  // Finds room for so many bytes. Refuses with HFileException 1 what the file cannot hold.
  int32_t Allocate(int32_t size);
  // Gives a block back and joins it with free neighbours. What is no used block is ignored.
  void Free(int32_t position);
  // The first block that was ever allocated, the entrance to everything else; -1 before.
  int32_t GetFirstBlock() const { return first_block_; }

  // Reading beyond the end throws HFileException 14.
  void Read(int64_t position, void* bytes, int32_t size) const;
  void Write(int64_t position, const void* bytes, int32_t size);

  // Brings everything written so far, and the header, to the disk.
  void Flush();

  // A commit that a crash may not leave half done unnoticed: the file is marked before its first
  // write and cleared after its last one, and a file found marked is refused by its store. The
  // mirror, a copy of the file that somebody put beside it, then gets the same writes.
  void BeginJournal();
  void EndJournal(const std::string& mirror);
  bool IsMarked() const { return (state_ & kWriting) != 0; }

 private:
  // Bits of the file's first word.
  static constexpr uint32_t kWriting = 0x00010000;
  static constexpr uint32_t kMirroring = 0x01000000;

  // What stands before a block's data. Both links are 0 in a used block, and neither is in a free
  // one.
  struct Block {
    int32_t size = 0;
    int32_t previous = 0;
    int32_t next = 0;
    bool IsFree() const { return previous != 0 && next != 0; }
  };

  bool ReadBlock(int64_t start, Block& block) const;
  void WriteBlock(int32_t start, const Block& block);
  // Points the neighbours in the free list, or its head, at another block.
  void Relink(const Block& block, int32_t from_previous, int32_t from_next);
  void PushFree(int32_t start, int32_t size);
  int32_t TakeFrom(int32_t start, const Block& block, int32_t size);
  int32_t Grow(int32_t size);
  void WriteState(uint32_t state);
  void CopyChanges(const std::string& mirror);

  platform::File file_;
  int32_t growth_unit_;
  uint32_t state_ = 0;
  int32_t first_block_ = -1;
  int32_t free_head_ = -1;
  int64_t length_ = 0;
  bool header_changed_ = false;
  bool journaling_ = false;
  std::vector<std::pair<int64_t, int32_t>> changes_;
};
