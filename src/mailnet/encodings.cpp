#include "mailnet/encodings.h"

#include <unicode/ucnv.h>

#include <algorithm>
#include <bit>

#include "foundation/named_table.h"
#include "foundation/string_search.h"

namespace {

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  const char lower = StrToLower(c);
  return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : 0;
}

void DecodeEscapes(CByteBuffer& out, std::string_view text, char escape) {
  while (!text.empty()) {
    const size_t plain = std::min(text.find(escape), text.size());
    out.append(text.substr(0, plain));
    text.remove_prefix(plain);
    if (text.size() < 3) return;
    if (text[1] != '\r' || text[2] != '\n')
      out += static_cast<char>(HexDigit(text[1]) << 4 | HexDigit(text[2]));
    text.remove_prefix(3);
  }
}

// Moves a position back to the start of its character.
size_t AlignToCharacter(std::string_view text, size_t position) {
  if (position >= text.size()) return text.size();
  while (position > 0 && Utf8IsTrail(text[position])) --position;
  return position;
}

// Numbers of an image file; what lies beyond its end reads as 0.
class ImageReader {
 public:
  explicit ImageReader(std::string_view bytes) : bytes_(bytes) {}

  void SetByteOrder(std::endian order) { order_ = order; }
  bool IsAtEnd() const { return bytes_.empty(); }
  void Skip(size_t size) { bytes_.remove_prefix(std::min(size, bytes_.size())); }
  std::string_view Take(size_t size) {
    const std::string_view taken = bytes_.substr(0, size);
    Skip(size);
    return taken;
  }
  uint32_t Read(size_t size) {
    uint32_t number = 0;
    if (bytes_.size() >= size) {
      for (size_t i = 0; i < size; ++i)
        number = number << 8 |
                 static_cast<uint8_t>(bytes_[order_ == std::endian::big ? i : size - 1 - i]);
    }
    Skip(size);
    return number;
  }

 private:
  std::string_view bytes_;
  std::endian order_ = std::endian::big;
};

// Leaves the reader behind the length of the segment that holds what the camera noted.
bool FindExifSegment(ImageReader& image) {
  if (image.Read(2) != 0xFFD8) return false;
  while (!image.IsAtEnd()) {
    const uint32_t marker = image.Read(2);
    const uint32_t length = image.Read(2);
    if (marker == 0xFFE1) return true;
    if (marker == 0xFFDA) return false;
    image.Skip(std::max<uint32_t>(length, 2) - 2);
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

void DecodeQuotedPrintable(CByteBuffer& out, std::string_view text) { DecodeEscapes(out, text, '='); }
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

// Not by OpenConverter: what it knows as ISO-2022-JP reads more than receivers of mail do.
CharsetEncoder::CharsetEncoder(const char* charset) : name_("UTF-8"), converter_(nullptr, ucnv_close) {
  if (IsSameName(charset, "UTF-8")) return;
  UErrorCode status = U_ZERO_ERROR;
  converter_.reset(ucnv_open(charset, &status));
  if (converter_) name_ = charset;
}

bool CharsetEncoder::CanEncode(std::string_view text) const {
  if (!converter_) return true;
  HByteString bytes;
  bool unmappable = false;
  return ConvertToCharset(text, converter_.get(), bytes, false, &unmappable) && !unmappable;
}

std::string CharsetEncoder::EncodeHead(std::string_view& text, size_t limit) const {
  const auto encode = [this, text](size_t size) {
    if (!converter_) return std::string(text.substr(0, size));
    HByteString bytes;
    ConvertToCharset(text.substr(0, size), converter_.get(), bytes, false);
    return std::string(bytes.View());
  };
  // No character takes more than four times its bytes in another charset, so more text than that
  // never fits. The longest head that does is searched by halves.
  size_t fitting = std::min<size_t>(text.empty() ? 0 : Utf8Length(text[0]), text.size());
  size_t end = limit < text.size() / 4 ? AlignToCharacter(text, limit * 4) : text.size();
  std::string head = encode(std::max(end, fitting));
  if (head.size() <= limit || end <= fitting) {
    fitting = std::max(end, fitting);
  } else {
    while (true) {
      size_t middle = AlignToCharacter(text, fitting + (end - fitting) / 2);
      if (middle <= fitting) middle = fitting + Utf8Length(text[fitting]);
      if (middle >= end) break;
      (encode(middle).size() <= limit ? fitting : end) = middle;
    }
    head = encode(fitting);
  }
  text.remove_prefix(fitting);
  return head;
}

int32_t GetExifOrientation(std::string_view bytes) {
  constexpr uint32_t kOrientation = 274;
  constexpr uint32_t kShort = 3;

  ImageReader image(bytes);
  if (!FindExifSegment(image) || image.Take(6) != std::string_view("Exif\0\0", 6)) return 0;
  const std::string_view order = image.Take(2);
  if (order != "II" && order != "MM") return 0;
  image.SetByteOrder(order == "II" ? std::endian::little : std::endian::big);
  if (image.Read(2) != 42) return 0;
  image.Skip(std::max<uint32_t>(image.Read(4), 8) - 8);  // counted from the byte order mark

  for (uint32_t entries = image.Read(2); entries > 0; --entries) {
    const uint32_t tag = image.Read(2);
    const uint32_t type = image.Read(2);
    const uint32_t count = image.Read(4);
    if (tag == 0 || type == 0) return 0;
    if (tag == kOrientation) {
      const uint32_t value = image.Read(2);
      return type == kShort && count == 1 && value < 9 ? static_cast<int32_t>(value) : 0;
    }
    image.Skip(4);
  }
  return 0;
}
