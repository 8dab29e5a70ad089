/*
 * Classifies, trims, compares and matches short texts, folding the case of ASCII letters only. The
 * functions keep no state and work mostly on views, so a trimmed view points into the caller's
 * bytes and must not outlive them. Both wildcard functions share one template and differ just in
 * how two bytes are compared.
 */
#include "foundation/text/text_checks.h"

#include <algorithm>
#include <cstring>

#include "foundation/text/string_search.h"

namespace {

constexpr std::string_view kIdeographicSpace = "\u3000";

bool EqualNoCase(char a, char b) { return StrToLower(a) == StrToLower(b); }

// Matches without recursion by returning to the last "*" only. For "*ab" and "aab" the star first
// takes nothing and "b" fails at position 1; the star then takes one "a" and "ab" fits the rest.
template <class Equal>
int CompareWildcard(const char* pattern, const char* text, Equal equal) {
  if (!pattern || !text) return -1;
  // Where to go on when the text does not fit: behind the last "*", which then takes one byte more.
  const char* after_star = nullptr;
  const char* taken = nullptr;
  while (*text) {
    // Tested before the comparison, so a "*" in the pattern is never matched as a plain byte.
    if (*pattern == '*') {
      after_star = ++pattern;
      taken = text;
    } else if (*pattern && equal(*pattern, *text)) {
      ++pattern, ++text;
    } else if (after_star) {
      pattern = after_star;
      text = ++taken;
    } else {
      return *pattern - *text;
    }
  }
  while (*pattern == '*') ++pattern;
  // Stars left over match nothing more. Any other byte left is not 0 and so reports a mismatch;
  // letting a star take more would only leave less text for it.
  return *pattern;
}

}  // namespace

std::string_view TrimmedView(std::string_view text) {
  while (!text.empty() && StrIsSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && StrIsSpace(text.back())) text.remove_suffix(1);
  return text;
}

bool IsBlankText(std::string_view text) {
  while (!text.empty()) {
    // The ideographic space has several bytes in UTF-8 and must be removed as a whole, or its
    // remaining bytes would count as text.
    const bool is_ideographic = text.starts_with(kIdeographicSpace);
    if (!is_ideographic && !StrIsSpace(text[0])) return false;
    text.remove_prefix(is_ideographic ? kIdeographicSpace.size() : 1);
  }
  return true;
}

int GetLeadingSpaceLength(std::string_view text) {
  std::string_view rest = text;
  // Unlike IsBlankText, this stops at a tab or line end.
  while (rest.starts_with(' ') || rest.starts_with(kIdeographicSpace))
    rest.remove_prefix(rest[0] == ' ' ? 1 : kIdeographicSpace.size());
  return static_cast<int>(text.size() - rest.size());
}

bool IsDigits(std::string_view text) {
  return !text.empty() && std::all_of(text.begin(), text.end(), IsAsciiDigit);
}

bool IsNumberText(std::string_view text) {
  return !text.empty() && (IsAsciiDigit(text[0]) || text[0] == '-') &&
         std::all_of(text.begin() + 1, text.end(),
                     [](char byte) { return IsAsciiDigit(byte) || byte == '.'; });
}

// A letter, then letters, digits, "+", "-" or ".". The colon is not part of it: "http" passes,
// "http:" does not.
bool IsUrlScheme(std::string_view text) {
  return !text.empty() && IsAsciiLetter(text[0]) &&
         std::all_of(text.begin() + 1, text.end(), [](char byte) {
           return IsAsciiLetterOrDigit(byte) || byte == '+' || byte == '-' || byte == '.';
         });
}

int CompareCharNoCase(char a, char b) {
  if (IsAsciiLetter(a) && IsAsciiLetter(b)) return StrToLower(a) - StrToLower(b);
  // Puts "z" before "1", while StrCompareNoCase goes by byte values and puts "1" first.
  if (IsAsciiLetter(a) != IsAsciiLetter(b)) return IsAsciiLetter(a) ? -1 : 1;
  const auto left = static_cast<unsigned char>(a), right = static_cast<unsigned char>(b);
  return (left > right) - (left < right);
}

int CompareNoCaseAscii(std::string_view a, std::string_view b) {
  // A result of 0 therefore does not prove that the texts are the same.
  if (a.empty() || b.empty()) return 0;
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
    if (const int difference = CompareCharNoCase(a[i], b[i])) return difference;
  return static_cast<int>(a.size()) - static_cast<int>(b.size());
}

int FindNoCaseAscii(std::string_view text, std::string_view pattern) {
  if (pattern.empty()) return -1;
  const auto found =
      std::search(text.begin(), text.end(), pattern.begin(), pattern.end(), EqualNoCase);
  return found == text.end() ? -1 : static_cast<int>(found - text.begin());
}

int StrWildcardCompare(const char* pattern, const char* text) {
  return CompareWildcard(pattern, text, std::equal_to<>());
}

int StrWildcardCompareNoCase(const char* pattern, const char* text) {
  return CompareWildcard(pattern, text, EqualNoCase);
}

void ReplaceBlanksWithUnderscore(HString& text) {
  text.ReplaceChar(' ', '_');
  text.ReplaceChar('\t', '_');
}

int LookupNameTable(const HNameTableEntry* table, const char* name, int default_value, int count) {
  if (!name) return default_value;
  for (; table->name && count != 0; ++table, --count) {
    // Each row decides whether case counts, and the first that fits wins. With "On"
    // (case-sensitive, 1) before "on" (not, 2), the name "On" gives 1 and "ON" gives 2.
    const int order = table->case_sensitive ? std::strcmp(table->name, name)
                                            : StrCompareNoCase(table->name, name);
    if (order == 0) return table->value;
  }
  return default_value;
}
