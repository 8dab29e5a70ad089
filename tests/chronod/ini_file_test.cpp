#include "chronod/ini_file.h"

#include <gtest/gtest.h>

#include "platform/file_system.h"
#include "support/temp_directory.h"

namespace {

IniFile Read(const std::string& text) {
  const TempDirectory directory;
  const std::string path = directory / "test.ini";
  EXPECT_FALSE(platform::WriteWholeFile(path, text));
  return LoadIniFile(path).value();
}

TEST(IniFile, TheWayAValueIsWrittenDecidesItsType) {
  const std::pair<const char*, IniValue> cases[] = {
      {"10", 10},
      {" -5 ", -5},
      {"0", 0},
      {"4102444800", 4102444800},
      {"99999999999999999999", INT64_MAX},
      {"007", "007"},
      {"+1", "+1"},
      {"1.5", "1.5"},
      {"10 pm", "10 pm"},
      {"yes ; a note", true},
      {"off", false},
      {"On", "On"},
      {"on time", "on time"},
      {" /opt/my tools/run  ; a note", "/opt/my tools/run"},
      {"\"30\"", "30"},
      {" \"a=b; 'c' \\\" [d]\"", "a=b; 'c' \\\" [d]"},
      {"\"two\nlines\"", "two\nlines"},
      {"'a;b'", "a;b"},
      {"'a b' c", "'a b' c"},
      {"\"open", "open"},
      {"", ""},
      {"[x]", ""},
  };
  for (const auto& [text, value] : cases) {
    const IniValue found = Read(std::string("[s]\nkey =") + text + "\n").getValue("s", "key");
    EXPECT_EQ(found.index(), value.index()) << text;
    EXPECT_EQ(found.toText(), value.toText()) << text;
  }
}

TEST(IniFile, SectionsGatherTheirKeysUntilASyntaxError) {
  EXPECT_EQ(Read("first = 1\r\n"
                 "[b] ; it's \"the\" section\r\n"
                 "two words=x\r\n"
                 "lone word\r\n"
                 "\t[a] \r\n"
                 "k = \"]\"\r\n"
                 "  [c]\r\n"
                 "m = off\r\n"
                 "[b]\r\n"
                 "two words = y\r\n"
                 "command = a=b\r\n"
                 "lost = 1\r\n")
                .dump(),
            "[]\n"
            "[N] first = 1\n"
            "[a]\n"
            "[S] k = ]\n"
            "[B] m = 0\n"
            "[b]\n"
            "[S] command = a\n"
            "[S] two words = y\n");
  EXPECT_EQ(Read("").dump(), "");
  EXPECT_FALSE(LoadIniFile("/missing/chronod.ini"));
}

TEST(IniFile, AValueOfAnotherTypeCountsAsMissing) {
  const IniFile file = Read("[Chronod]\ntimeout = \"30\"\nwait = 5000000000\nbasedir = 7\n");
  EXPECT_EQ(file.getNumber("Chronod", "timeout", 12), 12);
  EXPECT_EQ(file.getNumber("Chronod", "wait"), INT32_MAX);
  EXPECT_EQ(file.getString("Chronod", "basedir", "none"), "none");
  EXPECT_EQ(file.getValue("Chronod", "basedir").toText(), "7");
}

}  // namespace
