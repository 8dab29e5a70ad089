#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// What the administration of users and groups refuses. The address book has the same rules for
// readings and web addresses.
namespace users {

// HQXException.
inline constexpr int32_t kErrorNotAReading = 14003;
inline constexpr int32_t kErrorAccountTaken = 14101;
inline constexpr int32_t kErrorPasswordRequired = 14201;

// HToolsException: a thumbnail or the file of administrators cannot be used.
inline constexpr int32_t kErrorFile = 3;

}  // namespace users
