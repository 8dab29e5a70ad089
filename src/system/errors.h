#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// Passwords. The first two are HServerException, the others HQXException.
inline constexpr int32_t kErrorWrongPassword = 10202;
inline constexpr int32_t kErrorPasswordsDiffer = 10203;
inline constexpr int32_t kErrorPasswordTooShort = 14144;
inline constexpr int32_t kErrorPasswordChangeDenied = 14202;
inline constexpr int32_t kErrorPasswordUnchanged = 14203;

// HQXException: what the visitor may not do with the records of a library.
inline constexpr int32_t kErrorMayNotReadRecord = 13722;
inline constexpr int32_t kErrorMayNotWriteRecord = 13723;
inline constexpr int32_t kErrorMayNotCreateRecord = 13724;
inline constexpr int32_t kErrorMayNotDeleteRecord = 13725;

// HSmartException: accounts on phones, and the address by which they reach the program.
inline constexpr int32_t kErrorPhoneAccountTaken = 16501;
inline constexpr int32_t kErrorNoPhoneAccount = 16502;
inline constexpr int32_t kErrorMailsDiffer = 16503;
inline constexpr int32_t kErrorWrongAccessAddress = 16504;
inline constexpr int32_t kErrorNoAccessAddress = 16506;
inline constexpr int32_t kErrorPhonesForbidden = 16509;
