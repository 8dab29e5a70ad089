#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HMap;
class HObject;

// Finds persons by their mail addresses. "Mails" has an entry for each address of each person, with
// his id as "PID"; those of one address stand side by side.
namespace AddressLogic {

HMap& GetMailIndex();

// The addresses of a card's "Mail", which commas or spaces separate, each once and without names.
std::vector<HString> ExtractMailAddresses(const HString& text);

// That person's entry under the address, or null.
HObject* FindMailIndexEntry(HMap& index, const HString& mail_address, uint32_t person_id);

// The first person with that address, as people write it, whom the logged-in user may read; 0 for
// none.
uint32_t FindPersonByMail(const HString& text);

}  // namespace AddressLogic

namespace address {

// Brings a person's entries from what his "Mail" was to what it is.
void UpdateMailIndex(uint32_t person_id, const HString& old_mail, const HString& new_mail);

}  // namespace address
