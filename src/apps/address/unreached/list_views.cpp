/*
 * Copies the choices of a submitted form into records of the personal store, one record for each
 * kind of list. Tables of columns pair a stored key with the form's argument; SaveColumns copies
 * along such a table, and SaveItems does the same for the custom items defined at that moment. A
 * save writes every key of its table, even one that the form lacks, so that no earlier choice
 * stays behind there.
 */
#include "apps/address/unreached/list_views.h"

#include <span>

#include "apps/address/cards.h"
#include "apps/address/items.h"
#include "apps/address/members.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "server/stored.h"

namespace AddressLogic {

namespace {

struct Column {
  const char* key;
  // What the form calls it, if not the same.
  const char* argument = nullptr;
};

// One form fills the views of persons and of companies. "Yomi" and "Tel" are the companies'
// arguments there, so the persons' columns of that name take theirs from others.
constexpr Column kOfPersons[] = {
    {"Yomi", "PersonYomi"},
    {"CompanySign"},
    {"CompanyYomi"},
    {"CompanySection"},
    {"CompanyZip"},
    {"CompanyAddress"},
    {"CompanyRoute"},
    {"CompanyTel"},
    {"CompanyFax"},
    {"CompanyURL"},
    {"Post"},
    {"Tel", "PersonTel"},
    {"Mail"},
    {"Image"},
    {"Memo"},
    {address::kShownGroup},
};
constexpr Column kOfCompanies[] = {{"Yomi"},    {"Sign"},   {"Section"}, {"Zip"},
                                   {"Address"}, {"Route"},  {"Tel"},     {"Fax"},
                                   {"URL"},     {"Member"}, {"QID"}};
constexpr Column kOfUsers[] = {
    {"Yomi", "UYomi"}, {"Mail", "UMail"}, {"URL", "UURL"}, {"Tel", "UTel"}};

HRecord& GetView(const char* name) {
  return *AsRecord(
      GetOrCreateObject(&GetPersonalAddress(), name, HInterfaceKind::kRecord, HRecord::kClassName));
}

void SaveColumns(HRecord& view, std::span<const Column> columns, const HProperties& arguments) {
  for (const auto& [key, argument] : columns) {
    view.SetProperty(key, arguments.GetValue(argument ? argument : key));
  }
}

// The form calls an item by its id, behind the prefix.
void SaveItems(HRecord& view, ItemKind kind, const char* prefix, const HProperties& arguments) {
  for (const HObject* item : ListMembers<HTarget>(&GetItemDefinitions(kind))) {
    // With the prefix "C", item 57 is read from the argument "C57" and stored under 57.
    const HString name = HString::Formatted("%s%lu", prefix, item->GetOID());
    view.SetValueAt(item->GetOID(), arguments.GetValue(name));
  }
}

}  // namespace

HRecord& GetPersonView() { return GetView("View"); }

HRecord& GetCompanyView() { return GetView("CompanyView"); }

HRecord& GetUserView() { return GetView("UserView"); }

void SavePersonalView(const HProperties& arguments) {
  HRecord& persons = GetPersonView();
  SaveColumns(persons, kOfPersons, arguments);
  // Turned round, and therefore not in the table: the form's 1 is stored as 0, and its 0 as 1.
  persons.SetProperty("CompanyName", arguments.GetValue("CompanyName").GetLong() == 0 ? 1 : 0);
  SaveItems(persons, ItemKind::kCompany, "", arguments);
  SaveItems(persons, ItemKind::kPerson, "", arguments);

  HRecord& companies = GetCompanyView();
  SaveColumns(companies, kOfCompanies, arguments);
  // The prefix keeps this choice apart from the one for the same company item in the list of
  // persons, which is read above without a prefix.
  SaveItems(companies, ItemKind::kCompany, "C", arguments);

  // This must stay behind all that every form may change, since other forms end here.
  if (!IsSameName(arguments.GetValue("Available").GetString(), "Report")) return;
  persons.SetProperty("CompanyUser", arguments.GetValue("CompanyUser"));
  companies.SetProperty("User", arguments.GetValue("User"));
}

void SaveUserView(const HProperties& arguments) {
  SaveColumns(GetUserView(), kOfUsers, arguments);
  SaveItems(GetUserView(), ItemKind::kUserProfile, "U", arguments);
}

void SetPersonalAddressValue(const HString& name, uint32_t number) {
  if (!name.IsEmpty()) GetPersonalAddress().SetProperty(name, number);
}

void SetPersonalAddressArgument(const HValue& value) {
  GetPersonalAddress().SetProperty("Argument", value);
}

}  // namespace AddressLogic
