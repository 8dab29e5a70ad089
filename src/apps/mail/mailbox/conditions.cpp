#include "apps/mail/mailbox/conditions.h"

#include <algorithm>

#include "apps/mail/layout.h"
#include "foundation/exception.h"
#include "foundation/values/properties.h"
#include "server/stored.h"

using namespace mail;

namespace {

constexpr const char* kFields[] = {kSubject, kFrom, kTo, kCc};

using Operation = bool (*)(std::string_view text, std::string_view pattern);

bool Contains(std::string_view text, std::string_view pattern) {
  return pattern.empty() ? text.empty() : text.find(pattern) != text.npos;
}

bool BeginsWith(std::string_view text, std::string_view pattern) {
  return pattern.empty() ? text.empty() : text.starts_with(pattern);
}

template <Operation kOperation>
bool Not(std::string_view text, std::string_view pattern) {
  return !kOperation(text, pattern);
}

constexpr Named<Operation> kOperations[] = {
    {"CO", Contains},         {"NCO", Not<Contains>}, {"SA", IsSameName},
    {"NSA", Not<IsSameName>}, {"BE", BeginsWith},
};

HString Key(const char* name, size_t index) {
  return HString::Formatted("%s%ld", name, static_cast<int32_t>(index));
}

template <class Get>
Rule Read(Get get) {
  Rule rule{{}, get(kMatchAny).GetLong() != 0};
  const int32_t count = get(kConditionCount).GetLong();
  for (int32_t i = 0; i < count; ++i) {
    rule.conditions.push_back({get(Key("Type", i)).GetString(), get(Key("Text", i)).GetString(),
                               get(Key("Expr", i)).GetString()});
  }
  return rule;
}

bool IsForMail(HObject& filter) { return HasFlag(filter, "Mail"); }

}  // namespace

Rule mail::ReadRule(HObject& stored) {
  return Read([&stored](const HString& key) { return stored.GetProperty(key); });
}

Rule mail::ReadRule(const HProperties& form, int32_t most, int32_t too_many) {
  if (form.GetValue(kConditionCount).GetLong() > most) throw HQXException(too_many);
  return Read([&form](const HString& key) { return form.GetValue(key); });
}

void mail::WriteConditions(HObject& stored, const std::vector<Condition>& conditions) {
  for (size_t i = 0; i < conditions.size(); ++i) {
    stored.SetProperty(Key("Type", i).GetText(), conditions[i].field);
    stored.SetProperty(Key("Text", i).GetText(), conditions[i].pattern);
    stored.SetProperty(Key("Expr", i).GetText(), conditions[i].operation);
  }
  stored.SetPropertyLong(kConditionCount, static_cast<int32_t>(conditions.size()));
}

bool mail::IsKnownOperation(const HString& operation) { return FindNamed(kOperations, operation); }

namespace HMailLogic {

bool MatchCondition(const HString& text, const HString& pattern, const HString& operation) {
  const Operation* holds = FindNamed(kOperations, operation);
  return holds && (*holds)(text, pattern);
}

bool HasConditions(const Rule& rule) {
  if (rule.conditions.size() != 1) return !rule.conditions.empty();
  const auto& [field, pattern, operation] = rule.conditions.front();
  return !IsSameName(field, kSubject) || !pattern.IsEmpty() || !IsSameName(operation, "CO");
}

bool MatchFilter(HObject& mail, const Rule& rule) {
  const auto holds = [&mail](const Condition& condition) {
    const auto is_its_field = [&](const char* name) { return IsSameName(name, condition.field); };
    return std::ranges::any_of(kFields, is_its_field) &&
           MatchCondition(GetText(mail, condition.field), condition.pattern, condition.operation);
  };
  return HasConditions(rule) && (rule.any ? std::ranges::any_of(rule.conditions, holds)
                                          : std::ranges::all_of(rule.conditions, holds));
}

bool MatchMailFilter(HObject& mail, HObject& filter) {
  return IsForMail(filter) && MatchFilter(mail, ReadRule(filter));
}

bool MatchOldFilter(HObject& mail, HObject& filter) {
  Rule rule;
  for (const std::string_view field : kFields) {
    const HString pattern = GetText(filter, field.data());
    if (pattern.IsEmpty()) continue;
    const HString operation = field == kSubject ? GetText(filter, "SubjectExpr") : "CO";
    if (!IsSameName(operation, "CO") && !IsSameName(operation, "BE")) return false;
    rule.conditions.push_back({field, pattern, operation});
  }
  return IsForMail(filter) && MatchFilter(mail, rule);
}

}  // namespace HMailLogic
