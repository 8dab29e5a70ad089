#include "foundation/text/character_references.h"

#include <unicode/utf8.h>

#include <algorithm>
#include <bit>
#include <charconv>

#include "foundation/text/text_checks.h"

namespace {

// The bytes of a character that a reference may stand for; none for 0, surrogates and beyond
// Unicode.
std::string_view EncodeReferenced(int code_point, char (&buffer)[5]) {
  if (code_point <= 0 || U_IS_SURROGATE(code_point)) return {};
  return {buffer, static_cast<size_t>(EncodeUtf8Char(code_point, buffer))};
}

// Reads "&#" and the digits that follow; null when there are none or too many.
const char* ParseReferenceDigits(std::string_view text, int& code_point) {
  if (!text.starts_with("&#")) return nullptr;
  text.remove_prefix(2);
  const bool is_hex = !text.empty() && (text[0] | 0x20) == 'x';
  if (is_hex) text.remove_prefix(1);
  // A sign is no digit, though the library reads one.
  if (text.empty() || text[0] == '-') return nullptr;
  const auto [end, error] =
      std::from_chars(text.data(), text.data() + text.size(), code_point, is_hex ? 16 : 10);
  return error == std::errc() ? end : nullptr;
}

}  // namespace

int DecodeUtf8Char(std::string_view text, int* length) {
  int count = 0;
  if (length) *length = 0;
  if (text.empty()) return -1;
  const auto lead = static_cast<unsigned char>(text[0]);
  count = lead < 0x80 ? 1 : std::countl_one(lead);
  if (length) *length = std::min(count, static_cast<int>(text.size()));
  if (lead < 0x80) return lead;
  if (count < 2 || count > 4 || text.size() < static_cast<size_t>(count)) return -1;
  int code_point = lead & (0x7F >> count);
  for (int i = 1; i < count; ++i) code_point = code_point << 6 | (text[i] & 0x3F);
  return code_point;
}

int EncodeUtf8Char(int code_point, char* out) {
  int length = 0;
  if (code_point >= 0 && code_point <= 0x10FFFF) U8_APPEND_UNSAFE(out, length, code_point);
  out[length] = '\0';
  return length;
}

int ParseNumericCharRef(std::string_view text, int* length) {
  int code_point = -1;
  const char* const end = ParseReferenceDigits(text, code_point);
  if (!end || end == text.data() + text.size() || *end != ';') return -1;
  if (length) *length = static_cast<int>(end + 1 - text.data());
  return code_point;
}

void DecodeNumericCharRefs(HString& text, bool decode_ascii) {
  const std::string_view source = text;
  size_t reference = source.find("&#");
  if (reference == source.npos) return;
  HString result(text.GetLength() + 1);
  size_t copied = 0;
  for (; reference != source.npos; reference = source.find("&#", reference + 1)) {
    int length = 0;
    char buffer[5];
    const int code_point = ParseNumericCharRef(source.substr(reference), &length);
    const std::string_view character = EncodeReferenced(code_point, buffer);
    if (character.empty() || (code_point < 0x80 && !decode_ascii)) continue;
    result.Append(source.substr(copied, reference - copied));
    result.Append(character);
    copied = reference + length;
  }
  result.Append(source.substr(copied));
  text = std::move(result);
}

bool Utf8ToHexNcr(std::string_view text, HString& out) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  HString result;
  while (!text.empty()) {
    int length;
    const int code_point = DecodeUtf8Char(text, &length);
    if (code_point <= 0) {
      out.Release();
      return false;
    }
    result.AppendFormat("&#x%X;", code_point);
    text.remove_prefix(length);
  }
  out = std::move(result);
  return !out.IsEmpty();
}

int ParseNcrAt(std::string_view text, HString& out) {
  int code_point = 0;
  char buffer[5];
  const char* end = ParseReferenceDigits(text, code_point);
  const std::string_view character =
      end ? EncodeReferenced(code_point, buffer) : std::string_view();
  if (character.empty()) return 0;
  const char* const text_end = text.data() + text.size();
  // Letters and digits that run on behind the number are taken for a part of it.
  end = std::find_if_not(end, text_end, IsAsciiLetterOrDigit);
  if (end != text_end && *end == ';') ++end;
  out.Assign(character);
  return static_cast<int>(end - text.data());
}
