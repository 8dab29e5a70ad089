#include "platform/turnstile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <ctime>

#include "platform/clock.h"

namespace platform {

namespace {

constexpr std::int64_t kMillisecond = 1'000'000;  // in nanoseconds
constexpr std::int64_t kSecond = 1000 * kMillisecond;

// Two bytes of the file that are locked. Whoever comes takes the door until he is in the room: so a
// writer who waits for the room keeps all later ones behind him, and not only those who come while
// he is in it.
constexpr off_t kDoor = 0;
constexpr off_t kRoom = 1;

// Interrupts the system calls of this thread from a moment on, which is the only way to end a wait
// for a lock. It repeats, since the first signal may come just before the call.
class Interruption {
 public:
  explicit Interruption(std::int64_t moment) {
    struct sigaction action = {};
    action.sa_handler = [](int) {};
    sigaction(SIGRTMIN, &action, nullptr);
    // Whoever started the process may have left it all signals blocked.
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGRTMIN);
    pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);

    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGRTMIN;
    event._sigev_un._tid = gettid();
    is_set_ = timer_create(CLOCK_MONOTONIC, &event, &timer_) == 0;
    const itimerspec times = {.it_interval = {0, 10 * kMillisecond},
                              .it_value = {moment / kSecond, moment % kSecond}};
    if (is_set_) timer_settime(timer_, TIMER_ABSTIME, &times, nullptr);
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

// Sets a lock of that type, or none, for this opening of the file. False when the time is over or
// the file cannot be locked.
bool SetLock(const File& file, off_t byte, short type, std::int64_t end) {
  struct flock region = {};
  region.l_type = type;
  region.l_start = byte;
  region.l_len = 1;
  if (fcntl(file.Descriptor(), F_OFD_SETLK, &region) == 0) return true;

  const Interruption interruption(end);
  while (interruption.IsSet() && MonotonicNanoseconds() < end) {
    if (fcntl(file.Descriptor(), F_OFD_SETLKW, &region) == 0) return true;
    if (errno != EINTR) break;
  }
  return false;
}

}  // namespace

Turnstile::Turnstile(const std::string& path, Mode mode, std::int64_t milliseconds) {
  if (milliseconds <= 0) return;
  file_ = File(open(path.c_str(), O_RDWR | O_CLOEXEC));
  if (!file_.IsOpen()) return;
  const std::int64_t end = MonotonicNanoseconds() + milliseconds * kMillisecond;
  if (!SetLock(file_, kDoor, F_WRLCK, end)) return;
  SetLock(file_, kRoom, mode == Mode::kAlone ? F_WRLCK : F_RDLCK, end);
  SetLock(file_, kDoor, F_UNLCK, end);
}

}  // namespace platform
