#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

namespace notify {

// A notification names an object that is not of its application's class.
inline constexpr int32_t kErrorWrongClass = 405;
inline constexpr int32_t kErrorEmptyDomain = 10204;
inline constexpr int32_t kErrorDomainExists = 15201;

}  // namespace notify
