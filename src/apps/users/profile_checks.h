#pragma once

#include "foundation/text/string.h"

// The rules for what users, groups and address cards tell about themselves.
namespace users {

// HQXException 14003 for a text with other characters than kana, Latin letters and spaces.
void RequireReading(const HString& reading);

// The web address without the white space around it. HQXException 14005 for one that no link may
// have.
HString RequireWebAddress(HString url);

}  // namespace users
