#pragma once

#include "foundation/values/properties.h"

class HMultiPart;

namespace AddressLogic {

// What a request, or a row of an import, says about a card. The field of a custom item, and its
// upload, are named by the item's id. Uploads must live until the commit.
struct CardForm {
  const HProperties& arguments;
  const HMultiPart* uploads = nullptr;
};

}  // namespace AddressLogic

namespace address {

// What a form calls a field of a company.
inline HString GetCompanyArgumentName(const char* field) { return HString("Company") + field; }

}  // namespace address
