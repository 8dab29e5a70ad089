/*
 * Gives a test a fresh directory under the system's temporary path, creates it at once and removes
 * it with its contents in the destructor. File names are taken relative to it.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "platform/environment.h"
#include "platform/random.h"

// A directory of its own for one test, gone with it.
class TempDirectory {
 public:
  TempDirectory()
      : path_(std::filesystem::temp_directory_path() / ("test-" + platform::RandomHex(8))) {
    std::filesystem::create_directories(path_);
  }
  ~TempDirectory() { std::filesystem::remove_all(path_); }
  // A copy would remove the directory while the other object still uses it.
  TempDirectory(const TempDirectory&) = delete;
  TempDirectory& operator=(const TempDirectory&) = delete;

  std::string operator/(std::string_view name) const { return path_ / name; }

  std::string Write(std::string_view name, std::string_view contents) const {
    const std::string path = *this / name;
    // Lets the name contain subdirectories that don't exist yet.
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    // The unnamed stream closes at the end of the statement, so the contents are written before
    // the path is returned.
    std::ofstream(path, std::ios::binary) << contents;
    return path;
  }
  std::string Read(std::string_view name) const {
    std::ifstream file(*this / name, std::ios::binary);
    // A file that can't be opened reads as empty text.
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  std::filesystem::path path_;
};
