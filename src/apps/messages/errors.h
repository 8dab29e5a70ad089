/*
 * Holds the numbers that the messages code passes to its exceptions, sorted by exception class and
 * by feature. Callers see the number, so SaveFilter reports a filter into the trash as 14606, and
 * GetElementToSubscribe reports a dropped receiver as 14818. The groups do not follow the numbers:
 * 14805 belongs to the board but lies between the message codes 14804 and 14806. Before taking a
 * new number, compare it with all the HQXException groups, or two causes become indistinguishable.
 */
#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

namespace messages {

// HServerException.
inline constexpr int32_t kErrorWrongClass = 405;

// HQXException, of people's own folders.
inline constexpr int32_t kErrorMemoSpaceUsedUp = 14601;
inline constexpr int32_t kErrorFilterIntoTrash = 14606;

// HQXException, of messages.
inline constexpr int32_t kErrorNoReceiver = 14801;
inline constexpr int32_t kErrorMayNotFollow = 14802;
inline constexpr int32_t kErrorEmptyFollow = 14804;
inline constexpr int32_t kErrorCopyMissing = 14806;
inline constexpr int32_t kErrorMayNotDeleteFollow = 14809;
inline constexpr int32_t kErrorMayNotAddReceivers = 14816;
inline constexpr int32_t kErrorMayNotEditMessage = 14817;
inline constexpr int32_t kErrorFormerReceiver = 14818;
inline constexpr int32_t kErrorDropFromTrash = 14820;
inline constexpr int32_t kErrorMayNotChangeReceivers = 14821;
inline constexpr int32_t kErrorSenderCannotBeDropped = 14822;

// HQXException, of the board.
inline constexpr int32_t kErrorNoBoxChosen = 14805;
inline constexpr int32_t kErrorUnknownBox = 14814;
inline constexpr int32_t kErrorMayNotEditEntry = 14823;
inline constexpr int32_t kErrorEditingForbidden = 14824;
inline constexpr int32_t kErrorBadPublishDate = 14825;
inline constexpr int32_t kErrorBadFinishDate = 14826;
inline constexpr int32_t kErrorPublishDatePast = 14827;
inline constexpr int32_t kErrorPublishTimePast = 14828;
inline constexpr int32_t kErrorFinishDatePast = 14829;
inline constexpr int32_t kErrorFinishTimePast = 14830;
inline constexpr int32_t kErrorTermReversed = 14831;
inline constexpr int32_t kErrorBoardFull = 14835;

}  // namespace messages
