#include "chronod/service.h"

#include <malloc.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <exception>
#include <new>
#include <optional>

#include "chronod/exception.h"
#include "chronod/ini_file.h"
#include "chronod/logger.h"
#include "chronod/schedule_server.h"
#include "chronod/system.h"
#include "platform/clock.h"
#include "platform/file_system.h"

namespace {

void OpenLog(const IniFile& configuration) {
  std::string path = configuration.getString("Logging", "file");
  path = XN_System::makeAbsolute(path.empty() ? "chronod.log" : path);
  const std::int64_t kilobytes = configuration.getNumber("Logging", "rotate");
  XN_Logger::open({.path = path,
                   .threshold = configuration.getNumber("Logging", "threshold", XN_Logger::kNotice),
                   .rotate_size = kilobytes * 1024,
                   .generation = configuration.getNumber("Logging", "generation", 1)});
  XN_Logger::printMessage(XN_Logger::kNotice, "\n\n***** LOGGING START!! *****\n");
  XN_Logger::printMessage(XN_Logger::kInformation, "base directory = [%s]",
                          XN_System::getDir().c_str());
  XN_Logger::printMessage(XN_Logger::kInformation, "logging rotate = [%lld]",
                          static_cast<long long>(kilobytes));
  XN_Logger::printMessage(XN_Logger::kInformation, "logging logfile = [%s]", path.c_str());
}

void CheckCommand(const IniFile& configuration) {
  std::string command = configuration.getString("Chronod", "command");
  if (command.empty()) throw XN_ExceptionIniError("No command key in Chronod section.");
  command = XN_System::makeAbsolute(command);
  if (platform::IsFile(command)) return;
  const std::size_t name = command.rfind('/') + 1;
  throw XN_ExceptionIniError("Don't find command in Chronod section. " + command.substr(0, name) +
                             " " + command.substr(name));
}

void RunJobs(const XN_Service& service) {
  const std::optional<IniFile> configuration = LoadIniFile(XN_System::getIniPath());
  if (!configuration)
    throw XN_ExceptionIniError("chronod.ini [" + XN_System::getIniPath() + "] not found.");
  OpenLog(*configuration);
  CheckCommand(*configuration);

  XN_ScheduleServer server(XN_System::getIniPath());
  XN_Logger::printMessage(XN_Logger::kNotice, "!!!!! [ Service Start ] !!!!!");
  service.eventLog().report(XN_EventLog::Type::kInformation, "Start Service Successfuly.");
  server.run(service);
  XN_Logger::printMessage(XN_Logger::kNotice, "!!!!! [ Service End ] !!!!!");
  service.eventLog().report(XN_EventLog::Type::kInformation, "Stop Service.");
}

}  // namespace

XN_Service::XN_Service(const std::string& event_source)
    : stop_signal_({SIGTERM, SIGINT}), event_log_(event_source) {}

std::int64_t XN_Service::now() const {
  const platform::SystemTime now = platform::Now();
  return now.seconds * 1000 + now.microseconds / 1000;
}

bool XN_Service::waitForStop(std::int64_t milliseconds) const {
  return stop_signal_.Wait(milliseconds);
}

void XN_Service::stop() const { kill(getpid(), SIGTERM); }

int RunService(const XN_Service& service) {
  // The service is at rest nearly always. The memory for a job's output goes back to the system
  // with it instead of being kept for the next one.
  mallopt(M_MMAP_THRESHOLD, 64 * 1024);
  std::string failure;
  try {
    RunJobs(service);
  } catch (const XN_Exception& error) {
    failure = std::string("tarvex application error. [reason = ") + error.what() + "]";
  } catch (const std::bad_alloc& error) {
    failure = std::string("memory allocate error. [reason= ") + error.what() + "]";
  } catch (const std::exception& error) {
    failure = std::string("application error!!. someone error throwed. ") + error.what();
  }
  if (!failure.empty()) {
    XN_Logger::printMessage(XN_Logger::kCritical, "%s", failure.c_str());
    service.eventLog().report(XN_EventLog::Type::kError, failure);
    std::fprintf(stderr, "%s\n", failure.c_str());
  }
  XN_Logger::close();
  return failure.empty() ? 0 : 1;
}
