/*
 * Runs the address functions over tables of texts as mail brings them and compares what comes out
 * with fixed answers. Single addresses are split into name and address, with or without decoding;
 * lists are cut into entries; entries are encoded for a header; and addresses of this machine are
 * told from others. Each loop prints the text of its case when a check fails, so one bad row can
 * be found without a debugger.
 */
#include "mailnet/mail_address.h"

#include <gtest/gtest.h>

namespace {

TEST(MailAddress, IsSplitIntoNameAndAddress) {
  struct Case {
    const char* text;
    const char* name;
    const char* address;
  };
  // Blanks inside quotes belong to the name, while those around the address go. The name may stand
  // before or after the address, or in parentheses.
  const Case cases[] = {
      {"\" Hanako \" < hanako@example.jp >", " Hanako ", "hanako@example.jp"},
      {"Hanako <hanako@example.jp>", "Hanako", "hanako@example.jp"},
      {"<hanako@example.jp> Hanako", "Hanako", "hanako@example.jp"},
      {"hanako@example.jp (Hanako)", "Hanako", "hanako@example.jp"},
      {" hanako@example.jp ", "before", "hanako@example.jp"},
  };
  for (const Case& c : cases) {
    // The name starts as "before" because a text without a name must leave it untouched, which the
    // last case checks. The address starts empty and is filled in each case.
    HString name = "before", address;
    ParseMailAddress(c.text, name, address);
    EXPECT_EQ(name, c.name) << c.text;
    EXPECT_EQ(address, c.address) << c.text;
  }
}

TEST(MailAddress, HasItsNameDecodedAndProtected) {
  struct Case {
    const char* text;
    const char* name;
  };
  // Decoding comes before protecting: the second name decodes to "a "b" (c)" in quotes, loses the
  // outer pair, and gets a backslash before each inner quote and parenthesis. In Shift_JIS the
  // second byte of 表 is 5C, the ASCII backslash, so the text has to be converted before single
  // characters are looked at.
  const Case cases[] = {
      {"=?UTF-8?B?5bGx55Sw?= <a@b>", "山田"},
      {"=?UTF-8?Q?=22a_=22b=22_(c)=22?= <a@b>", "a \\\"b\\\" \\(c\\)"},
      {"\x95\x5C <a@b>", "表"},        // Shift_JIS as it is
      {"\xBB\xB3 <a@b>", "山"},        // EUC-JP
      {"か\xE3\x82\x99 <a@b>", "が"},  // composed
      {"a@b", ""},
  };
  for (const Case& c : cases) {
    HString name, address;
    ParseDecodedAddress(c.text, name, address);
    EXPECT_EQ(name, c.name) << c.text;
    EXPECT_EQ(address, "a@b") << c.text;
  }
}

TEST(MailAddress, ListsLoseOnlyWhatIsNoAddress) {
  struct Case {
    const char* list;
    std::vector<const char*> addresses;
  };
  // Commas, colons and semicolons separate only outside quotes and comments. An entry with a line
  // break is dropped whole, since its rest could become a command line of its own in SMTP. A group
  // gives its members without its name. "Smith; John" must stay one name: split there, Smith would
  // count as an address, as hanako does.
  const Case cases[] = {
      {"a@b.jp, Taro <c@d.jp> ,\"x, y\" <e@f.jp>", {"a@b.jp", "c@d.jp", "e@f.jp"}},
      {"山田 a@b.jp (山田), hanako", {"a@b.jp", "hanako"}},
      {"\"a \\\" b\" <a@b.jp>", {"a@b.jp"}},
      {",, <>, \"open <c@d.jp>, e@f.jp", {"e@f.jp"}},
      {"Taro <c@d.jp, e@f.jp", {"e@f.jp"}},
      {"a@b.jp\r\nRCPT TO:<x@y>, \"q\r\nDATA\" <e@f.jp>", {}},
      {"Sales: a@b.jp, \"T: S\" <c@d.jp>; e@f.jp", {"a@b.jp", "c@d.jp", "e@f.jp"}},
      {"undisclosed-recipients:;", {}},
      {"a@b.jp; c@d.jp;", {"a@b.jp", "c@d.jp"}},
      {"a@b.jp (x; y), Smith; John <c@d.jp>", {"a@b.jp", "c@d.jp"}},
      {"", {}},
  };
  for (const Case& c : cases) {
    HStringList list;
    // The result is the number of entries added, which equals the size here because each case
    // starts with an empty list.
    EXPECT_EQ(SplitMailAddressList(c.list, list, false, false),
              static_cast<int32_t>(c.addresses.size()))
        << c.list;
    std::vector<HString> found(list.begin(), list.end());
    EXPECT_EQ(found, std::vector<HString>(c.addresses.begin(), c.addresses.end())) << c.list;
  }
  HStringList list;
  // Entries with the same address count once when the last argument is true, even if only one has
  // a name.
  EXPECT_EQ(SplitMailAddressList("a@b, A <a@b>", list, false, true), 1);
  // The list still holds a@b from the call before, so the first new entry, kept here with its
  // name, lands at index 1. The result counts only the two new ones.
  EXPECT_EQ(SplitMailAddressList("A <a@b> , c", list, true, true), 2);
  EXPECT_EQ(list.GetAtOrEmpty(1), "A <a@b>");
  // The colon and semicolon inside an encoded word are part of the name and must not be taken for
  // the signs of a group.
  const std::string_view encoded = "=?UTF-8?Q?A:_B;?= <a@b>";
  EXPECT_EQ(ParseMailAddressList(encoded).at(0).GetText(), encoded);
  EXPECT_EQ(SplitMailAddressList(std::string(300, 'a') + "@b", list, false, false), 0);
}

TEST(MailAddress, IsEncodedAroundTheAddress) {
  struct Case {
    const char* entry;
    const char* header;
  };
  // Without quotes only the word that needs it is encoded, and Taro stays readable. A quoted name
  // is encoded as a whole, blanks included, after its quotes and backslashes are taken off.
  // Parentheses stay outside the encoded word.
  const Case cases[] = {
      {"Taro <a@b>", "Taro <a@b>"},
      {"Taro 山田 <a@b>", "Taro =?UTF-8?B?5bGx55Sw?= <a@b>"},
      {"\"山 田\" <a@b>", "=?UTF-8?B?5bGxIOeUsA==?= <a@b>"},
      {"\"a \\\"山 \\(b\\)\" <a@b>", "=?UTF-8?B?YSAi5bGxIChiKQ==?= <a@b>"},
      {"a@b (山田)", "a@b (=?UTF-8?B?5bGx55Sw?=)"},
  };
  for (const Case& c : cases) {
    std::string_view text = c.entry;
    EXPECT_EQ(MailAddressEntry::ReadFrom(text)->Encode(CharsetEncoder()), c.header);
  }
}

TEST(MailAddress, IsLocalWithoutAHostOfItsOwn) {
  for (const char* local : {"taro", "taro@localhost", "taro@LocalDomain", "taro@mail.localdomain"})
    EXPECT_TRUE(IsLocalAddress(local)) << local;
  // Only a bare address counts, so one with a name in front is not local. The host must match
  // whole or after a dot, which keeps notlocalhost out.
  for (const char* other : {"", "taro@example.jp", "Taro <taro@localhost>", "taro@notlocalhost"})
    EXPECT_FALSE(IsLocalAddress(other)) << other;
  auto entries = ParseMailAddressList("taro, a@b, Hanako@localhost, c@d");
  DropLocalAddresses(entries);
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(entries[1].GetText(), "c@d");
}

}  // namespace
