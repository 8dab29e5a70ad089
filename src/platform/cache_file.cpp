/*
 * Tells versions of a file apart by a short text, and replaces cache files by writing a temporary
 * one beside them and renaming it.
 */
#include "platform/cache_file.h"

#include <sys/stat.h>

#include "platform/file_system.h"

namespace platform {

std::string GetRevision(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return {};
  // Inode 12 changed at 34 s and 56 ns gives "12.34.56". Unlike the modification time, the change
  // time cannot be set back through utimensat.
  return std::to_string(status.st_ino) + '.' + std::to_string(status.st_ctim.tv_sec) + '.' +
         std::to_string(status.st_ctim.tv_nsec);
}

std::error_code WriteCacheFile(const std::string& path, std::string_view contents) {
  File file;
  std::string part;
  const std::string directory = path.substr(0, path.rfind('/') + 1);
  if (const auto error = CreateTemporaryFile(
          directory, ".new-", {.access = Access::kWrite, .private_file = true}, file, part)) {
    return error;
  }
  std::error_code error;
  try {
    file.Write(contents.data(), contents.size());
    // Closing comes before the move, so a failure that only close reports still leaves the old
    // file.
    file.Close();
    error = Move(part, path);
  } catch (const std::system_error& failure) {
    error = failure.code();
  }
  if (error) RemoveFile(part);
  return error;
}

}  // namespace platform
