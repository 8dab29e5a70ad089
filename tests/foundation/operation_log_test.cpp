/*
 * Exercises the operation log, which appends one comma-separated line per operation to a file for
 * each day, if logger.ini asks for that operation. The fixture writes those settings and sets the
 * clock to a known day before a logger is built. Entries are read from the newest backwards, each
 * call taking the offset that the one before returned. User, address and page come from the
 * request context and the environment, both shared by the process.
 */
#include "foundation/logs/operation_log.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vector>

#include "foundation/request_context.h"
#include "platform/environment.h"
#include "support/temp_directory.h"

namespace {

class UserContext : public HRequestContext {
 public:
  // Registers itself for the process, so it is enough that a test keeps such an object alive.
  UserContext() { SetRequestContext(this); }
  // Negative as a signed number; the log must still show 3000000000.
  int32_t GetUserId() const override { return static_cast<int32_t>(3000000000u); }
  // The comma and the line break would forge a second entry if the name were not quoted.
  HString GetUserName() const override { return "山田,\r\nERROR,forged"; }
  HString GetRemoteAddress() const override { return "192.0.2.1"; }
};

class OperationLog : public testing::Test {
 protected:
  OperationLog() {
    SetToday(2019, 11, 6);
    directory_.Write("xn5/data/log/logger.ini",
                     "[Global]\nStoreLimit=1w\n[Cabinet]\nFileRemove=1\nFileAdd=0\n");
  }
  // The clock offset belongs to the process and would otherwise reach later tests.
  ~OperationLog() override { SetClockOffset(0); }

  void SetToday(int32_t year, int32_t month, int32_t day) {
    int32_t time = 0;
    MakeTimeStamp(time, year, month, day, 10, 20, 30);
    SetClockOffset(time);
  }

  const TempDirectory directory_;
  const HString user_directory_ = directory_ / "";
  const HDate today_{2019, 11, 6};
};

TEST_F(OperationLog, WritesWhatTheSettingsAskFor) {
  const UserContext context;
  platform::SetEnvironment("SCRIPT_NAME", "/cgi-bin/mobigate");
  platform::SetEnvironment("QUERY_STRING", "p=vsfl&a=0123abcd&Password=pass&q=a,b");
  HOperationLogger logger(user_directory_);
  // Refused for three reasons: FileAdd is switched off, the level is only informational, and Mail
  // has no setting at all.
  EXPECT_FALSE(logger.Write(kOperationNotify, "Cabinet", "FileAdd", "x"));
  EXPECT_FALSE(logger.Write(kOperationInfo, "Cabinet", "FileRemove", "x"));
  EXPECT_FALSE(logger.Write(kOperationNotify, "Mail", "Send", "x"));
  EXPECT_TRUE(logger.Write(kOperationNotify, "Cabinet", "FileRemove", "say \"é\""));
  // The switch is looked up under Cabinet and FileRemove, but the line shows Trash and Empty. The
  // next call replaces only the category, so its line shows Mail and FileRemove.
  EXPECT_TRUE(
      logger.WriteWithSubNames(kOperationError, "Cabinet", "Trash", "FileRemove", "Empty", ""));
  EXPECT_TRUE(logger.WriteWithSubCategory(kOperationWarn, "Cabinet", "Mail", "FileRemove", ""));
  platform::UnsetEnvironment("SCRIPT_NAME");
  platform::UnsetEnvironment("QUERY_STRING");

  const std::string written = directory_.Read("xn5/log/system/20191106.log");
  // The seconds cannot be foreseen, so the 19 characters of the time are taken from the first
  // line, and only their beginning, up to the tens of minutes, is checked.
  const std::string time = written.substr(std::string("NOTIFY,Cabinet,FileRemove,").size(), 19);
  EXPECT_EQ(time.substr(0, 15), "2019-11-06 10:2");  // the clock goes on
  // The name is converted to the older charset and keeps its line break inside quotes, where it
  // belongs to one field. In the query the values of "a" and "Password" are masked.
  const std::string common = time +
                             ",3000000000,\"\x8E\x52\x93\x63,\r\nERROR,forged\","
                             "\"mobigate?p=vsfl&a=****&Password=****&q=a,b\",192.0.2.1,";
  EXPECT_EQ(written, "NOTIFY,Cabinet,FileRemove," + common + "\"say \"\"&#233;\"\"\"\r\n" +
                         "ERROR,Trash,Empty," + common + "\r\n" + "WARN,Mail,FileRemove," + common +
                         "\r\n");
}

TEST_F(OperationLog, KeepsEveryLineOfProcessesThatWriteAtOnce) {
  constexpr int kWriters = 4;
  constexpr int kLines = 200;
  std::vector<pid_t> writers;
  for (int writer = 0; writer < kWriters; ++writer) {
    const pid_t child = fork();
    if (child == 0) {
      HOperationLogger logger(user_directory_);
      bool all = true;
      // The lengths run from 0 to 199, so lines torn or mixed by another process would not split
      // into the right fields.
      for (int i = 0; i < kLines; ++i)
        all &=
            logger.Write(kOperationNotify, "Cabinet", "FileRemove", HString(std::string(i, 'x')));
      // Leaves without running destructors; otherwise the first child to finish would remove the
      // directory the others still use.
      _exit(all ? 0 : 1);
    }
    writers.push_back(child);
  }
  for (const pid_t child : writers) {
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }

  HOperationLogger logger(user_directory_);
  HStringList fields;
  int count = 0;
  // Starting with -1 means from the end of the file. The returned offset is where the entry
  // begins, and -1 says that none is left. An entry has nine fields, from level to details.
  for (int64_t offset = -1; (offset = logger.ReadEntryBefore(today_, offset, fields)) >= 0; ++count)
    ASSERT_EQ(fields.GetCount(), 9);
  EXPECT_EQ(count, kWriters * kLines);
}

TEST_F(OperationLog, ReadsTheNewestEntriesFirstAndSkips) {
  HOperationLogger logger(user_directory_);
  for (const char* details : {"1", "2", "3"})
    logger.Write(kOperationWarn, "Cabinet", "FileRemove", details);
  HStringList fields;
  int64_t offset = -1;
  for (const char* details : {"3", "2", "1"}) {
    offset = logger.ReadEntryBefore(today_, offset, fields);
    EXPECT_EQ(fields.GetAtOrEmpty(8), details);
  }
  // The oldest entry begins at offset 0, so nothing lies before it.
  EXPECT_EQ(offset, 0);
  EXPECT_EQ(logger.ReadEntryBefore(today_, offset, fields), -1);

  // Skipping goes forwards: two entries from 0 lead to the start of "3", and reading before that
  // gives "2". Skipping all three reaches the end and gives -1, as does a day without a log.
  const int64_t third = logger.SkipEntries(today_, 0, 2);
  logger.ReadEntryBefore(today_, third, fields);
  EXPECT_EQ(fields.GetAtOrEmpty(8), "2");
  EXPECT_EQ(logger.SkipEntries(today_, 0, 3), -1);
  EXPECT_EQ(logger.SkipEntries(HDate(2019, 1, 1), 0, 1), -1);
}

TEST_F(OperationLog, KnowsTheOldestDayToKeep) {
  struct Case {
    const char* limit;
    HDate today, oldest;
  };
  // Days and weeks are counted back exactly. A month back from 31 March would be 31 February,
  // which does not exist, so the first of March is used. "00" succeeds with an empty date, meaning
  // no limit.
  const Case cases[] = {
      {"1d", {2019, 11, 1}, {2019, 10, 31}}, {"3d", {2019, 3, 2}, {2019, 2, 27}},
      {"1w", {2019, 11, 6}, {2019, 10, 30}}, {"1m", {2019, 3, 31}, {2019, 3, 1}},
      {"1M", {2019, 4, 15}, {2019, 3, 15}},  {"3m", {2019, 5, 31}, {2019, 3, 1}},
      {"3m", {2019, 1, 31}, {2018, 10, 31}}, {"00", {2019, 1, 31}, {}},
  };
  for (const Case& c : cases) {
    SetToday(c.today.year, c.today.month, c.today.day);
    HOperationLogger logger(user_directory_);
    logger.SetStoreLimit(c.limit);
    HDate oldest;
    EXPECT_TRUE(logger.GetCutoffDate(oldest)) << c.limit;
    EXPECT_EQ(oldest, c.oldest) << c.limit;
  }
  HOperationLogger logger(user_directory_);
  // A limit that cannot be understood gives no date and disables the logger.
  logger.SetStoreLimit("no");
  HDate oldest;
  EXPECT_FALSE(logger.GetCutoffDate(oldest));
  EXPECT_FALSE(logger.IsEnabled());
}

TEST_F(OperationLog, ClearsOldFilesAwayAndSendsTheRest) {
  // With a limit of one week the oldest day kept is 30 October, so the file of the 29th is not
  // sent. A name that is not a date is neither sent nor removed.
  for (const char* day : {"20191029", "20191030", "20191105", "20191106"})
    directory_.Write(std::string("xn5/log/system/") + day + ".log", std::string(day) + "\r\n");
  directory_.Write("xn5/log/system/an-old-copy.log", "other\r\n");
  HOperationLogger logger(user_directory_);
  const auto dump = [&](const HDate& from, const HDate& to) {
    testing::internal::CaptureStdout();
    logger.DumpLogs(from, to);
    return testing::internal::GetCapturedStdout();
  };
  EXPECT_EQ(dump({}, {}), "20191030\r\n20191105\r\n20191106\r\n");
  EXPECT_EQ(dump({2019, 11, 5}, {}), "20191105\r\n20191106\r\n");
  EXPECT_EQ(dump({2019, 11, 5}, {2019, 11, 5}), "20191105\r\n");
  EXPECT_EQ(directory_.Read("xn5/log/system/an-old-copy.log"), "other\r\n");
}

TEST_F(OperationLog, CanBeSilencedForTheProcess) {
  // The silence lasts as long as the process, so it is tried in a child, which ends with 0 when
  // the entry was refused.
  EXPECT_EXIT(
      {
        SuppressOperationLog();
        HOperationLogger logger(user_directory_);
        _exit(logger.Write(kOperationWarn, "Cabinet", "FileRemove", "x") ? 1 : 0);
      },
      testing::ExitedWithCode(0), "");
}

TEST_F(OperationLog, SavesChangedSettings) {
  HOperationLogger logger(user_directory_);
  logger.SetBoolSetting("Mail", "Send", true);
  EXPECT_TRUE(logger.SaveSettings());
  // A second logger has to read the settings from disk. It also finds the older one, so saving
  // kept what was not changed.
  HOperationLogger other(user_directory_);
  EXPECT_TRUE(other.GetBoolSetting("Mail", "Send"));
  EXPECT_TRUE(other.GetBoolSetting("Cabinet", "FileRemove"));
}

// The process has one logger, which stays with the directory of its first entry.
TEST_F(OperationLog, NotesOperationsUnderTheirNamesInTheResources) {
  class Context : public UserContext {
   public:
    explicit Context(const HString& directory) : directory_(directory) {}
    HString GetUserDirectory() const override { return directory_; }
    HString GetResourceText(std::string_view name) const override {
      return "text of " + std::string(name);
    }
    bool IsOperationLogEnabled() const override { return enabled_; }
    bool enabled_ = false;

   private:
    HString directory_;
  } context(user_directory_);
  ::OperationLog::Notify("Cabinet", "FileRemove", "not written");
  // The first call came while the context had logging disabled, so its text must not appear below.
  // The leading colons select the global class, because the fixture has the same name.
  context.enabled_ = true;
  ::OperationLog::Notify("Cabinet", "FileRemove");
  ::OperationLog::Notify("Cabinet", "FileRemove", "a.txt");
  const std::string log = directory_.Read("xn5/log/system/20191106.log");
  EXPECT_EQ(log.find("not written"), std::string::npos);
  // The entry takes its wording from the resources, under a key made of "Logger", category and
  // name.
  EXPECT_NE(log.find("text of Logger.Cabinet.FileRemove"), std::string::npos) << log;
  EXPECT_NE(log.find("a.txt"), std::string::npos);
}

TEST_F(OperationLog, ANulInTheDetailsLeavesTheDayReadable) {
  HOperationLogger logger(user_directory_);
  // The length is given so that the zero byte is part of the text. It is dropped on writing, and
  // the entry reads back as "ab".
  logger.Write(kOperationNotify, "Cabinet", "FileRemove", std::string_view("a\0b", 3));
  HStringList fields;
  EXPECT_EQ(logger.ReadEntryBefore(today_, -1, fields), 0);
  EXPECT_EQ(fields.GetAtOrEmpty(fields.GetCount() - 1), "ab");
}

}  // namespace
