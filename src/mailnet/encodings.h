#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/string.h"

struct UConverter;

// The encodings of mail: bytes as printable text, and text in the charsets of mail. Everything here
// appends to what the target holds already.

// Raw bytes of mail: messages, bodies, attachments. They may hold anything, NUL included.
using CByteBuffer = std::string;

// Base64 without line breaks.
void EncodeBase64(CByteBuffer& out, std::string_view bytes);
// Leaves out blanks and line breaks, reads on after padding, and takes other characters for padding.
// A last group of fewer than four characters is dropped.
void DecodeBase64(CByteBuffer& out, std::string_view text);

// Quoted-printable with soft line breaks only: the line ends of the text are encoded too.
void EncodeQuotedPrintable(CByteBuffer& out, std::string_view text);
void DecodeQuotedPrintable(CByteBuffer& out, std::string_view text);
// The same with "%" for "=": the values of extended header parameters.
void DecodePercent(CByteBuffer& out, std::string_view text);

// Appends text of a mail charset as UTF-8. False when nobody knows the charset, and the bytes are
// appended as they are, or when they are not of that charset, and nothing is appended. Without a
// charset the bytes are taken for UTF-8.
bool AppendAsUtf8(CByteBuffer& out, std::string_view charset, std::string_view bytes);

// Writes UTF-8 text in the charset of a mail, piece by piece.
class CharsetEncoder {
 public:
  // Any name that ICU knows; UTF-8 when it knows none, which GetName then tells.
  explicit CharsetEncoder(const char* charset = "UTF-8");

  const HString& GetName() const { return name_; }
  bool IsUtf8() const { return !converter_; }

  // Whether the charset has every character of the text.
  bool CanEncode(std::string_view text) const;
  void Encode(CByteBuffer& out, std::string_view text) const { EncodeHead(out, text, SIZE_MAX); }
  // Appends as many whole characters from the head of the text as `limit` bytes hold, taken by
  // themselves, and cuts them off the text. Characters that the charset lacks are replaced. At least
  // one character is taken, however small the limit.
  void EncodeHead(CByteBuffer& out, std::string_view& text, size_t limit) const;

 private:
  HString name_;
  std::shared_ptr<UConverter> converter_;
};

// The orientation of a JPEG image, 1 to 8, as its camera noted it; 0 when it did not.
int32_t GetExifOrientation(std::string_view image);
