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
  EXPECT_EQ(StrCompareNoCaseOptN("abc", "ABD", 2), 0);
  EXPECT_LT(StrCompareNoCaseOptN("abc", "ABD", -1), 0);
}

TEST(StringSearch, FindsPatternsOfAGivenLength) {
  const char* text = "xAbcab";
  EXPECT_EQ(StrFindN(text, "abz", 2), text + 4);
  EXPECT_EQ(StrFindNNoCase(text, "abz", 2), text + 1);
  EXPECT_EQ(StrFind(text, ""), nullptr);
  EXPECT_EQ(StrFind(text, "abcabcabc"), nullptr);
  EXPECT_EQ(StrFindNoCase("ab", "abc"), nullptr);
  EXPECT_EQ(StrFind(nullptr, "a"), nullptr);
  EXPECT_EQ(StrFindCharNoCase(text, 'a'), text + 1);
  EXPECT_EQ(StrReverseFindChar(text, 'b'), text + 5);
  EXPECT_EQ(StrReverseFindBytes(text, "\x82"), nullptr);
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

TEST(StringSearch, TakesFileNamesFromPaths) {
  for (auto [path, name] :
       {std::pair{"a/b/", "b/"}, {"a/b", "b"}, {"b", "b"}, {"a\\b/c.txt", "c.txt"}, {"/", "/"}})
    EXPECT_STREQ(StrGetFileName(path), name) << path;
}

}  // namespace
