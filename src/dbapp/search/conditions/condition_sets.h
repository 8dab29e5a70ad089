// The inner nodes of a search. They own their members, ask them in order, and stop at the first one
// that decides.
#pragma once

#include <memory>
#include <vector>

#include "dbapp/core/records/library_row_set.h"

class HDBSearchConditionSet : public HDBSearchCondition {
 public:
  // Null adds nothing.
  void Add(std::unique_ptr<HDBSearchCondition> condition);
  // For a condition that somebody has asked for: null takes part as one that never holds.
  void AddCondition(std::unique_ptr<HDBSearchCondition> condition);
  size_t GetCount() const { return members_.size(); }

 protected:
  bool HasMemberThatAnswers(bool answer, HObject* record) const;

 private:
  std::vector<std::unique_ptr<HDBSearchCondition>> members_;
};

// False without members.
class HDBOrSearchConditionSet : public HDBSearchConditionSet {
 public:
  bool Evaluate(HObject* record) override { return HasMemberThatAnswers(true, record); }
};

// True without members.
class HDBAndSearchConditionSet : public HDBSearchConditionSet {
 public:
  bool Evaluate(HObject* record) override { return !HasMemberThatAnswers(false, record); }
};
