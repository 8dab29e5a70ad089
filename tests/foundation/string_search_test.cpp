/*
 * Checks free functions that compare, search and take apart plain C strings, with null pointers
 * allowed as input in many places. The searches come in pairs: with or without regard to case, and
 * by whole characters or by single bytes. Most answer a pointer into the text or null, some an
 * index or -1.
 */
#include "foundation/text/string_search.h"

#include <gtest/gtest.h>

namespace {

TEST(StringSearch, ComparesNullAsTheEmptyText) {
  EXPECT_EQ(StrCompareNoCase(nullptr, ""), 0);
  EXPECT_LT(StrCompareNoCase(nullptr, "a"), 0);
  EXPECT_GT(StrCompareNoCase("a", nullptr), 0);
  EXPECT_EQ(StrCompareNoCase("ab", "AB"), 0);
  // "[" lies between "Z" and "a" in ASCII, so this holds only if letters are folded to lower case.
  EXPECT_LT(StrCompareNoCase("[", "a"), 0);
  // The first byte of é is above 127 and sorts after "a" only when bytes are compared unsigned.
  EXPECT_LT(StrCompareNoCase("a", "é"), 0);
  EXPECT_EQ(StrCompareNoCaseN("abc", "ABD", 2), 0);
  EXPECT_LT(StrCompareNoCaseN("abc", "ABD", 3), 0);
  // A count of 0 compares nothing and is equal; -1 lifts the limit.
  EXPECT_EQ(StrCompareNoCaseOptN("abc", "ABD", 0), 0);
  EXPECT_LT(StrCompareNoCaseOptN("abc", "ABD", -1), 0);
}

TEST(StringSearch, FindsTheFirstAndTheLastOccurrence) {
  const char* text = "xAbcab";
  EXPECT_EQ(StrFind(text, "ab"), text + 4);
  EXPECT_EQ(StrFindNoCase(text, "ab"), text + 1);
  EXPECT_EQ(StrFindNoCase("ab", "abc"), nullptr);
  // An empty needle, one longer than the text and an absent one all give null.
  for (const char* none : {"", "abcabcabc", "z"}) {
    EXPECT_EQ(StrFind(text, none), nullptr) << none;
    EXPECT_EQ(StrFindNoCase(text, none), nullptr) << none;
  }
  EXPECT_EQ(StrFind(nullptr, "a"), nullptr);
  EXPECT_EQ(StrFindNoCase("a", nullptr), nullptr);
  // The match at 4 is passed over because the search wants one that begins before the given
  // position; the one before it is at 1.
  EXPECT_EQ(StrReverseFindSub(4, text, -1, "AB", -1, true), 1);
  // "\x82" is the last byte of あ. The search by characters must not report a place inside a
  // character, while the one by bytes finds it at 2.
  EXPECT_EQ(StrReverseFindSub(-1, "あ", -1, "\x82", -1, false), -1);
  EXPECT_EQ(StrReverseFindSubBytes(-1, "あ", -1, "\x82", -1, false), 2);
}

TEST(StringSearch, AnswersPlacesInTheText) {
  const char* text = "xAbあcab";
  // あ fills bytes 3 to 5, so the later "ab" begins at 7. In the functions with a count, the count
  // limits the needle: 2 cuts "abz" to "ab". A null needle searched backwards answers the start of
  // the text.
  const std::pair<const char*, int> cases[] = {
      {StrFindN(text, "abz", 2), 7},
      {StrFindNNoCase(text, "abz", 2), 1},
      {StrFindN(text, "abz", 3), -1},
      {StrFindN(text, "ab", 0), -1},
      {StrFindChar(text, 'b'), 2},
      {StrFindChar(text, '\0'), -1},
      {StrFindCharNoCase(text, 'a'), 1},
      {StrReverseFind(text, "Ab"), 1},
      {StrReverseFindNoCase(text, "Ab"), 7},
      {StrReverseFindNoCase(text, "Ab", 7), 1},
      {StrReverseFind(text, nullptr), 0},
      {StrReverseFind(text, "\x82"), -1},
      {StrReverseFindBytes(text, "\x82"), 5},
      {StrReverseFindBytesNoCase(text, "C"), 6},
      {StrReverseFindChar(text, 'b', 7), 2},
      {StrReverseFindChar(text, '\x82'), -1},
      {StrReverseFindCharBytes(text, '\x82'), 5},
      {StrReverseFindCharBytesNoCase(text, 'B', 3), 2},
  };
  int number = 0;
  // Pointers become offsets here, with -1 for null, so one table serves every function.
  for (const auto& [found, expected] : cases)
    EXPECT_EQ(found ? found - text : -1, expected) << "case " << number++;
  EXPECT_EQ(StrReverseFindByte(text, 'a'), 7);
  EXPECT_EQ(StrReverseFindByte(nullptr, 'a'), -1);
}

TEST(StringSearch, TakesFileNamesFromPaths) {
  // Both kinds of slash separate, but a slash that ends the path belongs to the name: "a/b/" gives
  // "b/".
  for (auto [path, name] :
       {std::pair{"a/b/", "b/"}, {"a/b", "b"}, {"b", "b"}, {"a\\b/c.txt", "c.txt"}, {"/", "/"}})
    EXPECT_STREQ(StrGetFileName(path), name) << path;
  EXPECT_STREQ(StrFindPathSeparator("a\\b/c"), "\\b/c");
  EXPECT_EQ(StrFindLastPathSeparator(""), nullptr);
}

TEST(StringSearch, KnowsBeginningsAndEnds) {
  // The last argument makes the check skip line breaks, at the start here and at the end for the
  // suffix; without it they count as text.
  EXPECT_TRUE(StrStartsWithNoCase("\r\n<HTML>", "<html", true));
  EXPECT_FALSE(StrStartsWithNoCase("\r\n<HTML>", "<html"));
  EXPECT_FALSE(StrStartsWithNoCase("<h", "<html"));
  EXPECT_TRUE(StrStartsWithNoCase("a", ""));
  EXPECT_TRUE(StrEndsWithNoCase("a.CGI", ".cgi"));
  EXPECT_TRUE(StrEndsWithNoCase("a.cgi\r\n", ".cgi", true));
  EXPECT_FALSE(StrEndsWithNoCase("a.cgi\r\n", ".cgi"));
  EXPECT_FALSE(StrEndsWithNoCase("a.cgi.x", ".cgi"));
}

}  // namespace
