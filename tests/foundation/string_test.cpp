/*
 * Checks the string class and its raw-byte sibling: shared buffers that separate on writing, edits
 * that keep UTF-8 characters whole, searching, comparing, formatting and UTF-16 conversion.
 * Positions and lengths are counted in bytes throughout, so a kana takes three and an emoji four.
 * Several tables pair an edit with its expected text, and a random test runs the byte string
 * against std::string. Refused calls must throw and leave the text as it was.
 */
#include "foundation/text/string.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "foundation/exception.h"

namespace {

TEST(String, CopiesShareUntilOneOfThemIsWritten) {
  const HString first = "shared text";
  HString second = first;
  // Equal pointers prove that the copy took over the buffer and not just the content.
  EXPECT_EQ(first.GetText(), second.GetText());
  second += "!";
  EXPECT_EQ(first, "shared text");
  EXPECT_EQ(second, "shared text!");
  second = first;
  // Changing in place has to separate the copy first, or the const original would change with it.
  second.MakeUpper();
  EXPECT_EQ(first, "shared text");
}

TEST(String, ArgumentsMayPointIntoTheStringItself) {
  struct Case {
    const char* what;
    void (*act)(HString& text);
    const char* expected;
  };
  // Each edit is given a pointer or reference into the text it changes, so the buffer may move or
  // be overwritten while the argument is still needed. The replace row looks for "g" and puts in
  // the first two bytes of the text itself, giving "abcdef" and "ab".
  const Case cases[] = {
      {"assign a part", [](HString& s) { s.Assign(s.GetText() + 2, 3); }, "cde"},
      {"append itself", [](HString& s) { s += s; }, "abcdefgabcdefg"},
      {"append its rest", [](HString& s) { s.Append(s.GetText() + 4); }, "abcdefgefg"},
      {"insert itself", [](HString& s) { s.Insert(1, s); }, "aabcdefgbcdefg"},
      {"replace by itself", [](HString& s) { s.Replace(s.GetText() + 6, -1, s.GetText(), 2); },
       "abcdefab"},
      {"remove a part", [](HString& s) { s.Remove(s.GetText() + 5); }, "abcde"},
      {"trim by itself", [](HString& s) { s.TrimLeftString(s.GetText()); }, ""},
      {"format itself", [](HString& s) { s.Format("%s-%s", s, s.GetText() + 5); }, "abcdefg-fg"},
      {"keep a part of itself", [](HString& s) { s = s.Mid(1, 2); }, "bc"},
  };
  for (const Case& c : cases) {
    HString text = "abcdefg";
    c.act(text);
    EXPECT_EQ(text, c.expected) << c.what;
    const HString shared = "abcdefg";
    // In the second round the argument points into a buffer that another string holds too. The
    // edit must separate from it, still read the old bytes, and leave the other string alone.
    text = shared;
    c.act(text);
    EXPECT_EQ(text, c.expected) << c.what << ", shared";
    EXPECT_EQ(shared, "abcdefg") << c.what;
  }
}

TEST(String, NoOperationSplitsACharacter) {
  struct Case {
    const char* what;
    const char* text;
    void (*act)(HString& text);
    const char* expected;
  };
  // An index inside a character is moved to one of its edges, and the direction depends on the
  // call. Cutting "あい" at 4 with Truncate or SetLength goes down to 3 bytes, while Left and Resize
  // go up to 6. Delete and SetAt take the whole character that the index falls into, and Insert
  // goes in front of it. SetAt beyond the end fills the gap with spaces, and setting 0 ends the
  // text there. Upper case changes ASCII letters and leaves é alone.
  const Case cases[] = {
      {"truncate", "あい", [](HString& s) { s.Truncate(4); }, "あ"},
      {"left", "あい", [](HString& s) { s = s.Left(4); }, "あい"},
      {"mid", "あい", [](HString& s) { s = s.Mid(1, 1); }, "あ"},
      {"right", "あい", [](HString& s) { s = s.Right(2); }, "い"},
      {"right of nothing", "あい", [](HString& s) { s = s.Right(0); }, ""},
      {"set length", "あい", [](HString& s) { s.SetLength(4); }, "あ"},
      {"resize", "あい", [](HString& s) { s.Resize(4); }, "あい"},
      {"delete", "aあb", [](HString& s) { s.Delete(2, 1); }, "ab"},
      {"delete at the end", "ab", [](HString& s) { s.Delete(2, 1); }, "ab"},
      {"insert", "aあb", [](HString& s) { s.Insert(3, "x"); }, "axあb"},
      {"insert a character", "b", [](HString& s) { s.InsertChar(0, 0x3042); }, "あb"},
      {"set a character", "aあb", [](HString& s) { s.SetAt(1, 'x'); }, "axb"},
      {"set beyond the end", "ab", [](HString& s) { s.SetAt(7, 'z'); }, "ab     z"},
      {"cut by setting 0", "abc", [](HString& s) { s.SetAt(1, 0); }, "a"},
      {"what cannot be encoded", "a",
       [](HString& s) { s.AppendChar(0xD800), s.AppendChar(0x110000); }, "a"},
      {"trim characters", "ああaあ", [](HString& s) { s.TrimChar(0x3042); }, "a"},
      {"replace characters", "aあa", [](HString& s) { s.ReplaceChar('a', 0x1F600); }, "😀あ😀"},
      {"remove a character", "aあaあ", [](HString& s) { s -= 0x3042; }, "aa"},
      {"upper case", "aé", [](HString& s) { s.MakeUpper(); }, "Aé"},
  };
  for (const Case& c : cases) {
    HString text = c.text;
    c.act(text);
    EXPECT_EQ(text, c.expected) << c.what;
  }
}

TEST(String, ReadsCharactersAtAnyOfTheirBytes) {
  const HString text = "aあb";
  EXPECT_EQ(text.GetCodePointAt(0), 'a');
  // Byte 2 is the middle of あ, and the whole character is still read. The index 5 is the length
  // and gives 0.
  EXPECT_EQ(text.GetCodePointAt(2), 0x3042);
  EXPECT_EQ(text.GetCodePointAt(5), 0);
  EXPECT_EQ(HString("b😀").GetLastChar(), 0x1F600);
  EXPECT_EQ(HString("a\xF0").GetLastChar(), 0);  // cut off in the middle
  EXPECT_EQ(text[5], '\0');
  // The limit is the capacity, not the length, and an empty string without a buffer has no valid
  // index at all.
  EXPECT_THROW(text.GetAt(text.GetCapacity()), HInvalidArgumentException);
  EXPECT_THROW(HString().GetAt(0), HInvalidArgumentException);
}

TEST(String, DirectWritesEndWithTheirLength) {
  HString text;
  std::strcpy(text.GetBuffer(20), "written");
  // strcpy writes behind the string's back, so its length is stale until ReleaseBuffer finds the
  // terminating zero.
  text.ReleaseBuffer();
  EXPECT_EQ(text, "written");
  // The length must stay below the capacity, since the terminating zero needs a byte as well.
  EXPECT_THROW(text.SetLength(text.GetCapacity()), HInvalidArgumentException);
  EXPECT_THROW(text.SetLength(-1), HInvalidArgumentException);
  EXPECT_THROW(HString().SetLength(1), HInvalidArgumentException);
  EXPECT_EQ(text, "written");
}

TEST(String, RawBytesSurvive) {
  // The explicit length is needed because the text begins with a zero byte, where a plain C string
  // would end.
  const std::string raw("\0a\0\xFF", 4);
  HByteString bytes = raw;
  bytes += bytes;
  EXPECT_EQ(bytes, raw + raw);
  // The byte string cuts exactly where it is told, here 8 bytes to 7, with no regard to
  // characters.
  bytes.Truncate(7);
  EXPECT_EQ(bytes.GetLength(), 7);
}

TEST(String, TrimsWhiteSpaceAndLineEnds) {
  // The vertical tab counts as white space; the full-width space doesn't and stays.
  for (auto [text, expected] :
       {std::pair{" \t a b\r\n", "a b"}, {" \v ", ""}, {"　a", "　a"}, {"", ""}}) {
    HString trimmed = text;
    trimmed.Trim();
    EXPECT_EQ(trimmed, expected);
  }
  // At most one line end goes, either "\r\n" or "\n"; a lone "\r" is kept.
  for (auto [text, expected] :
       {std::pair{"a\r\n", "a"}, {"a\n\n", "a\n"}, {"a\r", "a\r"}, {"\n", ""}}) {
    HString trimmed = text;
    trimmed.TrimNewline();
    EXPECT_EQ(trimmed, expected);
  }
}

TEST(String, SearchesFromBothEnds) {
  const HString text = "abcab,aあb";
  EXPECT_EQ(text.Find("ab"), 0);
  EXPECT_EQ(text.Find("ab", 1), 3);
  EXPECT_EQ(text.Find("", 0), -1);
  EXPECT_EQ(text.Find("ab", text.GetLength()), -1);
  const HString copy = text;
  // The needle shares its buffer with the text that is searched. From position 1 it no longer
  // fits, hence the -1 below.
  EXPECT_EQ(text.Find(copy), 0);
  EXPECT_EQ(text.Find(copy, 1), -1);
  EXPECT_EQ(text.FindNoCase("CAB"), 2);
  // あ fills bytes 7 to 9. A start at 9 lies inside it and still finds it at 7.
  EXPECT_EQ(text.FindChar(0x3042, 9), 7);
  EXPECT_EQ(text.FindOneOf(",;", 2), 5);
  EXPECT_EQ(text.ReverseFind("ab"), 3);
  // Searching backwards, the position is a bound that the match must begin before, so the "ab" at
  // 3 itself doesn't count.
  EXPECT_EQ(text.ReverseFind("ab", 3), 0);
  EXPECT_EQ(text.ReverseFindNoCase("BC"), 1);
  EXPECT_EQ(text.ReverseFindChar('b'), 10);
  EXPECT_EQ(text.ReverseFindChar(0x3042, 8), 7);
  // A position beyond the end finds nothing, although the text has several "a".
  EXPECT_EQ(text.ReverseFindChar('a', 100), -1);
}

TEST(String, ReplacingNeverSearchesWhatItPutIn) {
  HString text = "aaa";
  // Each of the three original letters is replaced once. Searching the inserted text again would
  // never come to an end.
  EXPECT_EQ(text.Replace("a", "aa"), 3);
  EXPECT_EQ(text, "aaaaaa");
  text = "aabb";
  // Taking the inner "ab" out of "aabb" forms a new "ab", which must stay.
  EXPECT_EQ(text.Remove("ab"), 1);
  EXPECT_EQ(text, "ab");
  // The temporary lives until the end of the statement, so its text is still valid during the
  // call.
  EXPECT_EQ(text.Remove(HString(text).GetText()), 1);
  EXPECT_TRUE(text.IsEmpty());
}

TEST(String, KnowsASingleCharacter) {
  // 0xD800 is half of a surrogate pair and has no UTF-8 form. Encoded as nothing it would seem
  // equal to the empty text, which the fifth case rules out.
  const struct {
    const char* text;
    int character;
    bool equal;
  } cases[] = {{"あ", 0x3042, true}, {"ああ", 0x3042, false}, {"a", 'a', true},
               {"ab", 'a', false},   {"", 0xD800, false},     {"", 'a', false}};
  for (const auto& [text, character, equal] : cases)
    EXPECT_EQ(HString(text).EqualsChar(character), equal) << text;
}

TEST(String, ComparesBytesUnsigned) {
  // あ begins with the byte 0xE3, which as a signed char would be negative and sort before "z".
  EXPECT_LT(HString("z").Compare("あ"), 0);
  EXPECT_LT(HString("z"), HString("あ"));
  // A string without text compares as empty, and so does a null argument.
  EXPECT_EQ(HString().Compare("a"), -1);
  EXPECT_EQ(HString("a").Compare(nullptr), 1);
  EXPECT_EQ(HString("").Compare(""), 0);
  EXPECT_EQ(HString("abc").Compare("abd", 2), 0);
  EXPECT_EQ(HString("aBc").CompareNoCase("AbC"), 0);
  // "[" lies above "A" but below "a" in ASCII, so letters must be folded to lower case for this
  // order.
  EXPECT_LT(HString("[").CompareNoCase("A"), 0);
}

TEST(String, ConvertsToUtf16AndBack) {
  const HString text = "aé、😀";
  // 😀 lies beyond 0xFFFF and becomes a surrogate pair in UTF-16, which has to join again on the
  // way back.
  EXPECT_EQ(text.ToUnicodeString(), u"aé、😀");
  HString back;
  back.AssignUnicode(text.ToUnicodeString());
  EXPECT_EQ(back, text);
  // The two bytes of an unfinished character become a single replacement character.
  EXPECT_EQ(HString("a\xE3\x81").ToUnicodeString(), u"a\uFFFD");
}

TEST(String, FormatsArgumentsByTheirOwnType) {
  const int32_t negative = -1;
  // The width comes from the argument and not from the format: %d prints all of a 64-bit number,
  // and %lu shows a 32-bit -1 as 4294967295, not as a 64-bit value.
  EXPECT_EQ(HString::Formatted("%ld %d %lu %lx", negative, int64_t{1} << 40, negative, negative),
            "-1 1099511627776 4294967295 ffffffff");
  // An unsigned argument keeps its value under %ld, although 3000000000 exceeds the signed 32-bit
  // range.
  EXPECT_EQ(HString::Formatted("%lu %ld", 3000000000u, 3000000000u), "3000000000 3000000000");
  // The star takes the 4 as its width and the following 7 as the number, giving 0007.
  EXPECT_EQ(HString::Formatted("%04d|%-4d|%+d|%.2u|%0*ld|%#x|%5.1f|%g", -7, 7, 7, 7u, 4, 7, 255,
                               3.14159, 0.5),
            "-007|7   |+7|07|0007|0xff|  3.1|0.5");
  EXPECT_EQ(
      HString::Formatted("%s %8s|%-4s|%.2s|%c%%", "a", HString("b"), std::string("c"), "defg", 'h'),
      "a        b|c   |de|h%");
  // One digit, the point and 200 decimals make 202 bytes, so long results must not be cut.
  EXPECT_EQ(HString::Formatted("%.*f", 200, 1.0).GetLength(), 202);
  // A zero character ends the text, and what follows it is lost.
  EXPECT_EQ(HString::Formatted("ab%ccd", 0), "ab");
}

TEST(String, RefusesArgumentsThatDontFitTheFormat) {
  // The measured length is in bytes: あ takes 3, the equals sign 1 and "007" 3.
  EXPECT_EQ(StrMeasureFormat("%s=%03ld", "あ", 7), 7);
  EXPECT_THROW(StrMeasureFormat("%ld", "text"), HInvalidArgumentException);
  HString text = "kept";
  // A wrong type, a missing argument, %n, a lone percent sign and an enormous width must all be
  // refused before the text is touched, which the last line checks.
  EXPECT_THROW(text.Format("%s", 5), HInvalidArgumentException);
  EXPECT_THROW(text.Format("%d", "5"), HInvalidArgumentException);
  EXPECT_THROW(text.Format("%d %d", 5), HInvalidArgumentException);
  EXPECT_THROW(text.Format("%n", 5), HInvalidArgumentException);
  EXPECT_THROW(text.Format("%"), HInvalidArgumentException);
  EXPECT_THROW(text.AppendFormat("x%*d", 1 << 30, 5), HInvalidArgumentException);
  EXPECT_EQ(text, "kept");
}

// Whatever edits a string does what the same edit does to a std::string.
TEST(String, BehavesLikeAPlainModelUnderRandomEdits) {
  const unsigned seed = std::random_device()();
  // Adds the seed to the message of a failed check, so that run can be repeated by putting the
  // number in place of the random one.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  std::vector<HByteString> strings(4);
  std::vector<std::string> models(4);
  for (int step = 0; step < 20000; ++step) {
    // The two may be the same string, which covers assigning, appending and inserting a string
    // into itself.
    const size_t at = random() % 4, from = random() % 4;
    HByteString& text = strings[at];
    std::string& model = models[at];
    const int length = static_cast<int>(model.size());
    // Keeps the index inside the text, and avoids dividing by zero when it is empty.
    const int index = length ? static_cast<int>(random() % length) : 0;
    const int count = 1 + static_cast<int>(random() % 9);
    switch (random() % 7) {
      case 0:
        text = strings[from], model = models[from];
        break;
      case 1:
        // The count, from 1 to 9, doubles as the character to append, so it is never zero.
        text.AppendChar(static_cast<char>(count)), model += static_cast<char>(count);
        break;
      case 2:
        // Without the limit, strings appended to each other would keep doubling; the copy of the
        // model keeps it intact when both are the same.
        if (length < 400) text += strings[from], model += std::string(models[from]);
        break;
      case 3:
        text.Delete(index, count);
        if (length) model.erase(index, count);
        break;
      case 4:
        if (length < 400)
          text.Insert(index, strings[from]), model.insert(index, std::string(models[from]));
        break;
      case 5:
        // The index is below the length, or 0 for an empty text, so resize can shorten the model
        // but not lengthen it.
        text.Truncate(index), model.resize(index);
        break;
      case 6:
        text = text.Mid(index, count), model = model.substr(index, count);
        break;
    }
    ASSERT_EQ(text, model) << "step " << step;
    // GetText must end with a zero right after the last byte, which comparing the contents
    // wouldn't show.
    ASSERT_EQ(text.GetText()[text.GetLength()], '\0');
  }
}

TEST(StringBytes, ATextCanBeCopiedByteByByte) {
  HString copy;
  // Between the bytes of あ the copy is no valid UTF-8. Adding a char must therefore append the raw
  // byte and not encode it as a character.
  for (const char byte : HString("aあ")) copy += byte;
  EXPECT_EQ(copy, "aあ");
}

}  // namespace
