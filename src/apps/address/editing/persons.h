#pragma once

#include <cstdint>

#include "apps/address/editing/card_form.h"

class HRecord;

// The life of a person's card, with every index and search text kept in step. The errors are those
// of companies.h, and kErrorPrivateCardInBook for a private person in a book.
namespace AddressLogic {

// What a new person is beside his fields.
struct NewPerson {
  uint32_t book_id = 0;
  uint32_t company_id = 0;
  bool is_private = false;
  // The person whose picture and files he starts with.
  uint32_t source_id = 0;
};
// Answers the new id.
uint32_t CreatePersonFromArguments(const NewPerson& person, const CardForm& form);

enum class DraftCompany { kAsDrafted, kNone };
// From the user's draft, which is empty afterwards; answers the new id. His company is the one that
// the draft names, or a copy of it where that lies in another book; if it names none, a new one
// from the draft of a company.
uint32_t CreatePersonFromDraft(uint32_t book_id, const HProperties& arguments,
                               DraftCompany company = DraftCompany::kAsDrafted);

// A person of the public part also follows the argument "Private".
void EditPerson(uint32_t person_id, const CardForm& form);
// Company 0 leaves him without one.
void SetPersonCompany(uint32_t person_id, uint32_t company_id);
// Nothing happens for an unknown id.
void DeletePerson(uint32_t person_id);

// He becomes the logged-in user's own, and leaves the groups of all others.
void MakePersonPrivate(uint32_t person_id);
// False when he was not private.
bool MakePersonPublic(uint32_t person_id);

// The steps of these, which ask no right.
//
// After his "Key" has changed: moves him in the logged-in user's index, if he is private, and in
// every group that holds him.
void RekeyPerson(HRecord& person, const HString& old_key, const HString& new_key);
// Before he is removed: his files and mail entries go, and his company forgets him.
void ReleasePerson(HRecord& person);

}  // namespace AddressLogic
