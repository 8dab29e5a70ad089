#include "apps/address/card_access.h"

#include <algorithm>
#include <utility>

#include "apps/address/books.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "apps/objects/access.h"
#include "foundation/exception.h"
#include "foundation/page_state.h"
#include "server/stored.h"
#include "system/general_system.h"
#include "system/login_user.h"

using namespace address;

namespace AddressLogic {

namespace {

struct Acting {
  uint32_t user_id = 0;
};

// A book without an access record is open to all.
bool Allows(HObject& book, int32_t level, uint32_t user_id = 0) {
  auto* access = dynamic_cast<HAccess*>(book.GetObject("Access"));
  return !access || !access->IsDenied(level, user_id);
}

void RequireWritable(uint32_t book_id, int32_t error_of_unknown) {
  if (book_id == 0) return;
  if (!FindBook(book_id)) throw HQXException(error_of_unknown);
  if (!IsBookWritable(book_id)) throw HQXException(kErrorBookNotWritable);
}

}  // namespace

bool MayReadCard(HTarget& card, uint32_t user_id) {
  if (IsPrivate(card)) {
    return user_id != 0 ? GetId(card, kOwner) == user_id : HasValue(card, "Readable");
  }
  HObject* book = card.GetRelation(kBook);
  return Allows(book ? *book : GetAddressRoot(), kReads, user_id);
}

void RequireReadableCard(HTarget& card) {
  if (!MayReadCard(card)) throw HQXException(kErrorCardNotReadable);
}

bool AddressCardReadable(uint32_t card_id) {
  HRecord* card = FindPersonCard(card_id);
  if (!card) card = FindCard(card_id);
  return !card || MayReadCard(*card);
}

bool CanReadBookOrRoot(uint32_t book_id, uint32_t user_id) {
  HTarget* book = book_id ? FindBook(book_id) : &GetAddressRoot();
  return book && Allows(*book, kReads, user_id);
}

bool CheckBookAccess(uint32_t book_id, int32_t level, uint32_t user_id) {
  return book_id == 0 || Allows(RequireBook(book_id), level, user_id);
}

bool IsBookWritable(uint32_t book_id) { return Allows(GetBookOrRoot(book_id), kManages); }

void RequireWritableBook(uint32_t book_id) { RequireWritable(book_id, kErrorNoSuchBook); }

void RequireWritableBookForMove(uint32_t book_id) {
  RequireWritable(book_id, kErrorNoSuchBookToMove);
}

bool IsBookManager(uint32_t book_id) {
  HTarget& book = GetBookOrRoot(book_id);
  if (!HasValue(book, kAuthorize)) return book_id == 0 || IsBookWritable(book_id);
  const uint32_t user_id = FindLoginId();
  return user_id != 0 && std::ranges::count(ListIds(book.GetObject(kManagers)), user_id) > 0;
}

bool CanManageAddressBook() {
  return IsBookManager(0) ||
         std::ranges::any_of(ListMembers<HTarget>(&GetBooks()),
                             [](const HTarget* book) { return IsBookManager(book->GetOID()); });
}

ActingUser::ActingUser(uint32_t user_id)
    : previous_(std::exchange(GetPageState<Acting>().user_id, user_id)) {}

ActingUser::~ActingUser() { GetPageState<Acting>().user_id = previous_; }

uint32_t GetActingUser() { return GetPageState<Acting>().user_id; }

}  // namespace AddressLogic

HRecord& address::RequireWritableCard(HRecord& card) {
  AddressLogic::RequireReadableCard(card);
  AddressLogic::RequireWritableBook(GetBookId(card));
  return card;
}
