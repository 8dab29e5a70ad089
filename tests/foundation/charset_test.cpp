/*
 * Tests the conversion between UTF-8 and other charsets, the check and repair of UTF-8, and
 * numeric character references. A converter is opened by charset name and passed to
 * ConvertToCharset for the way out of UTF-8 and to AssignFromCharset for the way back. Both return
 * false for ill-formed input but still convert the rest. References join the two parts: they carry
 * characters that a charset lacks, and decoding them restores the text.
 */
#include "foundation/text/charset.h"

#include <gtest/gtest.h>

#include "foundation/text/character_references.h"

namespace {

// Names from outside are mapped to the converter that is really used: GBK goes to the larger
// gb18030, and a null name means UTF-8. An unknown name gives no converter.
TEST(Charset, KnowsTheNamesOfMailAndSettings) {
  EXPECT_STREQ(CharsetToConverterName("shift_jis"), "ibm-943_P15A-2003");
  EXPECT_STREQ(CharsetToConverterName("GBK"), "gb18030");
  EXPECT_STREQ(CharsetToConverterName("windows-1252"), "windows-1252");
  EXPECT_STREQ(CharsetToConverterName(nullptr), "UTF-8");
  EXPECT_FALSE(OpenConverter("no such charset"));
}

TEST(Charset, ConvertsThereAndBack) {
  struct Case {
    const char* charset;
    const char* text;
    const char* bytes;
  };
  // The ISO-2022-JP bytes switch to Japanese with ESC $ B and have to switch back with ESC ( B
  // before the "b", or it would be read as half of a character.
  const Case cases[] = {
      {"Shift_JIS", "aあ①ｱ", "a\x82\xA0\x87\x40\xB1"},
      {"ISO-2022-JP", "aあb", "a\x1B$B$\"\x1B(Bb"},
      {"EUC-JP", "aあ", "a\xA4\xA2"},
      {"GB2312", "a中", "a\xD6\xD0"},
      {"UTF-8", "aあ😀", "aあ😀"},
  };
  for (const Case& c : cases) {
    const HConverter converter = OpenConverter(c.charset);
    HByteString bytes;
    HString text;
    EXPECT_TRUE(ConvertToCharset(c.text, converter.get(), bytes, false)) << c.charset;
    EXPECT_EQ(bytes, c.bytes) << c.charset;
    EXPECT_TRUE(AssignFromCharset(text, converter.get(), std::string_view(c.bytes))) << c.charset;
    EXPECT_EQ(text, c.text) << c.charset;
  }
}

TEST(Charset, CarriesWhatShiftJisLacksAsReferences) {
  const HString text = "é〜−—¥\\～";  // the wave dash, minus, dash and yen sign that people type
  HByteString bytes;
  bool unmappable = false;
  EXPECT_TRUE(ConvertToCharset(text, GetShiftJisConverter(), bytes, true, &unmappable));
  EXPECT_TRUE(unmappable);
  // Of the special characters only the last has a code here, 81 60. The others become references,
  // so nothing is merged and the text comes back unchanged.
  EXPECT_EQ(bytes, "&#233;&#12316;&#8722;&#8212;&#165;\\\x81\x60");
  HString back = ShiftJisToUtf8(bytes);
  DecodeNumericCharRefs(back, true);
  EXPECT_EQ(back, text);

  // Without references the way is lossy: é becomes the substitute FC FC, and the wave dash shares
  // the code 81 60 with its full-width twin.
  EXPECT_TRUE(ConvertToCharset("é〜", GetShiftJisConverter(), bytes, false, &unmappable));
  EXPECT_EQ(bytes, "\xFC\xFC\x81\x60");
}

TEST(Charset, ReportsIllFormedTextAndConvertsTheRest) {
  HByteString bytes;
  EXPECT_FALSE(ConvertToCharset("a\x82z", GetShiftJisConverter(), bytes, true));
  EXPECT_EQ(bytes, "a\xFC\xFCz");
  HString text;
  // The text ends after the first byte of a pair; the substitute 1A takes its place.
  EXPECT_FALSE(AssignFromCharset(text, GetShiftJisConverter(), std::string_view("a\x82")));
  EXPECT_EQ(text, "a\x1A");
  text = "kept";
  // Without a converter the old text stays, whereas empty input, as below, succeeds and clears it.
  EXPECT_FALSE(AssignFromCharset(text, nullptr, "a"));
  EXPECT_EQ(text, "kept");
  EXPECT_TRUE(AssignFromCharset(text, GetShiftJisConverter(), std::string_view()));
  EXPECT_EQ(text, "");
}

TEST(Charset, LongTextsFit) {
  const std::string kana(5000, '\xB1');  // one byte here, three in UTF-8
  const HString text = ShiftJisToUtf8(kana);
  EXPECT_EQ(text.GetLength(), 15000);
  EXPECT_EQ(Utf8ToShiftJis(text), kana);
}

TEST(Charset, RecognisesUnknownBytes) {
  const HString text = "本日の会議は三階の会議室で行います。よろしくお願いします。";
  for (const char* charset : {"UTF-8", "Shift_JIS", "EUC-JP", "ISO-2022-JP"}) {
    HByteString bytes;
    ASSERT_TRUE(ConvertToCharset(text, OpenConverter(charset).get(), bytes, false));
    HString detected;
    // Gets the bytes without a charset name, so it has to recognise the charset from them alone.
    AssignDetected(detected, bytes);
    EXPECT_EQ(detected, text) << charset;
  }
}

TEST(Charset, SeesBadBytesWhereverTheyStand) {
  // Tries each position in texts of 1 to 19 bytes, so that a check working on 8 or 16 bytes at
  // once is also tested at the edges of its blocks and in the remainder.
  for (size_t length = 1; length < 20; ++length) {
    const std::string ascii(length, 'a');
    EXPECT_TRUE(IsValidUtf8(ascii));
    for (size_t i = 0; i < length; ++i) {
      EXPECT_TRUE(IsValidUtf8(std::string(ascii).replace(i, 1, "あ")));
      for (const char* bad : {"\x82", "\xE3\x81"})
        EXPECT_FALSE(IsValidUtf8(std::string(ascii).replace(i, 1, bad))) << i << " of " << length;
    }
  }
}

TEST(Charset, RepairsOnlyWhatIsNotUtf8) {
  HString text = "aあ";
  // Comparing the buffer's address shows that valid text is neither copied nor rewritten.
  const char* const buffer = text.GetText();
  EnsureUtf8(text);
  EXPECT_EQ(text.GetText(), buffer);
  // An overlong slash, a surrogate, a code point above U+10FFFF and a sequence that is cut short.
  for (auto bad : {"a\xC0\xAFz", "a\xED\xA0\x80z", "a\xF4\x90\x80\x80z", "a\xE3\x81z"}) {
    EXPECT_FALSE(IsValidUtf8(bad));
    text = bad;
    EnsureUtf8(text);
    EXPECT_TRUE(IsValidUtf8(text));
    EXPECT_EQ(text.Find("a\uFFFD"), 0);
    EXPECT_EQ(text.GetLastChar(), 'z');
  }
}

TEST(CharacterReferences, DecodesThoseThatStandForCharacters) {
  struct Case {
    const char* text;
    const char* decoded;
  };
  // Without the flag, references to ASCII such as &#60; stay, so decoding cannot create markup.
  // Surrogates, numbers from 1114112 (hex 110000) up and malformed references stay as well.
  const Case cases[] = {
      {"&#12354;&#x3042;&#X3042;", "あああ"},
      {"&#65;&#60;", "&#65;&#60;"},
      {"&&#12354;&", "&あ&"},
      {"&#xD800;&#;&#x;&#12354 &#-5;&#1114112;&#99999999999;",
       "&#xD800;&#;&#x;&#12354 &#-5;&#1114112;&#99999999999;"},
  };
  for (const Case& c : cases) {
    HString text = c.text;
    DecodeNumericCharRefs(text, false);
    EXPECT_EQ(text, c.decoded);
  }
  HString text = "&#38;#60;";
  DecodeNumericCharRefs(text, true);
  EXPECT_EQ(text, "&#60;");  // decoded once
}

TEST(CharacterReferences, ReadsThemAsBrowsersDo) {
  HString character;
  // Returns the length of the reference, 8 for "&#12354;", or 0 if there is none. Unlike the
  // decoder above, it accepts a missing semicolon.
  EXPECT_EQ(ParseNcrAt("&#12354;x", character), 8);
  EXPECT_EQ(character, "あ");
  EXPECT_EQ(ParseNcrAt("&#x41 b", character), 5);
  EXPECT_EQ(character, "A");
  EXPECT_EQ(ParseNcrAt("&amp;", character), 0);
  // A leading byte order mark is dropped.
  EXPECT_TRUE(Utf8ToHexNcr("\uFEFFaあ", character));
  EXPECT_EQ(character, "&#x61;&#x3042;");
  EXPECT_FALSE(Utf8ToHexNcr("", character));
}

}  // namespace
