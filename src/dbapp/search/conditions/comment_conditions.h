// The leaves of a search that look at the comments on a record.
#pragma once

#include "dbapp/search/conditions/text_conditions.h"

// A positive operator holds when some comment satisfies it, and a negative one when no comment
// satisfies its positive twin: also when there is none at all.
class HDBRecordCommentSearchCondition : public HDBSearchCondition {
 public:
  static constexpr dbapp::Operators kOperators = dbapp::kTextOperators;

  HDBRecordCommentSearchCondition(HDBSearchOperator search_operator, const HString& text,
                                  TextMatching matching)
      : operator_(search_operator), pattern_(text, matching) {}

  bool Evaluate(HObject* record) override;

 private:
  HDBSearchOperator operator_;
  dbapp::TextPattern pattern_;
};

// "EQ" holds for a record without comments, "NE" for one that has some.
class HDBEmptyRecordCommentSearchCondition : public HDBSearchCondition {
 public:
  static constexpr dbapp::Operators kOperators = HDBEmptySearchCondition::kOperators;

  explicit HDBEmptyRecordCommentSearchCondition(HDBSearchOperator search_operator)
      : wants_none_(search_operator == HDBSearchOperator::kEquals) {}

  bool Evaluate(HObject* record) override;

 private:
  bool wants_none_;
};
