#pragma once

// Errors that keep the service from starting or going on.

#include <cstdarg>
#include <cstdio>
#include <exception>
#include <string>
#include <utility>

class XN_Exception : public std::exception {
 public:
  explicit XN_Exception(std::string message) : message_(std::move(message)) {}

  const char* what() const noexcept override { return message_.c_str(); }
  // Replaces the message; it is cut after 4095 bytes.
  [[gnu::format(printf, 2, 3)]] void formatMessage(const char* format, ...) {
    char message[4096];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    message_ = message;
  }

 private:
  std::string message_;
};

// The configuration is missing or says too little.
class XN_ExceptionIniError : public XN_Exception {
 public:
  explicit XN_ExceptionIniError(std::string message = "error inifile.")
      : XN_Exception(std::move(message)) {}
};
