#include "foundation/system_services.h"

#include <algorithm>

#include "foundation/charset.h"
#include "platform/clock.h"
#include "platform/environment.h"

void SwapByteOrder(void* value, int32_t size) {
  if (size != 2 && size != 4 && size != 8) return;
  auto* const bytes = static_cast<unsigned char*>(value);
  std::reverse(bytes, bytes + size);
}

void WaitWithMessagePump(int32_t milliseconds) { platform::Sleep(milliseconds); }

const char* GetEnvironment(const char* name, HString& value) {
  value = HString();
  const auto found = platform::GetEnvironment(name);
  if (!found) return nullptr;
  value = *found;
  EnsureUtf8(value);
  return value.GetText();
}
