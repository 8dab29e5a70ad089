#include "apps/address/lists/card_search.h"

#include <utility>

#include "apps/address/card_access.h"
#include "apps/address/cards.h"
#include "apps/address/members.h"
#include "foundation/text/string_search.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/named_table.h"
#include "objectdb/model/container_list.h"
#include "system/general_system.h"
#include "system/login_user.h"

using AddressLogic::ItemKind;
using AddressLogic::MayReadCard;

namespace address {

namespace {

// Tests a related card and frees it, unless somebody else holds it too.
template <class Test>
bool TestAndFree(HRecord* card, const Test& test) {
  if (!card) return false;
  HObjectPointer in_use(card);
  const bool passes = test(*card);
  in_use.Set(nullptr);
  card->Unload();
  return passes;
}

template <class Test>
bool HisCompanyPasses(HRecord& person, const Test& test) {
  return TestAndFree(FindCompanyOf(person),
                     [&test](HRecord& company) { return MayReadCard(company) && test(company); });
}

template <class Test>
bool OneOfItsPersonsPasses(HRecord& company, const Test& test) {
  const HObjectPointer list(company.GetRelation(kPersons));
  for (HListWalk persons(AsCollection(list.Get())); HObject* person = persons.Next();) {
    if (TestAndFree(AsRecord(person), test)) return true;
  }
  return false;
}

// "PersonMail" asks about a person's "Mail", "Person12" about his item 12. Nothing for a condition
// that is not about that side.
std::optional<HSearchCondition> TurnTo(const char* side, HSearchCondition condition) {
  if (!StrStartsWithNoCase(condition.name, side)) return std::nullopt;
  condition.name = condition.name.MidFrom(StringLengthOrZero(side));
  if (IsDigits(condition.name))
    condition.field = HValue(std::exchange(condition.name, {})).GetLong();
  return condition;
}

bool CardMeets(ItemKind kind, HRecord& card, const HSearchCondition& condition) {
  HObject* settings = FindItemOwner(kind);
  if (condition.field != 0) {
    return settings && condition.Match(card.GetValueAt(static_cast<uint32_t>(condition.field)));
  }
  return !IsFieldDisabled(settings, condition.name) &&
         condition.Match(card.GetProperty(condition.name));
}

}  // namespace

CardSearch::CardSearch(Scope scope)
    : scope_(std::move(scope)), private_text_key_(GetPrivateSearchKey(FindLoginId())) {}

std::optional<bool> CardSearch::HasWord(HRecord& card, const HString& where,
                                        const HString& word) const {
  if (IsSameName(where, "All")) {
    return scope_.of_companies ? CompanyOrItsPersonsHave(card, word)
                               : PersonOrHisCompanyHas(card, word);
  }
  if (IsSameName(where, "Person")) {
    return PersonHas(card, word) && (!scope_.combined || HisCompanyHas(card, word));
  }
  if (IsSameName(where, "Company")) {
    return CompanyHas(card, word) && (!scope_.combined || OneOfItsPersonsHas(card, word));
  }
  return std::nullopt;
}

bool CardSearch::PersonHas(HRecord& person, const HString& word) const {
  return HasSearchWord(of_persons_.GetText(person), word);
}

bool CardSearch::CompanyHas(HRecord& company, const HString& word) const {
  return IsSameName(GetText(company, kSign), word) ||
         HasSearchWord(of_companies_.GetText(company), word);
}

bool CardSearch::HisCompanyHas(HRecord& person, const HString& word) const {
  return HisCompanyPasses(person, [&](HRecord& company) { return CompanyHas(company, word); });
}

bool CardSearch::OneOfItsPersonsHas(HRecord& company, const HString& word) const {
  return OneOfItsPersonsPasses(
      company, [&](HRecord& person) { return scope_.lists(person) && PersonHas(person, word); });
}

// The kept texts spare a search the related cards, but for its hits: a person and his company can
// lie in different books, so the card that the word came from may be a hidden one.
bool CardSearch::PersonOrHisCompanyHas(HRecord& person, const HString& word) const {
  if (PersonHas(person, word)) return true;
  const HString kept = GetText(person, kSearchCompany);
  if (scope_.combined || kept.IsEmpty()) return HisCompanyHas(person, word);
  return HasSearchWord(kept, word) && HisCompanyPasses(person, [](HRecord&) { return true; });
}

bool CardSearch::CompanyOrItsPersonsHave(HRecord& company, const HString& word) const {
  if (CompanyHas(company, word)) return true;
  const HString kept = GetText(company, kSearchPerson);
  if (scope_.combined || kept.IsEmpty()) return OneOfItsPersonsHas(company, word);
  if (!HasSearchWord(kept, word) && !HasSearchWord(GetText(company, private_text_key_), word))
    return false;
  return OneOfItsPersonsPasses(
      company, [&](HRecord& person) { return MayReadCard(person) && PersonHas(person, word); });
}

bool CardSearch::Meets(HRecord& card, const HSearchCondition& condition) const {
  return scope_.of_companies ? CompanyMeets(card, condition) : PersonMeets(card, condition);
}

bool CardSearch::PersonMeets(HRecord& person, const HSearchCondition& condition) const {
  const auto turned = scope_.combined ? TurnTo("Company", condition) : std::nullopt;
  if (!turned) return scope_.lists(person) && CardMeets(ItemKind::kPerson, person, condition);
  return HisCompanyPasses(person, [&](HRecord& company) { return CompanyMeets(company, *turned); });
}

bool CardSearch::CompanyMeets(HRecord& company, const HSearchCondition& condition) const {
  const auto turned = scope_.combined ? TurnTo("Person", condition) : std::nullopt;
  if (!turned) return CardMeets(ItemKind::kCompany, company, condition);
  return OneOfItsPersonsPasses(company, [&](HRecord& person) {
    return scope_.lists(person) && PersonMeets(person, *turned);
  });
}

}  // namespace address
