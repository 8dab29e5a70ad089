#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

namespace schedule {

// Raised as HServerException.
inline constexpr int32_t kErrorBadStartTime = 10405;
inline constexpr int32_t kErrorBadEndTime = 10406;
inline constexpr int32_t kErrorBadStart = 10407;
inline constexpr int32_t kErrorBadEnd = 10408;
inline constexpr int32_t kErrorBadRepeatType = 10409;
inline constexpr int32_t kErrorBadRepeatDay = 10410;
inline constexpr int32_t kErrorDayTaken = 10412;

// Raised as HQXException.
inline constexpr int32_t kErrorHidden = 14301;
inline constexpr int32_t kErrorMayNotEnter = 14302;
inline constexpr int32_t kErrorMayNotChange = 14303;
inline constexpr int32_t kErrorMayNotDelete = 14304;
inline constexpr int32_t kErrorMayNotAddMember = 14305;
inline constexpr int32_t kErrorMayNotRemoveMember = 14306;
inline constexpr int32_t kErrorNoSuchUser = 14307;
inline constexpr int32_t kErrorNoMembers = 14309;
inline constexpr int32_t kErrorFacilityBooked = 14312;
inline constexpr int32_t kErrorTooFarAhead = 14313;
inline constexpr int32_t kErrorNoFreeTimeChosen = 14314;
inline constexpr int32_t kErrorIsTemporary = 14315;
inline constexpr int32_t kErrorNoCandidates = 14317;
inline constexpr int32_t kErrorMayNotDeleteFollow = 14322;
inline constexpr int32_t kErrorNoSuchFollow = 14323;
inline constexpr int32_t kErrorEmptyFollow = 14324;
inline constexpr int32_t kErrorNoRepeatedBookings = 14325;
inline constexpr int32_t kErrorNoPrivateEvents = 14326;
inline constexpr int32_t kErrorHolidayDownload = 14327;
inline constexpr int32_t kErrorTooManyEvents = 14337;

}  // namespace schedule
