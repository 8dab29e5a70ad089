/*
 * Registers the service with systemd and removes it again, by writing or deleting a unit file and
 * calling systemctl. Both ways first check for root and find the service's name, from which
 * UnitName and UnitPath derive the file, so installing and uninstalling meet at the same path.
 * Nothing is remembered between calls: whether the service exists is judged by that file alone.
 * Each failing step prints its reason through Fail and answers false, and the public functions
 * then add a general line.
 */
#include "chronod/installation.h"

#include <unistd.h>

#include <cstdio>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <system_error>

#include "chronod/ini_file.h"
#include "chronod/system.h"
#include "platform/environment.h"
#include "platform/file_system.h"
#include "platform/process.h"

namespace {

constexpr std::string_view kLetters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

std::string EscapeByte(char byte) {
  char text[8];
  // Without the cast a byte above 0x7f could be negative and print as "\xffffffe9" instead of
  // "\xe9", cut to fit the buffer.
  std::snprintf(text, sizeof text, "\\x%02x", static_cast<unsigned char>(byte));
  return text;
}

// A name of any characters as systemd spells it in file names.
std::string UnitName(const std::string& name) {
  std::string unit;
  for (const char c : name) {
    const bool is_plain =
        kLetters.find(c) != std::string_view::npos || c == '_' || c == '.' || c == ':';
    unit += is_plain ? std::string(1, c) : EscapeByte(c);
  }
  return unit + ".service";
}

std::string UnitPath(const std::string& unit) { return "/etc/systemd/system/" + unit; }

// One word of a setting, whatever it holds.
std::string Quote(const std::string& word) {
  std::string quoted = "\"";
  for (const char c : word) {
    const bool is_special = c == '"' || c == '\\' || static_cast<unsigned char>(c) < ' ';
    quoted += is_special ? EscapeByte(c) : c == '%' ? "%%" : std::string(1, c);
  }
  return quoted + "\"";
}

// The false lets callers report and give up in one expression, also behind "||".
bool Fail(const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  return false;
}

// True just for exit code 0. That systemctl could not be started at all is reported here and
// counts as a failure too.
bool RunSystemctl(std::initializer_list<std::string> arguments) {
  std::vector<std::string> words = {"systemctl"};
  words.insert(words.end(), arguments);
  try {
    platform::Process process(words, "/");
    process.WaitForEnd(
        -1, [](std::string_view text) { std::fwrite(text.data(), 1, text.size(), stdout); });
    return process.ExitCode() == 0;
  } catch (const std::system_error& error) {
    return Fail(error.what());
  }
}

// The service's name if this user may change the services of this computer.
std::optional<std::string> CheckedServiceName() {
  if (geteuid() != 0) {
    Fail("This program is runnable with administrator.");
    return std::nullopt;
  }
  std::optional<std::string> name = XN_System::getServiceName();
  if (!name) Fail("Failed getServiceName.");
  return name;
}

bool HasServiceManager() {
  // This directory exists only while systemd runs as the system's init; having systemctl on the
  // disk would not be enough.
  return platform::IsDirectory("/run/systemd/system") ||
         Fail("Could not open the Service Control Manager. This system doesn't run systemd.");
}

bool WriteService(const std::string& name) {
  const std::string unit = UnitName(name);
  if (!HasServiceManager()) return false;
  if (ServiceExists(name)) return Fail("The service already exists.");

  const std::string base_directory =
      XN_System::getBaseDirectory(LoadIniFile(XN_System::getIniPath()).value_or(IniFile()));
  // The directory itself belongs to root. Whoever owns the data is the one who may change it.
  const auto data = platform::GetStatus(base_directory + "/xn5/data");
  if (!data || !data->is_directory)
    return Fail("Could not create service. [Chronod] basedir must be the path of an installation.");

  const std::error_code error = platform::WriteWholeFile(
      UnitPath(unit), DescribeService(name, platform::ProgramPath(), base_directory, data->owner));
  if (error) return Fail("Could not create service. " + error.message());
  // The reload comes first, so that systemd knows the new file when it is to enable it. This makes
  // the service start with the computer but does not start it now.
  if (RunSystemctl({"daemon-reload"}) && RunSystemctl({"enable", unit})) return true;
  // If the file stayed, the next attempt would stop at "The service already exists."
  platform::RemoveFile(UnitPath(unit));
  return Fail("Could not create service.");
}

bool RemoveService(const std::string& name) {
  const std::string unit = UnitName(name);
  if (!HasServiceManager()) return false;
  if (!ServiceExists(name)) return Fail("The service doesn't exist.");
  // "is-active" answers through its exit code, 0 for a running unit. A service must be stopped
  // before it can be removed.
  if (RunSystemctl({"--quiet", "is-active", unit}))
    return Fail("Service Running. Don't uninstall service.");
  // Disabling comes before the deletion, as systemctl reads the [Install] section of the file to
  // undo the links.
  if (!RunSystemctl({"disable", unit})) return Fail("Could not delete service.");
  if (const std::error_code error = platform::RemoveFile(UnitPath(unit)))
    return Fail("Could not delete service. " + error.message());
  // Makes systemd forget the unit whose file is gone.
  return RunSystemctl({"daemon-reload"});
}

}  // namespace

// The program gets no option, so it runs as the service itself. The whole assignment of the
// environment variable is quoted, name included, which keeps a base directory with spaces in one
// piece. "on-failure" leaves a service that ended with exit code 0 stopped.
std::string DescribeService(const std::string& name, const std::string& program,
                            const std::string& base_directory, unsigned user) {
  // On a stop the service ends its jobs itself; "mixed" leaves that to it.
  return "[Unit]\n"
         "Description=" +
         UnitName(name) +
         "\n"
         "After=network.target\n"
         "\n"
         "[Service]\n"
         "ExecStart=" +
         Quote(program) +
         "\n"
         "User=" +
         std::to_string(user) +
         "\n"
         "Environment=" +
         Quote("X_TARVEX_PLEXON_USER_DIR=" + base_directory) +
         "\n"
         "KillMode=mixed\n"
         "Restart=on-failure\n"
         "RestartSec=60\n"
         "\n"
         "[Install]\n"
         "WantedBy=multi-user.target\n";
}

bool ServiceExists(const std::string& name) { return platform::IsFile(UnitPath(UnitName(name))); }

bool InstallService() {
  const std::optional<std::string> name = CheckedServiceName();
  if (!name) return false;
  if (!WriteService(*name)) return Fail("Failed installation of service.");
  std::printf("[Service = %s] successfully installed.\n", name->c_str());
  return true;
}

bool UninstallService() {
  const std::optional<std::string> name = CheckedServiceName();
  if (!name) return false;
  if (!RemoveService(*name)) return Fail("Failed uninstallation of service.");
  std::printf("[Service = %s] successfully uninstalled.\n", name->c_str());
  return true;
}
