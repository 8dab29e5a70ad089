/*
 * Exercises the process-wide log, whose warning, error and debug channels each have a file, a mode
 * and a switch. A message is formatted, preceded by what is known of the request, and ended by one
 * CR LF; the result tells whether it was written. The fixture sends all three channels to the same
 * file, so a test can compare the lines of different channels in their order.
 */
#include "foundation/logs/log.h"

#include <gtest/gtest.h>

#include "foundation/values/date_time.h"
#include "platform/environment.h"
#include "support/temp_directory.h"

namespace {

class Log : public testing::Test {
 protected:
  // Context and page flag outlive a test, so they are cleared here as well as afterwards.
  void SetUp() override {
    for (const uint32_t type : {kLogWarning, kLogError, kLogDebug}) LogSetFile(type, path_.c_str());
    LogSetContext(0, "", "", "");
    LogSetPageFound(false);
  }
  void TearDown() override {
    LogSetContext(0, "", "", "");
    LogEnable(kLogDebug, false);
  }

  const TempDirectory directory_;
  // Built from directory_, which therefore has to be declared before it.
  const std::string path_ = directory_ / "logs/debug.log";
};

TEST_F(Log, WritesOneLineForAMessageWithWhatIsKnownOfTheRequest) {
  EXPECT_TRUE(LogWrite(kLogWarning, "code %ld\n", 5));
  LogSetContext(0, "", "GET", "i");
  EXPECT_TRUE(LogWrite(kLogError, "no page yet\r\n"));
  int32_t time = 0;
  MakeTimeStamp(time, 2019, 11, 6, 9, 5, 7);
  LogSetContext(time, "example", "GET", "i");
  LogSetPageFound(true);
  // The argument contains a percent sign of its own and must not be formatted a second time.
  EXPECT_TRUE(LogWrite(kLogWarning, "%s", "100%s"));
  // The prefix grows with the context: first nothing, then the method, and with a time also stamp,
  // process and level. The page "i" was known for the second line too, but appears only once the
  // page is marked as found.
  EXPECT_EQ(directory_.Read("logs/debug.log"),
            "code 5\r\nmethod=GET no page yet\r\n[2019/11/06 09:05:07] " +
                std::to_string(platform::ProcessId()) +
                " Warn: domain=example method=GET page=i 100%s\r\n");
}

TEST_F(Log, DropsWhatNoChannelTakes) {
  EXPECT_FALSE(LogWrite(7, "unknown"));
  EXPECT_FALSE(LogWrite(kLogDebug, "off"));
  // The result is the former state, so switching on gives false here.
  EXPECT_FALSE(LogEnable(kLogDebug, true));
  EXPECT_TRUE(LogWrite(kLogDebug, "on"));
  EXPECT_FALSE(LogSetFile(kLogWarning, ""));
  // A regular file stands where a directory is needed, so the path cannot be created. The message
  // is lost, and the reason goes to the standard error stream.
  const std::string below_a_file = directory_.Write("file", "") + "/a.log";
  LogSetFile(kLogWarning, below_a_file.c_str());
  testing::internal::CaptureStderr();
  EXPECT_FALSE(LogWrite(kLogWarning, "lost"));
  EXPECT_NE(testing::internal::GetCapturedStderr().find("Cannot create path."), std::string::npos);
}

TEST_F(Log, TellsTheLastErrorOfTheSystem) {
  errno = ENOENT;
  EXPECT_TRUE(LogWriteErrno(kLogWarning, "open %s", "x"));
  EXPECT_EQ(
      directory_.Read("logs/debug.log"),
      "open x [ENOENT/2/2] Exception occurred, Error(2:ENOENT:2) No such file or directory\r\n");
}

TEST_F(Log, WritesToTheStandardStreams) {
  // This name selects the stream and not a file of that name.
  LogSetFile(kLogWarning, "stderr");
  testing::internal::CaptureStderr();
  EXPECT_TRUE(LogWrite(kLogWarning, "here"));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "here\r\n");
}

TEST_F(Log, WritesNothingWithoutItsFile) {
  // Mode 1 is accepted for warnings but not for debug messages, and it makes the channel drop what
  // it is given.
  EXPECT_TRUE(LogSetMode(kLogWarning, 1));
  EXPECT_FALSE(LogSetMode(kLogWarning, 2));
  EXPECT_FALSE(LogSetMode(kLogDebug, 1));
  EXPECT_FALSE(LogWrite(kLogWarning, "lost"));
  EXPECT_TRUE(LogWrite(kLogError, "kept"));
  LogChannelClose(kLogError);
  EXPECT_FALSE(LogWrite(kLogError, "lost"));
  EXPECT_EQ(directory_.Read("logs/debug.log"), "kept\r\n");
}

}  // namespace
