#pragma once

#include <string_view>

#include "foundation/string.h"
#include "mailnet/encodings.h"

// Header texts of mail, in which anything but printable ASCII travels as encoded words
// ("=?UTF-8?B?44GC?=").

// Appends a header value as readable text: encoded words decoded, folds undone, raw ISO-2022-JP
// converted. A broken encoded word stays as it is; with `drop_open_word` the text ends there. False
// when a part of it was not what its charset says.
bool DecodeEncodedWords(CByteBuffer& out, std::string_view value, bool drop_open_word = false);
// The same by the rules of a field: the two that carry file names drop what is broken.
bool DecodeMimeHeaderValue(CByteBuffer& out, std::string_view field, std::string_view value);

// The value as a header line carries it: encoded words when it is not printable ASCII, folded before
// column 76 in either case.
HString EncodeMimeHeaderWord(std::string_view value, const CharsetEncoder& charset);
// Appends the text as encoded words only.
void AppendEncodedWords(CByteBuffer& out, std::string_view text, const CharsetEncoder& charset);

bool IsPrintableAscii(std::string_view text);
// Whether no byte has its high bit set.
bool IsAsciiString(std::string_view text);
