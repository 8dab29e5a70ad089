#pragma once

#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

// What comes when SQLite wants to change the disk once more than it may.
enum class DiskFault {
  kKilled,  // this process dies at once
  kFull,    // nothing can be written any more
  kNoRoom,  // what lies there can be overwritten, and no file can grow
};

// The disk as SQLite sees it in this process.
class FailingDisk {
 public:
  // Lets SQLite change the disk so many times before the fault.
  static void Allow(int changes, DiskFault fault) {
    changes_left_ = changes;
    fault_ = fault;
    sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
    const auto watch = [files](const char* name, auto* call) {
      files->xSetSystemCall(files, name, reinterpret_cast<sqlite3_syscall_ptr>(call));
    };
    watch(
        "pwrite", +[](int file, const void* bytes, size_t size, off_t offset) -> ssize_t {
          if (!CountChange() || (fault_ == DiskFault::kNoRoom && IsWithin(file, offset + size)))
            return pwrite(file, bytes, size, offset);
          errno = ENOSPC;
          return -1;
        });
    watch(
        "ftruncate", +[](int file, off_t length) {
          CountChange();
          return ftruncate(file, length);
        });
    watch(
        "unlink", +[](const char* path) {
          CountChange();
          return unlink(path);
        });
  }

  static bool HasFailed() { return changes_left_ < 0; }

 private:
  static bool IsWithin(int file, off_t end) {
    struct stat status = {};
    return fstat(file, &status) == 0 && end <= status.st_size;
  }
  // Whether the disk is full now.
  static bool CountChange() {
    if (changes_left_-- > 0) return false;
    if (fault_ == DiskFault::kKilled) raise(SIGKILL);
    return true;
  }

  static inline int changes_left_ = 0;
  static inline DiskFault fault_ = DiskFault::kKilled;
};
