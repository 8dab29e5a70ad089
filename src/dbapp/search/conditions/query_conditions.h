#pragma once

#include "dbapp/search/conditions/comparison.h"

namespace dbapp {

// The leaf for one condition of a query or a draft. Its "FID" is the id of a field, a word of
// HDBRecordInfo, "RComment" for the comments, or nothing for any of these. Null when what it names
// is missing or hidden, and when its "Text" or "Expr" does not go with that.
Condition CreateQueryCondition(const SearchScope& scope, HObject& condition, TextMatching matching);

}  // namespace dbapp
