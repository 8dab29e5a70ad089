#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

// An empty folder in memory, where waiting for the disk costs nothing. It goes with this object.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    char name[] = "/dev/shm/stores-XXXXXX";
    path_ = mkdtemp(name);
  }
  ~TemporaryFolder() { std::filesystem::remove_all(path_); }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  std::string operator/(const std::string& name) const { return path_ + "/" + name; }
  // How many files are in it.
  int Count() const {
    return static_cast<int>(std::distance(std::filesystem::directory_iterator(path_), {}));
  }

 private:
  std::string path_;
};
