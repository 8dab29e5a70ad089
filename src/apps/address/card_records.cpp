#include "apps/address/card_records.h"

#include <span>

#include "apps/address/card_access.h"
#include "apps/address/cards.h"
#include "apps/address/members.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/flag.h"
#include "foundation/values/named_table.h"
#include "system/general_system.h"
#include "system/login_user.h"

using AddressLogic::ItemKind;

namespace address {

namespace {

using Computed = HValue (*)(HRecord& card);

HValue GetPersonName(HRecord& person) {
  const HString last = GetText(person, "LastName");
  const HString first = GetText(person, "FirstName");
  return last.IsEmpty() || first.IsEmpty() ? last + first : last + " " + first;
}

HValue GetPersonReading(HRecord& person) {
  return GetText(person, "LastYomi") + " " + GetText(person, "FirstYomi");
}

HValue GetLastChange(HRecord& person) {
  const HValue own = person.GetProperty("MTime");
  HObject* company = person.GetRelation(kCompany);
  const HValue others = company ? company->GetProperty("MTime") : HValue();
  return others.Compare(own) > 0 ? others : own;
}

// User 0 is whoever is logged in.
HValue IsReadableBy(uint32_t user_id, HRecord& card) {
  if (!IsPrivate(card)) return 1;
  if (user_id == 0) user_id = FindLoginId();
  return TrueOrEmpty(user_id != 0 && card.GetProperty(kOwner).GetDWord() == user_id);
}

HValue MayRead(HRecord& card) { return TrueOrEmpty(AddressLogic::MayReadCard(card)); }

HValue GetSearchText(ItemKind kind, HRecord& card) {
  if (!GetCurrentSystem().GetObject("Address")) return HValue();
  return SearchedFields(kind).GetText(card);
}

constexpr Named<Computed> kOfPersons[] = {
    {"Name", GetPersonName},
    {"Yomi", GetPersonReading},
    {"Readable", [](HRecord& card) { return IsReadableBy(AddressLogic::GetActingUser(), card); }},
    {"MayRead", MayRead},
    {"TimeStamp", GetLastChange},
    {kSearchPerson, [](HRecord& card) { return GetSearchText(ItemKind::kPerson, card); }},
};

constexpr Named<Computed> kOfCompanies[] = {
    {"Readable", [](HRecord& card) { return IsReadableBy(0, card); }},
    {"MayRead", MayRead},
    {kSearchCompany, [](HRecord& card) { return GetSearchText(ItemKind::kCompany, card); }},
    {"LongName", [](HRecord& card) { return HValue(AddressLogic::GetCompanyLongName(card)); }},
};

}  // namespace

HString GetPrivateSearchKey(uint32_t owner) {
  return HString::Formatted("%s%lu", kSearchPrivate, owner);
}

SearchedFields::SearchedFields(ItemKind kind) : of_persons_(kind == ItemKind::kPerson) {
  HObject* owner = FindItemOwner(kind);
  using Fields = std::span<const char* const>;
  for (const char* field : of_persons_ ? Fields(kPersonFields) : Fields(kCompanyFields)) {
    if (!IsFieldDisabled(owner, field)) fields_.push_back(field);
  }
  for (const HObject* item : ListValueItems(kind)) items_.push_back(item->GetOID());
}

HString SearchedFields::GetText(HRecord& card) const {
  const auto get = [&card](const char* key) { return ::GetText(card, key); };
  HString text = of_persons_ ? get("LastName") + get("FirstName") + "\n" + get("LastYomi") +
                                   get("FirstYomi") + "\n"
                             : get("Name") + "\n" + get("Yomi") + "\n";
  const auto add_line = [&text](const HValue& value) {
    if (value.IsEmpty()) return;
    text += value.GetString();
    text += '\n';
  };
  for (const char* field : fields_) add_line(card.GetProperty(field));
  for (const uint32_t item : items_) add_line(card.GetValueAt(item));
  return text;
}

}  // namespace address

HValue HAddressPerson::GetProperty(const char* name) {
  const auto* compute = FindNamed(address::kOfPersons, name);
  return compute ? (*compute)(*this) : HRecord::GetProperty(name);
}

HValue HAddressCompany::GetProperty(const char* name) {
  const auto* compute = FindNamed(address::kOfCompanies, name);
  return compute ? (*compute)(*this) : HRecord::GetProperty(name);
}

void HAddressCompany::RemoveProperty(const char* name) {
  constexpr std::string_view kPrefix = address::kSearchPrivate;
  if (name && IsSameName(name, kPrefix)) {
    std::vector<HString> keys;
    for (const auto& property : GetProperties()) {
      const HString& key = property.name;
      const bool has_prefix = StrStartsWithNoCase(key, address::kSearchPrivate);
      if (has_prefix && IsDigits(key.View().substr(kPrefix.size()))) keys.push_back(key);
    }
    for (const HString& key : keys) HRecord::RemoveProperty(key);
  }
  HRecord::RemoveProperty(name);
}
