// Base64 (RFC 4648), and a byte buffer that can turn itself into it and back.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Four characters for every three bytes, padded with "=". With a line length, CR LF follows every
// full line, also the last.
std::string EncodeBase64(std::string_view bytes, int line_length = 0);

// The bytes that a Base64 text stands for, as generous as mail needs it: line ends and blanks are
// skipped, an incomplete group at the end is dropped, and padding ends a group but not the text.
std::string DecodeBase64(std::string_view text);

// The place of a character in the alphabet; 0 for any other, "=" included.
int Base64CharIndex(char character);
// Decodes a text group by group, without skipping anything, and answers the number of bytes. `out`
// must have room for three for each group. An incomplete group at the end is dropped.
int Base64DecodeBlock(std::string_view text, char* out);

// Bytes that grow at the end and shrink at the front. A size beyond 31 bits, and a position outside
// the buffer, throw HInvalidArgumentException.
class HGrowBuffer {
 public:
  int32_t GetSize() const { return static_cast<int32_t>(bytes_.size()); }
  const char* GetData() const { return bytes_.data(); }
  char* GetData() { return bytes_.data(); }
  std::string_view View() const { return bytes_; }

  // New bytes are 0.
  void SetSize(int32_t size);
  void Assign(std::string_view bytes) { bytes_ = bytes; }
  void Append(std::string_view bytes) { Insert(GetSize(), bytes); }
  void AppendByte(char byte) { Append({&byte, 1}); }
  void Insert(int32_t position, std::string_view bytes);
  void RemoveHead(int32_t count);
  // The same, and a NUL behind the rest that belongs to the buffer.
  void RemoveHeadText(int32_t count);
  void SetSizeZeroed(int32_t size);
  // Zeroes the first bytes, or all when `count` is negative.
  void Zero(int32_t count = -1);
  // Room for a text of that length, one byte more, and the closing NUL.
  void SetTextSize(int32_t length);
  void Swap(HGrowBuffer& other) { bytes_.swap(other.bytes_); }

  // The encoded text ends in a NUL that belongs to the buffer.
  void AppendBase64(std::string_view bytes, int line_length = 76);
  void AppendBase64Decoded(std::string_view text) { Append(::DecodeBase64(text)); }
  // The contents themselves, in lines of 76 characters.
  void EncodeBase64();
  void DecodeBase64() { bytes_ = ::DecodeBase64(bytes_); }

  // The first place at or after `start`, or -1. An empty pattern is nowhere.
  int32_t FindBytes(std::string_view pattern, int32_t start = 0, bool ignore_case = false) const;
  int32_t FindText(const char* text, int32_t start = 0) const {
    return FindBytes(text ? text : "", start);
  }
  int32_t FindOneOf(std::string_view set, int32_t start = 0) const;
  int32_t FindNoneOf(std::string_view set, int32_t start = 0) const;

 private:
  std::string bytes_;
};
