#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "objectdb/model/target.h"

class HProperties;

// The rules by which users have their mails and messages sorted: conditions on fields of what
// comes, and the folder where it goes. Forms and stored filters name the conditions alike:
// "ConditionCount", "OR", and "Type0", "Text0", "Expr0" and so on for field, pattern and operator.
namespace filters {

inline constexpr char kName[] = "Name";
inline constexpr char kFolder[] = "Folder";
inline constexpr char kConditionCount[] = "ConditionCount";
inline constexpr char kMatchAny[] = "OR";
// A filter of the older form has this in the place of numbered conditions.
inline constexpr char kOldOperation[] = "SubjectExpr";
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

// What a condition without a pattern is, unlike one with an empty pattern: the same, or one that
// never holds.
enum class NoPattern { kIsEmpty, kNeverHolds };

Rule ReadRule(HObject& stored, NoPattern missing = NoPattern::kIsEmpty);
// HQXException `too_many` for a form with more than `most` conditions.
Rule ReadRule(const HProperties& form, int32_t most, int32_t too_many,
              NoPattern missing = NoPattern::kIsEmpty);
// For a filter that is changed: one that has more conditions than are allowed today may keep as
// many.
Rule ReadChangedRule(const HProperties& form, HObject& filter, int32_t too_many,
                     NoPattern missing = NoPattern::kIsEmpty);
// The patterns that an older filter has under the names of these fields, whose operator is "CO" but
// for the subject's. No other than "CO" and "BE" ever held there.
Rule ReadOldRule(HObject& filter, std::span<const char* const> fields);
// Writes the conditions and their count.
void WriteConditions(HObject& stored, const std::vector<Condition>& conditions);
// Replaces all that a stored rule keeps by its name and conditions, and "OR" by the form's.
void StoreNamedRule(HTarget& stored, const HString& name, const HProperties& form,
                    const Rule& rule);

// Lets a filter lead into a folder, whose "Filters" are the other end of the relation.
void LinkFolder(HTarget& filter, HObject& folder);

bool IsKnownOperation(const HString& operation);
bool IsNegativeOperation(const HString& operation);
// "SA" and "NSA" ignore the case of ASCII letters, the others do not. An empty pattern is found in
// an empty text only. An unknown operator never matches.
bool MatchCondition(std::string_view text, std::string_view pattern, const HString& operation);

// False also for the one that an untouched form sends: the subject contains nothing.
bool HasConditions(const Rule& rule);

// Whether the rule holds, when `holds` tells it of a condition. One without conditions never does.
template <class Holds>
bool IsMet(const Rule& rule, Holds holds) {
  return HasConditions(rule) && (rule.any ? std::ranges::any_of(rule.conditions, holds)
                                          : std::ranges::all_of(rule.conditions, holds));
}

}  // namespace filters
