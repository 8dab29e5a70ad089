#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "apps/address/card_records.h"
#include "foundation/values/search_condition.h"

namespace address {

// Judges cards for one search: by a word, or by a condition of a query. A card may be found by its
// company or by its persons, but never by one that the user may not read. Such related cards do not
// stay in memory.
class CardSearch {
 public:
  struct Scope {
    bool of_companies = false;
    // "Person" and "Company" ask for a word on both sides, and conditions whose name begins with
    // the other side's word ask about that side.
    bool combined = false;
    // Which persons of a company count.
    std::function<bool(HRecord& person)> lists;
  };

  explicit CardSearch(Scope scope);

  // Whether the word occurs, in any spelling (HasSearchWord), in the "Person", in the "Company", or
  // in "All" that there is to the card. Nothing for any other name.
  std::optional<bool> HasWord(HRecord& card, const HString& where, const HString& word) const;

  // A disabled field meets no condition.
  bool Meets(HRecord& card, const HSearchCondition& condition) const;

 private:
  bool PersonHas(HRecord& person, const HString& word) const;
  bool CompanyHas(HRecord& company, const HString& word) const;
  bool HisCompanyHas(HRecord& person, const HString& word) const;
  bool OneOfItsPersonsHas(HRecord& company, const HString& word) const;
  bool PersonOrHisCompanyHas(HRecord& person, const HString& word) const;
  bool CompanyOrItsPersonsHave(HRecord& company, const HString& word) const;

  bool PersonMeets(HRecord& person, const HSearchCondition& condition) const;
  bool CompanyMeets(HRecord& company, const HSearchCondition& condition) const;

  Scope scope_;
  SearchedFields of_persons_{AddressLogic::ItemKind::kPerson};
  SearchedFields of_companies_{AddressLogic::ItemKind::kCompany};
  HString private_text_key_;
};

}  // namespace address
