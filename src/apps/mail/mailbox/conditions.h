#pragma once

#include <cstdint>
#include <vector>

#include "foundation/text/string.h"

class HObject;
class HProperties;

// The conditions of filters, spam filters and forwarding rules. Forms and stored objects name them
// alike: "ConditionCount", "OR", and "Type0", "Text0", "Expr0" and so on for field, pattern and
// operator.

namespace mail {

inline constexpr char kConditionCount[] = "ConditionCount";
inline constexpr char kMatchAny[] = "OR";
// How many conditions a user's rule may have.
inline constexpr int32_t kMostConditions = 1000;

struct Condition {
  HString field;
  HString pattern;
  // "CO" contains, "NCO" does not, "SA" is the same, "NSA" is not, "BE" begins with.
  HString operation;
};

// The conditions of a rule as a value, which outlives its store.
struct Rule {
  std::vector<Condition> conditions;
  // One condition is enough; otherwise all must hold.
  bool any = false;
};

Rule ReadRule(HObject& stored);
// HQXException `too_many` for a form with more than `most` conditions.
Rule ReadRule(const HProperties& form, int32_t most, int32_t too_many);
// Writes the conditions and their count.
void WriteConditions(HObject& stored, const std::vector<Condition>& conditions);

bool IsKnownOperation(const HString& operation);

}  // namespace mail

namespace HMailLogic {

// "SA" and "NSA" ignore the case of ASCII letters, the others do not. An empty pattern is found in
// an empty text only. An unknown operator never matches.
bool MatchCondition(const HString& text, const HString& pattern, const HString& operation);

// False also for the one that an untouched form sends: the subject contains nothing.
bool HasConditions(const mail::Rule& rule);

// Whether the rule holds for a mail's "Subject", "From", "To" and "CC". A condition on anything
// else never holds, and neither does a rule without conditions.
bool MatchFilter(HObject& mail, const mail::Rule& rule);
// The same for a stored filter, if its "Mail" says that it is one for mail.
bool MatchMailFilter(HObject& mail, HObject& filter);
// The same for a filter of the older form, which has patterns under the names of those four fields
// and "SubjectExpr".
bool MatchOldFilter(HObject& mail, HObject& filter);

}  // namespace HMailLogic
