/*
 * Hands out the registered request context or a built-in default, whose answers come from the
 * environment and whose output goes to standard output.
 */
#include "foundation/request_context.h"

#include <cstdio>

#include "foundation/values/date_time.h"
#include "platform/environment.h"

namespace {
HRequestContext* registered = nullptr;
}

HRequestContext::~HRequestContext() {
  // Only the registered context clears the pointer, so destroying another one leaves the
  // registration in place.
  if (registered == this) registered = nullptr;
}

int32_t HRequestContext::GetTimeStamp() const { return CurrentTimeStamp(); }

HString HRequestContext::GetRemoteAddress() const {
  return HString(platform::GetEnvironment("REMOTE_ADDR").value_or(""));
}

void HRequestContext::WriteOutput(std::string_view text) {
  std::fwrite(text.data(), 1, text.size(), stdout);
}

void HRequestContext::FlushOutput() { std::fflush(stdout); }

HRequestContext& GetRequestContext() {
  static HRequestContext standard;
  return registered ? *registered : standard;
}

void SetRequestContext(HRequestContext* context) { registered = context; }
