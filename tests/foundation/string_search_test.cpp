#include "foundation/string_search.h"

#include <gtest/gtest.h>

namespace {

TEST(StringSearch, ComparesNullAsTheEmptyText) {
  EXPECT_EQ(StrCompareNoCase(nullptr, ""), 0);
  EXPECT_LT(StrCompareNoCase(nullptr, "a"), 0);
  EXPECT_GT(StrCompareNoCase("a", nullptr), 0);
  EXPECT_EQ(StrCompareNoCase("ab", "AB"), 0);
  EXPECT_LT(StrCompareNoCase("[", "a"), 0);
  EXPECT_LT(StrCompareNoCase("a", "é"), 0);
  EXPECT_EQ(StrCompareNoCaseN("abc", "ABD", 2), 0);
  EXPECT_LT(StrCompareNoCaseN("abc", "ABD", 3), 0);
}

TEST(StringSearch, FindsTheFirstAndTheLastOccurrence) {
  const char* text = "xAbcab";
  EXPECT_EQ(StrFind(text, "ab"), text + 4);
  EXPECT_EQ(StrFindNoCase(text, "ab"), text + 1);
  EXPECT_EQ(StrFindNoCase("ab", "abc"), nullptr);
  for (const char* none : {"", "abcabcabc", "z"}) {
    EXPECT_EQ(StrFind(text, none), nullptr) << none;
    EXPECT_EQ(StrFindNoCase(text, none), nullptr) << none;
  }
  EXPECT_EQ(StrFind(nullptr, "a"), nullptr);
  EXPECT_EQ(StrFindNoCase("a", nullptr), nullptr);
  EXPECT_EQ(StrReverseFindSub(4, text, -1, "AB", -1, true), 1);
  EXPECT_EQ(StrReverseFindSub(-1, "あ", -1, "\x82", -1, false), -1);
  EXPECT_EQ(StrReverseFindSubBytes(-1, "あ", -1, "\x82", -1, false), 2);
}

TEST(StringSearch, KnowsBeginningsAndEnds) {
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
