#pragma once

#include <string>

#include "support/phone.h"

// One request of a crowd, whose redirect is not followed; answers its error. Under the sanitizers
// the others hold a store ten times as long, so that it may be told that the store is busy. It has
// then stored nothing, and is made again. In the normal build the first answer counts.
inline int32_t SendInCrowd(Phone& phone, const std::string& method, const std::string& values) {
#ifdef __SANITIZE_ADDRESS__
  constexpr int32_t kBusy = 102;
  for (int repeats = 0; repeats < 5; ++repeats) {
    if (const int32_t error = phone.Send(method, values).error; error != kBusy) return error;
  }
#endif
  return phone.Send(method, values).error;
}
