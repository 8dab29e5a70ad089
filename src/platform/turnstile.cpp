#include "platform/turnstile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <ctime>

#include "platform/clock.h"

namespace platform {

namespace {

constexpr std::int64_t kNanosecondsPerMillisecond = 1'000'000;
constexpr long kRepeatNanoseconds = 10 * kNanosecondsPerMillisecond;

// Interrupts the system calls of this thread from a moment on, which is the only way to end a wait
// for flock. It repeats, since the first signal may come just before the call.
class Interruption {
 public:
  explicit Interruption(std::int64_t milliseconds) {
    struct sigaction action = {};
    action.sa_handler = [](int) {};
    sigaction(SIGRTMIN, &action, nullptr);

    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGRTMIN;
    event._sigev_un._tid = gettid();
    is_set_ = timer_create(CLOCK_MONOTONIC, &event, &timer_) == 0;
    const itimerspec times = {
        .it_interval = {0, kRepeatNanoseconds},
        .it_value = {milliseconds / 1000, milliseconds % 1000 * kNanosecondsPerMillisecond}};
    if (is_set_) timer_settime(timer_, 0, &times, nullptr);
  }
  ~Interruption() {
    if (is_set_) timer_delete(timer_);
  }
  Interruption(const Interruption&) = delete;
  Interruption& operator=(const Interruption&) = delete;

  bool IsSet() const { return is_set_; }

 private:
  timer_t timer_ = {};
  bool is_set_ = false;
};

}  // namespace

Turnstile::Turnstile(const std::string& path, Mode mode, std::int64_t milliseconds) {
  if (milliseconds <= 0) return;
  file_ = File(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  const int operation = mode == Mode::kAlone ? LOCK_EX : LOCK_SH;
  if (!file_.IsOpen() || flock(file_.Descriptor(), operation | LOCK_NB) == 0) return;

  const std::int64_t end = MonotonicNanoseconds() + milliseconds * kNanosecondsPerMillisecond;
  const Interruption interruption(milliseconds);
  while (interruption.IsSet() && flock(file_.Descriptor(), operation) != 0) {
    if (errno != EINTR || MonotonicNanoseconds() >= end) return;
  }
}

}  // namespace platform
