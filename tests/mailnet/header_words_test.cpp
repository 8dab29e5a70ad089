#include "mailnet/header_words.h"

#include <gtest/gtest.h>

namespace {

std::string DecodeHeader(std::string_view value, bool drop = false) {
  std::string out;
  DecodeEncodedWords(out, value, drop);
  return out;
}

TEST(HeaderWords, AreReadAsTheirSendersMeantThem) {
  struct Case {
    const char* value;
    const char* text;
  };
  const Case cases[] = {
      {"plain  text", "plain  text"},
      {"=?UTF-8?B?5bGx?= =?UTF-8?B?5bed?=", "山川"},
      {"=?UTF-8?B?5bGx?=\r\n\t=?utf-8?b?5bed?=", "山川"},
      {"=?UTF-8?B?5bGx?= and  =?UTF-8?Q?a_b=3D?= end", "山 and  a b= end"},
      {"=?UTF-8*ja?B?5bGx?=", "山"},
      {"one\r\n  two\r\nthree", "one twothree"},
      {"=?ISO-2022-JP?B?GyRCOzMbKEI=?=", "山"},
      {"\x1B$B;3\x1B(B =?UTF-8?B?5bGx?=", "山 山"},
      {"\x1B$B=?\x1B(B", "戎"},  // the bytes of a character, not the start of a word
      // A character cut in two by its sender.
      {"=?UTF-8?B?5bGx5Q==?= =?UTF-8?B?t50=?=", "山川"},
      {"=?Shift_JIS?B?jlKQ?= =?Shift_JIS?B?7A==?=", "山川"},
      {"=?UTF-8?B?5bGx", "=?UTF-8?B?5bGx"},
      {"a =?x y", "a =?x y"},
      {"=?UTF-8?B?5bGx?", "=?UTF-8?B?5bGx?"},
  };
  for (const Case& c : cases) EXPECT_EQ(DecodeHeader(c.value), c.text) << c.value;
  EXPECT_EQ(DecodeHeader("photo =?UTF-8?B?5bGx", true), "photo ");
  EXPECT_EQ(DecodeHeader("=?UTF-8?B?5bGx?= photo", true), "山 photo");
}

TEST(HeaderWords, FoldLongTextsWithoutChangingThem) {
  const CharsetEncoder utf8;
  std::string text;
  for (int i = 0; i < 40; ++i) text += "word" + std::to_string(i) + " ";
  text += "end";
  const std::string folded = EncodeMimeHeaderWord(text, utf8);
  EXPECT_EQ(DecodeHeader(folded), text);
  for (size_t start = 0, end = 0; end != folded.npos; start = end + 2) {
    end = folded.find("\r\n", start);
    EXPECT_LE(std::min(end, folded.size()) - start, 75u);
  }
  EXPECT_EQ(EncodeMimeHeaderWord(std::string(200, 'a'), utf8), std::string(200, 'a'));
}

TEST(HeaderWords, CarryJapaneseInPiecesOfWholeCharacters) {
  std::string text;
  for (int i = 0; i < 30; ++i) text += "山の写真 ";
  for (const char* charset : {"UTF-8", "ISO-2022-JP"}) {
    const std::string words = EncodeMimeHeaderWord(text, CharsetEncoder(charset));
    EXPECT_TRUE(IsPrintableAscii(words.substr(0, words.find('\r'))));
    EXPECT_EQ(DecodeHeader(words), text);
    const std::string first = words.substr(0, words.find('\r'));
    EXPECT_EQ(text.find(DecodeHeader(first)), 0u) << "each word stands for itself";
  }
}

}  // namespace
