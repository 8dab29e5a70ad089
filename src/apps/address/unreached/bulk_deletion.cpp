/*
 * Deletes cards in batches of ids and commits after each batch, so that a long deletion can stop
 * at its deadline and be taken up again by a later request. DeleteCards runs DeleteInBatches for
 * persons, then for companies, under one shared deadline; FindBatch gathers the ids, and
 * RemoveCard takes them one by one. Ids, not references, pass between these steps, because a
 * commit ends the life of stored objects. Private persons are left out where a batch comes from
 * the whole collection, and have two functions of their own, which commit nothing themselves.
 */
#include "apps/address/unreached/bulk_deletion.h"

#include <vector>

#include "apps/address/books.h"
#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/editing/companies.h"
#include "apps/address/editing/persons.h"
#include "apps/address/lists/indexes.h"
#include "apps/address/members.h"
#include "objectdb/model/container_list.h"
#include "objectdb/trees/map_walk.h"
#include "system/data_system.h"
#include "system/login_user.h"

using namespace address;

namespace AddressLogic {

namespace {

constexpr size_t kBatchSize = 101;

struct CardKind {
  HCollection& (*get_cards)(uint32_t book_id);
  const char* relation_of_book;
  void (*release)(HRecord& card);
};
constexpr CardKind kOfPersons = {GetPersonCards, kPersons, ReleasePerson};
constexpr CardKind kOfCompanies = {GetCards, kCompanies, ReleaseCompanyFiles};

// Cards that lie in a book are removed through the collection for id 0 too. The release comes
// first, while the record can still be reached.
void RemoveCard(const CardKind& kind, uint32_t card_id) {
  HCollection& cards = kind.get_cards(0);
  if (HRecord* card = AsRecord(cards.GetByOID(card_id))) kind.release(*card);
  RequireDone(cards.RemoveByOID(card_id));
}

// A book lists its cards. Else they are sought from `first_id` on, so that no batch passes again
// over the cards that stay.
std::vector<uint32_t> FindBatch(const CardKind& kind, int32_t scope, uint32_t first_id) {
  std::vector<uint32_t> batch;
  if (scope > 0) {
    HTarget& book = RequireBook(static_cast<uint32_t>(scope));
    HListWalk cards(AsCollection(book.GetRelation(kind.relation_of_book)));
    for (const HObject* card; batch.size() < kBatchSize && (card = cards.Next());) {
      batch.push_back(card->GetOID());
    }
    return batch;
  }
  VisitCards(kind.get_cards(0), first_id, [&](HRecord& card) {
    const bool stays = scope == kPublicPart && GetBookId(card) != 0;
    // Comparing addresses works because the callers pass the constant itself; with a copy of
    // kOfPersons, private persons would be deleted too.
    if (!stays && !(&kind == &kOfPersons && IsPrivate(card))) batch.push_back(card.GetOID());
    return batch.size() < kBatchSize;
  });
  return batch;
}

Deletion DeleteInBatches(const CardKind& kind, int32_t scope, int64_t deadline) {
  for (uint32_t last_id = 0;;) {
    const std::vector<uint32_t> batch = FindBatch(kind, scope, last_id);
    if (batch.empty()) return Deletion::kFinished;
    bool is_late = false;
    for (auto id = batch.begin(); id != batch.end() && !is_late; ++id) {
      RemoveCard(kind, last_id = *id);
      // Asked after the removal, so a call that finds a card deletes at least one even with no
      // seconds left, and repeated requests come to an end.
      is_late = CurrentTimeStamp() > deadline;
    }
    HQXDataSystem::GetInstance().CommitAndClose();
    if (is_late) return Deletion::kOutOfTime;
  }
}

}  // namespace

Deletion DeleteCards(int32_t scope, int32_t seconds) {
  if (scope < kEverything) return Deletion::kFinished;
  const int64_t deadline = int64_t{CurrentTimeStamp()} + seconds;
  for (const CardKind* kind : {&kOfPersons, &kOfCompanies}) {
    if (DeleteInBatches(*kind, scope, deadline) == Deletion::kOutOfTime)
      return Deletion::kOutOfTime;
  }
  // Reached only when both kinds are finished. A call that ran out of time leaves the numbering
  // alone.
  if (scope == kEverything) GetCodeSetting().SetProperty("Max", 0);
  return Deletion::kFinished;
}

Deletion DeleteBook(uint32_t book_id, int32_t seconds) {
  const auto has_persons = [book_id] {
    return !FindBatch(kOfPersons, static_cast<int32_t>(book_id), 0).empty();
  };
  RequireBook(book_id);
  // A person whom another request adds between two batches would be left in the public part.
  do {
    // Each pass gets the full number of seconds anew.
    const Deletion result = DeleteCards(static_cast<int32_t>(book_id), seconds);
    if (result == Deletion::kOutOfTime) return result;
  } while (has_persons());
  GetBooks().RemoveByOID(book_id);
  return Deletion::kFinished;
}

void DeletePrivatePersons(uint32_t user_id) {
  if (user_id == 0) user_id = RequireLoginUserId();
  const ActingUser owner(user_id);
  auto* index = dynamic_cast<HAddressStringRelation*>(&GetPrivatePersonIndex(user_id));
  for (HMapWalk<HAddressItem> persons(index); const HObject* person = persons.Next();) {
    RemoveCard(kOfPersons, person->GetOID());
  }
}

void DeleteAllPrivatePersons() {
  // The ids are gathered first, so that the collection does not change while it is being visited.
  std::vector<uint32_t> person_ids;
  VisitCards(GetPersonCards(), 0, [&person_ids](HRecord& person) {
    if (IsPrivate(person)) person_ids.push_back(person.GetOID());
    return true;
  });
  for (const uint32_t person_id : person_ids) RemoveCard(kOfPersons, person_id);
}

}  // namespace AddressLogic
