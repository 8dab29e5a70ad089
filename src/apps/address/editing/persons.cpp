#include "apps/address/editing/persons.h"

#include "apps/address/books.h"
#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/editing/card_fields.h"
#include "apps/address/editing/card_files.h"
#include "apps/address/editing/companies.h"
#include "apps/address/editing/drafts.h"
#include "apps/address/errors.h"
#include "apps/address/mail_index.h"
#include "apps/address/members.h"
#include "apps/address/personal/groups.h"
#include "foundation/exception.h"
#include "server/stored.h"
#include "system/login_user.h"
#include "system/stamps.h"

using namespace address;

namespace AddressLogic {

namespace {

void RequirePlace(uint32_t book_id, bool is_private) {
  RequireWritableBook(book_id);
  if (book_id && is_private) throw HQXException(kErrorPrivateCardInBook);
}

HRecord& GetReadableCompany(uint32_t company_id) {
  HRecord& company = GetCompanyCard(company_id);
  RequireReadableCard(company);
  return company;
}

HRecord& AddPersonCard() {
  HRecord& person = AddCard(GetPersonCards(), HAddressPerson::kClassName);
  StampNow(person, kVersion);
  return person;
}

void StampChange(HRecord& person) {
  StampModifier(person);
  StampNow(person, kVersion);
}

void FileAsPrivate(HRecord& person) {
  const uint32_t user_id = RequireLoginUserId();
  person.SetProperty(kPrivate, 1);
  person.SetProperty(kOwner, user_id);
  RequireDone(GetPrivatePersonIndex(user_id).Add(GetText(person, kKey), &person));
}

void FileNewPerson(HRecord& person, uint32_t book_id, bool is_private) {
  RequireDone(GetPersonIndex().Add(GetText(person, kKey), &person));
  if (is_private) FileAsPrivate(person);
  if (book_id) AddPersonToBook(book_id, person);
  UpdateMailIndex(person.GetOID(), "", GetText(person, "Mail"));
}

// Links him to the company, or to none, and brings the search texts of all three up to date.
void ChangeCompany(HRecord& person, HRecord* company) {
  HRecord* former = FindCompanyOf(person);
  person.RemoveRelation(kCompany);
  if (former && former != company) RefreshCompanySearch(*former);
  person.SetProperty(kSearchCompany,
                     company ? company->GetProperty(kSearchCompany) : HValue(kNoSearchText));
  if (!company) return;
  LinkPersonToCompany(person, *company);
  RefreshCompanySearch(*company);
}

void RefreshHisCompany(HRecord& person) {
  if (HRecord* company = FindCompanyOf(person)) RefreshCompanySearch(*company);
}

HRecord& GetDraftedCompany(uint32_t book_id, HRecord& draft, const HProperties& arguments) {
  const HValue company_id = draft.GetProperty(kDraftCompany);
  if (company_id.IsEmpty()) return CreateCompanyFromDraft(book_id, arguments);
  HRecord& company = GetReadableCompany(company_id.GetDWord());
  return GetBookId(company) == book_id ? company : CreateCompany(book_id, company, arguments);
}

}  // namespace

uint32_t CreatePersonFromArguments(const NewPerson& wanted, const CardForm& form) {
  RequirePlace(wanted.book_id, wanted.is_private);
  HRecord* company = wanted.company_id ? &GetReadableCompany(wanted.company_id) : nullptr;
  HRecord* source = FindPersonCard(wanted.source_id);
  if (source) RequireReadableCard(*source);

  HRecord& person = AddPersonCard();
  if (source) CopyCardFiles(person, *source, ItemKind::kPerson);
  SetPersonFields(person, form);
  FileNewPerson(person, wanted.book_id, wanted.is_private);
  ChangeCompany(person, company);
  return person.GetOID();
}

uint32_t CreatePersonFromDraft(uint32_t book_id, const HProperties& arguments,
                               DraftCompany company) {
  HRecord& draft = GetPersonDraft();
  RequirePlace(book_id, IsPrivate(draft));
  HRecord& person = AddPersonCard();
  CopyPersonFields(person, draft);
  FileNewPerson(person, book_id, IsPrivate(draft));
  const bool has_company = company == DraftCompany::kAsDrafted;
  ChangeCompany(person, has_company ? &GetDraftedCompany(book_id, draft, arguments) : nullptr);
  ClearPersonDraft(draft);
  return person.GetOID();
}

void EditPerson(uint32_t person_id, const CardForm& form) {
  HRecord& person = RequireWritableCard(GetPersonCard(person_id));
  const HString old_key = GetText(person, kKey);
  const HString old_mail = GetText(person, "Mail");
  StampChange(person);
  SetPersonFields(person, form);

  HRecord* company = FindCompanyOf(person);
  if (Refile(GetPersonIndex(), person, kKey, old_key)) {
    RekeyPerson(person, old_key, GetText(person, kKey));
    if (company) LinkPersonToCompany(person, *company);
  }
  if (company) {
    RefreshCompanySearch(*company);
  } else {
    person.SetProperty(kSearchCompany, kNoSearchText);
  }
  UpdateMailIndex(person_id, old_mail, GetText(person, "Mail"));

  if (GetBookId(person) != 0) return;
  const HValue is_private = form.arguments.GetValue(kPrivate);
  if (is_private.IsEmpty() || is_private == HValue(0)) {
    MakePersonPublic(person_id);
  } else {
    MakePersonPrivate(person_id);
  }
}

void SetPersonCompany(uint32_t person_id, uint32_t company_id) {
  HRecord& person = RequireWritableCard(GetPersonCard(person_id));
  if (company_id == 0 && !FindCompanyOf(person)) return;
  ChangeCompany(person, company_id ? &GetReadableCompany(company_id) : nullptr);
  StampChange(person);
}

void DeletePerson(uint32_t person_id) {
  HRecord* person = FindPersonCard(person_id);
  if (!person) return;
  ReleasePerson(RequireWritableCard(*person));
  GetPersonCards().RemoveByOID(person_id);
}

void MakePersonPrivate(uint32_t person_id) {
  HRecord& person = GetPersonCard(person_id);
  RequireReadableCard(person);
  if (HasFlag(person, kPrivate)) return;
  if (GetBookId(person) != 0) throw HQXException(kErrorPrivateCardInBook);
  LeaveGroupsOfOthers(person);
  FileAsPrivate(person);
  RefreshHisCompany(person);
}

bool MakePersonPublic(uint32_t person_id) {
  HRecord& person = GetPersonCard(person_id);
  RequireReadableCard(person);
  if (!IsPrivate(person)) return false;
  person.RemoveProperty(kPrivate);
  GetPrivatePersonIndex(RequireLoginUserId()).Remove(GetText(person, kKey), person_id);
  RefreshHisCompany(person);
  return true;
}

void RekeyPerson(HRecord& person, const HString& old_key, const HString& new_key) {
  if (IsPrivate(person)) {
    RequireDone(
        GetPrivatePersonIndex(RequireLoginUserId()).ChangeKey(old_key, person.GetOID(), new_key));
  }
  SortIntoGroupsAgain(person);
}

void ReleasePerson(HRecord& person) {
  RemoveAllCardFiles(person);
  ChangeCompany(person, nullptr);
  UpdateMailIndex(person.GetOID(), GetText(person, "Mail"), "");
}

}  // namespace AddressLogic
