// The two strings that hold every text of the system.
//
// HString is text: UTF-8 inside, its characters code points. Positions and lengths are bytes, but
// whatever cuts, inserts or removes moves its positions so that no character is ever split.
// HByteString holds bytes: text in other encodings and raw data. The same operations, nothing
// moved.
//
// Both are values. A copy shares the text and costs an increment; the first write to a shared text
// makes a copy of its own. A string is a single pointer, null when nothing was ever assigned, and
// may be moved in memory bytewise. One thread only.
//
// Everywhere: a length of -1 means "up to the NUL"; a null text is an empty one; an argument may
// point into the string itself. Positions outside the text are no errors but where an operation
// says so. HBadAllocException leaves the string as it was.
#pragma once

#include <algorithm>
#include <compare>
#include <concepts>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <iosfwd>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/memory_pool.h"
#include "foundation/text/format.h"

// std::string, std::string_view and whatever else turns into a view of its bytes.
template <class T>
concept StandardText =
    std::convertible_to<const T&, std::string_view> && !std::convertible_to<const T&, const char*>;

// What strings without a buffer show; its size stays unknown, or compilers warn of every `GetText()
// + n`.
extern const char kSharedEmptyText[];

// Kind 1 is text, its Char a code point; kind 0 is bytes.
template <int Kind, class Char>
class HBasicString {
  static constexpr bool kIsText = Kind == 1;

 public:
  HBasicString() = default;
  HBasicString(const char* text) { Assign(text); }
  HBasicString(const char* text, int length) { Assign(text, length); }
  template <StandardText T>
  HBasicString(const T& text) {
    AssignBytes(text);
  }
  // Empty, with room for `capacity` bytes.
  explicit HBasicString(int capacity) { PrepareBuffer(capacity, false, false); }
  HBasicString(const HBasicString& other) : data_(other.data_) {
    if (data_) ++GetHeader()->references;
  }
  HBasicString(HBasicString&& other) noexcept : data_(other.data_) { other.data_ = nullptr; }
  ~HBasicString() { Release(); }

  HBasicString& operator=(const HBasicString& other) { return Assign(other), *this; }
  HBasicString& operator=(HBasicString&& other) noexcept {
    std::swap(data_, other.data_);
    return *this;
  }
  HBasicString& operator=(const char* text) { return Assign(text), *this; }
  template <StandardText T>
  HBasicString& operator=(const T& text) {
    return AssignBytes(text), *this;
  }

  // The text itself
  int GetLength() const { return data_ ? GetHeader()->length : 0; }
  bool IsEmpty() const { return GetLength() == 0; }
  // Bytes of room, the closing NUL included; 0 when there is no buffer.
  int GetCapacity() const { return data_ ? GetHeader()->capacity : 0; }
  // The text with its closing NUL, never null; valid until the string changes or ends.
  const char* GetText() const { return data_ ? data_ : kSharedEmptyText; }
  std::string_view View() const { return {GetText(), static_cast<size_t>(GetLength())}; }
  operator std::string_view() const { return View(); }
  // A temporary's text would end before it is used: name the string, or say GetText() on the spot.
  operator const char*() const& { return GetText(); }
  operator const char*() const&& = delete;
  explicit operator bool() const = delete;  // ask IsEmpty
  // The bytes as a range.
  const char* begin() const { return GetText(); }
  const char* end() const { return GetText() + GetLength(); }

  // Writing directly: the returned buffer is the string's own, holds its text and has room for
  // `length` bytes and the NUL. ReleaseBuffer then sets the length (-1: up to the first NUL).
  char* GetBuffer(int length = 0);
  void ReleaseBuffer(int length = -1);

  // Sets the length of text that was written directly; a character that would extend beyond it is
  // dropped. Throws HInvalidArgumentException when `length` is negative or beyond the buffer.
  void SetLength(int length);
  // Cuts after the character that holds byte length - 1, or extends with `fill`.
  void Resize(int length, char fill = ' ');
  // Empties the string and gives up its buffer.
  void Release() {
    if (data_ && --GetHeader()->references <= 0) MemoryPoolFree(GetHeader());
    data_ = nullptr;
  }

  // Assigning and adding. A text with a length is taken whole, but one whose first byte is NUL
  // counts as empty; a view or a string is taken byte by byte, whatever it holds.
  void Assign(const char* text, int length = -1);
  void Assign(const HBasicString& other) {
    char* const data = other.data_;
    if (data) ++other.GetHeader()->references;
    Release();
    data_ = data;
  }
  template <StandardText T>
  void Assign(const T& text) {
    AssignBytes(text);
  }
  void AssignChar(Char character);
  void AssignUnicode(std::u16string_view text);
  std::u16string ToUnicodeString() const;

  // These return the new length. A code point that UTF-8 cannot hold adds nothing.
  int Append(const char* text, int length = -1) {
    if (!text || !*text) return GetLength();
    return AppendBytes(length < 0 ? std::string_view(text)
                                  : std::string_view(text, static_cast<size_t>(length)));
  }
  int Append(const HBasicString& other) { return AppendBytes(other.View()); }
  template <StandardText T>
  int Append(const T& text) {
    return AppendBytes(text);
  }
  int AppendChar(Char character);
  int Insert(int index, const char* text, int length = -1);
  int Insert(int index, const HBasicString& other) {
    return Insert(index, other.GetText(), other.GetLength());
  }
  int InsertChar(int index, Char character);

  HBasicString& operator+=(const HBasicString& other) { return AppendBytes(other.View()), *this; }
  HBasicString& operator+=(const char* text) { return Append(text), *this; }
  // The byte as it is, so that a text can be copied byte by byte.
  HBasicString& operator+=(char byte) { return AppendBytes({&byte, 1}), *this; }
  template <StandardText T>
  HBasicString& operator+=(const T& text) {
    return AppendBytes(text), *this;
  }
  template <std::integral T>
  HBasicString& operator+=(T number) =
      delete;  // a number is no character: AppendChar or AppendFormat

  friend HBasicString operator+(HBasicString a, const HBasicString& b) { return a += b, a; }
  friend HBasicString operator+(HBasicString a, const char* b) { return a += b, a; }
  friend HBasicString operator+(HBasicString a, char b) { return a += b, a; }
  template <StandardText T>
  friend HBasicString operator+(HBasicString a, const T& b) {
    return a += b, a;
  }
  template <std::integral T>
  friend HBasicString operator+(HBasicString a, T b) = delete;

  // Removing. These return the new length.
  // The characters that hold the `count` bytes from `index`.
  int Delete(int index, int count = 1);
  // Everything from the character on that holds byte `length`.
  int Truncate(int length);
  int RemoveLast() { return Truncate(GetLength() - 1); }
  // White space here is ASCII's: 9 to 13 and 32.
  void Trim() { TrimRight(), TrimLeft(); }
  void TrimLeft();
  void TrimRight();
  // Repetitions of one character, or of one text.
  void TrimChar(Char character) { TrimRightChar(character), TrimLeftChar(character); }
  void TrimLeftChar(Char character);
  void TrimRightChar(Char character);
  void TrimString(const char* text) { TrimRightString(text), TrimLeftString(text); }
  void TrimLeftString(const char* text);
  void TrimRightString(const char* text);
  // One LF or CR LF at the end.
  void TrimNewline();

  // Single characters
  // The byte at `index`; the closing NUL can be read as well. Throws HInvalidArgumentException
  // outside the buffer.
  char GetAt(int index) const;
  char GetAtOrZero(int index) const {
    return index >= 0 && index < GetCapacity() ? data_[index] : '\0';
  }
  char operator[](std::integral auto index) const { return GetAt(static_cast<int>(index)); }
  // The first byte, or 0.
  char GetFirstChar() const { return *GetText(); }
  // The last character, or 0.
  Char GetLastChar() const;
  // The character that holds the byte at `index`, or 0.
  Char GetCodePointAt(int index) const;
  // Replaces the character that holds the byte at `index`. Beyond the end, blanks fill the gap;
  // character 0 cuts the text there.
  void SetAt(int index, Char character);
  // ASCII letters only, up to the first NUL.
  void MakeUpper();
  void MakeLower();

  // Parts of the text: the characters that hold the bytes asked for.
  HBasicString Mid(int start, int count) const;
  HBasicString MidFrom(int start) const;
  HBasicString Left(int count) const;
  HBasicString Right(int count) const;
  // The leading run of bytes that occur in `set`, or that do not.
  HBasicString SpanIncluding(const char* set) const;
  HBasicString SpanExcluding(const char* set) const;

  // Replaces the contents by printf's output and returns the new length: see format.h. The string
  // itself may be among the arguments. Throws HInvalidArgumentException, the string unchanged, when
  // the arguments don't fit the format.
  template <class... Arguments>
  int Format(const char* format, const Arguments&... arguments) {
    return FormatV(format, {ToArgument(arguments)...});
  }
  template <class... Arguments>
  int AppendFormat(const char* format, const Arguments&... arguments) {
    return AppendFormatV(format, {ToArgument(arguments)...});
  }
  template <class... Arguments>
  static HBasicString Formatted(const char* format, const Arguments&... arguments) {
    HBasicString text;
    text.Format(format, arguments...);
    return text;
  }
  int FormatV(const char* format, std::initializer_list<HFormatArgument> arguments);
  int AppendFormatV(const char* format, std::initializer_list<HFormatArgument> arguments);

  // Comparing: below, equal or above 0. With a length above 0, at most that many bytes count.
  int Compare(const char* text, int length = -1) const;
  int Compare(const HBasicString& other) const { return Compare(other.GetText()); }
  int CompareChar(Char character) const;
  // Whether the string is exactly that one character.
  bool EqualsChar(Char character) const;
  // "NoCase" ignores the case of ASCII letters, here and below.
  int CompareNoCase(const char* text, int length = -1) const;
  int CompareNoCase(const HBasicString& other) const { return CompareNoCase(other.GetText()); }
  int CompareCharNoCase(Char character) const;

  // Whole contents, byte by byte.
  friend bool operator==(const HBasicString& a, const HBasicString& b) {
    return a.data_ == b.data_ || a.View() == b.View();
  }
  friend bool operator==(const HBasicString& a, const char* b) { return a.View() == (b ? b : ""); }
  template <StandardText T>
  friend bool operator==(const HBasicString& a, const T& b) {
    return a.View() == std::string_view(b);
  }
  friend std::strong_ordering operator<=>(const HBasicString& a, const HBasicString& b) {
    return a.View() <=> b.View();
  }
  friend std::strong_ordering operator<=>(const HBasicString& a, const char* b) {
    return a.View() <=> std::string_view(b ? b : "");
  }
  template <StandardText T>
  friend std::strong_ordering operator<=>(const HBasicString& a, const T& b) {
    return a.View() <=> std::string_view(b);
  }

  // Searching: the byte position of the first match at or after `start`, or -1.
  int Find(const char* text, int start = 0) const;
  int FindNoCase(const char* text, int start = 0) const;
  int FindChar(Char character, int start = 0) const;
  int FindCharNoCase(Char character, int start = 0) const;
  int FindOneOf(const char* set, int start = 0) const;
  // The last match that begins before `end` (-1: the end of the text), or -1.
  int ReverseFind(const char* text, int end = -1) const;
  int ReverseFindNoCase(const char* text, int end = -1) const;
  int ReverseFindChar(Char character, int end = -1) const;
  int ReverseFindCharNoCase(Char character, int end = -1) const;

  // Replacing and removing every occurrence, from left to right, what was put in not searched
  // again. These return how many there were.
  int Replace(const char* old_text, int old_length, const char* new_text, int new_length);
  int Replace(const char* old_text, const char* new_text) {
    return Replace(old_text, -1, new_text, -1);
  }
  int ReplaceChar(Char old_character, Char new_character);
  int Remove(const char* text, int length = -1);
  int RemoveChar(Char character);
  HBasicString& operator-=(const HBasicString& text) {
    return Remove(text.GetText(), text.GetLength()), *this;
  }
  HBasicString& operator-=(const char* text) { return Remove(text), *this; }
  HBasicString& operator-=(Char character) { return RemoveChar(character), *this; }

 private:
  // Stands right before the first byte of the text.
  struct Header {
    int32_t capacity;
    int32_t length;
    int32_t references;
    int32_t reserved;
  };
  Header* GetHeader() const { return reinterpret_cast<Header*>(data_) - 1; }

  template <class T>
  static HFormatArgument ToArgument(const T& value) {
    if constexpr (requires { value.View(); })
      return HFormatArgument(value.View());
    else
      return HFormatArgument(value);
  }

  void AssignBytes(std::string_view bytes);
  int AppendBytes(std::string_view bytes) {
    const bool fits = OwnsRoomFor(GetLength() + static_cast<int64_t>(bytes.size()) + 1);
    return fits ? AppendInPlace(bytes) : AppendAndGrow(bytes);
  }
  int AppendInPlace(std::string_view bytes) {
    char* const end = data_ + GetLength();
    std::copy(bytes.begin(), bytes.end(), end);
    end[bytes.size()] = '\0';
    return GetHeader()->length += static_cast<int32_t>(bytes.size());
  }
  int AppendAndGrow(std::string_view bytes);
  // Whether the string may write that many bytes into its buffer, the NUL included.
  bool OwnsRoomFor(int64_t size) const {
    return data_ && GetHeader()->references == 1 && GetHeader()->capacity >= size;
  }
  int PlanCapacity(int64_t size, bool grow) const;
  // A new buffer in the place of the old one, with these bytes in it; they may lie in the old one.
  void SetBuffer(int capacity, std::string_view bytes);
  // A buffer of the string's own with room for `size` bytes, the NUL included.
  void PrepareBuffer(int size, bool grow, bool keep);
  // Puts `bytes` in the place of what stands from `start` to `end`; returns the new length.
  int ReplaceBytes(int start, int end, std::string_view bytes);
  int ReplaceAll(std::string_view old_bytes, std::string_view new_bytes);
  bool PointsInside(const char* text) const {
    return data_ && text >= data_ && text < data_ + GetCapacity();
  }
  // To the start of the character that holds the byte at `index`, and to the end of the one that
  // holds the byte before it. Bytes stay where they are.
  int MoveBack(int index) const;
  int MoveForward(int index) const;

  char* data_ = nullptr;
};

extern template class HBasicString<1, int>;
extern template class HBasicString<0, char>;

using HString = HBasicString<1, int>;
using HByteString = HBasicString<0, char>;

// The bytes that a string formatted like this would have.
template <class... Arguments>
int StrMeasureFormat(const char* format, const Arguments&... arguments) {
  return HString::Formatted(format, arguments...).GetLength();
}

// The text as it is, for streams and test reports.
std::ostream& operator<<(std::ostream& stream, const HString& text);
std::ostream& operator<<(std::ostream& stream, const HByteString& text);

template <int Kind, class Char>
struct std::hash<HBasicString<Kind, Char>> {
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
