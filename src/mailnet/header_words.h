#pragma once

#include <string_view>

#include "foundation/text/string.h"
#include "mailnet/encodings.h"

// Header texts of mail, in which all but printable ASCII travels as encoded words
// ("=?UTF-8?B?44GC?=").

// Appends a header value as readable text: encoded words decoded, folds undone, raw ISO-2022-JP
// converted. A broken encoded word stays as it is; with `drop_open_word` the text ends there. False
// when a part of it was not what its charset says.
bool DecodeEncodedWords(CByteBuffer& out, std::string_view value, bool drop_open_word = false);
// The same by the rules of a field: the two that carry file names drop what is broken.
bool DecodeMimeHeaderValue(CByteBuffer& out, std::string_view field, std::string_view value);

// The value as a header line carries it: in encoded words when it is not printable ASCII, otherwise
// folded at blanks before column 76.
std::string EncodeMimeHeaderWord(std::string_view value, const CharsetEncoder& charset);
// The text as encoded words in any case.
std::string ToEncodedWords(std::string_view text, const CharsetEncoder& charset);

// Only bytes from 0x20 to 0x7E.
bool IsPrintableAscii(std::string_view text);
// No byte with its high bit set.
bool IsAsciiString(std::string_view text);

// The length of the raw ISO-2022-JP that a text begins with, up to where it returns to ASCII or its
// line ends; 0 for other text. Within, bytes that look like ASCII are none.
size_t GetJisRunLength(std::string_view text);
