/*
 * Locks a directory by flock on its own descriptor, which closing releases.
 */
#include "platform/directory_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

namespace platform {

DirectoryLock::DirectoryLock(const std::string& path)
    : descriptor_(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  // A signal only repeats the wait; another failure closes the descriptor, which ends the loop.
  while (IsHeld() && flock(descriptor_, LOCK_EX) != 0) {
    if (errno != EINTR) close(std::exchange(descriptor_, -1));
  }
}

DirectoryLock::~DirectoryLock() {
  if (IsHeld()) close(descriptor_);
}

}  // namespace platform
