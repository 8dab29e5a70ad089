/*
 * Pins down how script expressions are evaluated, by writing them into a page, serving it and
 * comparing the text that comes out. ExpectTexts puts all cases of a test on one page, one line
 * each, so they share the request fields and the variables set by the leading statements. A case
 * that breaks the page therefore also spoils the lines after it. The last test expects such a
 * break and reads its reason from the log.
 */
#include <gtest/gtest.h>

#include <sstream>
#include <vector>

#include "site.h"

namespace {

// An expression in the script language and the text it must write; an empty text stands for no
// value as well as for an object.
struct Case {
  std::string expression;
  std::string text;
};

// Writes all expressions on one page and compares them one by one.
void ExpectTexts(const std::vector<Case>& cases, const std::string& query = "",
                 const std::string& statements = "") {
  const Site site;
  std::string page = statements;
  // The form with "=" writes without HTML escaping, so "Smith & Sons" can be compared as it
  // stands.
  for (const Case& c : cases) page += "{{= " + c.expression + " }}\n";
  std::istringstream answer(site.Run(page, query));
  for (const Case& c : cases) {
    std::string line;
    std::getline(answer, line);
    EXPECT_EQ(line, c.text) << c.expression;
  }
  // A page cut short makes getline fail and the stream false; surplus output leaves something to
  // peek at. Both count as failures, and the log tells the reason.
  EXPECT_TRUE(answer && answer.peek() == EOF) << site.GetFailure();
}

}  // namespace

// Whole numbers have 32 bits, and a result beyond them turns into a floating-point number with six
// decimals: 2147483647 + 1 gives 2147483648.000000. Texts count by the number they begin with, so
// "12 pieces" is 12, "x" is 0, and "-1.5e9" is read only up to the "e". The "&" binds more weakly
// than "+": 1 & 2 + 3 joins 1 and 5.
TEST(Expression, ReckonsWithoutEverWrapping) {
  ExpectTexts({
      {"1 + 2 - 5", "-2"},
      {"1 - -1", "2"},
      {"1-1", "0"},
      {"2147483647 + 1", "2147483648.000000"},
      {"-2147483648 - 1", "-2147483649.000000"},
      {"1.5 + 1", "2.500000"},
      {"\"12 pieces\" + \"x\"", "12"},
      {"\" 3000000000\" + 0", "3000000000.000000"},
      {"\"-1.5e9\" + 0", "-1.500000"},
      {"Missing + 1", "1"},
      {"1 & 2 + 3 & \"\\\"\\\\\\t\"", "15\"\\\t"},
      {"\"a\" & Missing & Store & 1.0", "a1.000000"},
  });
}

// Only a date on the left is moved; on the right it counts as 0. 29 February 2024 is the 60th day
// of its year, so 60 days back is the last of December. Fractions of a day are dropped, and a
// wrong date or a result out of range gives nothing.
TEST(Expression, MovesDatesByDays) {
  ExpectTexts(
      {
          {"Day + 1", "da.2024.3.1"},
          {"Day - 60", "da.2023.12.31"},
          {"Day + 0.9", "da.2024.2.29"},
          {"Day + 2147483647", ""},
          {"Day - 9999999999.0", ""},
          {"Day + 11300000", ""},
          {"Wrong + 1", ""},
          {"1 + Day", "1"},
      },
      "Day=da.2024.2.29&Wrong=da.2023.2.29");
}

// Only the whole number 0, the empty text and a missing value are false here; 0.0, "0", an object
// and even an invalid date are true. "and" and "or" yield 1 or 0 and skip the right side once the
// left decides, otherwise Command.Throw would break the page. A number compares with "10" as a
// number, but "9" and "10" compare as texts, where "9" is the greater. A field sent empty equals
// "", a field never sent does not.
TEST(Expression, TellsTrueFromFalseAndComparesByKind) {
  ExpectTexts(
      {
          {"not Missing and not \"\" and not 0", "1"},
          {"0.0 and \"0\" and Store and Wrong", "1"},
          {"Missing or 0", "0"},
          {"2 or Command.Throw(1)", "1"},
          {"0 and Command.Throw(1)", "0"},
          {"not not 5", "1"},
          {"1 == 1.0", "1"},
          {"ID == 12 and ID == \"12\" and \"012\" == ID", "1"},
          {"12 == \"12 \"", "0"},
          {"9 < \"10\" and \"10\" > 9", "1"},
          {"\"9\" < \"10\"", "0"},
          {"Missing == \"\"", "0"},
          {"Missing == Absent", "1"},
          {"Sent == \"\"", "1"},
          {"1 != 2 and 1 <= 1 and not 1 >= 2", "1"},
          {"Store == System.Store", "1"},
          {"Store == Store.People", "0"},
      },
      "ID=12&Sent=&Wrong=da.2023.2.29");
}

// A variable of the page hides a request field of the same name, even when it was set to a missing
// value, as Gone shows. A field named Login must not pass for a user, and names beginning with an
// underscore stay hidden on each path tried. Brackets look up a name that is put together at run
// time: "Text" & 57 finds Text57. Person still holds Cid because a loop variable keeps its last
// element.
TEST(Expression, FindsNamesInTheirOrder) {
  ExpectTexts(
      {
          {"Page & server", "variablemobigate.exe"},
          {"Both", "variable"},
          {"Company", "Smith & Sons"},
          {"Version", "sent"},
          {"IsPost", ""},
          {"Gone", ""},
          {"Login", ""},
          {"Login.Name", ""},
          {"Store.Name & Store.People.Count", "3"},
          {"_md5 & [\"_md5\"] & Store.People.Head & Person._md5 & Person[\"_md5\"]", ""},
          {"Person.name", "Cid"},
          {"[\"57\"] & [\"Text\" & 57] & [\"a-b\"]", "xyz"},
          {"[\"Person\"] & [\"System\"] & [\"Store\"]", "forged"},
          {"[\"Person.Name\"] & [\"Login.Name\"] & [\"a.b\"]", "Cidforgedw"},
          {"Command.PageValue(\"Both\") & Command.PageValue(\"Store.People.Count\")", "variable3"},
          {"Today == Command.PageValue(\"Today\")", "0"},
      },
      "Both=sent&Version=sent&IsPost=&Login=forged&Login.Name=forged&_md5=x&57=x&Text57=y&a-b=z&a."
      "b=w"
      "&Person=forged&Gone=sent&Today=x",
      "% set Page = \"variable\"\n"
      "% set Both = Page\n"
      "% set Gone = Missing\n"
      "% for Person in Store.People\n"
      "% end\n");
}

// Fields such as Full.Year and Full.Month merge into one value under the name before the dot,
// unless that name was sent itself, as with Own. Nothing is corrected: 30 February stays as it is.
// A part sent empty becomes -1 (a year -32768), and so does a missing month, but missing seconds
// become 0. Month 257 must give 0; cut to one byte it would pass for January.
TEST(Expression, MergesDatesAndTimesFromTheirFields) {
  ExpectTexts(
      {
          {"Full", "dt.2024.5.1.9.30.0"},
          {"Blank", "da.-32768.-1.-1"},
          {"Half", "da.2024.-1.1"},
          {"Invalid", "da.2024.2.30"},
          {"Far & Word & Minus", "da.2024.0.1da.2024.0.1da.2024.0.1"},
          {"Clock", "tm.9.30.0"},
          {"Clock2", "tm.99.5.-1"},
          {"Dark", "tm.-1.-1.-1"},
          {"[\"57\"]", "da.2024.1.2"},
          {"Command.PageValue(\"Full\")", "dt.2024.5.1.9.30.0"},
          {"Own & Own.Year", "12024"},
          {"Full.Month & Full.month.Day & [\"Full.Month\"]", "0505"},
          {"Full.Other", ""},
      },
      "Full.Year=2024&Full.Month=05&Full.Day=1&Full.Hour=9&Full.Minute=30&Full.Other=1"
      "&Blank.Year=&Blank.Month=&Blank.Day="
      "&Half.Year=2024&Half.Day=1"
      "&Invalid.Year=2024&Invalid.Month=2&Invalid.Day=30"
      "&Far.Year=2024&Far.Month=257&Far.Day=1"
      "&Word.Year=2024&Word.Month=May&Word.Day=1"
      "&Minus.Year=2024&Minus.Month=-1&Minus.Day=1"
      "&Clock.Hour=9&Clock.Minute=30"
      "&Clock2.Hour=-5&Clock2.Minute=5&Clock2.Second="
      "&Dark.Hour=&Dark.Minute="
      "&57.year=2024&57.month=1&57.day=2"
      "&Own=1&Own.Year=2024");
}

// The leading statements look up the ids of Bob and of the trip, so that the cases need not know
// them. An index past the end, an unknown id or a step through a missing value yields nothing and
// does not break the page.
TEST(Expression, ReachesTheElementsOfEveryKindOfList) {
  ExpectTexts(
      {
          {"Store.Words[0] & Store.Words[1] & Store.Words[2]", "a2"},
          {"Store.Words.Count", "2"},
          {"Store.Scores[7] & Store.Scores[8]", "high"},
          {"Store.Scores[\"Note\"]", "good"},
          {"Store.People[Second].Name", "Bob"},
          {"Store.People[999].Name", ""},
          {"Store.SharedCalendar[Day][Trip].Title", "Trip"},
          {"Store[\"Words\"][0]", "a"},
          {"Missing[1][2].Name", ""},
          {"Store.OID", "1"},
      },
      "Day=da.2024.5.2",
      "% set Store.Scores.Note = \"good\"\n"
      "% for Person in Store.People\n"
      "%   if Person.Name == \"Bob\"\n"
      "%     set Second = Person.OID\n"
      "%   end\n"
      "% end\n"
      "% for Entry in Store.SharedCalendar[Day]\n"
      "%   set Trip = Entry.OID\n"
      "% end\n");
}

// Show prints type and text of each argument: 0 is a missing value, 1 a whole number, 2 a
// floating-point number, 3 a text and 4097 an object. A missing argument still takes its place.
// The last case relies on "&" working from left to right, as Add has to run before Words[2] is
// read.
TEST(Expression, HandsMethodsExactlyTheirArguments) {
  ExpectTexts({
      {"Command.Show()", ""},
      {"Command.Show(1, \"\", Missing, 2.5)", "[1:1][3:][0:][2:2.500000]"},
      {"command.show(Store)", "[4097:]"},
      {"Command.Show(1) & Command.Show(\"b\")", "[1:1][3:b]"},
      {"Command.Show(Command.Show(1), -1)", "[3:[1:1]][1:-1]"},
      {"Command.Unknown(1)", ""},
      {"Store.Words.Add(\"c\") & Store.Words[2]", "1c"},
  });
}

// 65536 * 65536 is 4294967296, too large for 32 bits, so it becomes a floating-point number.
// Division of whole numbers cuts towards zero (7 / -2 is -3) and the remainder takes the sign of
// the dividend. -2147483648 with -1 has cases of its own because plain C++ integer division
// overflows there. Dividing by zero yields nothing.
TEST(Expression, ReckonsWithMath) {
  ExpectTexts({
      {"Math.Multiplies(6, \"7\")", "42"},
      {"Math.Multiplies(65536, 65536)", "4294967296.000000"},
      {"Math.Divides(7, -2)", "-3"},
      {"Math.Divides(7.0, 2)", "3.500000"},
      {"Math.Divides(-2147483648, -1)", "2147483648.000000"},
      {"Math.Divides(1, 0) & Math.Divides(1, 0.0) & Math.Modulus(1, 0)", ""},
      {"Math.Modulus(-7, 3)", "-1"},
      {"Math.Modulus(-2147483648, -1)", "0"},
      {"Math.Negate(-2147483648)", "2147483648.000000"},
      {"Math.Cast(-1.9) & Math.Cast(\"1.9\", \"long\")", "-11"},
      {"Math.Cast(1, \"double\")", "1.000000"},
      {"Math.Cast(3000000000.0)", ""},
      {"Math.IsZero(0.0) & Math.IsZero(0.1)", "1"},
      {"Math.Negate() & Math.Sine(1)", ""},
  });
}

// Lengths and positions count characters, not bytes: the three Japanese characters take nine bytes
// in UTF-8. StrFind returns the position behind the match, or 0 for none, so its result can go
// straight into StrMid to get the rest: the colon in the example gives 2, and the text from 2 on
// is the value. With a third argument StrHead adds dots, but only to a text it really shortened.
TEST(Expression, CutsAndJoinsTextsBetweenCharacters) {
  ExpectTexts({
      {"String.StrLen(\"日本語ab\")", "5"},
      {"String.StrHead(\"日本語\", 2)", "日本"},
      {"String.StrHead(\"日本語\", 2, 3) & String.StrHead(\"日本語\", 3, 3)", "日本...日本語"},
      {"String.StrMid(\"日本語ab\", 1, 2)", "本語"},
      {"String.StrMid(\"日本語ab\", 3) & String.StrMid(\"a\", 1)", "ab"},
      {"String.StrTail(\"日本語\", 1) & String.StrTail(\"ab\", 9)", "語ab"},
      {"String.StrFind(\"日本語\", \"語\") & String.StrFind(\"ab\", \"B\")", "30"},
      {"String.StrFind(\"ab\", \"B\", 1)", "2"},
      {"String.StrMid(\"名:値\", String.StrFind(\"名:値\", \":\"))", "値"},
      {"String.StrReplace(\"aXbX\", \"X\", \"日\") & String.StrReplace(\"a\", \"\", \"b\")",
       "a日b日a"},
      {"String.StrMidLong(\"No. 12 of 20\", 4, 2) + 1", "13"},
      {"String.StrCat(1, \"a\", Missing, \"b\")", "1ab"},
      {"String.CollapseSpaces(\"  a   b  \")", " a b"},
      {"String.Encode(\"日 &\")", "%E6%97%A5+%26"},
      {"String.JSEnc(\"</script>'\")", "\\u003c\\u002fscript\\u003e\\'"},
      {"String.Rand(1) & (String.Rand() < 0)", "00"},
      {"String.StrLen() & String.Unknown(1)", ""},
  });
}

// Deep nesting has to end in a logged error; a parser that calls itself for each parenthesis
// without a limit would run out of stack.
TEST(Expression, IsRefusedWhenItNestsWithoutEnd) {
  const Site site;
  site.Run("{{ " + std::string(100000, '(') + " }}");
  EXPECT_NE(site.GetFailure().find("nested too deeply"), std::string::npos);
}
