#include "apps/mail/mailbox/filters.h"

#include <algorithm>

#include "apps/mail/errors.h"
#include "apps/mail/layout.h"
#include "apps/mail/mailbox/elements.h"
#include "apps/mail/mailbox/trash.h"
#include "apps/notify/stamps.h"
#include "foundation/error_codes.h"
#include "foundation/text/string_search.h"
#include "foundation/values/properties.h"
#include "server/input.h"
#include "server/stored.h"

using namespace filters;
using namespace mail;

namespace {

constexpr char kFilters[] = "Filters";
constexpr char kSpamFilter[] = "SpamFilter";
constexpr int32_t kMostForwardRules = 20;

HCollection& GetFilters() { return GetOrCreateList(HMailLogic::GetPersonalMail(), kFilters); }

void StoreNamed(HTarget& stored, const HProperties& form, const Rule& rule) {
  const HString name = form.GetValue(kName).GetString();
  CheckUtf8Text(name);
  StoreNamedRule(stored, name, form, rule);
}

void SetDestination(HTarget& filter, const HProperties& form, uint32_t folder_id) {
  if (folder_id == 0) folder_id = HMailLogic::CreateFolder(form.GetValue(kName).GetString(), "", 0);
  LinkFolder(filter, HMailLogic::GetFolder(folder_id));
}

void EnableSpamFilter(HTarget& filter, Rule rule) {
  HMailLogic::StoreSpamFilter(filter, std::move(rule));
  filter.SetProperty("Enabled", "1");
}

std::vector<HString> GetFieldValues(HObject& mail, const HString& field) {
  if (!IsRepeatedField(field)) return {GetText(mail, field)};
  std::vector<HString> values;
  const int32_t count = mail.GetProperty(GetOccurrenceCountKey(field).GetText()).GetLong();
  for (int32_t i = 0; i < count; ++i) {
    values.push_back(GetText(mail, GetOccurrenceKey(field, i).GetText()));
  }
  return values;
}

enum class Verdict { kSpam, kUndecided, kNoSpam };

// Any one condition makes spam. Without "OR", one that cannot be tested acquits the mail.
Verdict AskSystemFilter(HObject& mail, const Rule& rule) {
  for (const Condition& condition : rule.conditions) {
    const auto& [field, pattern, operation] = condition;
    if (field.IsEmpty() || pattern.IsEmpty() || !IsKnownOperation(operation)) {
      if (rule.any) continue;
      return Verdict::kNoSpam;
    }
    for (const HString& value : GetFieldValues(mail, field)) {
      if (value.IsEmpty() && !rule.any) return Verdict::kNoSpam;
      if (!value.IsEmpty() && HMailLogic::HoldsFor(condition, value)) return Verdict::kSpam;
    }
  }
  return Verdict::kUndecided;
}

// A count that a form merely claims must not keep the request busy.
int32_t GetPlausibleCount(const HProperties& form, const char* name) {
  return std::min(form.GetValue(name).GetLong(), form.GetCount());
}

void StoreRecipients(HTarget& rule, const char* child, const HProperties& form, const char* name) {
  rule.RemoveObject(child);
  const int32_t count = GetPlausibleCount(form, HString::Formatted("%sCount", name).GetText());
  for (int32_t i = 0; i < count; ++i) {
    GetOrCreateValues(rule, child).Add(form.GetValue(HString::Formatted("%s%ld", name, i)));
  }
}

}  // namespace

bool mail::IsRepeatedField(const HString& name) {
  return IsSameName(name, "Received") || StrStartsWithNoCase(name, "Resent");
}

HString mail::GetOccurrenceKey(const HString& name, int32_t index) {
  return HString::Formatted("%s:%ld", name, index);
}

HString mail::GetOccurrenceCountKey(const HString& name) { return name + ":Count"; }

namespace HMailLogic {

bool CheckSpam(HTarget& mail, const Rule& system_filter) {
  HTarget& filter = GetPersonalSpamFilter();
  HMyFolder* folder = GetFilterFolder(filter);
  if (!folder) return false;
  const Verdict verdict = AskSystemFilter(mail, system_filter);
  const bool is_spam =
      verdict == Verdict::kUndecided ? MatchMailFilter(mail, filter) : verdict == Verdict::kSpam;
  if (is_spam) FileNewElement(mail, *folder);
  return is_spam;
}

void FileIncomingMail(HTarget& mail) { FileNewElement(mail, FindFilterFolder(mail)); }

HMyFolder& FindFilterFolder(HObject& mail) {
  for (HListWalk filters(&GetFilters()); HObject* filter = filters.Next();) {
    HMyFolder* folder = GetFilterFolder(*AsTarget(filter));
    const auto match = !HasValue(*filter, kOldOperation) ? MatchMailFilter : MatchOldFilter;
    if (folder && match(mail, *filter)) return *folder;
  }
  return GetInbox();
}

HMyFolder* GetFilterFolder(HTarget& rule) {
  auto* folder = dynamic_cast<HMyFolder*>(rule.GetRelation(kFolder));
  return folder && IsTrash(*folder) && !CanUseTrash() ? nullptr : folder;
}

uint32_t AddFilter(const HProperties& form, uint32_t folder_id) {
  HTarget& filter = AddMember(GetFilters());
  StoreFilter(filter, form, folder_id);
  return filter.GetOID();
}

void ModifyFilter(uint32_t filter_id, const HProperties& form, uint32_t folder_id) {
  StoreFilter(Require(FindMember<HTarget>(&GetFilters(), filter_id)), form, folder_id);
}

void StoreFilter(HTarget& filter, const HProperties& form, uint32_t folder_id) {
  StoreNamed(filter, form, ReadChangedRule(form, filter, kErrorTooManyConditions));
  filter.SetPropertyLong("Mail", 1);
  SetDestination(filter, form, folder_id);
}

bool RemoveFilter(uint32_t filter_id) { return GetFilters().RemoveByOID(filter_id); }

HTarget& GetPersonalSpamFilter() {
  HTarget& mailbox = GetPersonalMail();
  if (HTarget* filter = AsTarget(mailbox.GetObject(kSpamFilter))) return *filter;
  HTarget& filter = GetOrCreateChild(mailbox, kSpamFilter);
  if (CanUseTrash()) LinkFolder(filter, GetTrash());
  return filter;
}

bool IsPersonalSpamFilterValid() { return GetFilterFolder(GetPersonalSpamFilter()); }

void StoreSpamFilter(HTarget& filter, Rule rule) {
  for (Condition& condition : rule.conditions) condition.field.Trim();
  std::erase_if(rule.conditions, [](const Condition& each) { return each.field.IsEmpty(); });
  filter.RemoveAllProperties();
  WriteConditions(filter, rule.conditions);
  filter.SetProperty(kMatchAny, "1");
  filter.SetProperty("Mail", "1");
  filter.SetProperty("Message", "0");
  filter.SetProperty(kMTime, notify::GetNow());
}

void StoreSystemSpamFilter(const HProperties& form) {
  HProperties plausible = form;
  plausible.SetValue(kConditionCount, GetPlausibleCount(form, kConditionCount));
  StoreSpamFilter(GetSpamFilterConfig(), ReadRule(plausible, INT32_MAX, 0));
}

void StorePersonalSpamFilter(const HProperties& form, uint32_t folder_id) {
  HTarget& filter = GetPersonalSpamFilter();
  Rule rule = ReadChangedRule(form, filter, kErrorTooManySpamConditions);
  filter.RemoveAllProperties();
  if (HasConditions(rule)) EnableSpamFilter(filter, std::move(rule));
  SetDestination(filter, form, folder_id);
}

void AddSenderToSpamFilter(uint32_t element_id) {
  const Condition added = {kFrom, GetText(GetElementOrThrow(element_id), "FromMail"), "CO"};
  if (!IsWholeAddress(added.pattern)) return;
  HTarget& filter = GetPersonalSpamFilter();
  Rule rule = ReadRule(filter);
  // "CO" minds the case, so a condition with other letters would not catch this sender.
  const auto is_same = [&added](const Condition& each) {
    return IsSameName(each.field, added.field) && each.pattern == added.pattern &&
           IsSameName(each.operation, added.operation);
  };
  if (std::ranges::any_of(rule.conditions, is_same)) return;
  if (std::ssize(rule.conditions) >= kMostConditions) {
    throw HQXException(kErrorTooManySpamConditions);
  }
  rule.conditions.push_back(added);
  EnableSpamFilter(filter, std::move(rule));
}

void RemoveSenderFromSpamFilter(HObject& mail) {
  HTarget& filter = GetPersonalSpamFilter();
  Rule rule = ReadRule(filter);
  const HString sender = GetText(mail, kFrom);
  const size_t removed = std::erase_if(rule.conditions, [&sender](const Condition& each) {
    return IsSameName(each.field, kFrom) && IsSameName(each.operation, "CO") &&
           HoldsFor(each, sender);
  });
  if (removed > 0) EnableSpamFilter(filter, std::move(rule));
}

void MarkAsSpam(uint32_t element_id) {
  HMyFolder* folder = GetFilterFolder(GetPersonalSpamFilter());
  if (!folder) throw HServerException(kErrorObjectMissing);
  AddSenderToSpamFilter(element_id);
  MoveElement(GetElementOrThrow(element_id), *folder);
}

HCollection& GetAutoForwardRules() { return GetOrCreateList(GetPersonalMail(), "AutoForward"); }

uint32_t AddAutoForwardRule(const HProperties& form) {
  HCollection& rules = GetAutoForwardRules();
  if (rules.GetCount() >= kMostForwardRules) throw HQXException(kErrorTooManyForwardRules);
  HTarget& rule = AddMember(rules);
  StoreAutoForwardRule(rule, form);
  return rule.GetOID();
}

void ModifyAutoForwardRule(uint32_t rule_id, const HProperties& form) {
  StoreAutoForwardRule(Require(FindMember<HTarget>(&GetAutoForwardRules(), rule_id)), form);
}

void StoreAutoForwardRule(HTarget& rule, const HProperties& form) {
  StoreNamed(rule, form, ReadRule(form, kMostConditions, kErrorTooManyForwardConditions));
  StoreRecipients(rule, kForwardUsers, form, "uid");
  StoreRecipients(rule, kForwardAddresses, form, "address");
}

bool RemoveAutoForwardRule(uint32_t rule_id) { return GetAutoForwardRules().RemoveByOID(rule_id); }

bool IsAutoForwardRuleValid(HObject& rule) {
  const auto has_any = [&rule](const char* child) {
    const HVector* values = AsVector(rule.GetObject(child));
    return values && !values->IsEmpty();
  };
  return HasConditions(ReadRule(rule)) && (has_any(kForwardUsers) || has_any(kForwardAddresses));
}

}  // namespace HMailLogic
