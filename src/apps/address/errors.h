#pragma once

#include <cstdint>

#include "foundation/error_codes.h"

// What the address book refuses.
namespace address {

// HQXException.
inline constexpr int32_t kErrorCardNotReadable = 15101;
inline constexpr int32_t kErrorCodeTaken = 15102;
inline constexpr int32_t kErrorNotAManager = 15103;
inline constexpr int32_t kErrorBadOperand = 15104;
inline constexpr int32_t kErrorNoSuchPerson = 15105;
inline constexpr int32_t kErrorNoSuchCompany = 15109;
inline constexpr int32_t kErrorNoSuchBook = 15120;
inline constexpr int32_t kErrorBookNotWritable = 15122;
inline constexpr int32_t kErrorPrivateCardInBook = 15123;
inline constexpr int32_t kErrorNoSuchBookToMove = 15125;
inline constexpr int32_t kErrorPrivateCardCannotMove = 15137;
inline constexpr int32_t kErrorPersonMovesWithCompany = 15138;

// Only the results of import rows.
inline constexpr int32_t kErrorNoImportOptions = -1;
inline constexpr int32_t kErrorUnknownUserInCharge = 15112;
inline constexpr int32_t kErrorCompanyInOtherBook = 15124;

}  // namespace address
