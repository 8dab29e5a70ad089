#pragma once

#include <cstdint>

namespace notify {

// A notification names an object that is not of its application's class.
inline constexpr int32_t kErrorWrongClass = 405;
inline constexpr int32_t kErrorEmptyDomain = 10204;
// The request's argument "FailedToCreateName" tells the folder.
inline constexpr int32_t kErrorCannotCreateSpool = 14004;
inline constexpr int32_t kErrorDomainExists = 15201;

}  // namespace notify
