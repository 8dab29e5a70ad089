#pragma once

#include <cstdint>

#include "foundation/text/string.h"

class HMap;
class HObject;
class HTarget;

// A company's code, its "Sign", which no other company has. It is typed, or else numbered unless
// the setting says "Manual".
namespace AddressLogic {

// Gives the company the next number that is free, with as many digits as the setting asks for.
void NumberCompanyCode(HTarget& company, HMap& index, HObject& setting);

}  // namespace AddressLogic

namespace address {

// Whether a form that has this as its "CompanySign" leaves the code to the numbering.
bool IsCodeNumbered(const HString& typed);
// The digits with leading zeros, as a numbered code has them.
HString PadCode(HString digits);

// Raises what SetTypedCode would for this company, or for a new one (null).
void CheckTypedCode(HTarget* company, const HString& code);
// A blank code leaves the company without one, or is kErrorBlankText where one is required.
// kErrorCodeTaken for the code of another company.
void SetTypedCode(HTarget& company, const HString& code);

}  // namespace address
