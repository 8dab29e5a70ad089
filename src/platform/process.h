#pragma once

// Other programs, and the signals that ask this one to end.

#include <csignal>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "platform/file_system.h"

namespace platform {

// Whoever reads what this program writes sees its end now, and not only when the program ends.
void CloseStandardOutput();

// Does the work in a copy of this process, which outlives it: in a session of its own, without our
// input, output and open files. False when there can be none. For programs with one thread.
bool RunApart(const std::function<void()>& work);

// Catches signals while it lives: instead of ending the process they end every wait that watches
// for them, on any thread, from then on. Make it before the first thread starts.
class SignalWatch {
 public:
  explicit SignalWatch(std::initializer_list<int> signals);  // throws std::system_error
  ~SignalWatch();
  SignalWatch(const SignalWatch&) = delete;
  SignalWatch& operator=(const SignalWatch&) = delete;

  // Waits for a signal; false when none came within the time.
  bool Wait(std::int64_t milliseconds) const;

  // Readable once a signal has come. Reading would take it from the others who wait.
  int Descriptor() const { return arrived_.Descriptor(); }

 private:
  sigset_t signals_;
  File arrived_;
};

// A program that this one has started. It leads a process group of its own, reads nothing, writes
// its standard output to us and its errors where ours go.
class Process {
 public:
  // Starts words[0] with all the words as they stand: no shell reads them. A program without "/"
  // in its name is looked for in PATH. Throws std::system_error when it does not start.
  Process(const std::vector<std::string>& words, const std::string& directory);
  // Kills the group unless the program has ended.
  ~Process();
  Process(const Process&) = delete;
  Process& operator=(const Process&) = delete;

  using Receiver = std::function<void(std::string_view)>;

  // Hands on what the program writes until it has ended and nobody holds its output any more.
  // False when that takes longer than the time (a negative one has no end) or a signal interrupts.
  bool WaitForEnd(std::int64_t milliseconds, const Receiver& receive,
                  const SignalWatch* interrupt = nullptr);

  // Ends the whole group: with SIGTERM, and with SIGKILL whoever is left after the time.
  void EndGroup(std::int64_t milliseconds, const Receiver& receive);

  // Waits for the program alone and answers its exit code, or 128 and the signal that ended it.
  int ExitCode();

 private:
  void ReadOutput(const Receiver& receive);

  int id_ = 0;
  File output_;
  File end_;  // readable once the program has ended
  bool ended_ = false;
  int exit_code_ = -1;  // known once the system has forgotten the process
};

}  // namespace platform
