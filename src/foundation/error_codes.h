#pragma once

#include <cstdint>

// The numbers of errors that several modules raise. Error pages tell them to people, and jobs
// decide by them; a number that only one module raises stands there.
inline constexpr int32_t kErrorInternal = 101;
inline constexpr int32_t kErrorBusy = 102;  // another request keeps what this one needs
inline constexpr int32_t kErrorCannotOpenStore = 401;
inline constexpr int32_t kErrorCannotCreateStore = 402;
inline constexpr int32_t kErrorCannotCommit = 403;
inline constexpr int32_t kErrorStoreUnavailable = 405;
inline constexpr int32_t kErrorObjectMissing = 501;
inline constexpr int32_t kErrorCannotMakeObject = 502;
inline constexpr int32_t kErrorUnknownUser = 10101;
inline constexpr int32_t kErrorNobodyLoggedIn = 10102;
inline constexpr int32_t kErrorNoRight = 10103;
inline constexpr int32_t kErrorBadValue = 10201;
inline constexpr int32_t kErrorBlankText = 10204;
inline constexpr int32_t kErrorFileMissing = 10302;
inline constexpr int32_t kErrorBadDate = 10401;
