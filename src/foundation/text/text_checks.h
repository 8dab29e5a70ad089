// What a text consists of, and simple matching that knows ASCII letters only.
#pragma once

#include <string_view>

#include "foundation/text/string.h"

constexpr bool IsAsciiUpper(char byte) { return byte >= 'A' && byte <= 'Z'; }
constexpr bool IsAsciiLower(char byte) { return byte >= 'a' && byte <= 'z'; }
constexpr bool IsAsciiLetter(char byte) { return IsAsciiUpper(byte) || IsAsciiLower(byte); }
constexpr bool IsAsciiDigit(char byte) { return byte >= '0' && byte <= '9'; }
constexpr bool IsAsciiLetterOrDigit(char byte) { return IsAsciiLetter(byte) || IsAsciiDigit(byte); }
// What no line of a head or a log may hold; such characters show nothing.
constexpr bool IsAsciiControl(char byte) { return (byte >= 0 && byte < ' ') || byte == 127; }
// The value of a hexadecimal digit in either case; -1 for any other byte.
constexpr int HexDigitValue(char byte) {
  if (IsAsciiDigit(byte)) return byte - '0';
  const int value = (byte | 0x20) - 'a' + 10;
  return IsAsciiLetter(byte) && value < 16 ? value : -1;
}

// The text without the ASCII white space at its ends.
std::string_view TrimmedView(std::string_view text);

// Only white space, ideographic spaces included; true for the empty text.
bool IsBlankText(std::string_view text);
// The bytes of the leading run of blanks and ideographic spaces.
int GetLeadingSpaceLength(std::string_view text);
// At least one digit and nothing else.
bool IsDigits(std::string_view text);
// Digits and points behind a digit or "-": a text that looks like a number ("-" and "1.2.3" do
// too).
bool IsNumberText(std::string_view text);
bool IsUrlScheme(std::string_view text);

// Below, equal or above 0; letters come before all other bytes.
int CompareCharNoCase(char a, char b);
// 0 also when either text is empty.
int CompareNoCaseAscii(std::string_view a, std::string_view b);
// The position of the pattern, letters in any case; -1 when there is none and for an empty pattern.
int FindNoCaseAscii(std::string_view text, std::string_view pattern);

// 0 when the pattern, in which "*" stands for any run of bytes, matches the whole text.
int StrWildcardCompare(const char* pattern, const char* text);
int StrWildcardCompareNoCase(const char* pattern, const char* text);

// Every blank and tab becomes "_".
void ReplaceBlanksWithUnderscore(HString& text);

// A row of a table that ends at a null name or after `count` rows.
struct HNameTableEntry {
  const char* name;
  int value;
  bool case_sensitive;
};
int LookupNameTable(const HNameTableEntry* table, const char* name, int default_value,
                    int count = -1);
