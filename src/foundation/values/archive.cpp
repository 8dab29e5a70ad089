#include "foundation/values/archive.h"

#include <algorithm>

#include "foundation/exception.h"
#include "foundation/text/character_references.h"
#include "foundation/text/charset.h"

namespace {

constexpr int32_t kLongestText = 1 << 27;
constexpr uint16_t kTextMarker = 0xFFFE;

int32_t string_limit = -1;
bool checks = true;

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char byte) { return (byte & 0x80) == 0; });
}

}  // namespace

int32_t GetArchiveStringLimit() { return string_limit; }
void SetArchiveStringLimit(int32_t limit) { string_limit = limit; }
bool GetArchiveChecks() { return checks; }
void SetArchiveChecks(bool on) { checks = on; }

std::string_view HArchive::ReadTextInPlace() {
  if (limit_ - cursor_ < kTextHeadSize) return {};
  const int64_t length = ReadTextHead(cursor_);
  if (length <= 0 || length > limit_ - cursor_ - kTextHeadSize) return {};
  const std::string_view text(cursor_ + kTextHeadSize, static_cast<size_t>(length));
  if ((string_limit >= 0 && length > string_limit) || !IsValidUtf8(text)) return {};
  cursor_ += kTextHeadSize + length;
  return text;
}

HString HArchive::ReadString() {
  if (const std::string_view text = ReadTextInPlace(); !text.empty()) return text;
  // The older form is a plain length, which never has the marker in its high half.
  const uint32_t first = ReadDWord();
  const bool is_marked = first >> 16 == kTextMarker;
  const uint32_t size = is_marked ? uint32_t{ReadShort()} << 16 | (first & 0xFFFF) : first;
  const int32_t length = static_cast<int32_t>(size);
  if (length <= 0) return HString();
  if (string_limit >= 0 && length > string_limit) {
    if (checks) throw HToolsException(3);
    return HString();
  }
  if (checks && length > kLongestText) throw HToolsException(5);
  if (length > GetRemaining()) return ReadMore(nullptr, length), HString();
  if (is_marked) {
    HString text;
    ReadBytes(text.GetBuffer(length), length);
    text.ReleaseBuffer(length);
    EnsureUtf8(text);
    return text;
  }
  HByteString bytes;
  ReadBytes(bytes.GetBuffer(length), length);
  bytes.ReleaseBuffer(length);
  if (IsAscii(bytes.View())) return bytes.View();
  HString text = ShiftJisToUtf8(bytes.View());
  DecodeNumericCharRefs(text, true);
  return text;
}

int32_t HArchive::ReadCount(int32_t item_size) {
  const int32_t count = ReadLong();
  if (count <= 0) return 0;
  if (int64_t{count} * item_size <= GetRemaining()) return count;
  ReadMore(nullptr, count);
  return 0;
}

bool HArchive::WriteString(std::string_view text) {
  if (string_limit > 0 && text.size() > static_cast<size_t>(string_limit)) {
    WriteLong(0);
    return false;
  }
  const uint32_t length = static_cast<uint32_t>(text.size());
  const uint16_t head[] = {static_cast<uint16_t>(length), kTextMarker,
                           static_cast<uint16_t>(length >> 16)};
  return WriteBytes(head, sizeof head) && WriteBytes(text.data(), static_cast<int32_t>(length));
}
