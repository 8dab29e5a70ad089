// Characters one by one, and the numeric references ("&#12354;", "&#x3042;") that carry them
// through charsets that lack them.
#pragma once

#include <string_view>

#include "foundation/text/string.h"

// The character that the UTF-8 text begins with, -1 for none. Trail bytes are not checked; `length`
// is the number of bytes that the first byte announces, cut to the text.
int DecodeUtf8Char(std::string_view text, int* length = nullptr);

// Writes the character and a NUL (5 bytes at most) and returns its length; 0 above U+10FFFF.
int EncodeUtf8Char(int code_point, char* out);

// The code point of the reference that the text begins with, and its length; -1 when it is
// malformed or beyond 32 bits.
int ParseNumericCharRef(std::string_view text, int* length = nullptr);

// Replaces references by their characters. Those that stand for no character stay, and with
// `decode_ascii` off also those of ASCII characters, so that decoding cannot open a tag.
void DecodeNumericCharRefs(HString& text, bool decode_ascii);

// Every character as "&#x3042;", a leading byte-order mark left out. False, and empty, for an empty
// text and for one that is not UTF-8 or holds a NUL.
bool Utf8ToHexNcr(std::string_view text, HString& out);

// The same reading as browsers do: the closing ";" may be missing. Returns the length of the
// reference and assigns its character, or returns 0.
int ParseNcrAt(std::string_view text, HString& out);
