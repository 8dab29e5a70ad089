// Searching and comparing texts that end in NUL: null-safe, and with "NoCase" blind to the case of
// ASCII letters (of no others). The strings' own operations are made of these. Nothing here
// allocates; a length of -1 means "up to the NUL".
#pragma once

#include <string_view>

// The first occurrence, or null when there is none, when a text is null, and when the pattern is
// empty.
const char* StrFind(const char* text, const char* pattern);
const char* StrFindNoCase(const char* text, const char* pattern);

// The last occurrence that begins before `end` (-1: the end of the text), as a position, or -1.
// Candidates are the starts of UTF-8 characters; with "Bytes", all positions.
int StrReverseFindSub(int end, const char* text, int text_length, const char* pattern,
                      int pattern_length, bool ignore_case);
int StrReverseFindSubBytes(int end, const char* text, int text_length, const char* pattern,
                           int pattern_length, bool ignore_case);

// Comparing: below, equal or above 0. Null equals the empty text.
int StrCompareNoCase(const char* a, const char* b);
// At most n bytes; neither text may be null.
int StrCompareNoCaseN(const char* a, const char* b, int n);
// An empty prefix starts every text. On request, line ends before the text are skipped.
bool StrStartsWithNoCase(const char* text, const char* prefix, bool skip_newlines = false);
// On request, line ends may follow the suffix.
bool StrEndsWithNoCase(const char* text, const char* suffix, bool allow_newlines = false);

// ASCII white space: 9 to 13 and 32.
constexpr bool StrIsSpace(char byte) { return byte == ' ' || (byte >= 9 && byte <= 13); }
constexpr char StrToLower(char byte) {
  return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + ('a' - 'A')) : byte;
}
constexpr char StrToUpper(char byte) {
  return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - ('a' - 'A')) : byte;
}

// UTF-8, without validation: whether a byte continues a character, and how long the character is
// that a byte leads.
constexpr bool Utf8IsTrail(char byte) { return (byte & 0xC0) == 0x80; }
constexpr int Utf8Length(char lead) {
  const auto byte = static_cast<unsigned char>(lead);
  return byte < 0xC0 ? 1 : byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
}
