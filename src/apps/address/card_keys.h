#pragma once

#include "foundation/text/string.h"

class HProperties;

// The keys that cards are filed under. Stored indexes hold them: a change here loses what is filed.
namespace AddressLogic {

// A company's name as it is looked up: without the legal form, which is the first of the words
// "PrefixSuffix" that stands at either end, and then the first of the words "Prefix" at its start.
// With `fold`, Latin letters are small, and they, digits and spaces are narrow. False when nothing
// is left.
bool MakeNameKey(const HString& name, const HProperties& words, bool fold, HString& key);
// Adds the legal forms that this system leaves out to the words "PrefixSuffix". Who files a company
// and who looks for it must do so alike.
void AddLegalForms(HProperties& words);

// The sort key of a reading; false when it is empty.
bool MakeReadingKey(const HString& reading, HString& key);

// A code of digits without its leading zeros; empty for any other text.
HString NormalizeDigitCode(const HString& code);

}  // namespace AddressLogic

namespace address {

// The folded name key; kErrorBadValue when there is none.
HString RequireNameKey(const HString& name, const HProperties& words);

}  // namespace address
