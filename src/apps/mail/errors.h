/*
 * Gives names to the error numbers of the mail modules, grouped by the exception class that
 * carries them. A code is to be thrown with the class it stands under.
 */
#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// The codes of servers and their refusals stand in apps/mailer/errors.h.
namespace mail {

// HMailException
inline constexpr int32_t kErrorEmptyMailbox = 11131;
inline constexpr int32_t kErrorBeingReceived = 11301;

// HQXException
inline constexpr int32_t kErrorTooManySpamConditions = 14607;
// Thrown when a mail server is saved under the name of another one in the list.
inline constexpr int32_t kErrorServerNameTaken = 14701;
inline constexpr int32_t kErrorAboveSendLimit = 14704;
inline constexpr int32_t kErrorNoListing = 14705;
inline constexpr int32_t kErrorMailboxFull = 14706;
inline constexpr int32_t kErrorAboveServerMaximum = 14711;
inline constexpr int32_t kErrorTooManyForwardRules = 14712;
inline constexpr int32_t kErrorTooManyForwardConditions = 14713;
inline constexpr int32_t kErrorTooManyElements = 14714;
inline constexpr int32_t kErrorTooManyOnServer = 14715;

}  // namespace mail
