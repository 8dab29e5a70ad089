#include "apps/address/address_book.h"

#include "apps/address/books.h"
#include "apps/address/card_records.h"
#include "apps/address/cards.h"
#include "apps/address/editing/companies.h"
#include "apps/address/items.h"
#include "apps/address/lists/indexes.h"
#include "apps/address/lists/sorted_lists.h"
#include "apps/address/mail_index.h"
#include "objectdb/model/class_registry.h"
#include "system/system_hooks.h"
#include "system/upgrade.h"

namespace {

void SetUpAddressBook() {
  using namespace AddressLogic;
  for (const ItemKind kind : {ItemKind::kCompany, ItemKind::kPerson, ItemKind::kUserProfile}) {
    GetItemDefinitions(kind);
  }
  GetCodeSetting();
  GetCards();
  GetPersonCards();
  GetCompanyIndex();
  GetPersonIndex();
  GetNameIndex();
  GetSignIndex();
  GetMailIndex();
  GetBooks();
}

}  // namespace

void RegisterAddressBook() {
  RegisterClasses<HAddressPerson, HAddressCompany, HAddressPersonList, HAddressCompanyList,
                  HAddressDateList, HAddressSignRelation, HAddressCompanyRelation,
                  HAddressStringRelation>();
  GetSystemHooks().set_up_installation.push_back(SetUpAddressBook);
  GetSystemHooks().upgrade_steps.push_back({.name = "LegalForms",
                                            .below_scheme = kSchemeOfLegalForms,
                                            .run = AddressLogic::RefileCompaniesByName});
}
