/*
 * Checks digests, keyed digests, Base64, the growable byte buffer and the scrambling of text. The
 * digest tests compare known results, then feed the same bytes in two parts and expect the
 * one-call result. The buffer tests run a chain of edits on one object, so each expectation
 * depends on the calls before it. The scramble tests go there and back, then damage the text and
 * expect a refusal.
 */
#include "foundation/text/digest.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/exception.h"
#include "foundation/text/base64.h"
#include "foundation/text/scramble.h"

namespace {

TEST(Digest, FitsTheStandardsExamples) {
  EXPECT_EQ(Md5Hex(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Md5Hex("abc"), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(Sha256Hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(Sha256Hex("abc", true).Left(16), "BA7816BF8F01CFEA");
  // The size may be given in bits, as 384, or in bytes, as 64 for SHA-512; 28 is not accepted and
  // yields an empty digest. The explicit length is needed because the second byte is zero and
  // would end a C string.
  EXPECT_EQ(Sha2Digest(384, "abc").Left(4), std::string_view("\xcb\x00\x75\x3f", 4));
  EXPECT_EQ(Sha2Digest(64, "abc").Left(4), "\xdd\xaf\x35\xa1");
  EXPECT_TRUE(Sha2Digest(28, "abc").IsEmpty());
}

TEST(Digest, TakesBytesInParts) {
  const std::string bytes(200, 'x');
  // The cuts lie at and around the block sizes, 64 bytes for MD5 and SHA-256 and 128 for the
  // larger two, and include an empty first part and an empty rest.
  for (const size_t cut : {0, 1, 64, 127, 128, 200}) {
    const std::string head = bytes.substr(0, cut), rest = bytes.substr(cut);
    HMd5Context md5;
    Md5Init(md5);
    Md5Update(md5, head);
    Md5Update(md5, rest);
    EXPECT_EQ(Md5Final(md5), Md5Digest(bytes)) << cut;
    // Md5Final must leave no trace of the message in the context, so its state is all zero
    // afterwards.
    EXPECT_EQ(std::ranges::count(md5.state, 0), std::ssize(md5.state));
    for (const int size : {32, 384, 64}) {
      HSha2Context sha2;
      ASSERT_TRUE(Sha2Init(sha2, size));
      Sha2Update(sha2, head);
      Sha2Update(sha2, rest);
      EXPECT_EQ(Sha2Final(sha2), Sha2Digest(size, bytes)) << size << " " << cut;
    }
  }
}

TEST(Digest, ProvesAKeyByTheStandardsExamples) {
  EXPECT_EQ(ToHex(HmacMd5("Jefe", "what do ya want for nothing?")),
            "750c783e6ab0b503eaa86e310a5db738");
  EXPECT_EQ(ToHex(HmacSha256("Jefe", "what do ya want for nothing?")),
            "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
  // A key of 131 bytes is longer than the 64-byte block, so it has to be hashed before use.
  EXPECT_EQ(ToHex(HmacSha256(std::string(131, '\xaa'),
                             "Test Using Larger Than Block-Size Key - Hash Key First")),
            "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54");
}

TEST(Base64, ABlockIsDecodedWithoutSkipping) {
  char out[9];
  // The block decoder takes strict groups of four. In "YW j" the space counts as zero, which gives
  // the bytes 97, 96 and 35, and the incomplete group "+/" gives nothing.
  EXPECT_EQ(std::string_view(out, Base64DecodeBlock("YQ==YW j+/", out)), "aa`#");
  EXPECT_EQ(Base64CharIndex('/'), 63);
}

TEST(Base64, EncodesAndDecodes) {
  for (auto [bytes, text] : {std::pair{"", ""},
                             {"a", "YQ=="},
                             {"ab", "YWI="},
                             {"abc", "YWJj"},
                             {"\xFB\xFF\xFE", "+//+"}}) {
    EXPECT_EQ(EncodeBase64(bytes), text);
    EXPECT_EQ(DecodeBase64(text), bytes);
  }
  // 57 bytes become exactly 76 characters, and a full line is closed with CR LF, hence 78. One
  // byte more starts a second line, which stays open.
  const std::string line = EncodeBase64(std::string(57, 'x'), 76);
  EXPECT_EQ(line.size(), 78u);
  EXPECT_TRUE(line.ends_with("\r\n"));
  EXPECT_FALSE(EncodeBase64(std::string(58, 'x'), 76).ends_with("\r\n"));
  // Unlike the block decoder, DecodeBase64 skips white space, does without final padding and goes
  // on after padding in the middle.
  for (auto [text, bytes] :
       {std::pair{"YW\r\n Jj", "abc"}, {"YWJjYW", "abc"}, {"YQ==YWI=", "aab"}, {"====", ""}})
    EXPECT_EQ(DecodeBase64(text), bytes) << text;
}

TEST(GrowBuffer, EditsAndSearchesItself) {
  HGrowBuffer buffer;
  buffer.Assign("bcd");
  buffer.Insert(0, "a");
  // The appended view points into the buffer's own storage, so growing must not lose the bytes
  // before they are copied.
  buffer.Append(buffer.View());
  EXPECT_EQ(buffer.View(), "abcdabcd");
  EXPECT_EQ(buffer.FindBytes("cd", 3), 6);
  EXPECT_EQ(buffer.FindBytes("CD", 3), -1);
  EXPECT_EQ(buffer.FindBytes("CD", 3, true), 6);
  EXPECT_EQ(buffer.FindOneOf("xc", 3), 6);
  EXPECT_EQ(buffer.FindNoneOf("abc"), 3);
  buffer.RemoveHead(5);
  EXPECT_EQ(buffer.View(), "bcd");
  EXPECT_THROW(buffer.RemoveHead(4), HInvalidArgumentException);
  buffer.EncodeBase64();
  // The encoded text counts its closing NUL in the size: four characters and one zero byte.
  EXPECT_EQ(buffer.View(), std::string_view("YmNk\0", 5));
  buffer.DecodeBase64();
  EXPECT_EQ(buffer.View(), "bcd");
}

TEST(GrowBuffer, KeepsTextsWithTheirNul) {
  HGrowBuffer buffer;
  buffer.Assign("abcd");
  buffer.RemoveHeadText(2);
  EXPECT_EQ(buffer.View(), std::string_view("cd\0", 3));
  EXPECT_EQ(buffer.FindText("d"), 1);
  EXPECT_EQ(buffer.FindText("d", 2), -1);
  buffer.Zero(1);
  EXPECT_EQ(buffer.View(), std::string_view("\0d\0", 3));
  EXPECT_THROW(buffer.Zero(4), HInvalidArgumentException);
  buffer.Assign("abcd");
  buffer.SetTextSize(2);
  EXPECT_EQ(buffer.View(), std::string_view("abc\0", 4));
  buffer.SetSizeZeroed(5);
  EXPECT_EQ(buffer.View(), std::string_view("\0\0\0\0\0", 5));
}

TEST(Scramble, ComesBackAndNoticesDamage) {
  const HString text = "1234:d41d8cd98f00b204e9800998ecf8427eあ";
  HString scrambled, other, back;
  int start = -1;
  for (int i = 0; i < 24; ++i) {
    ASSERT_TRUE(ScrambleText(scrambled, text, i));
    // Two characters for each byte and two more: the 40 bytes here, three of them for あ, become
    // 82.
    EXPECT_EQ(scrambled.GetLength(), 2 * text.GetLength() + 2);
    ASSERT_TRUE(UnscrambleText(back, scrambled, &start));
    EXPECT_EQ(back, text);
    EXPECT_EQ(start, i);
    EXPECT_NE(scrambled, other);
    other = scrambled;
  }
  for (int i = 0; i < scrambled.GetLength() - 1; ++i) {
    HString damaged = scrambled;
    // The replacement differs from the character in place, so each round does real damage. The
    // last character is not tried.
    damaged.SetAt(i, damaged[i] == 'Q' ? 'b' : 'Q');
    EXPECT_FALSE(UnscrambleText(back, damaged)) << i;
  }
}

TEST(Scramble, RefusesWhatItNeverWrote) {
  HString text = "kept";
  EXPECT_FALSE(UnscrambleText(text, "abc"));
  EXPECT_FALSE(UnscrambleText(text, "a<>b"));
  // Two characters are the length an empty text would scramble to. The call succeeds, yet the last
  // check shows that the target still holds its old value.
  EXPECT_TRUE(UnscrambleText(text, "QQ"));
  EXPECT_FALSE(ScrambleText(text, std::string(235, 'a')));
  EXPECT_EQ(text, "kept");
}

}  // namespace
