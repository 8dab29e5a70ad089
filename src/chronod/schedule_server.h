#pragma once

// The heart of the service: at every minute it starts the configured command for each event that is
// due. A minute that it couldn't attend to, because the computer slept or the clock was moved
// forward, is not made up for.

#include <future>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "chronod/ini_file.h"
#include "chronod/schedule_manager.h"
#include "chronod/service.h"

class XN_ScheduleServer {
 public:
  // Reads the configuration. Throws XN_ExceptionIniError when it is missing.
  explicit XN_ScheduleServer(std::string ini_path);

  // The configuration as it was understood, for people.
  std::string dumpIniFiles() const;

  // Returns when the service is stopped and its jobs have ended.
  void run(const XN_Service& service);

 private:
  bool waitNextMinute(const XN_Service& service);
  void syncNextTick(const XN_Service& service);
  std::vector<XN_ScheduleEvent> collectEvents() const;
  void startEvent(const XN_Service& service, const XN_ScheduleEvent& event);
  bool newJob(const XN_Service& service, const XN_ScheduleEvent& event);
  void reloadIfModified();
  void loadEvents();

  std::string ini_path_;
  platform::FileStatus ini_status_;
  IniFile configuration_;
  std::string command_;
  std::int32_t timeout_;  // of a job, in seconds; 0 means none
  XN_Timestamp next_tick_ = 0;
  std::vector<std::unique_ptr<XN_ScheduleManager>> managers_;
  std::map<std::string, std::future<void>> running_events_;  // by their key, with their job's end
};
