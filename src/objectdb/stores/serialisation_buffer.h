#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/values/archive.h"

class HFile;

// The bytes of one stored record, written or read through the archive's typed operations. The
// buffer owns memory that grows as it is written, or borrows a block that somebody else keeps for
// as long: a database column, say.
class HDatabaseBuffer final : public HArchive {
 public:
  HDatabaseBuffer() = default;
  HDatabaseBuffer(const HDatabaseBuffer&) = delete;
  HDatabaseBuffer& operator=(const HDatabaseBuffer&) = delete;
  ~HDatabaseBuffer() override { Free(); }

  // Reads from now on from a block that the caller keeps. Such a buffer never grows and is never
  // written.
  void Attach(const void* bytes, int32_t size);
  // Owns exactly `size` zeroed bytes, with the cursor at their start. Throws HBadAllocException.
  void Allocate(int32_t size);
  void LoadFrom(const void* bytes, int32_t size);
  // Reads up to `size` bytes from the file's position, and answers how many came.
  int32_t ReadFrom(HFile& file, int32_t size);
  // Writes everything up to the cursor.
  void WriteTo(HFile& file) const;
  // Gives up the memory, or the borrowed block.
  void Free();

  // Reads a text without a copy of its own, where that is possible. It is valid until the next name
  // is read, or the record's bytes go.
  std::string_view ReadName();

  // What follows the cursor, and stepping over so many bytes of it.
  std::string_view GetRest() const;
  void Skip(int32_t size) { cursor_ += size; }

  // The cursor back at the start; the memory stays for the next record.
  void Rewind() { cursor_ = begin_; }
  // Puts a number over the first four bytes, which must be there.
  void PatchFirstLong(int32_t value);
  // Room for `size` more bytes, in steps that double. Beyond 128 MiB in all: HToolsException 5; on
  // a borrowed block: HToolsException 1.
  void EnsureWritable(int32_t size);

  const char* GetData() const { return begin_; }
  int32_t GetCapacity() const { return static_cast<int32_t>(limit_ - begin_); }
  // What has been written or read so far.
  std::string_view GetWritten() const;

 protected:
  bool ReadMore(void* bytes, int32_t size) override;
  bool WriteMore(const void* bytes, int32_t size) override;

 private:
  void Resize(int32_t capacity);

  char* begin_ = nullptr;
  bool borrowed_ = false;
  HString name_;  // the latest one that had to be converted
};
