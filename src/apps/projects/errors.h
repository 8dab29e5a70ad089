/*
 * Numbers the refusals of project operations and of the import. ImportRow returns such a number,
 * either directly or out of an exception that was caught, and keeps 0 for success.
 */
#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

namespace projects {

// HQXException.
inline constexpr int32_t kErrorFinishWithoutStart = 16202;
// The next three share their number.
inline constexpr int32_t kErrorOutsideParent = 16203;
inline constexpr int32_t kErrorBelowItself = 16203;
inline constexpr int32_t kErrorNotStarted = 16203;
inline constexpr int32_t kErrorNotPermitted = 16206;
inline constexpr int32_t kErrorProjectFinished = 16207;
inline constexpr int32_t kErrorNoLeader = 16221;
inline constexpr int32_t kErrorCopyTooLarge = 16222;

// What the import answers.
inline constexpr int32_t kErrorImportNoProject = -1;
inline constexpr int32_t kErrorImportRowKind = 16209;
// This and the next two are thrown while a row's fields are read, and become the row's answer.
inline constexpr int32_t kErrorImportUser = 16211;
inline constexpr int32_t kErrorImportPath = 16212;
inline constexpr int32_t kErrorImportPrivate = 16213;

}  // namespace projects
