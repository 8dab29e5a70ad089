// chronod: runs the installation's timed jobs. Without an option it is the service itself, in the
// foreground until SIGTERM.

#include <cstdio>
#include <cstring>
#include <optional>
#include <string>

#include "chronod/exception.h"
#include "chronod/installation.h"
#include "chronod/schedule_server.h"
#include "chronod/service.h"
#include "chronod/system.h"
#include "platform/environment.h"

namespace {

// A caller sees 255, as an exit status keeps just the low eight bits.
constexpr int kFailure = -1;

int PrintVersion() {
  std::printf("%s %s\n", XN_System::kServiceName, "10.8.1");
  return 0;
}

int PrintUsage() {
  std::fputs(
      "Usage: chronod [OPTIONS]\n"
      "Options:\n"
      "\t--version             prints the version number and exits.\n"
      "\t--help                prints this help and exits.\n"
      "\t--test                tests the configuration and exits.\n"
      "\t--install             installs chronod as a service.\n"
      "\t--uninstall           uninstalls chronod service.\n",
      stdout);
  return 0;
}

// Building the server from the ini file is the test itself: settings it cannot accept arrive here
// as an XN_Exception, whose text is printed whether or not the call is quiet. Quiet leaves out
// just the listing of what was read.
int TestConfiguration(bool is_quiet) {
  try {
    const XN_ScheduleServer server(XN_System::getIniPath());
    if (!is_quiet) std::fputs(server.dumpIniFiles().c_str(), stdout);
  } catch (const XN_Exception& error) {
    std::printf("error: %s\n", error.what());
  }
  return 0;
}

struct Option {
  const char* name;
  int (*run)();
};
// The lambdas capture nothing, so they convert to the plain function pointers of the table. A new
// option needs a row here and, to be shown to users, a line in the usage text.
constexpr Option kOptions[] = {
    {"--version", PrintVersion},
    {"--help", PrintUsage},
    {"--test", [] { return TestConfiguration(false); }},
    {"--pass", [] { return TestConfiguration(true); }},
    {"--install", [] { return InstallService() ? 0 : kFailure; }},
    {"--uninstall", [] { return UninstallService() ? 0 : kFailure; }},
};

// Takes the whole argument, case included: "--Help" matches no row, so it prints the usage and
// fails, unlike "--help", which succeeds.
int HandleOptions(const char* argument) {
  for (const Option& option : kOptions)
    if (std::strcmp(option.name, argument) == 0) return option.run();
  PrintUsage();
  return kFailure;
}

// One of these variables is enough; a web server sets them for the programs it runs.
bool IsCgi() {
  for (const char* name : {"SERVER_SOFTWARE", "SERVER_NAME", "GATEWAY_INTERFACE", "REQUEST_METHOD"})
    if (platform::GetEnvironment(name)) return true;
  return false;
}

}  // namespace

int main(int count, char** arguments) {
  // This stands before the options, so that a web request can neither run one, such as
  // "--uninstall", nor start the service. The header line and the empty line after it make the
  // answer readable to a browser.
  if (IsCgi()) {
    std::fputs("Content-type: text/html;\n\nThis program can't be access from CGI.", stdout);
    return kFailure;
  }
  // Further arguments are ignored.
  if (count > 1) return HandleOptions(arguments[1]);

  const std::optional<std::string> name = XN_System::getApplicationName();
  if (!name) {
    std::fputs("Failed getServiceName.\n", stderr);
    return kFailure;
  }
  return RunService(XN_Service(*name));
}
