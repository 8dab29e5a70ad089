#pragma once

// Makes the service one of the system's own, which systemd starts with the computer, or removes it
// again. Only an administrator can. What goes wrong is said on standard error.

#include <string>

// What systemd has to know: runs the program as the user with this id, and starts it again a minute
// after a failure.
std::string DescribeService(const std::string& name, const std::string& program,
                            const std::string& base_directory, unsigned user);

bool ServiceExists(const std::string& name);
bool InstallService();
bool UninstallService();
