#pragma once

// What is typed or piped into this program. It is read by its descriptor: a program that runs under
// another account than the one that has opened it could not open "/dev/stdin".

#include <string>
#include <string_view>

#include "platform/file_system.h"

namespace platform {

// One line without its end; empty when nothing is left. A terminal doesn't show what is typed.
std::string ReadHiddenLine();
// All that is left.
std::string ReadStandardInput();

// A file of these bytes that lies in memory only and has no name. Throws std::system_error.
File MakeMemoryFile(std::string_view bytes);

}  // namespace platform
