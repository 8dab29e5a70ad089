#pragma once

#include <cstdint>

// Parts of the question who may read a person. They are no substitute for MayReadCard
// (card_access.h), which alone knows the whole rule.
namespace AddressLogic {

// Whether he is nobody else's private one. True for an unknown person.
bool CanReadPerson(uint32_t person_id);

enum class PersonTest : int32_t { kOwner = 1, kBook = 2, kEither = 3 };
// Whether the person is a private one of that user's (kOwner); whether he lies in a book that gives
// the level, or is a public one in none (kBook). False for an unknown person.
bool CheckPersonAccess(uint32_t person_id, int32_t level, uint32_t user_id, PersonTest test);

}  // namespace AddressLogic
