#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// All are HQXException, unless they say otherwise.
namespace comments {

inline constexpr int32_t kErrorRepliesDisabled = 10103;   // HServerException
inline constexpr int32_t kErrorUnknownReplyKind = 10201;  // HServerException
inline constexpr int32_t kErrorMentionRefused = 13983;    // the arguments "ErrorUID" tell whom
inline constexpr int32_t kErrorMentionOfNobody = 13984;
inline constexpr int32_t kErrorEmptyComment = 14804;
inline constexpr int32_t kErrorNotOwnComment = 14809;
inline constexpr int32_t kErrorTooManyMessages = 14834;

}  // namespace comments
