#pragma once

#include <cstdint>

class HRecord;
class HTarget;

// Who may read cards, and who may change and manage books. User 0 is the visitor of this request.
namespace AddressLogic {

// The one rule for reading, which lists, searches, pages (as a card's "MayRead") and every change
// ask, also those of other applications: a private card is its owner's, and any other is for whom
// its book, or the public part, is open. A further condition belongs in here and nowhere else.
bool MayReadCard(HTarget& card, uint32_t user_id = 0);
// kErrorCardNotReadable unless that rule allows it.
void RequireReadableCard(HTarget& card);
// The rule for the person or company of that id. An id that names no card hides nothing.
bool AddressCardReadable(uint32_t card_id);

// Whether a whole book, or the public part, is open: that says nothing of a single card. False for
// an unknown book.
bool CanReadBookOrRoot(uint32_t book_id, uint32_t user_id = 0);

// Whether the book gives him that level (an AccessLevel). The public part gives every level;
// kErrorNoSuchBook for an unknown book.
bool CheckBookAccess(uint32_t book_id, int32_t level, uint32_t user_id);

// Changing the cards of a book needs full access to it.
bool IsBookWritable(uint32_t book_id);
// kErrorBookNotWritable without that; for an unknown book kErrorNoSuchBook, or
// kErrorNoSuchBookToMove from the second. The public part passes.
void RequireWritableBook(uint32_t book_id);
void RequireWritableBookForMove(uint32_t book_id);

// Whether the logged-in user manages the book or the public part, and whether he manages any.
bool IsBookManager(uint32_t book_id);
bool CanManageAddressBook();

// While the guard lives, private persons are "Readable" for this user in place of the logged-in
// one. Unlike the system's acting user it leaves the personal store alone.
class ActingUser {
 public:
  explicit ActingUser(uint32_t user_id);
  ~ActingUser();
  ActingUser(const ActingUser&) = delete;
  ActingUser& operator=(const ActingUser&) = delete;

 private:
  uint32_t previous_;
};
// That user; 0 without a guard.
uint32_t GetActingUser();

}  // namespace AddressLogic

namespace address {

// The card, once the rule allows it to be read and its book to be written.
HRecord& RequireWritableCard(HRecord& card);

}  // namespace address
