#include "commands/command.h"

void RegisterApplicationCommands() {
  // By the names under which pages ask "Command" for them.
}
