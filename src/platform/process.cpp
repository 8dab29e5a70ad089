#include "platform/process.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/signalfd.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <system_error>

#include "platform/clock.h"

namespace platform {

namespace {

void Check(int error, const std::string& operation) {
  if (error != 0) throw std::system_error(error, std::generic_category(), operation);
}

sigset_t SetOf(std::initializer_list<int> signals) {
  sigset_t set;
  sigemptyset(&set);
  for (const int signal : signals) sigaddset(&set, signal);
  return set;
}

// A moment on the clock that nobody can set; a negative time from now never comes.
class Deadline {
 public:
  explicit Deadline(std::int64_t milliseconds)
      : endless_(milliseconds < 0), moment_(Milliseconds() + milliseconds) {}

  // What poll may wait at once.
  int Left() const {
    constexpr std::int64_t kDay = 24 * 60 * 60 * 1000;
    if (endless_) return -1;
    return static_cast<int>(std::clamp<std::int64_t>(moment_ - Milliseconds(), 0, kDay));
  }

 private:
  static std::int64_t Milliseconds() { return MonotonicNanoseconds() / 1'000'000; }

  bool endless_;
  std::int64_t moment_;
};

// What posix_spawn wants to know, freed again on every way out.
struct SpawnOrders {
  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;

  SpawnOrders() {
    Check(posix_spawn_file_actions_init(&files), "posix_spawn");
    if (const int error = posix_spawnattr_init(&attributes)) {
      posix_spawn_file_actions_destroy(&files);
      Check(error, "posix_spawn");
    }
  }
  ~SpawnOrders() {
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
  }
};

}  // namespace

void CloseStandardOutput() {
  std::fflush(stdout);
  const File nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
  if (nowhere.IsOpen()) dup2(nowhere.Descriptor(), STDOUT_FILENO);
}

bool RunApart(const std::function<void()>& work) {
  const pid_t copy = fork();
  if (copy != 0) return copy > 0;
  setsid();
  std::signal(SIGTERM, SIG_DFL);
  const int nowhere = open("/dev/null", O_RDWR);
  for (const int standard : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) dup2(nowhere, standard);
  close_range(STDERR_FILENO + 1, ~0U, 0);
  try {
    work();
  } catch (...) {
    _exit(1);
  }
  _exit(0);
}

SignalWatch::SignalWatch(std::initializer_list<int> signals)
    : signals_(SetOf(signals)), arrived_(signalfd(-1, &signals_, SFD_CLOEXEC)) {
  if (!arrived_.IsOpen()) Check(errno, "signalfd");
  Check(pthread_sigmask(SIG_BLOCK, &signals_, nullptr), "pthread_sigmask");
}

SignalWatch::~SignalWatch() {
  constexpr timespec kNow = {};
  while (sigtimedwait(&signals_, nullptr, &kNow) > 0) {
  }
  pthread_sigmask(SIG_UNBLOCK, &signals_, nullptr);
}

bool SignalWatch::Wait(std::int64_t milliseconds) const {
  const Deadline deadline(milliseconds);
  for (;;) {
    pollfd arrived = {Descriptor(), POLLIN, 0};
    const int left = deadline.Left();
    if (poll(&arrived, 1, left) > 0) return true;
    if (left == 0) return false;
  }
}

Process::Process(const std::vector<std::string>& words, const std::string& directory) {
  int pipe[2];
  if (pipe2(pipe, O_CLOEXEC) != 0) Check(errno, "pipe");
  output_ = File(pipe[0]);
  const File writer(pipe[1]);

  SpawnOrders orders;
  const sigset_t none = SetOf({});
  const sigset_t usual = SetOf({SIGPIPE});  // a service manager may have had us ignore it
  Check(posix_spawn_file_actions_addopen(&orders.files, STDIN_FILENO, "/dev/null", O_RDONLY, 0),
        "posix_spawn");
  Check(posix_spawn_file_actions_adddup2(&orders.files, writer.Descriptor(), STDOUT_FILENO),
        "posix_spawn");
  Check(posix_spawn_file_actions_addchdir_np(&orders.files, directory.c_str()), "posix_spawn");
  Check(posix_spawnattr_setpgroup(&orders.attributes, 0), "posix_spawn");
  Check(posix_spawnattr_setsigmask(&orders.attributes, &none), "posix_spawn");
  Check(posix_spawnattr_setsigdefault(&orders.attributes, &usual), "posix_spawn");
  Check(
      posix_spawnattr_setflags(&orders.attributes, POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK |
                                                       POSIX_SPAWN_SETSIGDEF),
      "posix_spawn");

  std::vector<char*> arguments;
  for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));
  arguments.push_back(nullptr);
  Check(posix_spawnp(&id_, arguments[0], &orders.files, &orders.attributes, arguments.data(),
                     environ),
        words[0]);

  end_ = File(static_cast<int>(syscall(SYS_pidfd_open, id_, 0)));
  if (end_.IsOpen()) return;
  const int error = errno;
  kill(-id_, SIGKILL);
  ExitCode();
  Check(error, "pidfd_open");
}

Process::~Process() {
  if (id_ == 0) return;
  if (!ended_) kill(-id_, SIGKILL);
  ExitCode();
}

bool Process::WaitForEnd(std::int64_t milliseconds, const Receiver& receive,
                         const SignalWatch* interrupt) {
  const Deadline deadline(milliseconds);
  while (!ended_ || output_.IsOpen()) {
    // poll passes over an entry without a descriptor.
    pollfd events[] = {{output_.Descriptor(), POLLIN, 0},
                       {ended_ ? -1 : end_.Descriptor(), POLLIN, 0},
                       {interrupt ? interrupt->Descriptor() : -1, POLLIN, 0}};
    const int left = deadline.Left();
    const int ready = poll(events, std::size(events), left);
    if (ready > 0) {
      if (events[0].revents != 0) ReadOutput(receive);
      if (events[1].revents != 0) ended_ = true;
      if (events[2].revents != 0) return false;
    }
    // A program that never stops writing runs out of time as well.
    if (left == 0) return ended_ && !output_.IsOpen();
  }
  return true;
}

void Process::EndGroup(std::int64_t milliseconds, const Receiver& receive) {
  const int group = id_;
  const Deadline deadline(milliseconds);
  kill(-group, SIGTERM);
  if (WaitForEnd(milliseconds, receive)) {
    // Others of the group may outlive the program. While one does, its number belongs to nobody
    // else, so it is safe to forget the program and see who is left.
    ExitCode();
    while (kill(-group, 0) == 0 && deadline.Left() > 0) Sleep(20);
    if (kill(-group, 0) != 0) return;
  }
  kill(-group, SIGKILL);
  ExitCode();
}

int Process::ExitCode() {
  if (id_ == 0) return exit_code_;
  int status = 0;
  while (waitpid(id_, &status, 0) < 0 && errno == EINTR) {
  }
  id_ = 0;
  ended_ = true;
  exit_code_ = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
  return exit_code_;
}

void Process::ReadOutput(const Receiver& receive) {
  char buffer[16384];
  const ssize_t size = read(output_.Descriptor(), buffer, sizeof buffer);
  if (size > 0) {
    receive({buffer, static_cast<std::size_t>(size)});
  } else if (size == 0 || errno != EINTR) {
    output_ = File();
  }
}

}  // namespace platform
