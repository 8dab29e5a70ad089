#pragma once

#include <string>

namespace platform {

// Keeps every other holder of such a lock out of a directory for as long as it lives, and waits for
// its turn. It leaves no file behind, and ends with a process that is killed.
class DirectoryLock {
 public:
  explicit DirectoryLock(const std::string& path);
  ~DirectoryLock();
  DirectoryLock(const DirectoryLock&) = delete;
  DirectoryLock& operator=(const DirectoryLock&) = delete;

  // False when the directory cannot be opened.
  bool IsHeld() const { return descriptor_ != -1; }

 private:
  int descriptor_;
};

}  // namespace platform
