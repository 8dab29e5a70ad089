#include "apps/address/cards.h"

#include "apps/address/books.h"
#include "apps/address/card_access.h"
#include "apps/address/card_keys.h"
#include "apps/address/card_records.h"
#include "apps/address/lists/indexes.h"
#include "apps/address/lists/sorted_lists.h"
#include "apps/address/members.h"
#include "apps/users/membership.h"
#include "foundation/error_codes.h"
#include "objectdb/trees/number_maps.h"
#include "server/relations.h"
#include "server/stored.h"
#include "server/system.h"
#include "system/personal_logic.h"
#include "system/system_logic.h"

using namespace address;

namespace {

constexpr int kLongestFuzzyCode = 9;

HCollection& GetCardSet(HTarget& side) {
  return *AsCollection(
      GetOrCreateObject(&side, "Cards", HInterfaceKind::kCollection, HTreeSet::kClassName));
}

HMap& GetReadingIndex(HTarget& owner, const char* name, const char* peer_name) {
  return GetOrCreateMapRelation(owner, name, peer_name, HAddressStringRelation::kClassName);
}

HRecord& RequireCard(HRecord* card) {
  if (!card) throw HServerException(kErrorObjectMissing);
  return *card;
}

}  // namespace

namespace AddressLogic {

HTarget& GetAddressRoot() {
  return *AsTarget(GetOrCreateObject(&GetCurrentSystem(), "Address", HInterfaceKind::kTarget));
}

HTarget& GetAddressConfig() { return GetOrCreateChild(GetAddressRoot(), "Config"); }

HTarget& GetBookOrRoot(uint32_t book_id) { return book_id ? GetBook(book_id) : GetAddressRoot(); }

HTarget& GetCompanyObject(uint32_t book_id) {
  return GetOrCreateChild(GetBookOrRoot(book_id), "Company");
}

HTarget& GetPersonObject(uint32_t book_id) {
  return GetOrCreateChild(GetBookOrRoot(book_id), "Person");
}

HCollection& GetCards(uint32_t book_id) { return GetCardSet(GetCompanyObject(book_id)); }

HCollection& GetPersonCards(uint32_t book_id) { return GetCardSet(GetPersonObject(book_id)); }

HMap& GetCompanyIndex(uint32_t book_id) {
  return GetReadingIndex(GetBookOrRoot(book_id), "CompanyIndex", "AC");
}

HMap& GetPersonIndex(uint32_t book_id) {
  return GetReadingIndex(GetBookOrRoot(book_id), "PersonIndex", "AP");
}

HMap& GetNameIndex() {
  return GetOrCreateMapRelation(GetCompanyObject(), "Index", "ACI",
                                HAddressCompanyRelation::kClassName);
}

HMap& GetSignIndex() {
  return GetOrCreateMapRelation(GetAddressRoot(), "SignIndex", "SignIndex",
                                HAddressSignRelation::kClassName);
}

HTarget& GetUserIndexOwner(uint32_t book_id, uint32_t user_id) {
  HTarget& book = GetBookOrRoot(book_id);
  HMap* users =
      AsMap(GetOrCreateObject(&book, "Users", HInterfaceKind::kMap, HDWordMap::kClassName));
  if (HTarget* owner = AsTarget(users->Seek(user_id))) return *owner;
  HPersist* owner = NewObjectLike(HTarget::kClassName, &book);
  if (!users->Add(user_id, owner)) throw HServerException(kErrorCannotMakeObject);
  return *AsTarget(owner);
}

HMap& GetPrivatePersonIndex(uint32_t user_id) {
  return GetReadingIndex(GetUserIndexOwner(0, user_id), "PersonIndex", "AUP");
}

HMap& GetUserCompanyIndex(uint32_t book_id, uint32_t user_id) {
  const HString peer_name = GetInChargeRelation(user_id);
  return GetReadingIndex(GetUserIndexOwner(book_id, user_id), "CompanyIndex", peer_name);
}

HTarget& GetPersonalAddress() {
  return GetOrCreateChild(HPersonalLogic::GetPersonalRoot(), "Address");
}

HRecord& GetCompanyCard(uint32_t company_id) { return RequireCard(FindCard(company_id)); }

HRecord& GetPersonCard(uint32_t person_id) { return RequireCard(FindPersonCard(person_id)); }

HRecord* FindPersonCard(uint32_t person_id) {
  return AsRecord(GetPersonCards().GetByOID(person_id));
}

std::vector<HRecord*> ListPersonsByKey(const HString& key) {
  // Not by Seek, for the reason that FindCompanyByName has.
  auto& index = RequireClass<HAddressStringRelation>(dynamic_cast<HObject*>(&GetPersonIndex()));
  std::vector<HRecord*> persons;
  for (const HAddressItem& entry : index.ListKey(key)) {
    if (HRecord* person = AsRecord(index.GetItemObject(entry))) persons.push_back(person);
  }
  return persons;
}

HRecord* FindCard(uint32_t company_id, uint32_t* book_id, bool* readable, uint32_t user_id) {
  HRecord* company = AsRecord(GetCards().GetByOID(company_id));
  if (!company) return nullptr;
  if (book_id && GetBookId(*company)) *book_id = GetBookId(*company);
  if (readable && !MayReadCard(*company, user_id)) *readable = false;
  return company;
}

HRecord* FindCompanyBySign(const HString& code, bool fuzzy) {
  HMap& index = GetSignIndex();
  HObject* company = index.Seek(code);
  HString padded = fuzzy ? NormalizeDigitCode(code) : HString();
  while (!company && !padded.IsEmpty() && padded.GetLength() < kLongestFuzzyCode) {
    padded.Insert(0, "0");
    company = index.Seek(padded);
  }
  return AsRecord(company);
}

uint32_t FindCompanyByName(uint32_t book_id, const HString& name, const HString& section,
                           const HProperties& words) {
  const HString key = RequireNameKey(name, words);
  const bool has_sections = !IsFieldDisabled(ItemKind::kCompany, "Section");
  // Not by Seek: its collection hides cards by the request, and a page may be walking it.
  auto& index = RequireClass<HStringMap>(dynamic_cast<HObject*>(&GetNameIndex()));
  for (const HStringItem& entry : index.ListKey(key)) {
    HTarget* company = AsTarget(index.GetItemObject(entry));
    if (!company || GetText(*company, "Name") != name || GetBookId(*company) != book_id) continue;
    if (!has_sections || GetText(*company, "Section") == section) return entry.oid;
  }
  return 0;
}

HTarget* FindUserByName(const HString& name) {
  return users::FindUser(HSystemLogic::FindUserIdByName(name));
}

HString GetCompanyLongName(HObject& company) {
  const HString name = GetText(company, "Name");
  if (IsFieldDisabled(ItemKind::kCompany, "Section")) return name;
  return name + " " + GetText(company, "Section");
}

void LinkPersonToCompany(HTarget& person, HTarget& company) {
  GetOrCreateRelation(&company, kPersons, kOneToMany, kCompany, HAddressPersonList::kClassName);
  RequireDone(person.CreateRelation(kCompany, &company, kPersons, kMemberOfList));
}

}  // namespace AddressLogic

namespace address {

uint32_t GetBookId(HTarget& card) {
  const HObject* book = card.GetRelation(kBook);
  return book ? book->GetOID() : 0;
}

HRecord* FindCompanyOf(HTarget& person) { return AsRecord(person.GetRelation(kCompany)); }

std::vector<HTarget*> ListPersonsOf(HTarget& company) {
  return ListMembers<HTarget>(AsCollection(company.GetRelation(kPersons)));
}

HString GetInChargeRelation(uint32_t user_id) { return HString::Formatted("User%lu", user_id); }

void VisitCards(HCollection& cards, uint32_t first_id, const std::function<bool(HRecord&)>& visit) {
  HTreeSet& set = RequireClass<HTreeSet>(dynamic_cast<HObject*>(&cards));
  HTreeSet::Cursor cursor(set);
  HDWordItem first;
  first.key = first_id;
  cursor.Seek(first, 0, false);
  for (bool goes_on = true; goes_on && cursor.Get(); cursor.Move(false)) {
    bool newly_loaded = false;
    HRecord* card = AsRecord(set.GetDatabase()->GetObject(cursor.Get()->oid, &newly_loaded));
    if (!card) continue;
    goes_on = visit(*card);
    if (newly_loaded) card->Unload();
  }
}

}  // namespace address
