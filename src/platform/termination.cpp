#include "platform/termination.h"

#include <unistd.h>

#include <csignal>
#include <set>

namespace platform {

namespace {

// Never destroyed: the signal may come while the process exits.
std::set<std::string>& GetPaths() {
  static auto& paths = *new std::set<std::string>;
  return paths;
}

// Keeps the handler from meeting the paths half changed.
class SignalHold {
 public:
  SignalHold() {
    sigset_t termination;
    sigemptyset(&termination);
    sigaddset(&termination, SIGTERM);
    sigprocmask(SIG_BLOCK, &termination, &before_);
  }
  ~SignalHold() { sigprocmask(SIG_SETMASK, &before_, nullptr); }

 private:
  sigset_t before_;
};

void OnTermination(int signal) {
  for (const std::string& path : GetPaths()) unlink(path.c_str());
  std::signal(signal, SIG_DFL);
  std::raise(signal);
}

}  // namespace

void CleanUpOnTermination() {
  GetPaths();  // a handler must not allocate
  std::signal(SIGTERM, OnTermination);
}

void RemoveOnTermination(const std::string& path) {
  const SignalHold hold;
  GetPaths().insert(path);
}

void ForgetForTermination(const std::string& path) {
  const SignalHold hold;
  GetPaths().erase(path);
}

}  // namespace platform
