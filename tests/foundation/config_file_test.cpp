/*
 * Tests the reading and writing of configuration files made of sections with keys and values.
 * SplitKeyValue and QuoteValue are tested on single lines first, then whole files are loaded,
 * changed and saved in a temporary directory. Values keep their type on the way through the file,
 * and a save either replaces the file as a whole or leaves it as it was.
 */
#include "foundation/files/config_file.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "support/temp_directory.h"

namespace {

// The first line names the charset. A file without it is read as Shift_JIS, as sjis.ini below
// shows.
constexpr char kUtf8[] = ";coding: utf-8\r\n";

TEST(ConfigFile, ReadsKeysWithQuotesEscapesAndComments) {
  struct Case {
    const char* line;
    const char* key;
    const char* value;  // null: no key line
  };
  // The value ends at its closing quotation mark, so abc "def"ghi gives "abc def". A backslash
  // within quotes keeps the next character, while a bare apostrophe between double quotes is
  // dropped.
  const Case cases[] = {
      {"key = value ; comment", "key", "value"},
      {"key='a;b' rest", "key", "a;b"},
      {"key=\"it's\"", "key", "its"},
      {"key='it\\'s'", "key", "it's"},
      {"key='C:\\\\temp'", "key", "C:\\temp"},
      {"'a=b' = c", "a=b", "c"},
      {"key=abc \"def\"ghi", "key", "abc def"},
      {"key=", "key", ""},
      {"'key' x = c", "", nullptr},
      {"no key", "", nullptr},
      {"=value", "", nullptr},
  };
  for (const Case& c : cases) {
    HString key, value;
    EXPECT_EQ(HConfigFile::SplitKeyValue(c.line, key, value), c.value != nullptr) << c.line;
    if (!c.value) continue;
    EXPECT_EQ(key, c.key) << c.line;
    EXPECT_EQ(value, c.value) << c.line;
  }
}

// A backslash alone needs no quotes, but once a value is quoted for another reason its backslashes
// are doubled. A line break cannot be written in either form, so it throws.
TEST(ConfigFile, QuotesOnlyWhatWouldNotReadBack) {
  for (const auto& [text, quoted] : {std::pair{"a b\\c", "a b\\c"},
                                     {"a=b", "'a=b'"},
                                     {"say \"x\"; y", "'say \"x\"; y'"},
                                     {"it's\\", "'it\\'s\\\\'"}})
    EXPECT_EQ(HConfigFile::QuoteValue(text), quoted);
  EXPECT_THROW(HConfigFile::QuoteValue("a\nb"), HInvalidArgumentException);
}

TEST(ConfigFile, ReadsSectionsInTheCharsetOfTheFirstLine) {
  const TempDirectory directory;
  // "lost=1" stands before the first section and is ignored. [server] replaces [Server], because
  // names ignore case, and within it the later port wins.
  HConfigFile file(
      directory.Write("utf8.ini", std::string("\xEF\xBB\xBF") + kUtf8 +
                                      "lost=1\n[Server]\n名=あ\n[Other]\nx=1\n"
                                      "[server]\nPort=25\nport=26\nDay=da.2019.5.1\n"));
  EXPECT_EQ(file.GetSectionCount(), 2);
  EXPECT_TRUE(file.GetValue("Server", "名").IsEmpty())
      << "a section that comes again replaces the first";
  EXPECT_EQ(file.GetValue("SERVER", "PORT"), HValue(26));
  EXPECT_EQ(file.GetValue("Server", "Day"), HValue(HDate(2019, 5, 1)));
  EXPECT_THROW(file.GetSection("None"), HNotFoundException);
  EXPECT_THROW(file.GetSection(""), HInvalidArgumentException);

  // The bytes 82 A0 are あ in Shift_JIS.
  HConfigFile older(directory.Write("sjis.ini", "[A]\nk=\x82\xA0\n"));
  EXPECT_EQ(older.GetValue("A", "k"), HValue("あ"));
}

TEST(ConfigFile, ReadsBackWhatItWrites) {
  const TempDirectory directory;
  HConfigFile file;
  HConfigSection& section = *file.GetSectionCreate("日程 1");
  section.SetAt("plain", "text");
  section.SetAt("a=b;", "it's \\ \"quoted\"");
  section.SetAt("[odd]", "[x]");
  section.SetAt("path", "C:\\temp");
  section.SetAt("count", HValue(123));
  section.SetAt("day", HDate(2019, 11, 6));
  file.Save(directory / "a.ini");
  // Entries are saved in the order in which they were set, and only those that would not read back
  // are quoted. A date is written with the prefix "da.", which lets it return as a date and not as
  // text.
  EXPECT_EQ(directory.Read("a.ini"),
            ";coding: utf-8\r\n[日程 1]\r\nplain=text\r\n'a=b;'='it\\'s \\\\ \"quoted\"'\r\n"
            "'[odd]'=[x]\r\npath=C:\\temp\r\ncount=123\r\nday=da.2019.11.6\r\n\r\n");

  HConfigFile read(directory / "a.ini");
  ASSERT_EQ(read.GetSectionCount(), 1);
  for (const auto& entry : section)
    EXPECT_EQ(read.GetValue("日程 1", entry.key), entry.value) << entry.key;
}

TEST(ConfigFile, WritesNoLinesThatAValueSmugglesIn) {
  const TempDirectory directory;
  HConfigFile file(directory.Write("a.ini", "[A]\nk=old\n"));
  // Written as it is, this value would end its line and start a section [Admin] of its own.
  file.GetSection("A")->SetAt("k", "1\r\n[Admin]\r\nPassword=");
  EXPECT_THROW(file.Save(), HInvalidArgumentException);
  // The save must fail before the old file is touched.
  EXPECT_EQ(directory.Read("a.ini"), "[A]\nk=old\n");
}

TEST(ConfigFile, TellsWhyAFileCannotBeUsed) {
  const TempDirectory directory;
  HFileException error;
  HConfigFile file;
  // With an error to fill in, Load and Save return false; without one they throw. The file name is
  // kept even when loading fails.
  EXPECT_FALSE(file.Load(directory / "none.ini", &error));
  EXPECT_EQ(error.GetCause(), kFileErrorNotFound);
  EXPECT_EQ(file.GetFileName(), directory / "none.ini");
  EXPECT_FALSE(file.Save(directory / "none/a.ini", &error));
  EXPECT_THROW(file.Save(directory / "none/a.ini"), HFileException);
  EXPECT_THROW(HConfigFile(directory / "none.ini"), HFileException);
}

TEST(ConfigFile, IsWholeWhileAnotherProcessSavesIt) {
  const TempDirectory directory;
  const std::string path = directory / "a.ini";
  const auto save = [&](int number) {
    HConfigFile file;
    // All 200 keys get the same number, so a reader that sees two numbers, or fewer keys, has
    // caught a half-written file.
    for (int i = 0; i < 200; ++i)
      file.GetSectionCreate("A")->SetAt(HString::Formatted("k%d", i), number);
    file.Save(path);
  };
  // The file must exist before the fork, since the parent may read it before the child's first
  // save.
  save(0);
  const pid_t child = fork();
  if (child == 0) {
    for (int i = 1; i <= 100; ++i) save(i);
    // Leaves at once, so that the child does not go on with the tests or run the exit handlers
    // inherited from its parent.
    _exit(0);
  }
  // waitpid returns 0 as long as the child is running, so the file is read again and again during
  // the saves.
  for (int status = 0; waitpid(child, &status, WNOHANG) == 0;) {
    const HConfigFile file(path);
    const HConfigSection& section = *file.GetSection("A");
    ASSERT_EQ(section.GetCount(), 200);
    for (const auto& entry : section) ASSERT_EQ(entry.value, section.GetValue("k0"));
  }
}

}  // namespace
