/*
 * Starts ordinary system programs as child processes and checks that their words, output and exit
 * code come back through platform::Process. RunProgram takes a program from start to end and
 * gathers everything in a Result. The tests of time limits and signals hold the Process
 * themselves, because their programs outlive the wait.
 */
#include "platform/process.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <system_error>
#include <thread>

#include "platform/clock.h"

namespace {

using platform::Process;

struct Result {
  bool ended = false;
  int exit_code = -1;
  std::string output;
};

Result RunProgram(const std::vector<std::string>& words, const std::string& directory = "/") {
  Result result;
  Process process(words, directory);
  result.ended = process.WaitForEnd(20'000, [&](auto text) { result.output += text; });
  result.exit_code = process.ExitCode();
  return result;
}

std::int64_t Milliseconds() { return platform::MonotonicNanoseconds() / 1'000'000; }

TEST(Process, WordsReachTheProgramAsTheyStand) {
  // printf uses its format again for each further word, so each comes back in brackets of its own.
  // A word split on the way would add brackets, and the empty one must still appear as [].
  std::vector<std::string> words = {"printf", "[%s]"};
  std::string expected;
  for (const char* word : {"two words", "\"quoted\"", "it's", "100%d", "$HOME *", "", "back\\slash",
                           "line\nbreak", "; exit 3", "日報"}) {
    words.push_back(word);
    expected += "[" + std::string(word) + "]";
  }
  const Result result = RunProgram(words);
  EXPECT_EQ(result.output, expected);
  EXPECT_EQ(result.exit_code, 0);
}

TEST(Process, TellsHowTheProgramEnded) {
  EXPECT_EQ(RunProgram({"sh", "-c", "exit 3"}).exit_code, 3);
  EXPECT_EQ(RunProgram({"sh", "-c", "kill -KILL $$"}).exit_code, 128 + SIGKILL);
  EXPECT_THROW(RunProgram({"/missing/program"}), std::system_error);
  EXPECT_THROW(RunProgram({"true"}, "/missing"), std::system_error);
}

TEST(Process, TakesMoreOutputThanAPipeHolds) {
  // "/usr\n" gives the 5 bytes, and the million after it exceed what a Linux pipe holds by
  // default, so the program ends only if somebody keeps reading. It closes its output before it
  // exits, yet the 7 must still arrive.
  const Result result =
      RunProgram({"sh", "-c", "pwd; head -c 1000000 /dev/zero; exec >&-; exit 7"}, "/usr");
  EXPECT_TRUE(result.ended);
  EXPECT_EQ(result.output.size(), 5 + 1'000'000u);
  EXPECT_EQ(result.output.substr(0, 5), "/usr\n");
  EXPECT_EQ(result.exit_code, 7);
}

TEST(Process, TheTimeRunsOutForEveryMemberOfTheGroup) {
  struct Case {
    const char* script;  // says the ids of those who must end
    int patience;        // of the group's end
  };
  for (const auto& [script, patience] : {
           Case{"echo $$; exec sleep 100", 5000},
           Case{"sleep 100 & echo $!; exit 0", 5000},        // only its output is left behind
           Case{"echo $$; exec >&-; exec sleep 100", 5000},  // silent, but running
           Case{"trap '' TERM; echo $$; while :; do sleep 1; done", 300},
       }) {
    std::string output;
    const auto receive = [&](std::string_view text) { output += text; };
    Process process({"sh", "-c", script}, "/");
    const std::int64_t start = Milliseconds();
    EXPECT_FALSE(process.WaitForEnd(300, receive)) << script;
    process.EndGroup(patience, receive);
    EXPECT_LT(Milliseconds() - start, 10'000) << script;

    const pid_t member = std::stoi(output);
    // Signal 0 only asks whether the process exists. A killed one stays until it is reaped, hence
    // up to 500 * 20 ms = 10 seconds of asking.
    for (int i = 0; i < 500 && kill(member, 0) == 0; ++i) platform::Sleep(20);
    EXPECT_NE(kill(member, 0), 0) << script;
  }
}

TEST(Process, ASignalEndsEveryWait) {
  // One watch serves three waits, so a single SIGTERM must wake them all, whichever notices it
  // first.
  const platform::SignalWatch signals({SIGTERM});
  const std::int64_t start = Milliseconds();
  const auto wait = [&] {
    Process process({"sleep", "100"}, "/");
    EXPECT_FALSE(process.WaitForEnd(-1, {}, &signals));
  };
  std::thread first(wait), second(wait);
  EXPECT_FALSE(signals.Wait(200));
  kill(getpid(), SIGTERM);
  EXPECT_TRUE(signals.Wait(20'000));
  first.join();
  second.join();
  EXPECT_LT(Milliseconds() - start, 10'000);
}

}  // namespace
