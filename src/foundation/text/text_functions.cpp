#include "foundation/text/text_functions.h"

#include <algorithm>
#include <array>
#include <climits>
#include <span>
#include <utility>

#include "foundation/text/character_references.h"
#include "foundation/text/charset.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/date_time.h"
#include "foundation/values/value.h"
#include "foundation/values/vector.h"

namespace {

struct Escape {
  char byte;
  std::string_view text;
};
// With a mark for each of their bytes, since nearly all bytes are none.
struct Escapes {
  std::span<const Escape> rows;
  std::array<bool, 256> bytes{};

  constexpr explicit Escapes(std::span<const Escape> table) : rows(table) {
    for (const Escape& escape : table) bytes[static_cast<uint8_t>(escape.byte)] = true;
  }
};
constexpr Escape kHtmlRows[] = {
    {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&#39;"},
};
constexpr Escapes kHtmlEscapes(kHtmlRows);
constexpr Escape kXmlAttributeRows[] = {
    {'&', "&amp;"}, {'<', "&lt;"},   {'>', "&gt;"},   {'"', "&quot;"},
    {'\t', "&#9;"}, {'\n', "&#10;"}, {'\r', "&#13;"}, {' ', "&#32;"},
};
constexpr Escapes kXmlAttributeEscapes(kXmlAttributeRows);
constexpr Escape kJavaScriptRows[] = {
    {'\\', "\\\\"},   {'"', "\\\""},    {'\'', "\\'"},    {'\r', ""},       {'\n', "\\n"},
    {'/', "\\u002f"}, {'<', "\\u003c"}, {'>', "\\u003e"}, {'&', "\\u0026"},
};
constexpr Escapes kJavaScriptEscapes(kJavaScriptRows);
constexpr Escape kPlainAddressRows[] = {
    {'/', "_"}, {'\\', "_"}, {'?', "_"}, {'"', "_"}, {'%', "%25"}, {'#', "%23"},
};
constexpr Escapes kPlainAddressEscapes(kPlainAddressRows);

// Copies the text, runs at a time, with the bytes of the table replaced.
HString EscapeBytes(std::string_view text, const Escapes& escapes) {
  HString result(static_cast<int>(text.size()) + 1);
  size_t copied = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (!escapes.bytes[static_cast<uint8_t>(text[i])]) continue;
    result.Append(text.substr(copied, i - copied));
    result.Append(std::ranges::find(escapes.rows, text[i], &Escape::byte)->text);
    copied = i + 1;
  }
  result.Append(text.substr(copied));
  return result;
}

void AppendPercent(HString& out, char byte) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  out += '%';
  out += kDigits[static_cast<uint8_t>(byte) >> 4];
  out += kDigits[byte & 15];
}

// Takes up to `count` characters from the front; answers how many there were.
int SkipCharacters(std::string_view& text, int count) {
  int taken = 0;
  size_t length = 0;
  for (; taken < count && length < text.size(); ++taken)
    length += static_cast<size_t>(Utf8Length(text[length]));
  text.remove_prefix(std::min(length, text.size()));
  return taken;
}

}  // namespace

HString EscapeHtmlText(std::string_view text) { return EscapeBytes(text, kHtmlEscapes); }

HString XmlEscapeAttribute(std::string_view text) {
  return EscapeBytes(text, kXmlAttributeEscapes);
}

void EscapeJavaScriptText(HString& text) {
  text = EscapeBytes(text, kJavaScriptEscapes);
  // Older browsers take these two for line ends, which a literal must not contain.
  text.Replace("\u2028", "\\u2028");
  text.Replace("\u2029", "\\u2029");
}

HString UrlEncodeForm(std::string_view bytes) {
  HString result(static_cast<int>(bytes.size()) + 1);
  for (const char byte : bytes) {
    if (IsAsciiLetterOrDigit(byte))
      result += byte;
    else if (byte == ' ')
      result += '+';
    else
      AppendPercent(result, byte);
  }
  return result;
}

void UrlDecodeInPlace(HString& text) {
  if (text.FindOneOf("%+") < 0) return;
  char* const bytes = text.GetBuffer();
  const int length = text.GetLength();
  int written = 0;
  for (int i = 0; i < length; ++i) {
    const int high = bytes[i] == '%' && i + 2 < length ? HexDigitValue(bytes[i + 1]) : -1;
    const int low = high >= 0 ? HexDigitValue(bytes[i + 2]) : -1;
    if (low >= 0) {
      bytes[written++] = static_cast<char>(high << 4 | low);
      i += 2;
    } else {
      bytes[written++] = bytes[i] == '+' ? ' ' : bytes[i];
    }
  }
  // Not SetLength: bytes of other charsets must not be cut as if they were characters.
  text = HString(std::string(bytes, static_cast<size_t>(written)));
}

void UrlDecodeText(HString& text) {
  UrlDecodeInPlace(text);
  EnsureUtf8(text);
}

HString MakeUrlFileName(std::string_view name, bool encode) {
  if (!encode) return EscapeBytes(name, kPlainAddressEscapes);
  HString result(static_cast<int>(name.size()) + 1);
  for (const char byte : name) {
    if (IsAsciiLetterOrDigit(byte) || byte == '.')
      result += byte;
    else if (byte == '/' || byte == '\\')
      result += '_';
    else
      AppendPercent(result, byte);
  }
  return result;
}

bool FilterXmlText(std::string_view text, HString& out) {
  if (!IsValidUtf8(text)) return false;
  if (text.starts_with("\uFEFF")) text.remove_prefix(3);
  HString result(static_cast<int>(text.size()) + 1);
  size_t copied = 0;
  for (size_t i = 0; i < text.size();) {
    const auto length = static_cast<size_t>(Utf8Length(text[i]));
    const std::string_view character = text.substr(i, length);
    const bool is_control =
        length == 1 && text[i] >= 0 && text[i] < ' ' && text[i] != '\t' && text[i] != '\n';
    if (is_control || character == "\uFFFE" || character == "\uFFFF") {
      result.Append(text.substr(copied, i - copied));
      copied = i + length;
    }
    i += length;
  }
  result.Append(text.substr(copied));
  out = std::move(result);
  return true;
}

int CountCharacters(std::string_view text) { return SkipCharacters(text, INT_MAX); }

HString ShortenText(std::string_view text, int count, int mark, const char* suffix) {
  HString result;
  ShortenTextPiece(text, 0, count, result, mark, suffix);
  return result;
}

int ShortenTextPiece(std::string_view text, int start, int count, HString& out, int mark,
                     const char* suffix) {
  SkipCharacters(text, start);
  std::string_view rest = text;
  const int taken = SkipCharacters(rest, count);
  HString piece = text.substr(0, text.size() - rest.size());
  if (!rest.empty()) {
    if (mark == 3)
      piece += suffix ? suffix : "...";
    else
      piece += std::string_view(".....").substr(0, static_cast<size_t>(std::clamp(mark, 0, 5)));
  }
  out = std::move(piece);
  return taken;
}

HString CollapseSpaces(std::string_view text) {
  HString result;
  for (size_t begin; (begin = text.find_first_not_of(' ')) != text.npos;) {
    const size_t end = std::min(text.find(' ', begin), text.size());
    if (begin > 0) result += ' ';
    result += text.substr(begin, end - begin);
    text.remove_prefix(end);
  }
  return result;
}

HString QuoteReplyText(std::string_view text) {
  HString result;
  while (!text.empty()) {
    const size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
    result += "> ";
    result += text.substr(0, length);
    text.remove_prefix(length);
  }
  return result;
}

void SplitText(std::string_view text, std::string_view separator, HVector& list) {
  if (text.empty()) return;
  size_t end = separator.empty() ? text.npos : text.find(separator);
  for (; end != text.npos; end = text.find(separator)) {
    list.Add(HValue(text.substr(0, end)));
    text.remove_prefix(end + separator.size());
  }
  list.Add(HValue(text));
}

void SetListFromLines(HVector& list, std::string_view text) {
  const HString lines = text;  // the text may be one of the list's own
  list.RemoveAll();
  for (std::string_view rest = lines; !rest.empty();) {
    const size_t length = std::min(rest.find_first_of("\r\n"), rest.size());
    if (length) list.Add(HValue(rest.substr(0, length)));
    rest.remove_prefix(std::min(length + 1, rest.size()));
  }
}

void SetListFromLinesValue(HVector& list, const HValue& text) {
  SetListFromLines(list, text.GetString());
}

void AppendAmPm(HString& out, const HTime& time, std::string_view morning,
                std::string_view afternoon) {
  out += time.hour >= 12 && time.hour < 24 ? afternoon : morning;
}

bool IsJpegSignature(std::string_view bytes) { return bytes.starts_with("\xFF\xD8\xFF"); }

bool IsPngSignature(std::string_view bytes) { return bytes.starts_with("\x89PNG\r\n\x1A\n"); }
