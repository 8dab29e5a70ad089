#include "chronod/logger.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>
#include <vector>

#include "platform/environment.h"
#include "platform/file_system.h"
#include "support/temp_directory.h"

namespace {

class Logger : public testing::Test {
 protected:
  ~Logger() override { XN_Logger::close(); }

  std::string Contents(const std::string& name = "chronod.log") const {
    std::string contents;
    platform::ReadWholeFile(directory_ + "/" + name, contents);
    return contents;
  }

  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    std::vector<platform::DirectoryEntry> entries;
    EXPECT_FALSE(platform::ListDirectory(directory_, entries));
    for (const auto& entry : entries) names.push_back(entry.name);
    return names;
  }

  const TempDirectory temporary_;
  const std::string directory_ = temporary_.Path();
};

TEST_F(Logger, WritesLinesUpToItsThreshold) {
  ASSERT_TRUE(XN_Logger::open({.path = directory_ + "/chronod.log"}));
  XN_Logger::printMessage(XN_Logger::kInformation, "a detail");
  XN_Logger::printMessage(XN_Logger::kNotice, "%s of %d", "100%", 7);
  const std::string line = Contents();
  EXPECT_EQ(line.substr(17), "  [" + std::to_string(platform::ProcessId()) + "] [N]: 100% of 7\n");
}

TEST_F(Logger, ANegativeThresholdWritesNoLog) {
  ASSERT_TRUE(XN_Logger::open({.path = directory_ + "/chronod.log", .threshold = -1}));
  XN_Logger::printMessage(XN_Logger::kCritical, "nothing");
  EXPECT_TRUE(Names().empty());
}

TEST_F(Logger, AFullFileMakesRoomAndTheNewestStay) {
  // These have the looks of the log, but not of its old generations.
  for (const char* name : {"chronod.log_notes", "chronod.log_200101_0000000"})
    ASSERT_FALSE(platform::WriteWholeFile(directory_ + "/" + name, "mine"));
  for (const char* name : {"chronod.log_200101_000000", "chronod.log_200102_000000"})
    ASSERT_FALSE(platform::WriteWholeFile(directory_ + "/" + name, "old"));
  ASSERT_TRUE(
      XN_Logger::open({.path = directory_ + "/chronod.log", .rotate_size = 1000, .generation = 2}));

  const std::string text(1000, 'x');
  XN_Logger::printMessage(XN_Logger::kNotice, "%s", text.c_str());
  XN_Logger::printMessage(XN_Logger::kNotice, "after");

  const std::vector<std::string> names = Names();
  ASSERT_EQ(names.size(), 5u);
  EXPECT_EQ(names[2], "chronod.log_200102_000000");
  EXPECT_NE(Contents(names[3]).find(text), std::string::npos);
  EXPECT_EQ(Contents().size(), Contents().find("after\n") + 6);
  EXPECT_LT(Contents().size(), 100u);
}

TEST_F(Logger, WithoutARotationSizeTheFileGoesOn) {
  ASSERT_TRUE(XN_Logger::open({.path = directory_ + "/chronod.log", .rotate_size = 0}));
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      for (int j = 0; j < 50; ++j) XN_Logger::printMessage(XN_Logger::kNotice, "line");
    });
  for (std::thread& thread : threads) thread.join();
  const std::string contents = Contents();
  EXPECT_EQ(std::ranges::count(contents, '\n'), 200);
  EXPECT_EQ(Names().size(), 1u);
}

TEST_F(Logger, CanWriteWithoutBeginningANewFile) {
  ASSERT_TRUE(XN_Logger::open({.path = directory_ + "/chronod.log", .rotate_size = 1}));
  XN_Logger::printMessage(XN_Logger::kNotice, "first");
  XN_Logger::printMessageWithoutRotation(XN_Logger::kNotice, "second");
  EXPECT_EQ(Names().size(), 1u);
  EXPECT_NE(Contents().find("second"), std::string::npos);
}

}  // namespace
