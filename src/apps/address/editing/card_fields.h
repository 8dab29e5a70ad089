#pragma once

#include "apps/address/editing/card_form.h"

class HRecord;

// Fills the fields of a card, from a form or from another card, and makes its keys. The indexes are
// the caller's business.
//
// A blank name, reading or required field is kErrorBlankText, a name or reading that gives no key
// kErrorBadValue. kErrorNotAReading for a reading that is none, kErrorLinkScheme for a web address
// that no link may have, kErrorNotAnImage for a picture that is none.
namespace AddressLogic {

// With the removals and uploads of the form.
void SetCompanyFields(HRecord& company, const CardForm& form);
void SetPersonFields(HRecord& person, const CardForm& form);

// The files of a draft move to the card; those of a stored card are copied, which is
// kErrorCardNotReadable unless the user may read it. `words` are those of MakeNameKey.
void CopyCompanyFields(HRecord& company, HRecord& source, const HProperties& words);
void CopyPersonFields(HRecord& person, HRecord& source);

}  // namespace AddressLogic

namespace address {

// Raise what the setters would for a form without files, and change nothing.
void CheckCompanyFields(const HProperties& arguments);
void CheckPersonFields(const HProperties& arguments);

}  // namespace address
