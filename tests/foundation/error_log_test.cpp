/*
 * Checks writing to the error log and rotating a log file once it has grown to its limit. The
 * fixture acts as the request context, whose user directory decides where the log goes, and points
 * it to a temporary directory. Rotation reads the adjustable clock for the name of the copy, so
 * the fixture sets the clock back afterwards.
 */
#include "foundation/logs/error_log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <string>

#include "foundation/files/file.h"
#include "foundation/request_context.h"
#include "foundation/values/date_time.h"
#include "support/temp_directory.h"

namespace {

class ErrorLog : public testing::Test, public HRequestContext {
 protected:
  // The context is registered as a bare pointer to the fixture, so the destructor has to withdraw
  // it before the object is gone.
  ErrorLog() { SetRequestContext(this); }
  ~ErrorLog() override {
    SetRequestContext(nullptr);
    SetClockOffset(0);
  }
  HString GetUserDirectory() const override { return directory_ / ""; }

  std::vector<std::string> GetNames() const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(directory_ / "")) {
      names.push_back(entry.path().filename());
    }
    std::ranges::sort(names);
    return names;
  }

  const TempDirectory directory_;
};

TEST_F(ErrorLog, TakesLinesOfSeveralProcessesAtOnce) {
  EXPECT_FALSE(WriteErrorLog(""));
  constexpr int kProcesses = 4, kLines = 25;
  for (int i = 0; i < kProcesses; ++i) {
    if (fork() == 0) {
      for (int line = 0; line < kLines; ++line)
        WriteErrorLog("AutoReceive Error: UID=3, ErrorCode=1102");
      _exit(0);
    }
  }
  // wait returns -1 once no child is left, so the log is read only after all 100 lines are
  // written.
  while (wait(nullptr) > 0) {
  }
  const std::string text = directory_.Read("errorlog.txt");
  EXPECT_EQ(std::ranges::count(text, '\n'), kProcesses * kLines);
  EXPECT_THAT(
      text.substr(0, text.find('\n') + 1),
      testing::ContainsRegex(R"(^\[[0-9/]{10} [0-9:]{8}\] AutoReceive Error: UID=3, ErrorCode=1102.
$)"));
}

TEST_F(ErrorLog, IsRotatedAndKeepsTheNewestCopies) {
  for (const char* name :
       {"log_20180101000000.txt", "log_20190101000000.txt", "log_20190201000000.txt",
        "log_2019010100000x.txt", "log_20190101000000.txt.bak", "other.txt"}) {
    directory_.Write(name, "old");
  }
  int32_t now = 0;
  ASSERT_TRUE(MakeTimeStamp(now, 2020, 1, 31, 12, 0, 0));
  SetClockOffset(now);
  HFile file;
  ASSERT_TRUE(file.Open(directory_.Write("log.txt", "12345678"), kFileReadWrite));
  // The file holds 8 bytes: a limit of 9 is not reached and nothing changes, though the call
  // succeeds; a limit of 8 is.
  EXPECT_TRUE(RotateFile(file, 9, 3));
  EXPECT_EQ(directory_.Read("log.txt"), "12345678");

  EXPECT_TRUE(RotateFile(file, 8, 3));
  EXPECT_EQ(directory_.Read("log.txt"), "");
  const std::vector<std::string> names = GetNames();
  // The limit of 3 includes the live file, so two copies remain, the new one and that of February
  // 2019. Names that do not fit the pattern exactly are neither counted nor removed. The seconds
  // are left open because the clock runs on.
  ASSERT_THAT(names, testing::ElementsAre("log.txt", "log_20190101000000.txt.bak",
                                          "log_2019010100000x.txt", "log_20190201000000.txt",
                                          testing::StartsWith("log_202001311200"), "other.txt"));
  EXPECT_EQ(directory_.Read(names[4]), "12345678");
}

TEST_F(ErrorLog, IsLeftAloneWithoutAnExtension) {
  HFile file;
  EXPECT_FALSE(RotateFile(file, 1, 3));
  // The dot belongs to the directory, so the file itself has no extension and is not rotated.
  ASSERT_TRUE(file.Open(directory_.Write("a.b/log", "12345678"), kFileReadWrite));
  EXPECT_FALSE(RotateFile(file, 1, 3));
  EXPECT_EQ(directory_.Read("a.b/log"), "12345678");
}

}  // namespace
