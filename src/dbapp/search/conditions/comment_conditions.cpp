#include "dbapp/search/conditions/comment_conditions.h"

#include <algorithm>

#include "dbapp/schema/reactions/record_comments.h"

using namespace dbapp;

namespace {

// In the order of HDBSearchOperator.
constexpr struct {
  TextPattern::Test test;
  bool is_wanted;
} kTests[] = {
    {&TextPattern::LiesIn, true},  {&TextPattern::LiesIn, false}, {&TextPattern::Starts, true},
    {&TextPattern::Starts, false}, {&TextPattern::Ends, true},    {&TextPattern::Ends, false},
    {&TextPattern::Is, true},      {&TextPattern::Is, false},
};

HDBRecordComments* FindComments(HObject* object) {
  auto* record = dynamic_cast<HTarget*>(object);
  return record ? GetRecordComments(*record) : nullptr;
}

}  // namespace

bool HDBRecordCommentSearchCondition::Evaluate(HObject* record) {
  if (!kOperators.Has(operator_)) return false;
  const auto& row = kTests[static_cast<size_t>(operator_)];
  const auto passes = [&](HDBRecordComment* comment) {
    return (pattern_.*row.test)(comment->GetProperty(HDBRecordComment::kText).GetString());
  };
  return std::ranges::any_of(ListMembers<HDBRecordComment>(FindComments(record)), passes) ==
         row.is_wanted;
}

bool HDBEmptyRecordCommentSearchCondition::Evaluate(HObject* record) {
  HDBRecordComments* comments = FindComments(record);
  return (!comments || comments->GetCount() == 0) == wants_none_;
}
