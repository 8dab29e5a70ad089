#pragma once

#include <cstdint>
#include <vector>

#include "apps/todos/filter.h"
#include "apps/todos/order.h"
#include "objectdb/model/relation.h"
#include "objectdb/search/search.h"

// The open to-dos. They are stored in the order in which they came; the list's walk, and its
// "GetCount", go over those that a page has chosen, and load all of them to sort them. Pages set,
// for this request only:
//
//   "Sort", "Reverse"            the order (order.h); an unknown one changes nothing
//   what filter.h tells          the days are those on which a to-do is due
//   "SetDate"                    only those due on that day
//   "SearchText", "SearchItems"  only those with the words; without a text the rest decides
//   "Condition"                  only those whose state is "Finish", from the place "Position" on
//   "EnableRows"                 stops after "Rows" (20) have been chosen, before they are sorted
class HToDoRelation : public HRelationList {
 public:
  static constexpr char kClassName[] = "ToDoRelation";

  using HRelationList::HRelationList;
  const char* GetClassName() const override { return kClassName; }
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;

  HIterator* GetIterator() override;

 private:
  bool Accepts(HObject& item);
  std::vector<HObject*> Choose();

  todos::Order order_ = todos::Order::kName;
  todos::Filter filter_;
  HDate due_day_;
  HSearch search_;
  bool has_condition_ = false;
  bool wants_finished_ = false;
  int32_t position_ = 0;
  bool has_row_limit_ = false;
  int32_t rows_ = 20;
};
