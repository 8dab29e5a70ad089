#include "chronod/schedule_server.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <system_error>
#include <utility>

#include "chronod/exception.h"
#include "chronod/logger.h"
#include "chronod/system.h"
#include "platform/file_system.h"

namespace {

void LogScriptResult(const XN_ScheduleEvent& event, const std::string& path, bool has_succeeded,
                     std::string output) {
  std::erase(output, '\0');  // would end the line
  XN_Logger::printMessage(
      XN_Logger::kNotice, "[%s] script executed: status=%d path=\"%s\" arguments=\"%s\"",
      event.name.c_str(), has_succeeded ? 0 : -1, path.c_str(), event.arguments.c_str());
  XN_Logger::printMessage(XN_Logger::kNotice, "[%s] script output: %s%s", event.name.c_str(),
                          output.empty() ? "" : "\noutput:\n", output.c_str());
}

}  // namespace

XN_ScheduleServer::XN_ScheduleServer(std::string ini_path) : ini_path_(std::move(ini_path)) {
  ini_status_ = platform::GetStatus(ini_path_).value_or(platform::FileStatus());
  std::optional<IniFile> configuration = LoadIniFile(ini_path_);
  if (!configuration) throw XN_ExceptionIniError("inifile [" + ini_path_ + "] not found.");
  configuration_ = std::move(*configuration);

  command_ = XN_System::makeAbsolute(configuration_.getString("Chronod", "command"));
  timeout_ = configuration_.getNumber("Chronod", "timeout");
  XN_Logger::printMessage(XN_Logger::kInformation, "command = [%s]", command_.c_str());
  XN_Logger::printMessage(XN_Logger::kInformation, "db_logging = [%d]",
                          configuration_.getBool("Logging", "db_logging"));
  XN_Logger::printMessage(XN_Logger::kInformation, "timeout = [%d]", timeout_);
}

std::string XN_ScheduleServer::dumpIniFiles() const {
  return "\n***** chronod.ini *****\n" + configuration_.dump();
}

void XN_ScheduleServer::run(const XN_Service& service) {
  XN_Logger::printMessage(XN_Logger::kNotice, "[ Create staticservice manager ]");
  managers_.push_back(std::make_unique<XN_StaticScheduleManager>());
  XN_Logger::printMessage(XN_Logger::kNotice, "[ Create dynamicservice manager ]");
  managers_.push_back(std::make_unique<XN_DynamicScheduleManager>());
  XN_Logger::printMessage(XN_Logger::kNotice, "!!!!! [ in service main loop ] !!!!!");
  try {
    for (const auto& manager : managers_) manager->configure(configuration_);
    loadEvents();
    syncNextTick(service);
    while (waitNextMinute(service)) {
      XN_Logger::printMessage(XN_Logger::kInformation, "+-+-+ SYNC [E] +-+-+");
      for (const XN_ScheduleEvent& event : collectEvents()) startEvent(service, event);
      reloadIfModified();
      loadEvents();
      next_tick_ += 60;
    }
  } catch (...) {
    service.stop();  // the jobs have to end as well
    throw;
  }
  running_events_.clear();  // waits for them
  XN_Logger::printMessage(XN_Logger::kNotice, "scheduling service successfully exit.");
}

// False when the service shall stop.
bool XN_ScheduleServer::waitNextMinute(const XN_Service& service) {
  constexpr std::int64_t kSecond = 1000, kMinute = 60 * kSecond, kHour = 60 * kMinute;
  // Who comes late to the wait has missed the minute; who wakes up late only when it is over.
  std::int64_t too_late = kSecond;
  XN_Logger::printMessage(XN_Logger::kInformation, "+-+-+ SYNC [S] +-+-+");
  for (;;) {
    const std::int64_t left = next_tick_ * kSecond - service.now();
    // A clock that was set back is waited out, or else jobs would run twice; but not for ever.
    if (left <= -too_late || left > kHour + kMinute) {
      syncNextTick(service);
      XN_Logger::printMessage(XN_Logger::kInformation, "retry sync [%lld] ...",
                              static_cast<long long>(next_tick_ - service.now() / kSecond));
      continue;
    }
    if (left <= 0) return true;
    if (service.waitForStop(std::min(left, kMinute))) return false;
    too_late = kMinute;
  }
}

void XN_ScheduleServer::syncNextTick(const XN_Service& service) {
  next_tick_ = (service.now() / 60'000 + 1) * 60;
}

std::vector<XN_ScheduleEvent> XN_ScheduleServer::collectEvents() const {
  const XN_DateTime minute(next_tick_);
  std::vector<XN_ScheduleEvent> events;
  for (const auto& manager : managers_) manager->getEvents(minute, events);
  XN_Logger::printMessage(XN_Logger::kInformation, "get events (%zu).", events.size());
  return events;
}

void XN_ScheduleServer::startEvent(const XN_Service& service, const XN_ScheduleEvent& event) {
  for (const std::string& word : event.words)
    XN_Logger::printMessage(XN_Logger::kInformation, "[%s] script arg: %s", event.name.c_str(),
                            word.c_str());
  XN_Logger::printMessage(XN_Logger::kInformation, "[%s] script file: %s", event.name.c_str(),
                          event.file.c_str());
  if (!newJob(service, event)) return;
  for (const auto& manager : managers_) manager->eventStarted(event);
}

// False when nothing was started: the event's last job still runs, or the command cannot.
bool XN_ScheduleServer::newJob(const XN_Service& service, const XN_ScheduleEvent& event) {
  std::erase_if(running_events_, [](const auto& running) {
    return running.second.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  });
  if (running_events_.contains(event.key())) return false;

  std::vector<std::string> words = {command_};
  words.insert(words.end(), event.words.begin(), event.words.end());
  const std::string path = XN_System::getBaseDirectory(configuration_) + "/" + event.file;
  try {
    auto process = std::make_unique<platform::Process>(words, XN_System::getDir());
    auto job = [this, &service, event, path, process = std::move(process)] {
      std::string output;
      const bool has_succeeded =
          XN_System::executeProcess(*process, timeout_, service.stopSignal(), output);
      LogScriptResult(event, path, has_succeeded, std::move(output));
    };
    running_events_[event.key()] = std::async(std::launch::async, std::move(job));
    return true;
  } catch (const std::system_error& error) {
    XN_Logger::printMessage(XN_Logger::kError,
                            "[XN_System::executeProcess.CreateProcess] win32 error = %d",
                            error.code().value());
    LogScriptResult(event, path, false, {});
    return false;
  }
}

// A configuration that cannot be read just now is tried again after the next minute.
void XN_ScheduleServer::reloadIfModified() {
  const std::optional<platform::FileStatus> status = platform::GetStatus(ini_path_);
  if (!status || (status->modified == ini_status_.modified && status->size == ini_status_.size))
    return;
  std::optional<IniFile> configuration = LoadIniFile(ini_path_);
  if (!configuration) return;
  configuration_ = std::move(*configuration);
  ini_status_ = *status;
  XN_Logger::printMessage(XN_Logger::kNotice, "[%s] modified. reloading...", ini_path_.c_str());
  for (const auto& manager : managers_) manager->configure(configuration_);
}

void XN_ScheduleServer::loadEvents() {
  for (const auto& manager : managers_) manager->load();
}
