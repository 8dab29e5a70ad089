// The conditions of conditional formats and of notification rules. Unlike a query's, their operand
// is stored as a value of the field's own kind, and no right is asked. Null stands for a rule that
// never holds: its field is gone, or its value or operator does not go with it.
#pragma once

#include "dbapp/search/conditions/value_condition.h"

class HDBConditionFormat;
class HDBNotificationCondition;
class HTarget;

namespace dbapp {

Condition BuildFormatCondition(HTarget& root, HDBConditionFormat& format);
// A notification tests stored values only, so never a Relation or a CurTimeCalc field.
Condition BuildSearchCondition(HTarget& root, HDBNotificationCondition& rule);

}  // namespace dbapp
