#include <cstdio>
#include <iostream>

#include "mobile/new_installation.h"
#include "mobile/start_up.h"
#include "platform/environment.h"
#include "server/thrown.h"

// newinstall DIRECTORY [ADDRESS]: makes an installation there, which people reach at that address,
// such as "https://phone.example.co.jp/". The users who can log in are read from
// standard input, one a line: name, account and password, then any groups, separated by tabs.
int main(int argument_count, char** arguments) {
  if (argument_count != 2 && argument_count != 3) {
    std::fputs("usage: newinstall DIRECTORY [ADDRESS] <USERS\n", stderr);
    return 2;
  }
  try {
    const PersistentClassRegisters registers;
    MakeInstallation(arguments[1], platform::ProgramDirectory() + "/installation",
                     ReadFirstUsers(std::cin), argument_count == 3 ? arguments[2] : "");
    return 0;
  } catch (...) {
    const HThrown failure(std::current_exception());
    std::fprintf(stderr, "newinstall: %s\n", failure.message.GetText());
    return 1;
  }
}
