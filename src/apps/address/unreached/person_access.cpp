/*
 * Answers two narrow questions about a person from his private flag, his owner and his book; an
 * unknown person passes the first and fails the second.
 */
#include "apps/address/unreached/person_access.h"

#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "system/login_user.h"

using namespace address;

namespace AddressLogic {

bool CanReadPerson(uint32_t person_id) {
  HRecord* person = FindPersonCard(person_id);
  if (!person || !IsPrivate(*person)) return true;
  // Without a login the id is 0, which must not match a private person whose owner reads as 0.
  return FindLoginId() != 0 && person->GetProperty(kOwner).GetDWord() == FindLoginId();
}

bool CheckPersonAccess(uint32_t person_id, int32_t level, uint32_t user_id, PersonTest test) {
  HRecord* person = FindPersonCard(person_id);
  if (!person) return false;
  const bool is_private = person->GetProperty(kPrivate).GetLong() == 1;
  const bool is_his = is_private && person->GetProperty(kOwner).GetDWord() == user_id;
  if (test == PersonTest::kOwner) return is_his;
  if (test == PersonTest::kEither && is_his) return true;
  const uint32_t book_id = GetBookId(*person);
  // In a book the level decides, even for a private person; outside one the level is not looked
  // at.
  return book_id ? CheckBookAccess(book_id, level, user_id) : !is_private;
}

}  // namespace AddressLogic
