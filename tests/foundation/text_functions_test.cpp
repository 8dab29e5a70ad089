/*
 * Checks the functions that prepare text for HTML, XML, scripts, URLs and mail replies, and those
 * that classify or compare it. Most cases set an input beside the exact output, including
 * malformed escapes, invalid bytes and empty text. Lengths for shortening are counted in
 * characters, while search results are byte offsets.
 */
#include "foundation/text/text_functions.h"

#include <gtest/gtest.h>

#include "foundation/text/text_checks.h"
#include "foundation/values/date_time.h"
#include "foundation/values/vector.h"

namespace {

// The brackets make empty items and leading blanks visible in the comparison.
std::string Joined(const HVector& list) {
  std::string text;
  for (int i = 0; i < list.GetCount(); ++i)
    text += "[" + std::string(list.GetAt(i).GetString().View()) + "]";
  return text;
}

TEST(TextFunctions, EscapeForThePlaceWhereTheTextGoes) {
  EXPECT_EQ(EscapeHtmlText("<a b=\"c\" d='&'>あ"), "&lt;a b=&quot;c&quot; d=&#39;&amp;&#39;&gt;あ");
  // XML parsers turn raw line breaks and tabs in an attribute into blanks, so they are written as
  // numbers.
  EXPECT_EQ(XmlEscapeAttribute("a \"\r\n\t<'"), "a&#32;&quot;&#13;&#10;&#9;&lt;'");
  HString script = "'</script>\\\r\n\"&\u2028";
  EscapeJavaScriptText(script);
  // "\r\n" shrinks to one \n. The angle brackets and the slash are escaped so that the text can't
  // close the script element around it.
  EXPECT_EQ(script, "\\'\\u003c\\u002fscript\\u003e\\\\\\n\\\"\\u0026\\u2028");
  EXPECT_EQ(MakeUrlFileName("a/b c+あ.txt", true), "a_b%20c%2B%E3%81%82.txt");
  // Without the flag the space stays as it is, but "#" and "%" are still encoded, and characters
  // unfit for a file name become underscores.
  EXPECT_EQ(MakeUrlFileName("a\\b c#1%?\".txt", false), "a_b c%231%25__.txt");
}

TEST(TextFunctions, DecodeFormsAsTheyWereEncoded) {
  EXPECT_EQ(UrlEncodeForm("a b+あ&-"), "a+b%2B%E3%81%82%26%2D");
  struct Case {
    const char* text;
    const char* decoded;
  };
  // A percent sign without two hex digits stays as it is and reading goes on right behind it, so
  // "%+1%41" still turns its plus into a blank and decodes %41.
  const Case cases[] = {
      {"a+b%2B%e3%81%82%26%2D", "a b+あ&-"},
      {"100%", "100%"},
      {"%4", "%4"},
      {"%zz%41", "%zzA"},
      {"%+1%41", "% 1A"},
      {"", ""},
  };
  for (const Case& c : cases) {
    HString text = c.text;
    UrlDecodeText(text);
    EXPECT_EQ(text, c.decoded) << c.text;
  }
  const HString original = "%82%A0%81";
  HString bytes = original;
  // Decodes to raw bytes, whatever their encoding. The original shares its content with this copy
  // and must not change.
  UrlDecodeInPlace(bytes);
  EXPECT_EQ(bytes, "\x82\xA0\x81");
  EXPECT_EQ(original, "%82%A0%81");
  UrlDecodeText(bytes);
  // None of the three bytes can begin a character, so each one becomes a replacement character.
  EXPECT_EQ(bytes, "\uFFFD\uFFFD\uFFFD");
}

TEST(TextFunctions, XmlGetsOnlyWhatItAllows) {
  HString text;
  // The byte order mark goes only at the start; the later one is kept. Control characters that XML
  // forbids, U+FFFE and the "\r" are dropped.
  EXPECT_TRUE(FilterXmlText("\uFEFFa\x01\tb\r\n\uFFFEあ\uFEFF😀", text));
  EXPECT_EQ(text, "a\tb\nあ\uFEFF😀");
  // Invalid UTF-8 is reported as a failure instead of being filtered.
  EXPECT_FALSE(FilterXmlText("a\x82", text));
}

TEST(TextFunctions, ShortenByCharacters) {
  EXPECT_EQ(ShortenText("あいう", 3), "あいう");
  EXPECT_EQ(ShortenText("あいうえ", 3), "あいう...");
  EXPECT_EQ(ShortenText("あいうえ", 3, 3, "…"), "あいう…");
  // No more than five dots are added, even when nine are asked for.
  EXPECT_EQ(ShortenText("あいうえ", 2, 9), "あい.....");
  EXPECT_EQ(ShortenText("あいうえ", 2, 0), "あい");
  HString piece;
  // The answer is the number of characters taken from the text, without the dots. Those appear
  // only when text remains: from 3 just え is left, so it stands alone.
  EXPECT_EQ(ShortenTextPiece("あいうえ", 1, 2, piece), 2);
  EXPECT_EQ(piece, "いう...");
  EXPECT_EQ(ShortenTextPiece("あいうえ", 3, 2, piece), 1);
  EXPECT_EQ(piece, "え");
  EXPECT_EQ(ShortenTextPiece("あいうえ", 4, 2, piece), 0);
  EXPECT_TRUE(piece.IsEmpty());
}

TEST(TextFunctions, LinesAndLists) {
  EXPECT_EQ(QuoteReplyText("a\r\n\nb"), "> a\r\n> \n> b");
  // A line end at the very end doesn't open another quoted line.
  EXPECT_EQ(QuoteReplyText("a\n"), "> a\n");
  EXPECT_EQ(QuoteReplyText(""), "");
  HArgs list;
  SplitText("a,,b,", ",", list);
  EXPECT_EQ(Joined(list), "[a][][b][]");
  SplitText("", ",", list);
  // Splitting an empty text leaves the list as it was, with the four items from before.
  EXPECT_EQ(list.GetCount(), 4);
  // Unlike splitting, this replaces the list and skips empty lines, but keeps the blank before b.
  SetListFromLines(list, "a\r\n\r\n b\nc");
  EXPECT_EQ(Joined(list), "[a][ b][c]");
}

TEST(TextFunctions, NoonAndMidnight) {
  for (auto [hour, expected] :
       {std::pair{0, "am"}, {11, "am"}, {12, "pm"}, {23, "pm"}, {24, "am"}}) {
    HString text;
    AppendAmPm(text, HTime(hour, 0), "am", "pm");
    EXPECT_EQ(text, expected) << hour;
  }
}

TEST(TextChecks, TellWhatATextConsistsOf) {
  struct Case {
    const char* text;
    bool blank, digits, number, scheme;
  };
  // The number check is loose: "-" and "1.2.3" pass, while ".5" and "1e3" don't. A full-width
  // space counts as blank.
  const Case cases[] = {
      {"", true, false, false, false},      {" \t　", true, false, false, false},
      {"12", false, true, true, false},     {"-", false, false, true, false},
      {"1.2.3", false, false, true, false}, {".5", false, false, false, false},
      {"1e3", false, false, false, false},  {"x-a+1.b", false, false, false, true},
      {"あ", false, false, false, false},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(IsBlankText(c.text), c.blank) << c.text;
    EXPECT_EQ(IsDigits(c.text), c.digits) << c.text;
    EXPECT_EQ(IsNumberText(c.text), c.number) << c.text;
    EXPECT_EQ(IsUrlScheme(c.text), c.scheme) << c.text;
  }
  // Counted in bytes: one for the blank and three for the full-width space.
  EXPECT_EQ(GetLeadingSpaceLength(" 　a "), 4);
}

TEST(TextChecks, MatchWildcards) {
  struct Case {
    const char* pattern;
    const char* text;
    bool matches;
  };
  // "a*c" on "abcbc" must not settle for the first c, and "*abc" on "ababc" has to try again after
  // its first partial match fails.
  const Case cases[] = {
      {"*DoCoMo*", "Mozilla DoCoMo/2.0", true},
      {"DoCoMo/1*", "DoCoMo/2.0", false},
      {"a*c", "abc", true},
      {"a*c", "abcbc", true},
      {"a*c", "abcb", false},
      {"*b", "abc", false},
      {"*abc", "ababc", true},
      {"**", "", true},
      {"", "", true},
      {"", "a", false},
      {"a", "", false},
      {"*x*y", "axbxcy", true},
      {"A*", "abc", false},
  };
  for (const Case& c : cases)
    EXPECT_EQ(StrWildcardCompare(c.pattern, c.text) == 0, c.matches) << c.pattern << " " << c.text;
  EXPECT_EQ(StrWildcardCompareNoCase("A*C", "abc"), 0);
  EXPECT_NE(StrWildcardCompare(nullptr, "a"), 0);
}

TEST(TextChecks, LettersComeBeforeEverythingElse) {
  // The order differs from ASCII, where digits come before letters.
  EXPECT_LT(CompareCharNoCase('z', '0'), 0);
  EXPECT_GT(CompareNoCaseAscii("a1", "A"), 0);
  EXPECT_EQ(CompareNoCaseAscii("", "a"), 0);
  // The two kana before the match take six bytes.
  EXPECT_EQ(FindNoCaseAscii("あいAbc", "aB"), 6);
  EXPECT_EQ(FindNoCaseAscii("abc", ""), -1);
  EXPECT_EQ(FindNoCaseAscii("ab", "abc"), -1);
}

TEST(TextChecks, NameTablesMayTellCapitalsApart) {
  // The true in the second entry demands the exact case, so "OR" isn't found; the null name ends
  // the table.
  constexpr HNameTableEntry table[] = {{"And", 1, false}, {"or", 2, true}, {nullptr, 0, false}};
  EXPECT_EQ(LookupNameTable(table, "AND", -1), 1);
  EXPECT_EQ(LookupNameTable(table, "OR", -1), -1);
  // The last argument limits the search to the first entry, so "or" is out of reach and the given
  // default comes back.
  EXPECT_EQ(LookupNameTable(table, "or", -1, 1), -1);
}

}  // namespace
