#include "mailnet/encodings.h"

#include <gtest/gtest.h>

namespace {

using namespace std::string_literals;

std::string Decode(std::string_view text) {
  std::string out = "<";
  DecodeQuotedPrintable(out, text);
  return out;
}

TEST(Encodings, WriteAndReadQuotedPrintable) {
  std::string out;
  EncodeQuotedPrintable(out, "a=b\r\n\xE3\x81 ~");
  EXPECT_EQ(out, "a=3Db=0D=0A=E3=81=20~");
  EXPECT_EQ(Decode(out), "<a=b\r\n\xE3\x81 ~");
  EXPECT_EQ(Decode("a=\r\nb=3d=3D="), "<ab==");
  EXPECT_EQ(Decode("?q=xyz&a=4&=3D"), "<?q=xyz&a=4&=");  // by senders who do not know better
  out.clear();
  EncodeQuotedPrintable(out, std::string(100, 'a'));
  EXPECT_EQ(out, std::string(77, 'a') + "=\r\n" + std::string(23, 'a'));
  out.clear();
  DecodePercent(out, "%E3%81%82.txt");
  EXPECT_EQ(out, "あ.txt");
}

TEST(Encodings, ReadTheCharsetsOfMail) {
  struct Case {
    const char* charset;
    std::string bytes;
    std::string text;
    bool valid;
  };
  const Case cases[] = {
      {"iso-2022-jp", "a\x1B$B$\"\x1B(B", "aあ", true},
      {"ISO-2022-JP", "\x1B(I1\x1B(B", "ｱ", true},
      {"Shift_JIS", "\x82\xA0\xB1", "あｱ", true},
      {"EUC-JP", "\xA4\xA2", "あ", true},
      {"EUC-JP", "\xAD\xEA \xAD\xE4 \xAD\xE2 \xAD\xB7 \xFC\xE2", "㈱ ℡ № Ⅲ 髙", true},
      {"eucJP-ms", "\xAD\xEA", "㈱", true},
      {"cp51932", "\xAD\xEA", "㈱", true},
      {"cp50221", "\x1B$B-j\x1B(B", "㈱", true},
      {"ISO-2022-JP-MS", "\x1B$B-j\x1B(B", "㈱", true},
      {"iso-8859-1", "\x80 \x92", "€ ’", true},
      {"gb2312", "\xD6\xD0", "中", true},
      {"UTF-8", "あ", "あ", true},
      {"", "あ", "あ", true},
      {"no-such-charset", "\x82\xA0", "\x82\xA0", false},
      {"EUC-JP", "ok \xA4", "ok \x1A", false},
  };
  for (const Case& c : cases) {
    std::string out;
    EXPECT_EQ(AppendAsUtf8(out, c.charset, c.bytes), c.valid) << c.charset;
    EXPECT_EQ(out, c.text) << c.charset;
  }
}

TEST(CharsetEncoder, CutsTextIntoWholePiecesThatFit) {
  const std::string text = "日本語ab日本語のとても長い文章です。😀c";
  for (const char* charset : {"UTF-8", "ISO-2022-JP", "Shift_JIS"}) {
    const CharsetEncoder encoder(charset);
    for (size_t limit = 1; limit < 40; ++limit) {
      std::string read;
      for (std::string_view rest = text; !rest.empty();) {
        const size_t before = rest.size();
        const std::string piece = encoder.EncodeHead(rest, limit);
        ASSERT_LT(rest.size(), before);
        ASSERT_TRUE(limit < 8 || piece.size() <= limit) << charset << " " << limit;
        AppendAsUtf8(read, charset, piece);
        const size_t escape = piece.rfind('\x1B');
        ASSERT_TRUE(escape == piece.npos || piece.substr(escape, 3) == "\x1B(B")
            << "must end in ASCII";
      }
      ASSERT_EQ(read.substr(0, text.size() - 5), text.substr(0, text.size() - 5))
          << charset << " " << limit;
    }
  }
}

TEST(CharsetEncoder, KnowsWhatTheMailOfJapanLacks) {
  const CharsetEncoder encoder("ISO-2022-JP");
  for (const char* lacking : {"😀", "ｱ", "あ①", "㈱山田", "第Ⅲ章"})
    EXPECT_FALSE(encoder.CanEncode(lacking)) << lacking;
  for (const char* known : {"a-1", "日本語 - 「ー」\nabc-", "今日は"})
    EXPECT_TRUE(encoder.CanEncode(known)) << known;
}

TEST(ExifOrientation, IsFoundBehindOtherSegments) {
  const std::string start = "\xFF\xD8\xFF\xE0\0\4ab"s;
  const std::string exif = "\xFF\xE1\0\0Exif\0\0"s;
  const std::string big =
      "MM\0\x2A\0\0\0\x08\0\2"s
      "\1\0\0\3\0\0\0\1\0\7\0\0"s
      "\1\x12\0\3\0\0\0\1\0\6\0\0"s;
  const std::string little =
      "II\x2A\0\x0A\0\0\0..\1\0"s
      "\x12\1\3\0\1\0\0\0\x08\0\0\0"s;
  EXPECT_EQ(GetExifOrientation(start + exif + big), 6);
  EXPECT_EQ(GetExifOrientation(start + exif + little), 8);
  EXPECT_EQ(GetExifOrientation("\x89PNG\r\n"), 0);
  for (size_t length = 0; length < (start + exif + big).size() - 3; ++length)
    EXPECT_EQ(GetExifOrientation((start + exif + big).substr(0, length)), 0) << length;
}

TEST(TextChunks, HoldWholeCharactersWithinTheLimit) {
  const CharsetEncoder shift_jis("Shift_JIS");
  const struct {
    const CharsetEncoder* encoder;
    int32_t limit;
    std::string bytes, rest;
  } cases[] = {
      {nullptr, 5, "あ", "いé"},
      {nullptr, 2, "", "あいé"},
      {nullptr, -1, "あいé", ""},
      {&shift_jis, 4, "\x82\xA0\x82\xA2", "é"},
  };
  for (const auto& test : cases) {
    std::string_view text = "あいé";
    CByteBuffer bytes;
    EXPECT_EQ(ConvertTextChunk(test.encoder, &bytes, test.limit, text), !test.encoder);
    EXPECT_EQ(bytes, test.bytes);
    EXPECT_EQ(text, test.rest);
  }
  std::string_view native = "あい", foreign = "한";
  EXPECT_TRUE(ConvertTextChunk(&shift_jis, nullptr, 4, native));
  EXPECT_FALSE(ConvertTextChunk(&shift_jis, nullptr, -1, foreign));
  EXPECT_STREQ(StrStrNoCase("a; BOUNDARY=b", "boundary"), "BOUNDARY=b");
}

}  // namespace
