/*
 * Formats into a fixed buffer first, so the old message may itself be among the arguments.
 */
#include "chronod/exception.h"

#include <cstdarg>
#include <cstdio>

void XN_Exception::formatMessage(const char* format, ...) {
  char message[4096];
  std::va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);
  message_ = message;
}
