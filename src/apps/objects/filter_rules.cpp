/*
 * Reads the conditions of a rule from a stored object, a sent form or an older filter into one
 * Rule value, writes them back, and decides whether a text meets a condition. The readers of
 * numbered conditions share one template and differ only in where a value comes from. Matching
 * goes through the table kOperations, so an operator that is not in it, such as the empty one that
 * some readers put in, matches nothing.
 */
#include "apps/objects/filter_rules.h"

#include "foundation/text/string_search.h"
#include "foundation/values/named_table.h"
#include "foundation/values/properties.h"
#include "objectdb/model/property_text.h"
#include "server/relations.h"
#include "server/stored.h"

namespace filters {
namespace {

constexpr char kSubject[] = "Subject";
constexpr char kFilters[] = "Filters";

// A negative operator shares the test of its positive one and has the result turned round.
struct Operation {
  bool (*holds)(std::string_view text, std::string_view pattern);
  bool is_negative = false;
};

bool Contains(std::string_view text, std::string_view pattern) {
  return pattern.empty() ? text.empty() : StrFindBytes(text, pattern) >= 0;
}

// starts_with holds for any text when the pattern is empty, so that case is decided first.
bool BeginsWith(std::string_view text, std::string_view pattern) {
  return pattern.empty() ? text.empty() : text.starts_with(pattern);
}

constexpr Named<Operation> kOperations[] = {
    {"CO", {Contains}},          {"NCO", {Contains, true}}, {"SA", {IsSameName}},
    {"NSA", {IsSameName, true}}, {"BE", {BeginsWith}},
};

HString Key(const char* name, size_t index) {
  return HString::Formatted("%s%ld", name, static_cast<int32_t>(index));
}

template <class Get>
Rule Read(NoPattern missing, Get get) {
  Rule rule{{}, get(kMatchAny).GetLong() != 0};
  const int32_t count = get(kConditionCount).GetLong();
  for (int32_t i = 0; i < count; ++i) {
    const HValue pattern = get(Key("Text", i));
    // The type tells a missing pattern from an empty one. With its operator emptied such a
    // condition fails even where it was "NCO", which would otherwise hold for any text that is not
    // empty.
    const bool never_holds =
        missing == NoPattern::kNeverHolds && pattern.GetType() == HValue::kNone;
    rule.conditions.push_back({get(Key("Type", i)).GetString(), pattern.GetString(),
                               never_holds ? HString() : get(Key("Expr", i)).GetString()});
  }
  return rule;
}

}  // namespace

Rule ReadRule(HObject& stored, NoPattern missing) {
  return Read(missing, [&stored](const HString& key) { return stored.GetProperty(key); });
}

Rule ReadRule(const HProperties& form, int32_t most, int32_t too_many, NoPattern missing) {
  // Checked before any condition is read: with `most` 1000, a count of 1000 passes and 1001
  // throws.
  if (form.GetValue(kConditionCount).GetLong() > most) throw HQXException(too_many);
  return Read(missing, [&form](const HString& key) { return form.GetValue(key); });
}

Rule ReadChangedRule(const HProperties& form, HObject& filter, int32_t too_many,
                     NoPattern missing) {
  // With 1500 stored conditions the form may have 1500; with 200 it may have 1000.
  const int32_t present = filter.GetProperty(kConditionCount).GetLong();
  return ReadRule(form, std::max(kMostConditions, present), too_many, missing);
}

Rule ReadOldRule(HObject& filter, std::span<const char* const> fields) {
  Rule rule;
  for (const char* field : fields) {
    const HString pattern = GetText(filter, field);
    if (pattern.IsEmpty()) continue;
    HString operation = IsSameName(field, kSubject) ? GetText(filter, kOldOperation) : "CO";
    // The condition is kept with an empty operator, so under "all must hold" it still makes the
    // rule fail.
    if (!IsSameName(operation, "CO") && !IsSameName(operation, "BE")) operation = "";
    rule.conditions.push_back({field, pattern, operation});
  }
  return rule;
}

void WriteConditions(HObject& stored, const std::vector<Condition>& conditions) {
  for (size_t i = 0; i < conditions.size(); ++i) {
    const auto& [field, pattern, operation] = conditions[i];
    stored.SetProperty(Key("Type", i).GetText(), field);
    // An empty pattern is one to compare with, unlike a missing one.
    stored.PutProperty(Key("Text", i).GetText(), pattern);
    stored.SetProperty(Key("Expr", i).GetText(), operation);
  }
  // Higher numbers left from a longer rule are not removed here; readers stop at the count.
  stored.SetPropertyLong(kConditionCount, static_cast<int32_t>(conditions.size()));
}

void StoreNamedRule(HTarget& stored, const HString& name, const HProperties& form,
                    const Rule& rule) {
  stored.RemoveAllProperties();
  stored.SetProperty(kName, name);
  stored.SetProperty(kMatchAny, form.GetValue(kMatchAny));
  if (HasConditions(rule)) WriteConditions(stored, rule.conditions);
}

void LinkFolder(HTarget& filter, HObject& folder) {
  if (filter.GetRelation(kFolder) == &folder) return;
  GetOrCreateListRelation(folder, kFilters, kFolder);
  if (!filter.CreateRelation(kFolder, &folder, kFilters, kMemberOfList)) {
    throw HServerException(kErrorInternal);
  }
}

bool IsKnownOperation(const HString& operation) { return FindNamed(kOperations, operation); }

bool IsNegativeOperation(const HString& operation) {
  const Operation* found = FindNamed(kOperations, operation);
  return found && found->is_negative;
}

bool MatchCondition(std::string_view text, std::string_view pattern, const HString& operation) {
  const Operation* found = FindNamed(kOperations, operation);
  // The comparison turns the result for negative operators. For the text "abc" and the pattern
  // "b", "CO" compares true with false and holds; "NCO" compares true with true and does not.
  return found && found->holds(text, pattern) != found->is_negative;
}

bool HasConditions(const Rule& rule) {
  if (rule.conditions.size() != 1) return !rule.conditions.empty();
  // All three parts must be those of the untouched form. "Subject" with an empty pattern and "SA"
  // is a real condition, which asks for an empty subject.
  const auto& [field, pattern, operation] = rule.conditions.front();
  return !IsSameName(field, kSubject) || !pattern.IsEmpty() || !IsSameName(operation, "CO");
}

}  // namespace filters
