#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/files/file.h"
#include "foundation/text/charset.h"
#include "foundation/text/string.h"

// Walks over the bytes of an open file in both directions without loading it whole. The file stays
// its owner's, who leaves its position alone meanwhile. Reading without a file throws
// HFileException (invalidFile).
class HFileIterator {
 public:
  // What stands for "no byte" before the start and at the end.
  static constexpr uint8_t kNone = 255;

  // Starts at the file's current position; null detaches.
  void Attach(HFile* file);

  bool IsValid() const { return index_ >= 0 && GetPosition() < length_; }
  bool IsAtBegin() const { return GetPosition() == 0; }
  bool IsAtEnd() const { return GetPosition() == length_; }
  int64_t GetPosition() const { return window_start_ + index_; }
  // The length of the file when it was attached.
  int64_t GetLength() const { return length_; }

  uint8_t GetCurrent() const;
  uint8_t PeekNext();
  uint8_t PeekPrevious();
  // One byte forward or back; the answer is the new current byte.
  uint8_t Next();
  uint8_t Previous();
  // The same, to go on with the iterator.
  HFileIterator& Advance() { return Next(), *this; }
  HFileIterator& Retreat() { return Previous(), *this; }

  // How many bytes this one stands behind the other.
  int64_t Difference(const HFileIterator& other) const {
    return GetPosition() - other.GetPosition();
  }

 private:
  void Fill(int64_t start, int32_t count);
  uint8_t PeekAt(int64_t position);

  HFile* file_ = nullptr;
  int64_t length_ = 0;
  int64_t window_start_ = 0;
  int32_t index_ = 0;  // -1 before the first byte, the window's length at the end of the file
  HByteString window_;
};

// Decodes an open file of a given or detected charset character by character, and knows the byte
// offset of each. The file stays its owner's. Reading without a file throws HFileException
// (invalidFile). Ill-formed bytes read as U+FFFD.
class HUcnvFileReader {
 public:
  // Starts at the file's current position. Without a charset name the charset is detected from the
  // first bytes; a name that nobody knows means UTF-8.
  void Attach(HFile* file, const char* charset = nullptr);
  // Leaves the file right behind the last character handed out.
  void Detach();
  // Moves the file and goes on from there; answers the new offset.
  int64_t Seek(int64_t offset, int origin);
  // Forgets what was read ahead and goes on from the file's own position.
  void Reset();

  // The next code point, -1 at the end. A byte-order mark at the start of the file is left out.
  int32_t Next();
  // Puts a character in front of the next one. False for what is no code point.
  bool Unget(int32_t code_point);
  // The byte offset of the next character.
  int64_t GetPosition();
  bool IsAtEnd();

 private:
  struct Character {
    int32_t code_point;
    int64_t position;
  };

  void OpenConverterFor(const char* charset);
  // Makes sure that the next character is in the buffer, whole; false at the end.
  bool Fill();

  HFile* file_ = nullptr;
  std::string bytes_;
  size_t next_byte_ = 0;
  int64_t bytes_start_ = 0;    // where the buffer lies in the file
  int64_t last_position_ = 0;  // of the character handed out last
  std::vector<Character> put_back_;
  HConverter converter_{nullptr, nullptr};
};
