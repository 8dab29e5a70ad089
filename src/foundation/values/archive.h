#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "foundation/text/string.h"

// A stored text of the present form: six bytes that tell its length, and its own bytes. This is the
// length that such six bytes tell, or -1 when they begin a text of the older form.
constexpr int32_t kTextHeadSize = 6;
inline int64_t ReadTextHead(const char* head) {
  uint32_t first;  // the length's lower half and a marker
  uint16_t upper_half;
  std::memcpy(&first, head, sizeof first);
  std::memcpy(&upper_half, head + sizeof first, sizeof upper_half);
  return first >> 16 == 0xFFFE ? int64_t{upper_half} << 16 | (first & 0xFFFF) : -1;
}

// What stored objects, values and lists are written to and read from: a row of typed fields,
// little-endian, without padding.
//
// An archive in memory puts its bytes between cursor_ and limit_, and the typed operations move
// them there without a virtual call. Where they don't suffice, ReadMore and WriteMore decide: a
// file reads, a buffer grows, and what cannot be satisfied is refused there.
//
// A refused read throws, or answers 0 or an empty string when the archive tolerates it; a refused
// write answers false.
class HArchive {
 public:
  virtual ~HArchive() = default;

  uint16_t ReadShort() { return Read<uint16_t>(); }
  int32_t ReadLong() { return Read<int32_t>(); }
  uint32_t ReadDWord() { return Read<uint32_t>(); }
  double ReadDouble() { return Read<double>(); }
  bool ReadBytes(void* bytes, int32_t size) {
    if (size > limit_ - cursor_) return ReadMore(bytes, size);
    if (size <= 0) return true;
    std::memcpy(bytes, cursor_, static_cast<size_t>(size));
    cursor_ += size;
    return true;
  }

  // A text in either of its stored forms. The present form is UTF-8, repaired when it is not valid;
  // the older one is Shift_JIS with numeric character references. A length beyond the limit throws
  // HToolsException 3, one beyond 128 MiB HToolsException 5, one beyond the bytes left is refused
  // like any short read; all before memory is taken for it.
  HString ReadString();
  void ReadString(HString& text) { text = ReadString(); }

  // The number of items that follow, each of at least `item_size` bytes. A number that cannot be
  // true for the bytes left is refused like a short read, and 0 is answered for a negative one.
  int32_t ReadCount(int32_t item_size);

  bool WriteShort(uint16_t value) { return WriteBytes(&value, sizeof value); }
  bool WriteLong(int32_t value) { return WriteBytes(&value, sizeof value); }
  bool WriteDWord(uint32_t value) { return WriteBytes(&value, sizeof value); }
  bool WriteDouble(double value) { return WriteBytes(&value, sizeof value); }
  bool WriteBytes(const void* bytes, int32_t size) {
    if (size > limit_ - cursor_) return WriteMore(bytes, size);
    if (size <= 0) return true;
    std::memcpy(cursor_, bytes, static_cast<size_t>(size));
    cursor_ += size;
    return true;
  }

  // The present form: the length and its marker in 6 bytes, then the bytes. A text longer than the
  // limit is replaced by an empty one, and the answer is false.
  bool WriteString(std::string_view text);
  bool WriteString(const HString& text) { return WriteString(text.View()); }
  bool WriteString(const char* text) { return WriteString(std::string_view(text ? text : "")); }

  // How many bytes can still be read.
  virtual int64_t GetRemaining() const { return limit_ - cursor_; }

 protected:
  static_assert(std::endian::native == std::endian::little, "stored fields are moved as they are");

  // Called when fewer than `size` bytes lie between cursor_ and limit_. Each either does the whole
  // step, or leaves the cursor where it is and throws or answers false.
  virtual bool ReadMore(void* bytes, int32_t size) = 0;
  virtual bool WriteMore(const void* bytes, int32_t size) = 0;

  // Reads a text of the present form that lies in memory, whole and valid. For any other, and for
  // an empty one, it reads nothing and answers nothing.
  std::string_view ReadTextInPlace();

  char* cursor_ = nullptr;
  char* limit_ = nullptr;

 private:
  template <typename T>
  T Read() {
    T value;
    return ReadBytes(&value, sizeof value) ? value : T();
  }
};

// The longest text that archives read and write, in bytes; -1, as at the start, means no limit.
int32_t GetArchiveStringLimit();
void SetArchiveStringLimit(int32_t limit);

// Whether archives throw for what cannot be right (on at the start), or read it as nothing.
bool GetArchiveChecks();
void SetArchiveChecks(bool on);
