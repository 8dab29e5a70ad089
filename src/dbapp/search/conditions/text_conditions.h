// Conditions on texts. Only the case of ASCII letters is ignored, unless they are fuzzy.
#pragma once

#include <vector>

#include "dbapp/search/conditions/value_condition.h"

namespace dbapp {

inline constexpr Operators kTextOperators = {
    HDBSearchOperator::kContains,   HDBSearchOperator::kContainsNot,
    HDBSearchOperator::kStartsWith, HDBSearchOperator::kStartsNotWith,
    HDBSearchOperator::kEndsWith,   HDBSearchOperator::kEndsNotWith,
    HDBSearchOperator::kEquals,     HDBSearchOperator::kDiffers,
};

// The text itself, or its search key.
HString PrepareText(const HString& text, TextMatching matching);

// The text that is searched for, and the ways in which another may match it.
class TextPattern {
 public:
  using Test = bool (TextPattern::*)(const HString& text) const;

  TextPattern(const HString& text, TextMatching matching)
      : pattern_(PrepareText(text, matching)), matching_(matching) {}

  bool IsEmpty() const { return pattern_.IsEmpty(); }
  // An empty pattern lies in the empty text only.
  bool LiesIn(const HString& text) const;
  // Line breaks before and behind the text do not count.
  bool Starts(const HString& text) const;
  bool Ends(const HString& text) const;
  bool Is(const HString& text) const;

 private:
  HString pattern_;
  TextMatching matching_;
};

}  // namespace dbapp

class HDBStringSearchCondition : public HDBValueSearchCondition {
 public:
  static constexpr dbapp::Operators kOperators = dbapp::kTextOperators;

  HDBStringSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                           const HString& text, TextMatching matching)
      : HDBValueSearchCondition(search_operator, getter), pattern_(text, matching) {}

 protected:
  bool Contains(HRecord* record) override { return pattern_.LiesIn(GetText(record)); }
  bool StartsWith(HRecord* record) override { return pattern_.Starts(GetText(record)); }
  bool EndsWith(HRecord* record) override { return pattern_.Ends(GetText(record)); }
  bool Equals(HRecord* record) override { return pattern_.Is(GetText(record)); }

  HString GetText(HRecord* record) { return GetValue(record).GetString(); }
  const dbapp::TextPattern& GetPattern() const { return pattern_; }

 private:
  dbapp::TextPattern pattern_;
};

// Tests the name of the company or shared file that a field refers to.
class HDBApplicationSearchCondition : public HDBStringSearchCondition {
 public:
  HDBApplicationSearchCondition(HDBSearchOperator search_operator,
                                HDBApplicationValueGetter& getter, const HString& text,
                                TextMatching matching)
      : HDBStringSearchCondition(search_operator, getter, text, matching) {}
};

// It is enough that either the address or the text of the link, its alias, satisfies the operator,
// also a negative one. An empty text serves "EQ" and "NE" only.
class HDBURLSearchCondition : public HDBStringSearchCondition {
 public:
  HDBURLSearchCondition(HDBSearchOperator search_operator, HDBURLValueGetter& getter,
                        const HString& text, TextMatching matching)
      : HDBStringSearchCondition(search_operator, getter, text, matching), getter_(getter) {}

 protected:
  bool Contains(HRecord* record) override;
  bool NotContains(HRecord* record) override;
  bool StartsWith(HRecord* record) override;
  bool NotStartsWith(HRecord* record) override;
  bool EndsWith(HRecord* record) override;
  bool NotEndsWith(HRecord* record) override;
  bool Equals(HRecord* record) override;
  bool NotEquals(HRecord* record) override;

 private:
  // Both are false without an alias.
  bool AliasPasses(HRecord* record, dbapp::TextPattern::Test test);
  bool AliasFails(HRecord* record, dbapp::TextPattern::Test test);

  HDBURLValueGetter& getter_;
};

// Compares the choices of a check box list, in any order and byte by byte, with those of a text
// such as "A,B". A text without choices stands for the empty list, whatever the operator.
class HDBCheckBoxListSearchCondition : public HDBValueSearchCondition {
 public:
  static constexpr dbapp::Operators kOperators = {kEquals, kDiffers, kIncludes, kIncludesNot,
                                                  kContainsAll};

  HDBCheckBoxListSearchCondition(HDBSearchOperator search_operator, HDBValueGetter& getter,
                                 const HString& text, TextMatching matching);

 protected:
  bool Contains(HRecord* record) override;
  bool ContainsAll(HRecord* record) override;
  bool Equals(HRecord* record) override;

 private:
  std::vector<HString> ListChosen(HRecord* record);
  size_t CountWantedAmong(const std::vector<HString>& chosen) const;

  std::vector<HString> wanted_;
  TextMatching matching_;
};
