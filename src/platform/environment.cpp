/*
 * Gives access to the environment variables, ids, program path and working directory of the
 * process, as C++ strings and numbers. Failures that are checked become std::system_error with the
 * errno of the call.
 */
#include "platform/environment.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <system_error>
#include <vector>

namespace platform {

std::optional<std::string> GetEnvironment(const std::string& name) {
  const char* value = std::getenv(name.c_str());
  if (value == nullptr) return std::nullopt;
  // The text is copied, so a later SetEnvironment does not change the result.
  return value;
}

void SetEnvironment(const std::string& name, const std::string& value) {
  if (setenv(name.c_str(), value.c_str(), 1) != 0)
    throw std::system_error(errno, std::generic_category(), "setenv");
}

void UnsetEnvironment(const std::string& name) { unsetenv(name.c_str()); }

int ProcessId() { return getpid(); }

// The effective user, which differs from the one who started a set-user-ID program.
std::uint32_t ProcessUser() { return geteuid(); }

std::string ProgramPath() {
  std::vector<char> path(4096);
  const ssize_t length = readlink("/proc/self/exe", path.data(), path.size());
  if (length < 0) throw std::system_error(errno, std::generic_category(), "/proc/self/exe");
  // readlink writes no terminating zero, so the length must be passed on.
  return {path.data(), static_cast<std::size_t>(length)};
}

std::string ProgramDirectory() {
  const std::string path = ProgramPath();
  const std::size_t separator = path.rfind('/');
  // "/opt/app/run" gives "/opt/app"; "/run" gives "/" and not an empty text.
  return separator == 0 ? "/" : path.substr(0, separator);
}

std::string CurrentDirectory() {
  std::vector<char> path(4096);
  if (getcwd(path.data(), path.size()) == nullptr)
    throw std::system_error(errno, std::generic_category(), "getcwd");
  return path.data();
}

void ChangeDirectory(const std::string& path) {
  if (chdir(path.c_str()) != 0) throw std::system_error(errno, std::generic_category(), path);
}

}  // namespace platform
