#include "foundation/text/base64.h"

#include <algorithm>
#include <array>

#include "foundation/exception.h"
#include "foundation/text/text_checks.h"

namespace {

constexpr char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// The values of all characters; -1 for "=" and whatever else is not in the alphabet.
constexpr std::array<int8_t, 256> kValues = [] {
  std::array<int8_t, 256> values{};
  values.fill(-1);
  for (int8_t i = 0; i < 64; ++i) values[static_cast<uint8_t>(kAlphabet[i])] = i;
  return values;
}();

int ValueOf(char character) { return kValues[static_cast<uint8_t>(character)]; }

}  // namespace

std::string EncodeBase64(std::string_view bytes, int line_length) {
  std::string text;
  text.reserve(bytes.size() / 3 * 4 + (line_length > 0 ? bytes.size() * 3 / line_length : 0) + 8);
  int column = 0;
  while (!bytes.empty()) {
    const size_t count = std::min<size_t>(bytes.size(), 3);
    uint32_t group = 0;
    for (size_t i = 0; i < 3; ++i)
      group = group << 8 | (i < count ? static_cast<uint8_t>(bytes[i]) : 0);
    for (size_t i = 0; i < 4; ++i) text += i <= count ? kAlphabet[group >> (18 - 6 * i) & 63] : '=';
    bytes.remove_prefix(count);
    column += 4;
    // A last group that is incomplete is followed by nothing.
    if (line_length > 0 && column >= line_length && count == 3) {
      text += "\r\n";
      column = 0;
    }
  }
  return text;
}

std::string DecodeBase64(std::string_view text) {
  std::string bytes(text.size() / 4 * 3, '\0');
  char* end = bytes.data();
  uint32_t group = 0;
  int length = 0, valid = 0;
  const auto put = [&end](uint32_t whole, int count) {
    for (int i = 0; i < count; ++i) *end++ = static_cast<char>(whole >> (16 - 8 * i));
  };
  for (size_t i = 0; i < text.size();) {
    // Nearly every group is whole and clean.
    if (length == 0 && text.size() - i >= 4) {
      const int a = ValueOf(text[i]), b = ValueOf(text[i + 1]);
      const int c = ValueOf(text[i + 2]), d = ValueOf(text[i + 3]);
      if ((a | b | c | d) >= 0) {
        put(static_cast<uint32_t>(a << 18 | b << 12 | c << 6 | d), 3);
        i += 4;
        continue;
      }
    }
    const char character = text[i++];
    if (character == '\0') break;
    if (character == '\r' || character == '\n' || character == ' ') continue;
    const int value = ValueOf(character);
    valid += value >= 0;
    group = group << 6 | static_cast<uint32_t>(std::max(value, 0));
    if (++length < 4) continue;
    put(group, valid - 1);
    group = 0;
    length = valid = 0;
  }
  bytes.resize(end - bytes.data());
  return bytes;
}

int Base64CharIndex(char character) { return std::max(ValueOf(character), 0); }

int Base64DecodeBlock(std::string_view text, char* out) {
  int length = 0;
  for (; text.size() >= 4; text.remove_prefix(4)) {
    uint32_t group = 0;
    for (const char character : text.substr(0, 4)) {
      group = group << 6 | static_cast<uint32_t>(Base64CharIndex(character));
    }
    const int count = text[3] != '=' ? 3 : text[2] != '=' ? 2 : 1;
    for (int i = 0; i < count; ++i) out[length++] = static_cast<char>(group >> (16 - 8 * i));
  }
  return length;
}

void HGrowBuffer::SetSize(int32_t size) {
  if (size < 0) throw HInvalidArgumentException();
  bytes_.resize(static_cast<size_t>(size));
}

void HGrowBuffer::Insert(int32_t position, std::string_view bytes) {
  if (position < 0 || position > GetSize() ||
      bytes.size() > static_cast<size_t>(INT32_MAX - GetSize()))
    throw HInvalidArgumentException();
  bytes_.insert(static_cast<size_t>(position), std::string(bytes));  // the bytes may be its own
}

void HGrowBuffer::RemoveHead(int32_t count) {
  if (count < 0 || count > GetSize()) throw HInvalidArgumentException();
  bytes_.erase(0, static_cast<size_t>(count));
}

void HGrowBuffer::RemoveHeadText(int32_t count) {
  RemoveHead(count);
  AppendByte('\0');
}

void HGrowBuffer::SetSizeZeroed(int32_t size) {
  SetSize(size);
  Zero();
}

void HGrowBuffer::Zero(int32_t count) {
  if (count > GetSize()) throw HInvalidArgumentException();
  std::fill_n(bytes_.begin(), count < 0 ? GetSize() : count, '\0');
}

void HGrowBuffer::SetTextSize(int32_t length) {
  if (length < 0 || length > INT32_MAX - 2) throw HInvalidArgumentException();
  SetSize(length + 2);
  bytes_.back() = '\0';
}

void HGrowBuffer::AppendBase64(std::string_view bytes, int line_length) {
  std::string text = ::EncodeBase64(bytes, line_length);
  text += '\0';
  Append(text);
}

void HGrowBuffer::EncodeBase64() {
  HGrowBuffer encoded;
  encoded.AppendBase64(bytes_);
  Swap(encoded);
}

int32_t HGrowBuffer::FindBytes(std::string_view pattern, int32_t start, bool ignore_case) const {
  if (pattern.empty() || start < 0 || start >= GetSize()) return -1;
  const std::string_view rest = View().substr(static_cast<size_t>(start));
  const auto found =
      ignore_case ? FindNoCaseAscii(rest, pattern) : static_cast<int32_t>(rest.find(pattern));
  return found < 0 ? -1 : start + found;
}

int32_t HGrowBuffer::FindOneOf(std::string_view set, int32_t start) const {
  return start < 0 ? -1
                   : static_cast<int32_t>(bytes_.find_first_of(set, static_cast<size_t>(start)));
}

int32_t HGrowBuffer::FindNoneOf(std::string_view set, int32_t start) const {
  return start < 0
             ? -1
             : static_cast<int32_t>(bytes_.find_first_not_of(set, static_cast<size_t>(start)));
}
