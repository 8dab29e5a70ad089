#pragma once

// The service as the operating system sees it: one process that SIGTERM asks to stop. All that it
// knows of time comes from here as well, so that tests can have their own.

#include <cstdint>
#include <string>

#include "chronod/event_log.h"
#include "platform/process.h"

class XN_Service {
 public:
  // Make it before the first thread starts.
  explicit XN_Service(const std::string& event_source);
  virtual ~XN_Service() = default;

  // Milliseconds since 1970-01-01 00:00 UTC.
  virtual std::int64_t now() const;

  // True as soon as the service shall stop, false when the time is over.
  virtual bool waitForStop(std::int64_t milliseconds) const;

  // Ends every wait of the service and of its jobs, as SIGTERM does.
  void stop() const;

  const platform::SignalWatch& stopSignal() const { return stop_signal_; }
  const XN_EventLog& eventLog() const { return event_log_; }

 private:
  platform::SignalWatch stop_signal_;
  XN_EventLog event_log_;
};

// The service's whole life: opens its log, checks its configuration and runs the jobs until it is
// stopped. Answers the exit code of the program.
int RunService(const XN_Service& service);
