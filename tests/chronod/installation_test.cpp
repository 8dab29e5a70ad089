#include "chronod/installation.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/file_system.h"
#include "platform/process.h"
#include "support/temp_directory.h"

namespace {

TEST(Installation, DescribesTheServiceInWordsThatTheServiceManagerReads) {
  const TempDirectory directory;
  const std::string program = directory / "100% of $HOME";
  const std::string unit = directory / "test.service";
  std::filesystem::copy("/bin/true", program);
  ASSERT_FALSE(platform::WriteWholeFile(
      unit, DescribeService("Service_会社 [1]", program, "/srv/\"a\" \\ 50%", 1000)));

  platform::Process process({"sh", "-c", "exec systemd-analyze verify \"$0\" 2>&1", unit}, "/");
  std::string complaints;
  EXPECT_TRUE(process.WaitForEnd(60'000, [&](std::string_view text) { complaints += text; }));
  EXPECT_EQ(process.ExitCode(), 0);
  EXPECT_EQ(complaints, "");
}

}  // namespace
