#pragma once

#include <cstdint>

#include "apps/address/editing/card_form.h"

namespace AddressLogic {

// Stores what a user tells about himself: "Yomi", "Mail", "URL", "Tel", the profile items and their
// files. A hosted installation gets the first four from elsewhere and leaves them alone; and nobody
// changes his own "Mail" where the mail settings forbid changing accounts. Whoever calls it has
// asked the right to do so.
//
// False for an unknown user. kErrorBlankText for a required item that is empty; kErrorNotAReading
// for a reading that is none, kErrorLinkScheme for a web address that no link may have.
bool UpdateUserProfile(uint32_t user_id, const CardForm& form);

}  // namespace AddressLogic
