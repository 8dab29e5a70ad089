#pragma once

// Files that keep what was found once, for as long as that holds. Each can be made anew.

#include <string>
#include <string_view>
#include <system_error>

namespace platform {

// A text that every change of the file changes, and that no other file has; empty for no file.
std::string GetRevision(const std::string& path);

// Replaces a file that only this user can read. Others find the old one or the new one, whole. It
// does not wait for the disk, so a power failure may leave a damaged file.
std::error_code WriteCacheFile(const std::string& path, std::string_view contents);

}  // namespace platform
