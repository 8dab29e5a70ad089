/*
 * Checks a regular expression wrapper over UTF-8 text: where matches are reported, what the option
 * flags change, what a failed compile leaves behind and how replacing counts its matches.
 * Positions come back as pointers into the caller's own text, so the expected offsets are bytes,
 * not characters.
 */
#include "foundation/text/regex.h"

#include <gtest/gtest.h>

namespace {

TEST(Regex, ReportsBytesOfTheCallersText) {
  HRegex regex("い+");
  const char* const text = "あいいう い";
  const char *start, *end;
  // Each kana takes three bytes, so the two い cover bytes 3 to 8 and the end points just past
  // them, at 9.
  ASSERT_TRUE(regex.Match(text, nullptr, &start, &end));
  EXPECT_EQ(start - text, 3);
  EXPECT_EQ(end - text, 9);
  ASSERT_TRUE(regex.Match(text, text + 7, &start, &end));  // inside the second one
  EXPECT_EQ(start - text, 13);
  EXPECT_FALSE(regex.Match(""));
}

// The flags after the pattern are, in order: respect case, let ^ and $ match at line breaks, let
// the dot match a line break.
TEST(Regex, OptionsDecideAboutCaseAndLines) {
  EXPECT_TRUE(HRegex("abc").Match("ABC"));
  EXPECT_FALSE(HRegex("abc", true).Match("ABC"));
  EXPECT_FALSE(HRegex("^b$").Match("a\nb\nc"));
  EXPECT_TRUE(HRegex("^b$", false, true).Match("a\nb\nc"));
  EXPECT_FALSE(HRegex("a.b").Match("a\nb"));
  EXPECT_TRUE(HRegex("a.b", false, false, true).Match("a\nb"));
}

TEST(Regex, AnInvalidPatternMatchesNothing) {
  HRegex regex("a");
  // A null pattern is refused and the old one stays in force, whereas a malformed one replaces it
  // with something that matches nothing.
  EXPECT_FALSE(regex.Compile(nullptr));
  EXPECT_TRUE(regex.Match("a"));
  EXPECT_FALSE(regex.Compile("("));
  EXPECT_FALSE(regex.Match("("));
  EXPECT_TRUE(regex.Compile("") && regex.Match("("));  // the empty one is valid
}

TEST(Regex, ReplacesLiterally) {
  struct Case {
    const char* pattern;
    const char* text;
    const char* replacement;
    const char* expected;
    int count;
  };
  // "x*" on "axb" matches the empty place before a, then x, then the empty place before b: three
  // times, with none counted at the end of the text. A null replacement deletes the matches.
  const Case cases[] = {
      {"a", "banana", "$1\\", "b$1\\n$1\\n$1\\", 3},
      {"x*", "あい", "-", "-あ-い", 2},
      {"x*", "axb", "-", "-a--b", 3},
      {"(?=b)", "ab", "-", "a-b", 1},
      {"あ", "あxあ", nullptr, "x", 2},
      {"a", "", "o", "", 0},
      {"z", "abc", "o", "abc", 0},
  };
  for (const Case& c : cases) {
    // The old content shows that the output is overwritten even when nothing matches.
    HString out = "old";
    EXPECT_EQ(HRegex(c.pattern).ReplaceAll(c.text, c.replacement, out), c.count) << c.pattern;
    EXPECT_EQ(out, c.expected) << c.pattern;
  }
}

}  // namespace
