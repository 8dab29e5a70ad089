#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// The errors of shared files, all of them HQXException.
namespace cabinet {

inline constexpr int32_t kErrorNameTaken = 14901;  // by another file of the folder
inline constexpr int32_t kErrorLocked = 14902;
inline constexpr int32_t kErrorNotLocked = 14903;  // an update needs the lock
inline constexpr int32_t kErrorVersionNotKept = 14904;
inline constexpr int32_t kErrorFileTooLarge = 14905;
inline constexpr int32_t kErrorAttachmentTooLarge = 14906;
inline constexpr int32_t kErrorCannotEmptyFolder = 14922;
inline constexpr int32_t kErrorFolderLoop = 14923;
inline constexpr int32_t kErrorTooManyFiles = 14926;

}  // namespace cabinet
