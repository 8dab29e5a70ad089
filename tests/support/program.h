#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// The path of one of our programs, such as "mobigate".
std::string GetProgram(const std::string& name);

// Starts a program and answers all that it wrote.
class RunningProgram {
 public:
  RunningProgram(const std::vector<std::string>& words,
                 const std::map<std::string, std::string>& environment, const std::string& input);

  int GetProcessId() const { return id_; }
  std::string Wait();
  // Known once it has ended.
  int GetExitCode() const { return exit_code_; }
  int64_t GetPeakKilobytes() const { return peak_kilobytes_; }
  int64_t GetProcessorMicroseconds() const { return processor_microseconds_; }
  int64_t GetPageFaults() const { return page_faults_; }

 private:
  int id_ = 0;
  int output_ = -1;
  int exit_code_ = -1;
  int64_t peak_kilobytes_ = 0;
  int64_t processor_microseconds_ = 0;
  int64_t page_faults_ = 0;
};
