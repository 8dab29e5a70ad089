#include "apps/address/books.h"

#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "foundation/values/vector.h"
#include "objectdb/model/relation.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/stamps.h"

using namespace address;

namespace AddressLogic {

namespace {

constexpr char kBooks[] = "Books";

// A job may make and rename books, without a user.
void StampBook(HTarget& book, void (*stamp)(HObject&, const HString&), const char* time_key) {
  if (IsCurrentUserLoggedIn()) stamp(book, {});
  StampNow(book, time_key);
}

void AddToBook(uint32_t book_id, HTarget& card, const char* relation) {
  HTarget& book = GetBook(book_id);
  GetOrCreateRelation(&book, relation, kOneToMany, kBook, HRelationList::kClassName);
  RequireDone(card.CreateRelation(kBook, &book, relation, kMemberOfList));
}

}  // namespace

HCollection& GetBooks() { return GetOrCreateList(GetAddressRoot(), kBooks); }

HTarget& GetBook(uint32_t book_id) {
  HTarget* book = FindBook(book_id);
  if (!book) throw HServerException(kErrorObjectMissing);
  return *book;
}

uint32_t AddBook(const HString& name) {
  HTarget& book = AddMember(GetOrCreateList(GetAddressRoot(), kBooks));
  StampBook(book, StampCreator, "CTime");
  RenameBook(book.GetOID(), name);
  return book.GetOID();
}

void RenameBook(uint32_t book_id, const HString& name) {
  HTarget& book = RequireBook(book_id);
  book.SetProperty("Name", name);
  StampBook(book, StampModifier, "MTime");
}

void SetBookAccess(uint32_t book_id, bool restricted, const HProperties& form) {
  if (book_id) StoreAccessSettings(&RequireBook(book_id), form);
  SetManagers(book_id, restricted, form);
}

void SetManagers(uint32_t book_id, bool restricted, const HProperties& form) {
  HTarget& book = GetBookOrRoot(book_id);
  HVector& managers = GetOrCreateValues(book, kManagers);
  managers.RemoveAll();
  book.SetProperty(kAuthorize, TrueOrEmpty(restricted));
  if (!restricted) return;
  for (const HValue& user_id : ListArguments(form, kManagers)) AddOnce(managers, user_id);
}

void AddPersonToBook(uint32_t book_id, HTarget& person) { AddToBook(book_id, person, kPersons); }

void AddCompanyToBook(uint32_t book_id, HTarget& company) {
  AddToBook(book_id, company, kCompanies);
}

void SetPersonBook(uint32_t new_book_id, uint32_t old_book_id, HTarget& person) {
  if (HasFlag(person, kPrivate)) throw HQXException(kErrorPrivateCardCannotMove);
  if (old_book_id) person.RemoveRelation(kBook);
  if (new_book_id) AddPersonToBook(new_book_id, person);
  if (HCollection* groups = AsCollection(person.GetRelation(kGroupsOfPerson))) groups->RemoveAll();
  StampModifier(person);
  StampNow(person, kVersion);
}

void MovePersonsToBook(uint32_t book_id, std::span<const uint32_t> person_ids) {
  RequireWritableBookForMove(book_id);
  for (const uint32_t person_id : person_ids) {
    HRecord* person = FindPersonCard(person_id);
    if (!person) throw HQXException(kErrorNoSuchPerson);
    const uint32_t present = GetBookId(*person);
    if (present == book_id) continue;
    RequireWritableBookForMove(present);
    // The public part passes as writable also for those who may not read it. Private persons move
    // nowhere, whoever asks.
    if (!IsPrivate(*person)) RequireReadableCard(*person);
    if (FindCompanyOf(*person)) throw HQXException(kErrorPersonMovesWithCompany);
    SetPersonBook(book_id, present, *person);
  }
}

}  // namespace AddressLogic

HTarget* address::FindBook(uint32_t book_id) {
  return AsTarget(AddressLogic::GetBooks().GetByOID(book_id));
}

HTarget& address::RequireBook(uint32_t book_id) {
  HTarget* book = FindBook(book_id);
  if (!book) throw HQXException(kErrorNoSuchBook);
  return *book;
}
