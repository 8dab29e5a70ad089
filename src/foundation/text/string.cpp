#include "foundation/text/string.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <climits>
#include <cstring>
#include <ostream>

#include "foundation/exception.h"
#include "foundation/text/string_search.h"

const char kSharedEmptyText[] = "";

namespace {

// The bytes of one character; none when it cannot be encoded.
class Encoded {
 public:
  explicit Encoded(int code_point) {
    if (code_point < 0 || code_point > 0x10FFFF || U_IS_SURROGATE(code_point)) return;
    U8_APPEND_UNSAFE(bytes_, length_, code_point);
  }
  explicit Encoded(char byte) : length_(1) { bytes_[0] = byte; }

  std::string_view View() const { return {bytes_, static_cast<size_t>(length_)}; }
  // A text that ends in NUL.
  const char* GetText() const { return bytes_; }
  bool IsOneByte() const { return length_ == 1; }

 private:
  char bytes_[5] = {};
  int length_ = 0;
};

int CheckedSize(int64_t size) {
  if (size > INT_MAX - 64) throw HBadAllocException();
  return static_cast<int>(size);
}

std::string_view ViewOf(const char* text, int length) {
  if (!text) return {};
  return {text, length < 0 ? std::strlen(text) : static_cast<size_t>(length)};
}

int Sign(int number) { return (number > 0) - (number < 0); }

}  // namespace

template <int Kind, class Char>
void HBasicString<Kind, Char>::SetBuffer(int capacity, std::string_view bytes) {
  auto* header = static_cast<Header*>(MemoryPoolAlloc(capacity + sizeof(Header)));
  auto* data = reinterpret_cast<char*>(header + 1);
  if (!bytes.empty()) std::memcpy(data, bytes.data(), bytes.size());
  data[bytes.size()] = '\0';
  *header = {capacity, static_cast<int32_t>(bytes.size()), 1, 0};
  Release();
  data_ = data;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::PlanCapacity(int64_t size, bool grow) const {
  if (!data_ || !grow) return CheckedSize((size + 7) & ~int64_t{7});
  int64_t capacity = std::max(GetHeader()->capacity, 8);
  while (capacity < size) capacity *= 2;
  return CheckedSize(capacity);
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::PrepareBuffer(int size, bool grow, bool keep) {
  size = std::max(size, 1);
  if (OwnsRoomFor(size)) return;
  const int capacity = PlanCapacity(size, grow);
  SetBuffer(capacity, keep ? View().substr(0, capacity - 1) : std::string_view());
}

template <int Kind, class Char>
char* HBasicString<Kind, Char>::GetBuffer(int length) {
  PrepareBuffer(CheckedSize(int64_t{std::max(length, GetLength())} + 1), true, true);
  return data_;
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::ReleaseBuffer(int length) {
  SetLength(length >= 0 || !data_ ? std::max(length, 0)
                                  : static_cast<int>(strnlen(data_, GetCapacity() - 1)));
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::SetLength(int length) {
  if (!data_ && length == 0) return;
  if (length < 0 || length >= GetCapacity()) throw HInvalidArgumentException();
  PrepareBuffer(GetCapacity(), false, true);
  if (kIsText && length > 0) {
    // The bytes may lie beyond the old length, so the character is looked for in the buffer itself.
    int lead = length - 1;
    while (lead > 0 && Utf8IsTrail(data_[lead])) --lead;
    if (lead + Utf8Length(data_[lead]) > length) length = lead;
  }
  GetHeader()->length = length;
  data_[length] = '\0';
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::Resize(int length, char fill) {
  if (length < 0) throw HInvalidArgumentException();
  const int old_length = GetLength();
  if (length > 0 && length < old_length) length = MoveForward(length);
  PrepareBuffer(CheckedSize(int64_t{length} + 1), true, true);
  if (length > old_length) std::memset(data_ + old_length, fill, length - old_length);
  GetHeader()->length = length;
  data_[length] = '\0';
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::Assign(const char* text, int length) {
  AssignBytes(text && *text ? ViewOf(text, length) : std::string_view());
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::AssignBytes(std::string_view bytes) {
  if (bytes.empty()) {
    if (!data_) return;
    if (GetHeader()->references > 1) return Release();
    GetHeader()->length = 0;
    data_[0] = '\0';
    return;
  }
  if (bytes.data() == data_ && static_cast<int>(bytes.size()) == GetLength()) return;
  const int64_t size = int64_t(bytes.size()) + 1;
  if (!OwnsRoomFor(size)) return SetBuffer(PlanCapacity(size, true), bytes);
  std::memmove(data_, bytes.data(), bytes.size());
  GetHeader()->length = static_cast<int>(bytes.size());
  data_[bytes.size()] = '\0';
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::AssignChar(Char character) {
  AssignBytes(Encoded(character).View());
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::AssignUnicode(std::u16string_view text) {
  HBasicString result(CheckedSize(int64_t(text.size()) + 1));
  for (size_t i = 0; i < text.size();) {
    UChar32 code_point;
    U16_NEXT_OR_FFFD(text.data(), i, text.size(), code_point);
    result.AppendBytes(Encoded(static_cast<int>(code_point)).View());
  }
  *this = std::move(result);
}

template <int Kind, class Char>
std::u16string HBasicString<Kind, Char>::ToUnicodeString() const {
  std::u16string result;
  result.reserve(GetLength());
  const char* text = GetText();
  for (int i = 0; i < GetLength();) {
    UChar32 code_point;
    U8_NEXT_OR_FFFD(text, i, GetLength(), code_point);
    if (U_IS_SUPPLEMENTARY(code_point)) result += static_cast<char16_t>(U16_LEAD(code_point));
    result +=
        static_cast<char16_t>(U_IS_SUPPLEMENTARY(code_point) ? U16_TRAIL(code_point) : code_point);
  }
  return result;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::AppendAndGrow(std::string_view bytes) {
  const int length = GetLength();
  if (bytes.empty()) return length;
  const HBasicString source = PointsInside(bytes.data()) ? *this : HBasicString();
  PrepareBuffer(CheckedSize(int64_t{length} + int64_t(bytes.size())) + 1, true, true);
  return AppendInPlace(bytes);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::AppendChar(Char character) {
  return AppendBytes(Encoded(character).View());
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReplaceBytes(int start, int end, std::string_view bytes) {
  const HBasicString source = PointsInside(bytes.data()) ? *this : HBasicString();
  const int length = GetLength();
  const int added = CheckedSize(bytes.size());
  const int new_length = CheckedSize(int64_t{length} - (end - start) + added);
  PrepareBuffer(new_length + 1, true, true);
  std::memmove(data_ + start + added, data_ + end, length - end);
  if (added) std::memcpy(data_ + start, bytes.data(), added);
  GetHeader()->length = new_length;
  data_[new_length] = '\0';
  return new_length;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Insert(int index, const char* text, int length) {
  if (!text || index < 0 || index > GetLength()) return GetLength();
  index = MoveBack(index);
  return ReplaceBytes(index, index, ViewOf(text, length));
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::InsertChar(int index, Char character) {
  if (index < 0 || index > GetLength()) return GetLength();
  index = MoveBack(index);
  return ReplaceBytes(index, index, Encoded(character).View());
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Delete(int index, int count) {
  const int length = GetLength();
  if (index < 0 || index >= length || count <= 0) return length;
  const int end = count >= length - index ? length : MoveForward(index + count);
  return ReplaceBytes(MoveBack(index), end, {});
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Truncate(int length) {
  if (length < 0 || length >= GetLength()) return GetLength();
  return ReplaceBytes(MoveBack(length), GetLength(), {});
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimLeft() {
  const std::string_view text = View();
  const auto first = std::find_if_not(text.begin(), text.end(), StrIsSpace);
  if (first != text.begin()) ReplaceBytes(0, static_cast<int>(first - text.begin()), {});
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimRight() {
  int length = GetLength();
  while (length > 0 && StrIsSpace(data_[length - 1])) --length;
  if (length < GetLength()) ReplaceBytes(length, GetLength(), {});
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimLeftChar(Char character) {
  TrimLeftString(Encoded(character).GetText());
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimRightChar(Char character) {
  TrimRightString(Encoded(character).GetText());
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimLeftString(const char* text) {
  const std::string_view unwanted = ViewOf(text, -1);
  if (unwanted.empty()) return;
  std::string_view rest = View();
  while (rest.starts_with(unwanted)) rest.remove_prefix(unwanted.size());
  if (const int end = GetLength() - static_cast<int>(rest.size())) ReplaceBytes(0, end, {});
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimRightString(const char* text) {
  const std::string_view unwanted = ViewOf(text, -1);
  if (unwanted.empty()) return;
  std::string_view rest = View();
  while (rest.ends_with(unwanted)) rest.remove_suffix(unwanted.size());
  const int length = static_cast<int>(rest.size());
  if (length < GetLength()) ReplaceBytes(length, GetLength(), {});
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::TrimNewline() {
  const std::string_view text = View();
  if (text.ends_with('\n')) Truncate(GetLength() - (text.ends_with("\r\n") ? 2 : 1));
}

template <int Kind, class Char>
char HBasicString<Kind, Char>::GetAt(int index) const {
  if (index < 0 || index >= GetCapacity()) throw HInvalidArgumentException();
  return data_[index];
}

template <int Kind, class Char>
Char HBasicString<Kind, Char>::GetLastChar() const {
  return GetCodePointAt(GetLength() - 1);
}

template <int Kind, class Char>
Char HBasicString<Kind, Char>::GetCodePointAt(int index) const {
  if (index < 0 || index >= GetLength()) return 0;
  index = MoveBack(index);
  const char lead = data_[index];
  const int count = kIsText ? Utf8Length(lead) : 1;
  if (count == 1) return kIsText && Utf8IsTrail(lead) ? 0 : static_cast<Char>(lead);
  int code_point = lead & (0x7F >> count);
  for (int i = 1; i < count && index + i < GetLength(); ++i)
    code_point = code_point << 6 | (data_[index + i] & 0x3F);
  return static_cast<Char>(code_point);
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::SetAt(int index, Char character) {
  if (!data_ || index < 0) return;
  if (character == 0) {
    Truncate(index);
    return;
  }
  const Encoded encoded(character);
  if (encoded.View().empty()) return;
  if (index >= GetLength()) {
    Resize(index, ' ');
    AppendBytes(encoded.View());
  } else {
    ReplaceBytes(MoveBack(index), MoveForward(index + 1), encoded.View());
  }
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::MakeUpper() {
  if (IsEmpty()) return;
  char* const text = GetBuffer();
  std::transform(text, text + GetLength(), text, StrToUpper);
}

template <int Kind, class Char>
void HBasicString<Kind, Char>::MakeLower() {
  if (IsEmpty()) return;
  char* const text = GetBuffer();
  std::transform(text, text + GetLength(), text, StrToLower);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::MoveBack(int index) const {
  if (kIsText && index < GetLength())
    while (index > 0 && Utf8IsTrail(data_[index])) --index;
  return index;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::MoveForward(int index) const {
  if (!kIsText || index <= 0 || index >= GetLength()) return index;
  const int lead = MoveBack(index - 1);
  return std::clamp(lead + Utf8Length(data_[lead]), index, GetLength());
}

template <int Kind, class Char>
HBasicString<Kind, Char> HBasicString<Kind, Char>::Mid(int start, int count) const {
  const int length = GetLength();
  start = std::max(start, 0);
  if (count <= 0 || start > length) return {};
  count = std::min(count, length - start);
  if (count == length) return *this;
  const int end = MoveForward(start + count);
  start = MoveBack(start);
  return View().substr(start, end - start);
}

template <int Kind, class Char>
HBasicString<Kind, Char> HBasicString<Kind, Char>::MidFrom(int start) const {
  return Mid(start, INT_MAX);
}

template <int Kind, class Char>
HBasicString<Kind, Char> HBasicString<Kind, Char>::Left(int count) const {
  return Mid(0, count);
}

template <int Kind, class Char>
HBasicString<Kind, Char> HBasicString<Kind, Char>::Right(int count) const {
  return count <= 0 ? HBasicString() : Mid(GetLength() - std::min(count, GetLength()), INT_MAX);
}

template <int Kind, class Char>
HBasicString<Kind, Char> HBasicString<Kind, Char>::SpanIncluding(const char* set) const {
  return set && *set ? Left(static_cast<int>(std::strspn(GetText(), set))) : HBasicString();
}

template <int Kind, class Char>
HBasicString<Kind, Char> HBasicString<Kind, Char>::SpanExcluding(const char* set) const {
  return set && *set ? Left(static_cast<int>(std::strcspn(GetText(), set))) : *this;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::FormatV(const char* format,
                                      std::initializer_list<HFormatArgument> arguments) {
  std::string text;
  text.reserve(250);
  FormatText(text, format ? format : "", arguments);
  Assign(text.c_str());
  return GetLength();
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::AppendFormatV(const char* format,
                                            std::initializer_list<HFormatArgument> arguments) {
  std::string text;
  text.reserve(250);
  FormatText(text, format ? format : "", arguments);
  return Append(text.c_str());
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Compare(const char* text, int length) const {
  if (!text || !*text) return IsEmpty() ? 0 : 1;
  if (IsEmpty()) return -1;
  return Sign(length > 0 ? std::strncmp(data_, text, length) : std::strcmp(data_, text));
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::CompareNoCase(const char* text, int length) const {
  if (!text || !*text) return IsEmpty() ? 0 : 1;
  if (IsEmpty()) return -1;
  return length > 0 ? StrCompareNoCaseN(data_, text, length) : StrCompareNoCase(data_, text);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::CompareChar(Char character) const {
  return Compare(Encoded(character).GetText());
}

template <int Kind, class Char>
bool HBasicString<Kind, Char>::EqualsChar(Char character) const {
  const Encoded encoded(character);
  return !encoded.View().empty() && View() == encoded.View();
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::CompareCharNoCase(Char character) const {
  return CompareNoCase(Encoded(character).GetText());
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Find(const char* text, int start) const {
  if (start < 0 || start >= GetLength()) return -1;
  const int found = StrFindBytes(View().substr(start), ViewOf(text, -1));
  return found < 0 ? -1 : start + found;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::FindNoCase(const char* text, int start) const {
  if (start < 0 || start >= GetLength()) return -1;
  const char* found = StrFindNoCase(data_ + start, text);
  return found ? static_cast<int>(found - data_) : -1;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::FindChar(Char character, int start) const {
  return start < 0 ? -1 : Find(Encoded(character).GetText(), MoveBack(start));
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::FindCharNoCase(Char character, int start) const {
  return start < 0 ? -1 : FindNoCase(Encoded(character).GetText(), MoveBack(start));
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::FindOneOf(const char* set, int start) const {
  if (!set || !*set || start < 0 || start >= GetLength()) return -1;
  const char* found = std::strpbrk(data_ + start, set);
  return found ? static_cast<int>(found - data_) : -1;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReverseFind(const char* text, int end) const {
  return (kIsText ? StrReverseFindSub : StrReverseFindSubBytes)(end, data_, GetLength(), text, -1,
                                                                false);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReverseFindNoCase(const char* text, int end) const {
  return (kIsText ? StrReverseFindSub : StrReverseFindSubBytes)(end, data_, GetLength(), text, -1,
                                                                true);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReverseFindChar(Char character, int end) const {
  return ReverseFind(Encoded(character).GetText(), end);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReverseFindCharNoCase(Char character, int end) const {
  return ReverseFindNoCase(Encoded(character).GetText(), end);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReplaceAll(std::string_view old_bytes, std::string_view new_bytes) {
  if (old_bytes.empty()) return 0;
  const std::string_view text = View();
  size_t found = text.find(old_bytes);
  if (found == text.npos) return 0;
  // The result grows beside the old text, which the arguments may be parts of.
  HBasicString result(GetLength() + 1);
  int count = 0;
  size_t position = 0;
  for (; found != text.npos; found = text.find(old_bytes, position), ++count) {
    result.AppendBytes(text.substr(position, found - position));
    result.AppendBytes(new_bytes);
    position = found + old_bytes.size();
  }
  result.AppendBytes(text.substr(position));
  *this = std::move(result);
  return count;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Replace(const char* old_text, int old_length, const char* new_text,
                                      int new_length) {
  return new_text ? ReplaceAll(ViewOf(old_text, old_length), ViewOf(new_text, new_length)) : 0;
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::ReplaceChar(Char old_character, Char new_character) {
  const Encoded old_bytes(old_character), new_bytes(new_character);
  if (old_character == new_character || new_bytes.View().empty()) return 0;
  if (!old_bytes.IsOneByte() || !new_bytes.IsOneByte())
    return ReplaceAll(old_bytes.View(), new_bytes.View());
  const auto count = std::count(begin(), end(), static_cast<char>(old_character));
  if (count) {
    char* const text = GetBuffer();
    std::replace(text, text + GetLength(), static_cast<char>(old_character),
                 static_cast<char>(new_character));
  }
  return static_cast<int>(count);
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::Remove(const char* text, int length) {
  return ReplaceAll(ViewOf(text, length), {});
}

template <int Kind, class Char>
int HBasicString<Kind, Char>::RemoveChar(Char character) {
  return ReplaceAll(Encoded(character).View(), {});
}

template class HBasicString<1, int>;
template class HBasicString<0, char>;

std::ostream& operator<<(std::ostream& stream, const HString& text) {
  return stream << text.View();
}
std::ostream& operator<<(std::ostream& stream, const HByteString& text) {
  return stream << text.View();
}
