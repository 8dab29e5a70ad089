#pragma once

#include <cstdint>
#include <string>

#include "platform/file_system.h"

namespace platform {

// A queue of processes before something that has none, such as a lock for which one can only poll.
// Only those in the turnstile try to get it; the others sleep, and are woken roughly in the order
// in which they came: nobody passes one who waits to be alone in it. It protects nothing, so
// whoever cannot get in goes on without.
class Turnstile {
 public:
  enum class Mode { kTogether, kAlone };

  // Waits at most so long to get in, and stays until this is gone. Any file will do that all agree
  // on and can write, unless the process holds locks of its own on it: closing it would drop those.
  Turnstile(const std::string& path, Mode mode, std::int64_t milliseconds);

 private:
  File file_;
};

}  // namespace platform
