#include "foundation/string_search.h"

#include <algorithm>
#include <cstring>

namespace {

int Difference(char a, char b) {
  return static_cast<unsigned char>(StrToLower(a)) - static_cast<unsigned char>(StrToLower(b));
}

bool EqualNoCase(char a, char b) { return StrToLower(a) == StrToLower(b); }

int MeasuredLength(const char* text, int length) {
  return length < 0 ? static_cast<int>(std::strlen(text)) : length;
}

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
    if (whole_characters && i > 0 && Utf8IsTrail(text[i])) continue;
    if (text_length - i < pattern_length) continue;
    const bool matches = ignore_case
                             ? std::equal(pattern, pattern + pattern_length, text + i, EqualNoCase)
                             : std::memcmp(text + i, pattern, pattern_length) == 0;
    if (matches) return i;
  }
  return -1;
}

}  // namespace

const char* StrFind(const char* text, const char* pattern) {
  if (!text || !pattern) return nullptr;
  if (text == pattern) return text;
  return *pattern ? std::strstr(text, pattern) : nullptr;
}

const char* StrFindNoCase(const char* text, const char* pattern) {
  if (!text || !pattern) return nullptr;
  if (text == pattern) return text;
  if (!*pattern) return nullptr;
  const char* const end = text + std::strlen(text);
  const char* const found =
      std::search(text, end, pattern, pattern + std::strlen(pattern), EqualNoCase);
  return found == end ? nullptr : found;
}

int StrReverseFindSub(int end, const char* text, int text_length, const char* pattern,
                      int pattern_length, bool ignore_case) {
  return FindLast(end, text, text_length, pattern, pattern_length, ignore_case, true);
}

int StrReverseFindSubBytes(int end, const char* text, int text_length, const char* pattern,
                           int pattern_length, bool ignore_case) {
  return FindLast(end, text, text_length, pattern, pattern_length, ignore_case, false);
}

int StrCompareNoCase(const char* a, const char* b) {
  if (a == b) return 0;
  if (!a) a = "";
  if (!b) b = "";
  while (*a && EqualNoCase(*a, *b)) ++a, ++b;
  return Difference(*a, *b);
}

int StrCompareNoCaseN(const char* a, const char* b, int n) {
  if (n <= 0 || a == b) return 0;
  while (--n > 0 && *a && EqualNoCase(*a, *b)) ++a, ++b;
  return Difference(*a, *b);
}

bool StrStartsWithNoCase(const char* text, const char* prefix, bool skip_newlines) {
  if (skip_newlines) {
    if (!text) return false;
    text += std::strspn(text, "\r\n");
  }
  if (!prefix || !*prefix) return true;
  return text && StrCompareNoCaseN(text, prefix, MeasuredLength(prefix, -1)) == 0;
}

bool StrEndsWithNoCase(const char* text, const char* suffix, bool allow_newlines) {
  const int found = StrReverseFindSubBytes(-1, text, -1, suffix, -1, true);
  if (found < 0) return false;
  const char* const rest = text + found + std::strlen(suffix);
  return rest[allow_newlines ? std::strspn(rest, "\r\n") : 0] == '\0';
}
