#include "apps/address/editing/drafts.h"

#include <vector>

#include "apps/address/card_access.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/editing/card_files.h"
#include "apps/address/errors.h"
#include "apps/address/members.h"
#include "foundation/exception.h"
#include "foundation/values/flag.h"
#include "server/stored.h"

using namespace address;

namespace AddressLogic {

namespace {

constexpr char kChosenBook[] = "BID";
constexpr char kChosenGroup[] = "Group";

// The standard fields that a form has, and a card.
std::vector<const char*> ListFields(ItemKind kind) {
  std::vector<const char*> fields;
  const auto add = [&fields](const auto& more) {
    fields.insert(fields.end(), std::begin(more), std::end(more));
  };
  if (kind == ItemKind::kPerson) {
    add(kPersonNames);
    add(kPersonFields);
  } else {
    fields = {"Name", "Yomi", kSign};
    add(kCompanyFields);
    add(kRouteFields);
  }
  return fields;
}

HRecord& GetDraft(const char* name, const char* class_name) {
  HTarget& drafts = GetOrCreateChild(GetPersonalAddress(), "Draft");
  return *AsRecord(GetOrCreateObject(&drafts, name, HInterfaceKind::kRecord, class_name));
}

void Clear(HRecord& draft) {
  RemoveAllDraftFiles(draft);
  draft.RemoveAllProperties();
  draft.RemoveAllValues();
}

void CopyToDraft(HRecord& draft, HRecord& card, ItemKind kind) {
  RequireReadableCard(card);
  for (const char* field : ListFields(kind)) draft.SetProperty(field, card.GetProperty(field));
  for (const HObject* item : ListValueItems(kind)) {
    draft.SetValueAt(item->GetOID(), card.GetValueAt(item->GetOID()));
  }
  CopyCardFilesToDraft(draft, card, kind);
}

void TakeArguments(HRecord& draft, const HProperties& arguments, ItemKind kind) {
  for (const char* field : ListFields(kind)) {
    const HString name =
        kind == ItemKind::kCompany ? GetCompanyArgumentName(field) : HString(field);
    draft.SetProperty(field, arguments.GetValue(name));
  }
  for (const HObject* item : ListValueItems(kind)) {
    draft.SetValueAt(item->GetOID(), arguments.GetValueByNumber(item->GetOID()));
  }
}

// An id of 0 is not stored: a person made from the draft would look for that company.
void ChooseCompany(HRecord& draft, uint32_t company_id) {
  draft.SetProperty(kDraftCompany, company_id ? HValue(company_id) : HValue());
}

}  // namespace

HRecord& GetPersonDraft() { return GetDraft("Person", HAddressPerson::kClassName); }

HRecord& GetCompanyDraft() { return GetDraft("Company", HAddressCompany::kClassName); }

void ClearPersonDraft(HRecord& draft) { Clear(draft); }

void ClearCompanyDraft(HRecord& draft) { Clear(draft); }

HRecord& StartPersonDraft(uint32_t person_id) {
  HRecord& draft = GetPersonDraft();
  ClearPersonDraft(draft);
  if (HRecord* person = FindPersonCard(person_id)) CopyPersonToDraft(draft, *person);
  return draft;
}

HRecord& StartCompanyDraft(uint32_t company_id) {
  HRecord& draft = GetCompanyDraft();
  ClearCompanyDraft(draft);
  if (HRecord* company = FindCard(company_id)) CopyCompanyToDraft(draft, *company);
  return draft;
}

void CopyPersonToDraft(HRecord& draft, HRecord& person) {
  CopyToDraft(draft, person, ItemKind::kPerson);
  draft.SetProperty(kPrivate, person.GetProperty(kPrivate));
  if (const HRecord* company = FindCompanyOf(person)) ChooseCompany(draft, company->GetOID());
}

void CopyCompanyToDraft(HRecord& draft, HRecord& company) {
  CopyToDraft(draft, company, ItemKind::kCompany);
}

void FillPersonDraft(HRecord& draft, const CardForm& form) {
  TakeArguments(draft, form.arguments, ItemKind::kPerson);
  draft.SetProperty(kChosenGroup, form.arguments.GetValue(kChosenGroup));
  ApplyPersonDraftFiles(draft, form);
}

void FillCompanyDraft(HRecord& draft, const CardForm& form) {
  draft.SetProperty(kChosenBook, form.arguments.GetValue(kChosenBook).GetDWord());
  TakeArguments(draft, form.arguments, ItemKind::kCompany);
  ApplyCompanyDraftFiles(draft, form);
}

HRecord& PersonDraftFromRequest(uint32_t company_id, bool is_private, const CardForm& form) {
  const uint32_t book_id = form.arguments.GetValue(kChosenBook).GetDWord();
  if (book_id && is_private) throw HQXException(kErrorPrivateCardInBook);
  HRecord& draft = GetPersonDraft();
  draft.SetProperty(kChosenBook, book_id);
  FillPersonDraft(draft, form);
  draft.SetProperty(kPrivate, TrueOrEmpty(is_private));
  ChooseCompany(draft, company_id);
  return draft;
}

HRecord& CompanyDraftFromRequest(const CardForm& form) {
  HRecord& draft = GetCompanyDraft();
  FillCompanyDraft(draft, form);
  return draft;
}

void SetDraftCompany(uint32_t company_id) {
  ChooseCompany(GetPersonDraft(), company_id);
  if (company_id == 0) ClearCompanyDraft(GetCompanyDraft());
}

}  // namespace AddressLogic
