/*
 * Calls the commands that need no database by name, as a page would, and compares their answers as
 * texts. Some commands answer with more than their return value: they leave it in the request,
 * which is one shared object, and the tests read it there with Sent. Tests that go through several
 * cases therefore empty the request wherever a value left by one case could pass for the answer of
 * the next. The last test runs inside an installed site instead, to see errors as a page gets
 * them.
 */
#include <gtest/gtest.h>

#include "commands/command.h"
#include "commands/mobile_string_command.h"
#include "commands/value_vector.h"
#include "objectdb/model/class_registry.h"
#include "server/arguments.h"
#include "server/system.h"
#include "support/installation.h"

namespace {

class CommonCommands : public testing::Test {
 protected:
  // The request outlives each test, so values from an earlier one have to go before the commands
  // are used.
  CommonCommands() {
    request_.RemoveAll();
    RegisterCommonCommands();
  }

  // The command has to be registered: FindCommand answers nullptr for an unknown name, and the
  // result is used unchecked.
  static HValue Call(const char* command, const char* method, const HArgs& arguments) {
    return FindCommand(command)->CallMethod(method, arguments);
  }
  // Copies the characters, so the text does not depend on the life of the HString behind the view.
  static std::string Text(const HValue& value) { return std::string(value.GetString().View()); }
  std::string Sent(const char* name) const { return Text(request_.GetValue(name)); }

  HCGIArgs& request_ = HCGIArgs::GetInstance();
  HSystem system_;
};

TEST_F(CommonCommands, AnswerTheirNamesInAnyCaseAndNothingElse) {
  EXPECT_EQ(Call("util", "VALUETYPE", {HValue(1)}).GetString(), "long");
  EXPECT_EQ(FindCommand("NoSuchCommand"), nullptr);
}

TEST_F(CommonCommands, MakeOnlyDatesAndTimesThatExist) {
  struct Case {
    const char* method;
    HArgs arguments;
    const char* answer;
  };
  // 258 is 256 + 2, so it would pass for February if it were cut to a byte. Hour 24 is allowed
  // only as 24:00:00, the end of a day. GetDateTime takes missing seconds as 0.
  const Case cases[] = {
      {"GetDate", {2024, 2, 29}, "da.2024.2.29"},
      {"GetDate", {2024, 2, 30}, ""},
      {"GetDate", {2024, 258, 1}, ""},  // the low byte would be a month
      {"GetDate", {100000, 1, 1}, ""},
      {"GetDate", {}, ""},
      {"GetTime", {24, 0, 0}, "tm.24.0.0"},
      {"GetTime", {24, 0, 1}, ""},
      {"GetDateTime", {2024, 2, 29, 9, 5}, "dt.2024.2.29.9.5.0"},
      {"GetDateTime", {2024, 2, 29, 25, 5}, ""},
  };
  for (const Case& test : cases) {
    EXPECT_EQ(Text(Call("DateTime", test.method, test.arguments)), test.answer) << test.method;
  }
}

TEST_F(CommonCommands, TidyTheDatesAndTimesOfForms) {
  const std::string today = Text(HValue(system_.GetRequestDate()));
  struct Case {
    const char* method;
    std::vector<std::pair<const char*, HValue>> fields;
    std::string value;  // "-": as it was, not sent
  };
  // A date with a part missing becomes empty, and numbers that make no date become today. For
  // times that do not exist the replacement is midnight. A valid date, or one with all its parts
  // empty, is left alone.
  const Case cases[] = {
      {"RegulateDate", {{"D.Year", 2024}, {"D.Month", ""}, {"D.Day", 3}}, ""},
      {"RegulateDate", {{"D.Year", 0}, {"D.Month", 2}, {"D.Day", 3}}, today},
      {"RegulateDate", {{"D.Year", 2024}, {"D.Month", 2}, {"D.Day", 30}}, today},
      {"RegulateDate", {{"D.Year", 2024}, {"D.Month", 2}, {"D.Day", 3}}, "-"},
      {"RegulateDate", {{"D.Year", ""}, {"D.Month", ""}, {"D.Day", ""}}, "-"},
      {"RegulateDate", {{"D", "soon"}}, ""},
      {"RegulateTime", {{"D.Hour", 25}, {"D.Minute", 10}}, "tm.0.0.0"},
      {"RegulateTime", {{"D.Hour", 9}, {"D.Minute", 70}}, "tm.0.0.0"},
      {"RegulateTime", {{"D.Hour", 9}, {"D.Minute", 10}}, "-"},
      {"RegulateTime", {{"D.Hour", 9}}, ""},
  };
  for (const Case& test : cases) {
    // Otherwise a "D" sent for the case before would be taken for this one's answer.
    request_.RemoveAll();
    for (const auto& [name, value] : test.fields) request_.SetValue(name, value);
    Call("DateTime", test.method, {"D"});
    // Has tells a value that was sent empty from one that was not sent.
    const std::string value = request_.Has("D") ? Sent("D") : "-";
    EXPECT_EQ(value, test.value) << test.method << " " << Text(test.fields[0].second);
  }
}

TEST_F(CommonCommands, CutTextsBetweenCharacters) {
  struct Case {
    const char* method;
    HArgs arguments;
    const char* answer;
  };
  // With 1 as its third argument, StrHead trims " ab " and fills it to 7 columns: 2 for "ab", 4
  // for two wide spaces and 1 for a plain one. GetStrLength counts UTF-8 bytes, 3 for each of
  // these characters, and answers -1 for a number. StrFind counts from 0. Encode writes the bytes
  // of Shift_JIS.
  const Case cases[] = {
      {"StrHead", {"あいうえお", 5}, "あいうえお"},
      {"StrHead", {"あいうえお", 3, 0, 3}, "あいう…"},
      {"StrHead", {"あいうえお", 3, 0, 9}, "あいう....."},
      {"StrHead", {" ab ", 7, 1}, "ab\u3000\u3000 "},
      {"StrHead", {"ab"}, ""},
      {"GetStrLength", {"日本語"}, "9"},
      {"GetStrLength", {123}, "-1"},
      {"StrFind", {"Phone", "hON", 1}, "1"},
      {"StrFind", {"Phone", "hON"}, ""},
      {"Encode", {"A 日"}, "A+%93%FA"},
      {"Normalize", {"がっこう"}, "ｶﾞﾂｺｳ"},
  };
  for (const Case& test : cases) {
    EXPECT_EQ(Text(Call("MobileString", test.method, test.arguments)), test.answer) << test.method;
  }
}

TEST_F(CommonCommands, PageThroughATextToItsLastCharacter) {
  const char* text = "一二三四五六七八九十";
  const std::pair<std::string, std::string> pages[] = {
      {"一二三四", "4"}, {"五六七八", "4"}, {"九十", "0"}, {"", "0"}};
  // The text has ten characters. "len" is 4 while some remain behind the page, and 0 from page 2
  // on, which reaches the tenth.
  for (int32_t page = 0; page < 4; ++page) {
    EXPECT_EQ(Text(Call("MobileString", "StrMid", {text, 0, 4, 0, 0, page})), pages[page].first);
    EXPECT_EQ(Sent("len"), pages[page].second) << page;
  }
  // Starting at position 1 skips the "a", and "bc" is then filled to 5 columns.
  EXPECT_EQ(Text(Call("MobileString", "StrMid", {"abc ", 1, 5, 1})), "bc   ");
}

TEST_F(CommonCommands, FindTheAddressOrNumberThatATextBeginsWith) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {" hana@example.jp", "hana@example.jp", "mailto:"},
      {"03-1234-5678, ext. 9", "03-1234-5678", "tel:"},
      {"03-1234-5678　内線", "03-1234-5678", "tel:"},
      {"Hana", "", ""},
      {"本社", "", ""},
  };
  for (const auto& [text, found, prefix] : cases) {
    // A "Prefix" left by the case before would hide that a text without an address must send an
    // empty one.
    request_.RemoveAll();
    EXPECT_EQ(Text(Call("MobileString", "AddressExtraction", {text})), found) << text;
    EXPECT_EQ(Sent("Prefix"), prefix) << text;
  }
}

TEST_F(CommonCommands, HelpPagesWithListsAndValues) {
  // Names are compared without regard to case, so "UID" twice and "uid" once make three values, in
  // the order in which they were added.
  for (const HValue& id : {HValue(12), HValue(-1)}) request_.AddValue("UID", id);
  request_.AddValue("uid", 13);
  request_.AddValue("other", 14);
  HVector* ids = AsVector(Call("Util", "GetMultiVariable", {"uid"}).GetObject());
  ASSERT_EQ(ids->GetCount(), 3);
  // Read as an unsigned number of 32 bits, -1 is 2^32 - 1.
  EXPECT_EQ(ids->GetAt(1).GetDWord(), 4294967295u);
  EXPECT_EQ(ids->GetAt(2).GetLong(), 13);

  // The preview is the first line without its trailing space, with dots only if more text follows.
  // A text that begins with a line break stays as it is.
  for (auto [text, preview] :
       {std::pair{"a \nb", "a..."}, {"a\n", "a"}, {"a", "a"}, {"\na", "\na"}}) {
    EXPECT_EQ(Text(Call("Util", "GetCSVPreview", {text})), preview);
  }
  // 2015 has no 29 February, so the day moves back to the 28th.
  EXPECT_EQ(Text(Call("Util", "GetPrevYear", {HDate(2016, 2, 29)})), "da.2015.2.28");
  EXPECT_EQ(Text(Call("Util", "ValueType", {HValue(static_cast<HObject*>(&system_))})), "pointer");
}

TEST_F(CommonCommands, AnAddressIsSplitAndPutTogetherAgain) {
  // SplitURL leaves four values in the request, and MakeURL builds the same address from them.
  // Port 80 is filled in where none is written and left out again. The path ends at the last slash
  // before the question mark, so the one in "c=d/e" does not count.
  for (auto [url, parts] :
       {std::pair{"http://example.jp/", "example.jp 80 / "},
        {"http://example.jp:8080/a/b.cgi?c=d/e", "example.jp 8080 /a/ b.cgi?c=d/e"}}) {
    HMobileStringCommand::SplitURL({url});
    const HArgs split = {request_.GetValue("URLHOST"), request_.GetValue("URLPORT"),
                         request_.GetValue("URLPATH"), request_.GetValue("URLFILE")};
    EXPECT_EQ(
        Sent("URLHOST") + " " + Sent("URLPORT") + " " + Sent("URLPATH") + " " + Sent("URLFILE"),
        parts);
    EXPECT_EQ(Text(HMobileStringCommand::MakeURL(split)), url);
  }
}

TEST(PageChecks, MakeAnErrorOfWhatAPageMisspells) {
  const Installation site(ListUsers({"taro"}));
  const std::function<void()> slips[] = {
      [] { FindCommand("ToDo")->CallMethod("Entri", {}); },
      [] { NewPageList().Add("taro"); },
  };
  // The first round runs with the setting as installed and ends by turning CheckPages off, so the
  // second round sees the same slips pass without an error.
  for (const int32_t error : {501, 0}) {
    for (const auto& slip : slips) EXPECT_EQ(ErrorOf([&] { site.Get("taro", slip); }), error);
    site.Configure("Debug", "CheckPages", 0);
  }
  // The checks are still off here, so a name with a space behind it, or no name at all, is
  // answered with an empty value.
  site.Get("taro", [] {
    for (const char* name : {"ValueType ", static_cast<const char*>(nullptr)}) {
      EXPECT_EQ(FindCommand("Util")->CallMethod(name, {HValue(1)}).GetType(), HValue::kNone);
    }
  });
}

}  // namespace
