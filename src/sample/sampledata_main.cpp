/*
 * Checks the command line, has MakeCompany fill the directory and prints whatever is thrown as one
 * line on stderr; the exit code is 0 when done, 1 on failure and 2 on wrong usage.
 */
#include <cstdio>
#include <string_view>

#include "sample/sample.h"
#include "server/thrown.h"

// sampledata DIRECTORY [--markup]: fills an installation that newinstall has made without users.
int main(int argument_count, char** arguments) {
  // The count includes the program's own name, so 2 means the directory alone.
  const bool with_markup = argument_count == 3 && std::string_view(arguments[2]) == "--markup";
  if (argument_count != 2 && !with_markup) {
    std::fputs("usage: sampledata DIRECTORY [--markup]\n", stderr);
    return 2;
  }
  try {
    sample::MakeCompany(arguments[1], with_markup);
    return 0;
  } catch (...) {
    const HThrown failure(std::current_exception());
    std::fprintf(stderr, "sampledata: error %d: %s\n", failure.code, failure.message.GetText());
    return 1;
  }
}
