#pragma once

#include <cstdint>
#include <span>

#include "apps/address/editing/card_form.h"

class HCollection;
class HMap;
class HRecord;
class HTarget;

// The life of a company's card, with every index kept in step. Book 0 is the public part.
//
// A card that the user may not read is kErrorCardNotReadable, whether it is changed or copied; a
// book that he may not write kErrorBookNotWritable, an unknown one kErrorNoSuchBook. An unknown
// card is kErrorObjectMissing. For fields see card_fields.h, for codes company_codes.h. What has
// raised may be half done: the failed request drops it.
namespace AddressLogic {

// From a form, with the files of the source company if one is named. Answers the new id.
uint32_t CreateCompanyFromArguments(uint32_t book_id, const CardForm& form, uint32_t source_id = 0);
// From the user's draft, which is empty afterwards. Its code counts when the arguments have a
// "CompanySign", or codes are typed.
HRecord& CreateCompanyFromDraft(uint32_t book_id, const HProperties& arguments);
// From a draft or another card, with a numbered code. The right to the book is the caller's to ask.
HRecord& CreateCompany(uint32_t book_id, HRecord& source, const HProperties& arguments);

void EditCompany(uint32_t company_id, const CardForm& form);
// Its persons stay. False for an unknown id.
bool DeleteCompany(uint32_t company_id);
// The users that the arguments "Members" name are in charge of it from now on, and no others.
void SetCompanyUsers(uint32_t company_id, const HProperties& arguments);

// The companies move with their persons; private ones stay behind, without a company.
// kErrorNoSuchCompany for an unknown company, kErrorNoSuchBookToMove for an unknown book.
void MoveCompaniesToBook(uint32_t book_id, std::span<const uint32_t> company_ids);

// The steps of these, which ask no right.
//
// Gives each of its persons this text as that of his company.
void RefreshCompanyPersons(HTarget& company, const HString& search_text);
// Gathers the search texts of its persons anew.
void RefreshCompanySearch(HTarget& company);
// Files it under the key for each user in charge, below that book.
void ReindexCompanyUsers(uint32_t book_id, HTarget& company, const HString& key);
// Takes the legal forms of today out of the keys by which companies were filed before.
void RefileCompaniesByName();
// Before it is removed: its files go, and its persons forget its text.
void ReleaseCompanyFiles(HRecord& company);

}  // namespace AddressLogic

namespace address {

// A new card of that class among the cards, stamped as made by the logged-in user.
HRecord& AddCard(HCollection& cards, const char* class_name);
// Moves a card within an index after its property has changed; true when it has.
bool Refile(HMap& index, HTarget& card, const char* property, const HString& old_key);

}  // namespace address
