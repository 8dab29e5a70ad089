#pragma once

// The computer's own log: what concerns whoever runs it, and not only this service.

#include <string>

class XN_EventLog {
 public:
  explicit XN_EventLog(std::string source);
  ~XN_EventLog();
  XN_EventLog(const XN_EventLog&) = delete;
  XN_EventLog& operator=(const XN_EventLog&) = delete;

  enum class Type { kInformation, kError };
  void report(Type type, const std::string& text) const;

 private:
  std::string source_;  // the system keeps pointing at it
};
