/*
 * Finds and compares bytes in NUL-terminated texts, mostly through thin public functions over a
 * few shared helpers. Forward pattern searches with a length or without case end in
 * StrFindBounded. The StrReverseFind functions end in the loop of FindLast, whose position
 * FindLastAsPointer turns into a pointer, while the path functions scan for themselves. Case is
 * folded byte by byte, so bytes from 0x80 up match only themselves. No state is kept, and a
 * pointer returned lies inside the caller's text and lives no longer than it.
 */
#include "foundation/text/string_search.h"

#include <algorithm>
#include <cstring>

namespace {

// The bytes are widened as unsigned, so that UTF-8 sequences sort behind ASCII even where char is
// signed: 0xC3 against "z" gives 195 - 122 = 73.
int Difference(char a, char b) {
  return static_cast<unsigned char>(StrToLower(a)) - static_cast<unsigned char>(StrToLower(b));
}

bool EqualNoCase(char a, char b) { return StrToLower(a) == StrToLower(b); }

// Any negative length is measured up to the NUL; other lengths are taken as given.
int MeasuredLength(const char* text, int length) {
  return length < 0 ? StringLengthOrZero(text) : length;
}

// Tries the start positions from end - 1 down to 0, so the first hit is the last occurrence. `end`
// limits only where a match starts: in "abcab" with end 4, "ab" is found at 3 although it reaches
// to 5.
int FindLast(int end, const char* text, int text_length, const char* pattern, int pattern_length,
             bool ignore_case, bool whole_characters) {
  if (!text || !pattern) return -1;
  pattern_length = MeasuredLength(pattern, pattern_length);
  if (pattern_length == 0) return -1;
  if (text == pattern) return 0;
  text_length = MeasuredLength(text, text_length);
  if (end < 0) end = text_length;
  if (end > text_length) return -1;
  for (int i = end - 1; i >= 0; --i) {
    // A match must not start inside a multi-byte character. Position 0 is tried even when it holds
    // a trail byte.
    if (whole_characters && i > 0 && Utf8IsTrail(text[i])) continue;
    // Keeps the comparison below inside the text. Smaller positions leave more bytes, so the loop
    // goes on.
    if (text_length - i < pattern_length) continue;
    const bool matches = ignore_case
                             ? std::equal(pattern, pattern + pattern_length, text + i, EqualNoCase)
                             : std::memcmp(text + i, pattern, pattern_length) == 0;
    if (matches) return i;
  }
  return -1;
}

const char* FindLastAsPointer(int end, const char* text, int text_length, const char* pattern,
                              int pattern_length, bool ignore_case, bool whole_characters) {
  // Must come before the search: FindLast answers a null pattern with -1, which would turn into
  // nullptr instead of the text.
  if (!text || !pattern) return text;
  const int found =
      FindLast(end, text, text_length, pattern, pattern_length, ignore_case, whole_characters);
  return found < 0 ? nullptr : text + found;
}

const char* FindLastByte(const char* text, char byte, int length, bool ignore_case,
                         bool whole_characters) {
  if (!byte) return nullptr;
  // No NUL follows the byte, so its length of 1 must be passed; -1 would measure past it. With
  // whole_characters, a trail byte can be found only at position 0.
  return FindLastAsPointer(-1, text, length, &byte, 1, ignore_case, whole_characters);
}

}  // namespace

const char* StrFind(const char* text, const char* pattern) {
  if (!text || !pattern) return nullptr;
  if (text == pattern) return text;
  // strstr would return the text itself for an empty pattern, which has to count as not found.
  return *pattern ? std::strstr(text, pattern) : nullptr;
}

const char* StrFindNoCase(const char* text, const char* pattern) {
  return StrFindBounded(text, -1, pattern, true);
}

const char* StrFindN(const char* text, const char* pattern, int pattern_length) {
  return StrFindBounded(text, pattern_length, pattern, false);
}

const char* StrFindNNoCase(const char* text, const char* pattern, int pattern_length) {
  return StrFindBounded(text, pattern_length, pattern, true);
}

const char* StrFindBounded(const char* text, int pattern_length, const char* pattern,
                           bool ignore_case) {
  if (!text || !pattern || pattern_length == 0) return nullptr;
  if (text == pattern) return text;
  const char* const pattern_end = pattern + MeasuredLength(pattern, pattern_length);
  // An empty pattern of negative length gets here; std::search would report it at the front of the
  // text.
  if (pattern_end == pattern) return nullptr;
  const char* const end = text + std::strlen(text);
  const char* const found = ignore_case ? std::search(text, end, pattern, pattern_end, EqualNoCase)
                                        : std::search(text, end, pattern, pattern_end);
  return found == end ? nullptr : found;
}

int StrFindBytes(std::string_view text, std::string_view pattern) {
  if (pattern.empty()) return -1;
  // std::search, as used above, may need as many comparisons as the product of both lengths, so it
  // cannot replace memmem here.
  const void* const found = memmem(text.data(), text.size(), pattern.data(), pattern.size());
  return found ? static_cast<int>(static_cast<const char*>(found) - text.data()) : -1;
}

const char* StrFindChar(const char* text, char byte) {
  return text && byte ? std::strchr(text, byte) : nullptr;
}

const char* StrFindCharNoCase(const char* text, char byte) {
  // For a byte that is no letter both entries are the same. strpbrk needs the NUL to end the set.
  const char set[] = {StrToLower(byte), StrToUpper(byte), '\0'};
  return text && byte ? std::strpbrk(text, set) : nullptr;
}

int StrReverseFindSub(int end, const char* text, int text_length, const char* pattern,
                      int pattern_length, bool ignore_case) {
  return FindLast(end, text, text_length, pattern, pattern_length, ignore_case, true);
}

int StrReverseFindSubBytes(int end, const char* text, int text_length, const char* pattern,
                           int pattern_length, bool ignore_case) {
  return FindLast(end, text, text_length, pattern, pattern_length, ignore_case, false);
}

const char* StrReverseFind(const char* text, const char* pattern, int end, int text_length,
                           int pattern_length) {
  return FindLastAsPointer(end, text, text_length, pattern, pattern_length, false, true);
}

const char* StrReverseFindNoCase(const char* text, const char* pattern, int end, int text_length,
                                 int pattern_length) {
  return FindLastAsPointer(end, text, text_length, pattern, pattern_length, true, true);
}

const char* StrReverseFindBytes(const char* text, const char* pattern, int end, int text_length,
                                int pattern_length) {
  return FindLastAsPointer(end, text, text_length, pattern, pattern_length, false, false);
}

const char* StrReverseFindBytesNoCase(const char* text, const char* pattern, int end,
                                      int text_length, int pattern_length) {
  return FindLastAsPointer(end, text, text_length, pattern, pattern_length, true, false);
}

const char* StrReverseFindChar(const char* text, char byte, int length) {
  return FindLastByte(text, byte, length, false, true);
}

const char* StrReverseFindCharBytes(const char* text, char byte, int length) {
  return FindLastByte(text, byte, length, false, false);
}

const char* StrReverseFindCharBytesNoCase(const char* text, char byte, int length) {
  return FindLastByte(text, byte, length, true, false);
}

int StrReverseFindByte(const char* text, char byte) {
  const char* const found = StrReverseFindCharBytes(text, byte);
  return found ? static_cast<int>(found - text) : -1;
}

// If b ends first, its NUL differs from the byte of a, so neither text is read past its end. "ab"
// against "ABC" stops at NUL against "c" and gives 0 - 99 = -99.
int StrCompareNoCase(const char* a, const char* b) {
  if (a == b) return 0;
  if (!a) a = "";
  if (!b) b = "";
  while (*a && EqualNoCase(*a, *b)) ++a, ++b;
  return Difference(*a, *b);
}

// The loop advances at most n - 1 times and leaves the last byte to Difference. With n = 3, "abcx"
// and "ABCy" advance twice, compare "c" with "C" and give 0.
int StrCompareNoCaseN(const char* a, const char* b, int n) {
  if (n <= 0 || a == b) return 0;
  while (--n > 0 && *a && EqualNoCase(*a, *b)) ++a, ++b;
  return Difference(*a, *b);
}

int StrCompareNoCaseOptN(const char* a, const char* b, int n) {
  return n < 0 ? StrCompareNoCase(a, b) : StrCompareNoCaseN(a, b, n);
}

bool StrStartsWithNoCase(const char* text, const char* prefix, bool skip_newlines) {
  if (skip_newlines) {
    if (!text) return false;
    text = StrSkipNewlines(text);
  }
  if (!prefix || !*prefix) return true;
  // The length of the prefix is the limit, so what follows it in the text does not count; a
  // shorter text differs at its NUL.
  return text && StrCompareNoCaseN(text, prefix, StringLengthOrZero(prefix)) == 0;
}

// Looking at the last occurrence is enough, since an earlier one ends further from the end. For
// "File.TXT\r\n" and ".txt" it is found at 4 and the rest begins at 8: true only with
// allow_newlines.
bool StrEndsWithNoCase(const char* text, const char* suffix, bool allow_newlines) {
  const int found = StrReverseFindSubBytes(-1, text, -1, suffix, -1, true);
  if (found < 0) return false;
  const char* const rest = text + found + std::strlen(suffix);
  return *(allow_newlines ? StrSkipNewlines(rest) : rest) == '\0';
}

const char* StrSkipNewlines(const char* text) {
  return text ? text + std::strspn(text, "\r\n") : nullptr;
}

int StringLengthOrZero(const char* text) { return text ? static_cast<int>(std::strlen(text)) : 0; }

const char* StrFindPathSeparator(const char* path) {
  return path ? std::strpbrk(path, "/\\") : nullptr;
}

const char* StrFindLastPathSeparator(const char* path, const char* end) {
  if (!path) return nullptr;
  if (!end) end = path + std::strlen(path);
  // `end` is stepped back before it is read, so it may point at the NUL or at a separator that is
  // to be left out.
  while (end > path)
    if (--end; *end == '/' || *end == '\\') return end;
  return nullptr;
}

const char* StrGetFileName(const char* path) {
  const char* separator = StrFindLastPathSeparator(path);
  // For "a/b/" the separator at 3 ends the path, so the search is repeated before it and finds 1,
  // which gives "b/". For "b/" the second search finds none and the whole path is the name.
  if (separator && !separator[1]) separator = StrFindLastPathSeparator(path, separator);
  return separator ? separator + 1 : path;
}
