#pragma once

// Files that must not outlive this process when SIGTERM ends it, as a web server does to a request
// whose visitor has gone. For programs with one thread.

#include <string>

namespace platform {

// From now on SIGTERM removes those files before it ends the process.
void CleanUpOnTermination();

void RemoveOnTermination(const std::string& path);
// The file has gone, or has become somebody else's.
void ForgetForTermination(const std::string& path);

}  // namespace platform
