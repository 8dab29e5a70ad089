/*
 * Creates, edits, moves and deletes companies and keeps in step what depends on them: the indexes
 * by key, name and sign, the indexes of the users in charge, and the search texts that a company
 * and its persons hold about each other. A new card is added and filled before it is filed,
 * because the indexes take the keys that the filling makes; its code is settled after that. An
 * edit notes the old keys before the fields change, since Refile finds the index entries by them.
 * Moves and changes of the users in charge end by rebuilding the user index entries.
 */
#include "apps/address/editing/companies.h"

#include <map>

#include "apps/address/books.h"
#include "apps/address/card_access.h"
#include "apps/address/card_keys.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/editing/card_fields.h"
#include "apps/address/editing/card_files.h"
#include "apps/address/editing/company_codes.h"
#include "apps/address/editing/drafts.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/exception.h"
#include "foundation/values/vector.h"
#include "server/stored.h"
#include "system/stamps.h"

using namespace address;

namespace AddressLogic {

namespace {

constexpr char kUsersInCharge[] = "Users";

HString GetTypedCode(const HProperties& arguments) {
  return arguments.GetValue("CompanySign").GetString();
}

// `typed` decides whether `code` counts. A company that has a code is never numbered again.
void SetCode(HRecord& company, const HString& typed, const HString& code) {
  if (!IsCodeNumbered(typed)) return SetTypedCode(company, code);
  if (!HasValue(company, kSign)) {
    NumberCompanyCode(company, GetSignIndex(), GetCodeSetting());
  }
}

HRecord& AddCompanyCard() { return AddCard(GetCards(), HAddressCompany::kClassName); }

// Both keys must be on the card already. A new company has no persons yet, so their search text
// starts as kNoSearchText.
void FileNewCompany(uint32_t book_id, HRecord& company) {
  company.SetProperty(kSearchPerson, kNoSearchText);
  RequireDone(GetCompanyIndex().Add(GetText(company, kKey), &company));
  RequireDone(GetNameIndex().Add(GetText(company, kNameKey), &company));
  // Book 0 is the public part, which a company belongs to by having no book.
  if (book_id) AddCompanyToBook(book_id, company);
}

HRecord& AddCopy(uint32_t book_id, HRecord& source, const HProperties& arguments) {
  HRecord& company = AddCompanyCard();
  CopyCompanyFields(company, source, arguments);
  FileNewCompany(book_id, company);
  return company;
}

// Goes by the stored list of users, so it has to run before that list is changed; a user dropped
// earlier would keep his entry.
void LeaveUserIndexes(HTarget& company) {
  for (const uint32_t user_id : ListIds(company.GetObject(kUsersInCharge))) {
    const HString relation = GetInChargeRelation(user_id);
    company.RemoveRelation(relation);
  }
}

// Persons who are not private go along to the new book. Private ones stay where they are and lose
// their link to the company.
void MoveCompany(uint32_t book_id, HRecord& company) {
  company.RemoveRelation(kBook);
  if (book_id) AddCompanyToBook(book_id, company);
  bool has_lost_persons = false;
  // The list is a vector of its own, so persons can be unlinked while it is walked.
  for (HTarget* person : ListPersonsOf(company)) {
    if (!IsPrivate(*person)) {
      // Mostly his book is the company's, but he can have been linked from another.
      RequireReadableCard(*person);
      RequireWritableBookForMove(GetBookId(*person));
      SetPersonBook(book_id, GetBookId(*person), *person);
      continue;
    }
    person->RemoveRelation(kCompany);
    person->SetProperty(kSearchCompany, kNoSearchText);
    StampModifier(*person);
    StampNow(*person, kVersion);
    has_lost_persons = true;
  }
  // Persons who came along are still the company's, so its text about persons changes only when
  // private ones were lost.
  if (has_lost_persons) RefreshCompanySearch(company);
  // A user has one company index for each book, so the entries must pass from the old book's index
  // to the new one's, under the same key.
  ReindexCompanyUsers(book_id, company, GetText(company, kKey));
  StampModifier(company);
}

}  // namespace

uint32_t CreateCompanyFromArguments(uint32_t book_id, const CardForm& form, uint32_t source_id) {
  RequireWritableBook(book_id);
  // An id that names no company is no error: the new card then simply starts without copied files.
  HRecord* source = FindCard(source_id);
  if (source) RequireReadableCard(*source);
  HRecord& company = AddCompanyCard();
  // Only files come from the source; the fields come from the form. The copies must be there
  // before SetCompanyFields, whose removals and uploads act on them.
  if (source) CopyCardFiles(company, *source, ItemKind::kCompany);
  SetCompanyFields(company, form);
  FileNewCompany(book_id, company);
  const HString code = GetTypedCode(form.arguments);
  SetCode(company, code, code);
  return company.GetOID();
}

HRecord& CreateCompanyFromDraft(uint32_t book_id, const HProperties& arguments) {
  RequireWritableBook(book_id);
  HRecord& draft = GetCompanyDraft();
  HRecord& company = AddCopy(book_id, draft, arguments);
  // The form decides whether the code is numbered, but the code itself is the draft's. The other
  // callers pass the typed code for both.
  SetCode(company, GetTypedCode(arguments), GetText(draft, kSign));
  // Last, because the fields, the files and the code are all taken from the draft before this.
  ClearCompanyDraft(draft);
  return company;
}

HRecord& CreateCompany(uint32_t book_id, HRecord& source, const HProperties& arguments) {
  HRecord& company = AddCopy(book_id, source, arguments);
  // Numbers the company whatever "CompanySign" says; `arguments` only supply the words for the
  // name key.
  NumberCompanyCode(company, GetSignIndex(), GetCodeSetting());
  return company;
}

void EditCompany(uint32_t company_id, const CardForm& form) {
  HRecord& company = RequireWritableCard(GetCompanyCard(company_id));
  const HString old_key = GetText(company, kKey);
  const HString old_name_key = GetText(company, kNameKey);
  StampModifier(company);
  SetCompanyFields(company, form);
  if (Refile(GetCompanyIndex(), company, kKey, old_key)) {
    // The user indexes are filed by the same key, so they need rebuilding only when it has
    // changed.
    ReindexCompanyUsers(GetBookId(company), company, GetText(company, kKey));
  }
  Refile(GetNameIndex(), company, kNameKey, old_name_key);
  // Each person carries a copy of the company's search text, which is renewed here even if the
  // keys stayed the same.
  RefreshCompanyPersons(company, GetText(company, kSearchCompany));
  const HString code = GetTypedCode(form.arguments);
  SetCode(company, code, code);
}

bool DeleteCompany(uint32_t company_id) {
  HRecord* company = FindCard(company_id);
  if (!company) return false;
  // Done while the card still exists, since its list of files and its persons are reached through
  // it.
  ReleaseCompanyFiles(RequireWritableCard(*company));
  return GetCards().RemoveByOID(company_id);
}

void SetCompanyUsers(uint32_t company_id, const HProperties& arguments) {
  HRecord& company = RequireWritableCard(GetCompanyCard(company_id));
  // Must precede RemoveAll: the relations to take away are found through the old list.
  LeaveUserIndexes(company);
  HVector& users = GetOrCreateValues(company, kUsersInCharge);
  users.RemoveAll();
  for (const HValue& member : ListArguments(arguments, "Members")) {
    // Skips 0 and repeats, so that members 5, 0 and 5 leave just user 5.
    if (const uint32_t user_id = member.GetDWord()) AddOnce(users, user_id);
  }
  ReindexCompanyUsers(GetBookId(company), company, GetText(company, kKey));
}

void MoveCompaniesToBook(uint32_t book_id, std::span<const uint32_t> company_ids) {
  RequireWritableBookForMove(book_id);
  for (const uint32_t company_id : company_ids) {
    HRecord* company = FindCard(company_id);
    if (!company) throw HQXException(kErrorNoSuchCompany);
    // A company that is in the book already is passed over, without asking for the right to change
    // it.
    if (GetBookId(*company) != book_id) MoveCompany(book_id, RequireWritableCard(*company));
  }
}

void RefreshCompanyPersons(HTarget& company, const HString& search_text) {
  for (HTarget* person : ListPersonsOf(company)) {
    person->SetProperty(kSearchCompany, search_text);
    StampNow(*person, kVersion);
  }
}

// Gathers the persons' texts anew, keeping private ones apart by owner. With public persons A and
// B and a private C of user 7, kSearchPerson gets the texts of A and B, and C's goes under the key
// for user 7 alone.
void RefreshCompanySearch(HTarget& company) {
  const SearchedFields fields(ItemKind::kPerson);
  HString public_text;
  std::map<uint32_t, HString> private_texts;
  for (HTarget* person : ListPersonsOf(company)) {
    HString& text =
        IsPrivate(*person) ? private_texts[person->GetProperty(kOwner).GetDWord()] : public_text;
    if (HRecord* card = AsRecord(person)) text += fields.GetText(*card);
  }
  company.RemoveProperty(kSearchPrivate);
  company.SetProperty(kSearchPerson, public_text.IsEmpty() ? HString(kNoSearchText) : public_text);
  for (const auto& [owner, text] : private_texts) {
    const HString key = GetPrivateSearchKey(owner);
    company.SetProperty(key, text);
  }
}

void ReindexCompanyUsers(uint32_t book_id, HTarget& company, const HString& key) {
  // Clearing first keeps a repeated call from adding a second entry. It also drops entries in
  // another book's index, as the relation is named by the user without the book.
  LeaveUserIndexes(company);
  for (const uint32_t user_id : ListIds(company.GetObject(kUsersInCharge))) {
    GetUserCompanyIndex(book_id, user_id).Add(key, &company);
  }
}

// The keys lack further words that an import has left out, so they are shortened and not made anew.
void RefileCompaniesByName() {
  HProperties words;
  AddLegalForms(words);
  VisitCards(GetCards(), 0, [&words](HRecord& company) {
    const HString old_key = GetText(company, kNameKey);
    HString key;
    // When no key comes out, the old one stays, and Refile then finds nothing to change.
    if (MakeNameKey(old_key, words, false, key)) company.SetProperty(kNameKey, key);
    Refile(GetNameIndex(), company, kNameKey, old_key);
    return true;
  });
}

// The persons outlast the company here, so they give up its search text and are no longer found by
// it.
void ReleaseCompanyFiles(HRecord& company) {
  RemoveAllCardFiles(company);
  RefreshCompanyPersons(company, kNoSearchText);
}

}  // namespace AddressLogic

HRecord& address::AddCard(HCollection& cards, const char* class_name) {
  HRecord* card = AsRecord(NewObjectLike(class_name, &AddressLogic::GetAddressRoot()));
  StampCreator(*card);
  StampModifier(*card);
  // A card that cannot be added raises here, so callers only ever get one that is in the
  // collection.
  RequireDone(cards.Add(card));
  return *card;
}

// Call it after the property has its new value. Several cards can share a key, so the entry is
// picked by the old key together with the card's id.
bool address::Refile(HMap& index, HTarget& card, const char* property, const HString& old_key) {
  const HString key = GetText(card, property);
  if (key == old_key) return false;
  RequireDone(index.ChangeKey(old_key, card.GetOID(), key));
  return true;
}
