#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/map.h"
#include "objectdb/model/record.h"

class HProperties;

// Where the cards lie, and how one is found. Nothing here asks who may read it, unless it says so:
// see card_access.h.
//
// What an accessor names is made when it is missing; kErrorObjectMissing for an object of another
// kind, kErrorCannotMakeObject when it cannot be made. Those that take a book reach the same layout
// below that book, where no card is kept: every card lies at the root, book 0.
namespace AddressLogic {

HTarget& GetAddressRoot();
HTarget& GetAddressConfig();
// The book, or the root for 0; kErrorObjectMissing for an unknown book.
HTarget& GetBookOrRoot(uint32_t book_id);
HTarget& GetCompanyObject(uint32_t book_id = 0);
HTarget& GetPersonObject(uint32_t book_id = 0);

// Every company, and every person, by id.
HCollection& GetCards(uint32_t book_id = 0);
HCollection& GetPersonCards(uint32_t book_id = 0);

// Cards by "Key"; companies by "NameKey" and by "Sign". Keys are texts.
HMap& GetCompanyIndex(uint32_t book_id = 0);
HMap& GetPersonIndex(uint32_t book_id = 0);
HMap& GetNameIndex();
HMap& GetSignIndex();

// What belongs to one user in a book or the public part.
HTarget& GetUserIndexOwner(uint32_t book_id, uint32_t user_id);
// His private persons, and the companies in his charge, by "Key".
HMap& GetPrivatePersonIndex(uint32_t user_id);
HMap& GetUserCompanyIndex(uint32_t book_id, uint32_t user_id);
// The logged-in user's drafts and list settings, in his personal store.
HTarget& GetPersonalAddress();

// kErrorObjectMissing for an id that names no card of that kind.
HRecord& GetCompanyCard(uint32_t company_id);
HRecord& GetPersonCard(uint32_t person_id);
// Null for such an id.
HRecord* FindPersonCard(uint32_t person_id);
// Everybody who is filed under that "Key".
std::vector<HRecord*> ListPersonsByKey(const HString& key);
// The company, or null. Sets `book_id` when it lies in a book, and clears `readable` when the user
// (0 is the logged-in one) may not read it; otherwise both stay as they are.
HRecord* FindCard(uint32_t company_id, uint32_t* book_id = nullptr, bool* readable = nullptr,
                  uint32_t user_id = 0);

// The company with that code, or null. With `fuzzy`, a code of digits also finds the one that has
// other leading zeros, up to nine digits.
HRecord* FindCompanyBySign(const HString& code, bool fuzzy = false);
// The id of the first company in that book with exactly this name and, unless the field is
// disabled, this section; 0 for none. `words` are those of MakeNameKey; kErrorBadValue for a name
// without a key.
uint32_t FindCompanyByName(uint32_t book_id, const HString& name, const HString& section,
                           const HProperties& words);
// The first user of that name, the case of ASCII letters aside; null for none.
HTarget* FindUserByName(const HString& name);

// The name, a space and the section, even an empty one; the name alone where sections are disabled.
HString GetCompanyLongName(HObject& company);

// Makes him one of its persons, at the place of his "Key", and no longer one of another company's.
// kErrorInternal when that fails.
void LinkPersonToCompany(HTarget& person, HTarget& company);

}  // namespace AddressLogic

namespace address {

// The book of a card; 0 for the public part.
uint32_t GetBookId(HTarget& card);
// A person's company, or null; a company's persons in the order of their keys.
HRecord* FindCompanyOf(HTarget& person);
std::vector<HTarget*> ListPersonsOf(HTarget& company);

// What a company calls its entry in the index of a user in charge.
HString GetInChargeRelation(uint32_t user_id);

// Shows the cards from that id on to `visit`, in the order of their ids, until it answers false. It
// must not remove them. A card that it leaves unchanged does not stay in memory.
void VisitCards(HCollection& cards, uint32_t first_id, const std::function<bool(HRecord&)>& visit);

}  // namespace address
