// Turns what somebody searches for into a tree of conditions, which then judges record by record.
//
// The library is opened for reading unless it is open already, so whoever means to change it opens
// it first. A tree points to the library's fields: make it anew after the library was saved.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "dbapp/search/conditions/comparison.h"

// Owns the trees that it hands out until they are released, or the page ends. Null stands for a
// search that says nothing, and finds nothing.
class HDBSearchConditionFactory {
 public:
  static HDBSearchConditionFactory& GetInstance();

  // From a stored query, a draft, or anything else of their shape (HDBQuery). The groups count up
  // to the first one without conditions. A condition that cannot be tested never holds. `user` is
  // whom "Login" means and whose rights to fields are asked; 0 is the visitor.
  HDBSearchCondition* CreateFromQuery(uint32_t library, HObject& query, FieldRights rights,
                                      uint32_t user = 0);
  // The quick search (any_field_conditions.h) for one text, and for all of several.
  HDBSearchCondition* CreateFromText(uint32_t library, const HString& text, FieldRights rights);
  HDBSearchCondition* CreateFromTextList(uint32_t library, std::span<const HString> words,
                                         FieldRights rights);

  // Ends a tree of this factory, and passes over anything else.
  void Release(const HDBSearchCondition* root);

 private:
  HDBSearchCondition* Keep(dbapp::Condition root);

  std::vector<dbapp::Condition> roots_;
};
