/*
 * Codes for what the report code refuses. The import hands a caught code back as its result, so
 * these values must stay apart from its 0 for success and its -1 for nothing read.
 */
#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// All are HQXException.
namespace reports {

inline constexpr int32_t kErrorNotReadable = 16702;
inline constexpr int32_t kErrorNotParticipant = 16703;
inline constexpr int32_t kErrorUnknownItemType = 16704;
inline constexpr int32_t kErrorBadCondition = 16705;
inline constexpr int32_t kErrorUnknownCompany = 16712;  // an answer of the import
inline constexpr int32_t kErrorEventMissing = 16720;
inline constexpr int32_t kErrorEventClosed = 16721;
inline constexpr int32_t kErrorEventReported = 16722;
inline constexpr int32_t kErrorTooManyReports = 16723;

}  // namespace reports
