// Searching and comparing texts that end in NUL: null-safe, and with "NoCase" blind to the case of
// ASCII letters (of no others). The strings' own operations are made of these. Nothing here
// allocates; a length of -1 means "up to the NUL".
#pragma once

#include <string_view>

// The first occurrence, or null when there is none, when a text is null, and when the pattern is
// empty.
const char* StrFind(const char* text, const char* pattern);
const char* StrFindNoCase(const char* text, const char* pattern);
// The same for the first `pattern_length` bytes of a pattern.
const char* StrFindN(const char* text, const char* pattern, int pattern_length);
const char* StrFindNNoCase(const char* text, const char* pattern, int pattern_length);
const char* StrFindBounded(const char* text, int pattern_length, const char* pattern,
                           bool ignore_case);
// The same for texts that may hold NUL, as a position, or -1. Requests bring both texts: the time
// grows with their lengths, and not with the product of these.
int StrFindBytes(std::string_view text, std::string_view pattern);
// A single byte; NUL is never found.
const char* StrFindChar(const char* text, char byte);
const char* StrFindCharNoCase(const char* text, char byte);

// The last occurrence that begins before `end` (-1: the end of the text), as a position, or -1.
// Candidates are the starts of UTF-8 characters; with "Bytes", all positions.
int StrReverseFindSub(int end, const char* text, int text_length, const char* pattern,
                      int pattern_length, bool ignore_case);
int StrReverseFindSubBytes(int end, const char* text, int text_length, const char* pattern,
                           int pattern_length, bool ignore_case);
// The same as pointers into the text: null when there is none, the text itself for a null pattern.
const char* StrReverseFind(const char* text, const char* pattern, int end = -1,
                           int text_length = -1, int pattern_length = -1);
const char* StrReverseFindNoCase(const char* text, const char* pattern, int end = -1,
                                 int text_length = -1, int pattern_length = -1);
const char* StrReverseFindBytes(const char* text, const char* pattern, int end = -1,
                                int text_length = -1, int pattern_length = -1);
const char* StrReverseFindBytesNoCase(const char* text, const char* pattern, int end = -1,
                                      int text_length = -1, int pattern_length = -1);
// The last place of a single byte, or null; NUL is never found.
const char* StrReverseFindChar(const char* text, char byte, int length = -1);
const char* StrReverseFindCharBytes(const char* text, char byte, int length = -1);
const char* StrReverseFindCharBytesNoCase(const char* text, char byte, int length = -1);
// That place as a position, or -1.
int StrReverseFindByte(const char* text, char byte);

// Comparing: below, equal or above 0. Null equals the empty text.
int StrCompareNoCase(const char* a, const char* b);
// At most n bytes; neither text may be null.
int StrCompareNoCaseN(const char* a, const char* b, int n);
// At most n bytes, or the whole texts when n is negative.
int StrCompareNoCaseOptN(const char* a, const char* b, int n);
// An empty prefix starts every text. On request, line ends before the text are skipped.
bool StrStartsWithNoCase(const char* text, const char* prefix, bool skip_newlines = false);
// On request, line ends may follow the suffix.
bool StrEndsWithNoCase(const char* text, const char* suffix, bool allow_newlines = false);

// Behind the line ends at the head of the text; null stays null.
const char* StrSkipNewlines(const char* text);
int StringLengthOrZero(const char* text);
// ASCII white space: 9 to 13 and 32.
constexpr bool StrIsSpace(char byte) { return byte == ' ' || (byte >= 9 && byte <= 13); }
constexpr char StrToLower(char byte) {
  return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + ('a' - 'A')) : byte;
}
constexpr char StrToUpper(char byte) {
  return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - ('a' - 'A')) : byte;
}

// Paths. Both "/" and "\" separate; null when there is no separator.
const char* StrFindPathSeparator(const char* path);
// The last one before `end`, by default in the whole path.
const char* StrFindLastPathSeparator(const char* path, const char* end = nullptr);
// The last name of the path. A separator that ends the path belongs to the name: "b/" of "a/b/".
const char* StrGetFileName(const char* path);

// UTF-8, without validation: whether a byte continues a character, and how long the character is
// that a byte leads.
constexpr bool Utf8IsTrail(char byte) { return (byte & 0xC0) == 0x80; }
constexpr int Utf8Length(char lead) {
  const auto byte = static_cast<unsigned char>(lead);
  return byte < 0xC0 ? 1 : byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
}
