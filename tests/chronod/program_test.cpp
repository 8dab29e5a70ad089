// The program as its users meet it: its options, and the service in the foreground.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "platform/process.h"
#include "support/temp_directory.h"

namespace {

using testing::HasSubstr;

struct Result {
  int exit_code;
  std::string output;  // with the errors
};

class Program : public testing::Test {
 protected:
  Program() { std::filesystem::copy(platform::ProgramDirectory() + "/../chronod", directory_); }

  void Configure(const std::string& text) const {
    ASSERT_FALSE(platform::WriteWholeFile(directory_ + "/chronod.ini", text));
  }

  std::string Log(const std::string& name = "chronod.log") const {
    std::string contents;
    platform::ReadWholeFile(directory_ + "/" + name, contents);
    return contents;
  }

  Result RunProgram(const std::string& options, const std::string& variables = "") const {
    Result result;
    platform::Process process({"sh", "-c", variables + " exec ./chronod " + options + " 2>&1"},
                              directory_);
    EXPECT_TRUE(process.WaitForEnd(20'000, [&](auto text) { result.output += text; }));
    result.exit_code = process.ExitCode();
    return result;
  }

  const TempDirectory temporary_;
  const std::string directory_ = temporary_.Path();
};

TEST_F(Program, AnswersItsOptions) {
  const std::string missing = "error: inifile [" + directory_ + "/chronod.ini] not found.\n";
  struct Case {
    const char* options;
    int exit_code;
    std::string output;
  };
  for (const auto& [options, exit_code, output] : {
           Case{"--version", 0, "Tarvex_Scheduling_Service 10.8.1\n"},
           Case{"--help", 0, "Usage: chronod [OPTIONS]\n"},
           Case{"--nonsense", 255, "Usage: chronod [OPTIONS]\n"},
           Case{"--test", 0, missing},
           Case{"--pass", 0, missing},
           Case{"", 255, "Failed getServiceName.\n"},
       }) {
    const Result result = RunProgram(options);
    EXPECT_EQ(result.exit_code, exit_code) << options;
    EXPECT_TRUE(result.output.starts_with(output)) << options << ": " << result.output;
  }
  EXPECT_EQ(RunProgram("--version", "REQUEST_METHOD=GET").output,
            "Content-type: text/html;\n\nThis program can't be access from CGI.");

  Configure("[Chronod]\ntimeout = 30\n");
  EXPECT_EQ(RunProgram("--test").output,
            "\n***** chronod.ini *****\n[Chronod]\n[N] timeout = 30\n");
  EXPECT_EQ(RunProgram("--pass").output, "");
}

TEST_F(Program, EndsWithAnErrorWhenItCouldNeverRunAJob) {
  Configure("[Global]\napp_name = test\n");
  EXPECT_EQ(RunProgram("").exit_code, 1);
  EXPECT_THAT(Log(), HasSubstr("[C]: tarvex application error. [reason = No command key in "
                               "Chronod section.]"));
  Configure("[Global]\napp_name = test\n[Chronod]\ncommand = bin/missing\n");
  const Result result = RunProgram("");
  EXPECT_EQ(result.exit_code, 1);
  EXPECT_THAT(result.output,
              HasSubstr("Don't find command in Chronod section. " + directory_ + "/bin/ missing"));
}

TEST_F(Program, RunsUntilItIsToldToStop) {
  Configure(
      "[Global]\napp_name = test\n[Chronod]\ncommand = chronod\n"
      "[Logging]\nfile = service.log\n[hourly]\nminute = 5=6\n");
  platform::Process process({directory_ + "/chronod"}, "/");
  const auto log = [this] { return Log("service.log"); };
  for (int i = 0; i < 500 && log().find("in service main loop") == std::string::npos; ++i)
    platform::Sleep(20);
  const std::int64_t start = platform::MonotonicNanoseconds();
  process.EndGroup(10'000, {});
  EXPECT_LT(platform::MonotonicNanoseconds() - start, 5'000'000'000);
  EXPECT_EQ(process.ExitCode(), 0);
  EXPECT_THAT(log(), HasSubstr(directory_ + "/chronod.ini:8: syntax error"));
  EXPECT_THAT(log(), HasSubstr("!!!!! [ Service End ] !!!!!"));
}

}  // namespace
