// printf with typed arguments: what `HString::Format` and its kin are made of.
//
// An argument knows its own type, so "%ld", "%d" and "%lld" all print an integer of any width
// right, and a text given to "%d" is refused instead of read as a number. Flags, width and
// precision are those of the C library, counted in bytes. "%n" does not exist.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class HFormatArgument {
 public:
  enum class Kind { kSigned, kUnsigned, kReal, kText, kPointer };

  HFormatArgument(bool value) : HFormatArgument(static_cast<int>(value)) {}
  HFormatArgument(char value) : HFormatArgument(static_cast<int>(value)) {}
  HFormatArgument(int value) : kind_(Kind::kSigned), size_(sizeof value) { signed_ = value; }
  HFormatArgument(long value) : kind_(Kind::kSigned), size_(sizeof value) { signed_ = value; }
  HFormatArgument(long long value) : kind_(Kind::kSigned), size_(sizeof value) { signed_ = value; }
  HFormatArgument(unsigned value) : kind_(Kind::kUnsigned), size_(sizeof value) {
    unsigned_ = value;
  }
  HFormatArgument(unsigned long value) : kind_(Kind::kUnsigned), size_(sizeof value) {
    unsigned_ = value;
  }
  HFormatArgument(unsigned long long value) : kind_(Kind::kUnsigned), size_(sizeof value) {
    unsigned_ = value;
  }
  HFormatArgument(double value) : kind_(Kind::kReal), size_(sizeof value) { real_ = value; }
  HFormatArgument(const char* text);  // null prints "(null)"
  HFormatArgument(std::string_view text) : kind_(Kind::kText), size_(text.size()) {
    text_ = text.data();
  }
  HFormatArgument(const std::string& text) : HFormatArgument(std::string_view(text)) {}
  HFormatArgument(const void* pointer) : kind_(Kind::kPointer), size_(sizeof pointer) {
    pointer_ = pointer;
  }

  Kind GetKind() const { return kind_; }
  bool IsInteger() const { return kind_ == Kind::kSigned || kind_ == Kind::kUnsigned; }
  int64_t GetSigned() const { return signed_; }
  // The bits of an integer at its own width: -1 of 32 bits is 4294967295.
  uint64_t GetUnsigned() const { return size_ == 4 ? static_cast<uint32_t>(unsigned_) : unsigned_; }
  double GetReal() const { return real_; }
  std::string_view GetText() const { return {text_, size_}; }
  const void* GetPointer() const { return pointer_; }

 private:
  Kind kind_;
  size_t size_;
  union {
    int64_t signed_;
    uint64_t unsigned_;
    double real_;
    const char* text_;
    const void* pointer_;
  };
};

// Appends the formatted text to `out`. A text argument counts up to its first NUL. Throws
// HInvalidArgumentException, with `out` as it was, when the format is malformed or asks for an
// argument that is missing or of another type.
void FormatText(std::string& out, std::string_view format,
                std::span<const HFormatArgument> arguments);
