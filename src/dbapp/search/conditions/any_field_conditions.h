// Searches for a text that may stand anywhere in a record: in a field, in a comment, or in what the
// record tells about itself. The text is also read as a number, a date, a time and a span, and each
// value is compared with the reading that fits it. One match is enough.
#pragma once

#include "dbapp/search/conditions/comparison.h"

namespace dbapp {

// A condition of a query that names no field: its operator serves for all values.
Condition CreateAnyFieldCondition(const SearchScope& scope, const HString& text,
                                  const Comparison& comparison);
// The quick search: texts contain it, other values equal it.
Condition CreateSimpleTextCondition(const SearchScope& scope, const HString& text);

}  // namespace dbapp
