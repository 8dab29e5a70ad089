#pragma once

#include "foundation/text/string.h"

// The rules for what users, groups and address cards tell about themselves.
namespace users {

// kErrorNotAReading for a text with other characters than kana, Latin letters and spaces.
void RequireReading(const HString& reading);

// The web address without the white space around it. kErrorLinkScheme for one that no link may
// have.
HString RequireWebAddress(HString url);

}  // namespace users
