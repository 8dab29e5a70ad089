#pragma once

#include <cstdint>

// The numbers of errors that several modules raise. Error pages tell them to people, and jobs
// decide by them; a number that only one module raises stands there.
inline constexpr int32_t kErrorInternal = 101;
inline constexpr int32_t kErrorBusy = 102;  // another request keeps what this one needs
inline constexpr int32_t kErrorDiskFull = 103;
inline constexpr int32_t kErrorCannotCreateFile = 201;
inline constexpr int32_t kErrorCannotCopyFile = 202;
inline constexpr int32_t kErrorCannotMoveFile = 203;
inline constexpr int32_t kErrorPageMissing = 302;
inline constexpr int32_t kErrorCannotOpenStore = 401;
inline constexpr int32_t kErrorCannotCreateStore = 402;
inline constexpr int32_t kErrorCannotCommit = 403;
inline constexpr int32_t kErrorStoreUnavailable = 405;
inline constexpr int32_t kErrorObjectMissing = 501;
inline constexpr int32_t kErrorCannotMakeObject = 502;
inline constexpr int32_t kErrorUnknownUser = 10101;
inline constexpr int32_t kErrorNobodyLoggedIn = 10102;
inline constexpr int32_t kErrorNoRight = 10103;
inline constexpr int32_t kErrorNotAnAdministrator = 10104;
inline constexpr int32_t kErrorBadValue = 10201;
inline constexpr int32_t kErrorBlankText = 10204;
inline constexpr int32_t kErrorFileMissing = 10302;
inline constexpr int32_t kErrorBadDate = 10401;
inline constexpr int32_t kErrorBadStartDate = 10402;
inline constexpr int32_t kErrorBadEndDate = 10403;
inline constexpr int32_t kErrorBadTime = 10404;
inline constexpr int32_t kErrorEndBeforeStart = 10411;
inline constexpr int32_t kErrorBadForm = 10601;  // malformed, cut off or beyond the limits
inline constexpr int32_t kErrorNotAnImage = 14002;
// The request's argument "FailedToCreateName" tells the folder.
inline constexpr int32_t kErrorCannotCreateFolder = 14004;
inline constexpr int32_t kErrorLinkScheme = 14005;  // a web address that no link may have
inline constexpr int32_t kErrorNotAScript = 14006;
inline constexpr int32_t kErrorTooManyConditions = 14608;  // in a filter
