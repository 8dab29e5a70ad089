#pragma once

#include "objectdb/search/list_search.h"

// Pages through a list of users and searches it. Beside a user's properties it can look at two
// things that only users have: "Items", the values of their profile items, and "NotifyMail", the
// address that their notifications go to. Words are found in any spelling (HasSearchWord). A
// condition with a number as its "IID" means the profile item of that id.
class HUserSearch : public HListSearch {
 public:
  bool JudgeCondition(HObject* user, const HDetailedSearchCondition& condition,
                      bool members = false) override;

  // What a search finds under that name.
  static HValue GetSearchValue(HObject* user, const HString& name);

 protected:
  bool MatchProperty(HObject* user, const HString& name, const HString& word) override;
  HValue GetPropertyValue(HObject* user, const HString& name) override {
    return GetSearchValue(user, name);
  }
  bool HasWord(const HValue& value, const HString& word) const override;
};
