/*
 * Names the error numbers that the workflow code throws in HWorkFlowException, and those that the
 * import answers. The import's numbers lie among the others, between kErrorSecondDecisionStep and
 * kErrorStepOver, so a new number has to be compared with both groups.
 */
#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

namespace workflow {

// HWorkFlowException.
inline constexpr int32_t kErrorNoRoute = 16301;
// Also raised when a step that forces its defaults has only members who are no users any more.
inline constexpr int32_t kErrorStepWithoutMember = 16302;
inline constexpr int32_t kErrorAlreadyMember = 16303;
inline constexpr int32_t kErrorAlreadyHandled = 16304;
inline constexpr int32_t kErrorNoDecider = 16306;
inline constexpr int32_t kErrorNotANumber = 16307;
inline constexpr int32_t kErrorNotPermitted = 16308;
inline constexpr int32_t kErrorFormWithdrawn = 16310;
inline constexpr int32_t kErrorNoDecisionStep = 16316;
inline constexpr int32_t kErrorNotNow = 16319;
inline constexpr int32_t kErrorRouteFixed = 16321;
inline constexpr int32_t kErrorSecondDecisionStep = 16322;
inline constexpr int32_t kErrorStepOver = 16328;
inline constexpr int32_t kErrorNoFormChosen = 16329;
inline constexpr int32_t kErrorTooManyWorks = 16332;
inline constexpr int32_t kErrorStepFixed = 16333;
inline constexpr int32_t kErrorOwnRequest = 16334;

// What the import answers.
inline constexpr int32_t kErrorImportFormat = 16323;
inline constexpr int32_t kErrorImportItemType = 16324;
inline constexpr int32_t kErrorImportShortList = 16325;

}  // namespace workflow
