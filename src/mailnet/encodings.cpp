#include "mailnet/encodings.h"

#include <unicode/ucnv.h>

#include <algorithm>

#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/named_table.h"

namespace {

// An escape without two hexadecimal digits is text that nobody has encoded.
void DecodeEscapes(CByteBuffer& out, std::string_view text, char escape) {
  while (!text.empty()) {
    const size_t plain = std::min(text.find(escape), text.size());
    out.append(text.substr(0, plain));
    text.remove_prefix(plain);
    if (text.size() < 3) return;
    const int high = HexDigitValue(text[1]);
    const int low = HexDigitValue(text[2]);
    const bool is_code = high >= 0 && low >= 0;
    const bool is_soft_break = text[1] == '\r' && text[2] == '\n';
    if (!is_soft_break) out += is_code ? static_cast<char>(high << 4 | low) : escape;
    text.remove_prefix(is_code || is_soft_break ? 3 : 1);
  }
}

// The start of a character about halfway between the starts of two others; 0 for neighbours.
size_t FindMiddle(std::string_view text, size_t low, size_t high) {
  size_t middle = low + (high - low) / 2;
  while (middle > low && Utf8IsTrail(text[middle])) --middle;
  if (middle == low) middle += Utf8Length(text[low]);
  return middle < high ? middle : 0;
}

// Row 13 of its table holds "①", "㈱" and the like. The converter writes them, but the charset has
// none there, and strict readers refuse the whole text.
bool HasRow13(std::string_view jis) {
  constexpr char kRow13 = ' ' + 13;
  bool is_double = false;
  while (!jis.empty()) {
    if (jis[0] == '\x1b') is_double = jis.substr(1, 1) == "$";
    if (is_double && jis[0] == kRow13) return true;
    jis.remove_prefix(std::min<size_t>(jis[0] == '\x1b' ? 3 : is_double ? 2 : 1, jis.size()));
  }
  return false;
}

}  // namespace

void EncodeQuotedPrintable(CByteBuffer& out, std::string_view text) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  int column = 0;
  for (const char c : text) {
    if (column > 76) {
      out += "=\r\n";
      column = 0;
    }
    if (c > ' ' && c < 127 && c != '=') {
      out += c;
      ++column;
    } else {
      const auto byte = static_cast<uint8_t>(c);
      out.append({'=', kDigits[byte >> 4], kDigits[byte & 15]});
      column += 3;
    }
  }
}

void DecodeQuotedPrintable(CByteBuffer& out, std::string_view text) {
  DecodeEscapes(out, text, '=');
}
void DecodePercent(CByteBuffer& out, std::string_view text) { DecodeEscapes(out, text, '%'); }

bool AppendAsUtf8(CByteBuffer& out, std::string_view charset, std::string_view bytes) {
  for (const char* plain : {"", "UTF-8", "US-ASCII", "ASCII"}) {
    if (!IsSameName(charset, plain)) continue;
    out += bytes;
    return true;
  }
  const HConverter converter = OpenConverter(std::string(charset).c_str());
  if (!converter) {
    out += bytes;
    return false;
  }
  HString text;
  const bool valid = AssignFromCharset(text, converter.get(), bytes);
  out += text.View();
  return valid;
}

HString ReadUnlabelledWords(std::string_view bytes) {
  if (IsValidUtf8(bytes)) return bytes;
  HString text;
  // Most characters of Shift_JIS have a byte that EUC-JP uses for half-width letters at best.
  const bool may_be_euc = std::ranges::none_of(bytes, [](char c) {
    return static_cast<uint8_t>(c) >= 0x80 && static_cast<uint8_t>(c) <= 0xA0;
  });
  if (may_be_euc && AssignFromCharset(text, OpenConverter("EUC-JP").get(), bytes)) return text;
  if (!AssignFromCharset(text, GetShiftJisConverter(), bytes)) AssignDetected(text, bytes);
  return text;
}

// Not by OpenConverter: what it knows as ISO-2022-JP reads more than receivers of mail do.
CharsetEncoder::CharsetEncoder(const char* charset)
    : name_("UTF-8"), converter_(nullptr, ucnv_close) {
  if (IsSameName(charset, "UTF-8")) return;
  UErrorCode status = U_ZERO_ERROR;
  converter_.reset(ucnv_open(charset, &status));
  if (converter_) name_ = charset;
}

bool CharsetEncoder::CanEncode(std::string_view text) const {
  if (!converter_) return true;
  HByteString bytes;
  bool unmappable = false;
  // Asked for references, the converter does not pass off similar characters as those of the text.
  return ConvertToCharset(text, converter_.get(), bytes, true, &unmappable) && !unmappable &&
         !(IsSameName(name_, "ISO-2022-JP") && HasRow13(bytes));
}

std::string CharsetEncoder::Encode(std::string_view text) const {
  if (!converter_) return std::string(text);
  HByteString bytes;
  ConvertToCharset(text, converter_.get(), bytes, false);
  return std::string(bytes.View());
}

std::string CharsetEncoder::EncodeHead(std::string_view& text, size_t limit) const {
  // A character takes at least a quarter of its bytes in any charset.
  const bool may_fit = text.size() / 4 <= limit;
  std::string head = may_fit ? Encode(text) : std::string();
  if (may_fit && head.size() <= limit) {
    text = {};
    return head;
  }
  // The longest head that fits lies between these two and is searched by halves.
  size_t fitting = std::min<size_t>(Utf8Length(text[0]), text.size());
  size_t too_long = may_fit ? text.size() : limit * 4 + 4;
  while (const size_t middle = FindMiddle(text, fitting, too_long)) {
    (Encode(text.substr(0, middle)).size() <= limit ? fitting : too_long) = middle;
  }
  head = Encode(text.substr(0, fitting));
  text.remove_prefix(fitting);
  return head;
}

bool ConvertTextChunk(const CharsetEncoder* encoder, CByteBuffer* out, int32_t limit,
                      std::string_view& text) {
  const size_t most = limit < 0 ? INT32_MAX : static_cast<size_t>(limit);
  const std::string_view whole = text;
  std::string_view rest = text;
  const std::string bytes =
      encoder ? encoder->EncodeHead(rest, most) : CharsetEncoder().EncodeHead(rest, most);
  if (bytes.size() <= most) {  // else not even the first character fits
    if (out) *out += bytes;
    text.remove_prefix(text.size() - rest.size());
  }
  return !encoder || (text.empty() && encoder->CanEncode(whole));
}

bool CharEqualNoCase(char a, char b) {
  return IsSameName(std::string_view(&a, 1), std::string_view(&b, 1));
}

const char* StrStrNoCase(const char* text, const char* pattern) {
  const int position = text && pattern ? FindNoCaseAscii(text, pattern) : -1;
  return position < 0 ? nullptr : text + position;
}
