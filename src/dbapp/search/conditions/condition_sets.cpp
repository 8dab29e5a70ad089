/*
 * Fills the inner nodes and evaluates both kinds through one search: an "or" looks for a member
 * that answers true, an "and" for one that answers false, and negates the result.
 */
#include "dbapp/search/conditions/condition_sets.h"

#include <algorithm>

#include "dbapp/schema/formats/condition_formats.h"

void HDBSearchConditionSet::Add(std::unique_ptr<HDBSearchCondition> condition) {
  if (condition) members_.push_back(std::move(condition));
}

void HDBSearchConditionSet::AddCondition(std::unique_ptr<HDBSearchCondition> condition) {
  Add(condition ? std::move(condition) : NewFalseSearchCondition());
}

bool HDBSearchConditionSet::HasMemberThatAnswers(bool answer, HObject* record) const {
  return std::ranges::any_of(
      members_, [&](const auto& member) { return member->Evaluate(record) == answer; });
}
