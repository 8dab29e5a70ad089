#include <iostream>

#include "mobile/converted_installation.h"
#include "server/thrown.h"

// convertinstall OLD NEW: makes of the installation OLD, which holds data of older releases, the
// installation NEW in the present form. OLD is never written. The exit code is 0 when all is
// converted, and 1 when NEW has broken parts, which the output names, or could not be made.
int main(int argument_count, char** arguments) {
  if (argument_count != 3) {
    std::cerr << "usage: convertinstall OLD NEW\n";
    return 2;
  }
  try {
    const ConversionOutcome outcome = ConvertInstallation(arguments[1], arguments[2], std::cout);
    return outcome == ConversionOutcome::kComplete ? 0 : 1;
  } catch (...) {
    const HThrown failure(std::current_exception());
    const HString cause =
        failure.message.IsEmpty() ? HString::Formatted("error %ld", failure.code) : failure.message;
    std::cerr << "convertinstall: " << cause.View() << "; nothing was made\n";
    return 1;
  }
}
