#pragma once

#include <string_view>

#include "foundation/text/string.h"

// How passwords are hashed, and the property that keeps the hash. Both always go together, so that
// a hash is never compared with one of another kind.
struct HPasswordHashPolicy {
  const char* key;
  HString (*hash)(std::string_view password);
};

// What installations have stored from the beginning.
extern const HPasswordHashPolicy kMd5Passwords;
extern const HPasswordHashPolicy kSha256Passwords;
