#pragma once

// What surrounds this process: its variables, its id, and where it stands.

#include <cstdint>
#include <optional>
#include <string>

namespace platform {

// Nothing when the variable is not set.
std::optional<std::string> GetEnvironment(const std::string& name);
void SetEnvironment(const std::string& name, const std::string& value);
void UnsetEnvironment(const std::string& name);

int ProcessId();
// The number of the user whose rights it has.
std::uint32_t ProcessUser();

// The running program's own file, and the directory that holds it.
std::string ProgramPath();
std::string ProgramDirectory();

// Both throw std::system_error.
std::string CurrentDirectory();
void ChangeDirectory(const std::string& path);

}  // namespace platform
