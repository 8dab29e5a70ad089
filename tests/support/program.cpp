/*
 * Starts a program with a given input and environment and collects its output. The input lies in a
 * memory file and the output comes through a pipe, so the constructor returns while the program
 * runs. Wait reads the pipe to its end, reaps the process and fills in the exit code and the
 * figures of use; it is to be called once.
 */
#include "support/program.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

#include "platform/environment.h"

namespace fs = std::filesystem;

namespace {

// The pointers lead into the given strings, which must stay unchanged while they are used. The
// null at the end is what posix_spawn stops at.
std::vector<char*> MakePointers(std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

}  // namespace

// The programs lie one directory above the tests.
std::string GetProgram(const std::string& name) {
  // Found once: with mounts of its own, a process below another root sees its programs elsewhere.
  static const fs::path build = fs::path(platform::ProgramDirectory()).parent_path();
  // From /out/tests the parent is /out, so "mobigate" gives /out/mobigate.
  return build / name;
}

RunningProgram::RunningProgram(const std::vector<std::string>& words,
                               const std::map<std::string, std::string>& environment,
                               const std::string& input) {
  // The input waits in a file, so that nobody has to write while the program runs.
  const int body = memfd_create("input", MFD_CLOEXEC);
  int ends[2];
  if (body < 0 || pipe2(ends, O_CLOEXEC) != 0 ||
      write(body, input.data(), input.size()) != static_cast<ssize_t>(input.size())) {
    throw std::runtime_error("no input for the program");
  }
  // The program shares this file position; without the step back it would read from the end and
  // get nothing.
  lseek(body, 0, SEEK_SET);

  std::vector<std::string> arguments = words;
  std::vector<std::string> variables = {"TZ=Asia/Tokyo", "PATH=/usr/bin:/bin"};
  for (const auto& [variable, value] : environment) variables.push_back(variable + "=" + value);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, body, 0);
  posix_spawn_file_actions_adddup2(&actions, ends[1], 1);
  // The first word must be a path, as PATH is not searched. The program gets only the variables
  // listed here, none of the test's own.
  const int failure = posix_spawn(&id_, arguments[0].c_str(), &actions, nullptr,
                                  MakePointers(arguments).data(), MakePointers(variables).data());
  posix_spawn_file_actions_destroy(&actions);
  close(body);
  // While this end stays open here, the reading in Wait would never come to an end.
  close(ends[1]);
  output_ = ends[0];
  if (failure) throw std::runtime_error("cannot start " + words[0]);
}

std::string RunningProgram::Wait() {
  std::string text;
  char block[4096];
  // Read before waiting: a program that fills the pipe would otherwise block and never exit.
  for (ssize_t size; (size = read(output_, block, sizeof block)) > 0;) text.append(block, size);
  close(output_);
  int status = 0;
  rusage usage{};
  wait4(id_, &status, 0, &usage);
  peak_kilobytes_ = usage.ru_maxrss;
  page_faults_ = usage.ru_minflt;
  for (const timeval& time : {usage.ru_utime, usage.ru_stime}) {
    processor_microseconds_ += time.tv_sec * 1'000'000 + time.tv_usec;
  }
  // As shells do it: a program killed by SIGKILL, which is 9, gives 137.
  exit_code_ = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  return text;
}
