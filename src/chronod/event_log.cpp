/*
 * Sends messages to syslog as a daemon, with the process id. The connection belongs to the whole
 * process, so destroying one object closes it for others too.
 */
#include "chronod/event_log.h"

#include <syslog.h>

#include <utility>

XN_EventLog::XN_EventLog(std::string source) : source_(std::move(source)) {
  openlog(source_.c_str(), LOG_PID, LOG_DAEMON);
}

XN_EventLog::~XN_EventLog() { closelog(); }

void XN_EventLog::report(Type type, const std::string& text) const {
  if (type == Type::kError)
    syslog(LOG_ERR, "error: %s", text.c_str());
  else
    syslog(LOG_INFO, "%s", text.c_str());
}
