#include <cstdio>
#include <iostream>

#include "mobile/new_installation.h"
#include "mobile/start_up.h"
#include "platform/environment.h"
#include "server/thrown.h"

// newinstall DIRECTORY: makes an installation there. The users who can log in are read from
// standard input, one a line: name, account and password, then any groups, separated by tabs.
int main(int argument_count, char** arguments) {
  if (argument_count != 2) {
    std::fputs("usage: newinstall DIRECTORY <USERS\n", stderr);
    return 2;
  }
  try {
    const PersistentClassRegisters registers;
    MakeInstallation(arguments[1], platform::ProgramDirectory() + "/installation",
                     ReadFirstUsers(std::cin));
    return 0;
  } catch (...) {
    const HThrown failure(std::current_exception());
    std::fprintf(stderr, "newinstall: %s\n", failure.message.GetText());
    return 1;
  }
}
