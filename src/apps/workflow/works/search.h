#pragma once

#include <functional>
#include <string_view>

#include "foundation/values/date_time.h"
#include "objectdb/search/btree_search.h"
#include "objectdb/search/list_search.h"
#include "objectdb/trees/number_maps.h"

// What searches know of works, beyond their properties:
//
//   "Status"   as a field, is the status in people's words
//   "Items"    as a field or a condition, stands for the values of the items that hold text
//   "Date"     is when the work was sent
struct HWorkFlowValue {
  static HValue GetSearchValue(HObject* work, const HString& name);
  static bool HasStatus(HObject& work, const HString& label);
  // Items that were loaded in vain are unloaded again.
  static bool HasItemValue(HObject& work, const std::function<bool(const HValue&)>& matches);
};

template <class Search>
class HWorkFlowSearch : public Search {
 public:
  bool JudgeCondition(HObject* work, const HDetailedSearchCondition& condition,
                      bool members = false) override {
    if (!IsSameName(condition.GetIID().View(), "Items")) {
      return Search::JudgeCondition(work, condition, members);
    }
    return HWorkFlowValue::HasItemValue(
        *work, [&condition](const HValue& value) { return condition.JudgeValue(value); });
  }

 protected:
  bool MatchProperty(HObject* work, const HString& name, const HString& word) override {
    if (IsSameName(name.View(), "Status")) return HWorkFlowValue::HasStatus(*work, word);
    if (!IsSameName(name.View(), "Items")) return Search::MatchProperty(work, name, word);
    return HWorkFlowValue::HasItemValue(
        *work, [&](const HValue& value) { return this->HasWord(value, word); });
  }
  HValue GetPropertyValue(HObject* work, const HString& name) override {
    return HWorkFlowValue::GetSearchValue(work, name);
  }
};

using HWorkFlowMapSearch = HWorkFlowSearch<HBTreeSearch<HDWordItem>>;
using HWorkFlowListSearch = HWorkFlowSearch<HListSearch>;

// The page's one search, begun anew over the logged-in user's box of that name. Null for another
// name, and for a box that was never used.
HObject* WorkFlowGetBoxSearch(std::string_view box_name);

// The dates of a search form, of which either may be missing. kErrorBadStartDate and
// kErrorBadEndDate for a start and an end that do not exist, kErrorEndBeforeStart for a start after
// the end.
void WorkFlowCheckDateRange(const HDate& start, const HDate& end);
