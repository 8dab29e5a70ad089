#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/files/image_file.h"
#include "foundation/text/charset.h"
#include "foundation/text/string.h"

// The encodings of mail beside Base64 (see foundation/text/base64.h): bytes as printable text, and
// text in the charsets of mail. Whatever is decoded is appended to what the target holds already.

// Raw bytes of mail: messages, bodies, attachments. They may hold anything, NUL included.
using CByteBuffer = std::string;

// Quoted-printable with soft line breaks only: the line ends of the text are encoded too.
void EncodeQuotedPrintable(CByteBuffer& out, std::string_view text);
void DecodeQuotedPrintable(CByteBuffer& out, std::string_view text);
// The same with "%" for "=": the values of extended header parameters.
void DecodePercent(CByteBuffer& out, std::string_view text);

// Appends text of a mail charset as UTF-8. False when nobody knows the charset, and the bytes are
// appended as they are, or when some of them are not of that charset and were replaced. Without a
// charset the bytes are taken for UTF-8.
bool AppendAsUtf8(CByteBuffer& out, std::string_view charset, std::string_view bytes);
// A few words whose charset nobody names, such as a subject or a file's name: valid UTF-8 as it
// is, and else the Japanese charset that they are well-formed in. DetectCharset, which guesses from
// how often characters occur, needs more text than that, and decides only what is neither.
HString ReadUnlabelledWords(std::string_view bytes);

// The converter library's name for the charset of a mail that is read.
inline const char* MapCharsetToConverterName(const char* name) {
  return CharsetToConverterName(name);
}

// Whether two bytes are equal but for the case of ASCII letters.
bool CharEqualNoCase(char a, char b);
// Where the pattern first occurs in the text, whatever the case of ASCII letters; null for nowhere
// and for no text.
const char* StrStrNoCase(const char* text, const char* pattern);

// Writes UTF-8 text in the charset of a mail, whole or cut into pieces that stand for themselves.
class CharsetEncoder {
 public:
  // Any name that ICU knows; UTF-8 when it knows none, as GetName then tells.
  explicit CharsetEncoder(const char* charset = "UTF-8");

  const HString& GetName() const { return name_; }

  // Whether the charset has every character of the text.
  bool CanEncode(std::string_view text) const;

  // Cuts off the head of the text and answers it in the charset: as many whole characters as
  // `limit` bytes hold, but at least one. Characters that the charset lacks are replaced.
  std::string EncodeHead(std::string_view& text, size_t limit) const;
  std::string Encode(std::string_view text) const;

 private:
  HString name_;
  HConverter converter_;  // null for UTF-8
};

// Takes from the text as many whole characters as `limit` bytes of the charset hold, all for a
// negative limit, and appends them to `out` if there is one. Without an encoder they stay UTF-8.
// With one, the answer is false when text is left over or the charset lacks a character.
bool ConvertTextChunk(const CharsetEncoder* encoder, CByteBuffer* out, int32_t limit,
                      std::string_view& text);
