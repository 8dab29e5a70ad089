#include "dbapp/search/drafts/search_draft.h"

#include <algorithm>
#include <functional>
#include <span>
#include <utility>

#include "dbapp/core/library.h"
#include "dbapp/core/text/date_text.h"
#include "foundation/text/text_checks.h"
#include "objectdb/search/search.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

// In the file a group is its two flags and its conditions, each behind an empty line.
constexpr char kGroupSeparator[] = "\t";
constexpr size_t kLinesOfCondition = 6;
using ConditionLines = std::array<HString, kLinesOfCondition>;

ConditionLines ToLines(const HDBSearchDraftCondition& condition) {
  return {condition.GetFIDText(),         condition.GetTextText(),
          condition.GetExprText(),        HString::Formatted("%ld", condition.GetDaySpanValue()),
          condition.GetDaySpanExprText(), HString::Formatted("%lu", condition.GetDayValue())};
}

void SetFromLines(HDBSearchDraftCondition& condition,
                  std::span<const HString, kLinesOfCondition> lines) {
  condition.SetFID(lines[0]);
  condition.SetText(lines[1]);
  condition.SetExpr(lines[2]);
  condition.SetDaySpanValue(HValue(lines[3]).GetLong());
  condition.SetDaySpanExpr(lines[4]);
  condition.SetDayValue(HValue(lines[5]).GetDWord());
}

HString GetOperand(HObject& stored) {
  if (stored.GetProperty(HDBQuery::kLogin).IsEmpty()) {
    return stored.GetProperty(HDBQuery::kText).GetString();
  }
  HTarget* visitor = FindUser(GetVisitorId());
  return visitor ? visitor->GetProperty("Name").GetString() : HString();
}

void SetFromStored(HDBSearchDraftCondition& condition, HObject& stored) {
  const auto text_of = [&](const char* key) { return stored.GetProperty(key).GetString(); };
  condition.SetFID(text_of(HDBQuery::kField).GetText());
  condition.SetText(GetOperand(stored).GetText());
  condition.SetExpr(text_of(HDBQuery::kOperator).GetText());
  condition.SetDaySpanValue(stored.GetProperty(HDBQuery::kDaySpanValue).GetLong());
  condition.SetDaySpanExpr(text_of(HDBQuery::kDaySpanUnit).GetText());
  condition.SetDayValue(stored.GetProperty(HDBQuery::kDayValue).GetDWord());
}

void Store(const HDBSearchDraftCondition& condition, HObject& stored) {
  const HValue field = condition.GetFIDText();
  stored.SetProperty(HDBQuery::kField, IsDigits(field.View()) ? HValue(field.GetDWord()) : field);
  stored.SetProperty(HDBQuery::kText, condition.GetTextText());
  stored.SetProperty(HDBQuery::kOperator, condition.GetExprText());
  stored.RemoveProperty(HDBQuery::kLogin);
  stored.SetProperty(HDBQuery::kDaySpanValue, condition.GetDaySpanValue());
  stored.SetProperty(HDBQuery::kDaySpanUnit, condition.GetDaySpanExprText());
  stored.SetProperty(HDBQuery::kDayValue, condition.GetDayValue());
}

// The group whose key of that kind the name is, or 0.
int32_t FindGroupNumber(const char* name, const char* (*get_key)(int32_t group)) {
  for (int32_t group = 1; name && group <= HDBQuery::kGroupCount; ++group) {
    if (IsSameName(name, get_key(group))) return group;
  }
  return 0;
}

}  // namespace

HView HDBSearchDraftConditions::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kCollection) return static_cast<HCollection*>(this);
  return nullptr;
}

HIterator* HDBSearchDraftConditions::GetIterator() {
  position_ = 0;
  return this;
}

HObject* HDBSearchDraftConditions::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return &conditions_[position_++];
}

HValue HDBSearchDraft::GetProperty(const char* name) {
  if (const Group* group = FindGroup(FindGroupNumber(name, HDBQuery::GetOrKey))) {
    return TrueOrEmpty(group->is_or);
  }
  if (const Group* group = FindGroup(FindGroupNumber(name, HDBQuery::GetFuzzyKey))) {
    return group->is_fuzzy ? 1 : 0;
  }
  return {};
}

HObject* HDBSearchDraft::GetObject(const char* name) {
  return GetGroup(FindGroupNumber(name, HDBQuery::GetConditionsKey));
}

HDBSearchDraftConditions* HDBSearchDraft::GetGroup(int32_t number) {
  Group* group = FindGroup(number);
  return group ? &group->conditions : nullptr;
}

int32_t HDBSearchDraft::GetLastGroup() const {
  const auto last =
      std::find_if_not(groups_.rbegin(), groups_.rend(), std::mem_fn(&Group::IsEmpty));
  return static_cast<int32_t>(groups_.rend() - last);
}

void HDBSearchDraft::SetOR(int32_t number, bool on) {
  if (Group* group = FindGroup(number)) group->is_or = on;
}

void HDBSearchDraft::SetFuzzy(int32_t number, bool on) {
  if (Group* group = FindGroup(number)) group->is_fuzzy = on;
}

void HDBSearchDraft::ClearGroup(int32_t number) {
  if (Group* group = FindGroup(number)) group->conditions.RemoveAll();
}

void HDBSearchDraft::Clear() {
  for (Group& group : groups_) {
    group.is_or = group.is_fuzzy = false;
    group.conditions.RemoveAll();
  }
}

HDBSearchDraftCondition* HDBSearchDraft::AddCondition(int32_t number) {
  Group* group = FindGroup(number);
  return group ? &group->conditions.NewCondition() : nullptr;
}

void HDBSearchDraft::AddTextCondition(int32_t group, const HValue& field, const HValue& text,
                                      const char* operator_name) {
  HDBSearchDraftCondition* condition = AddCondition(group);
  if (!condition) return;
  condition->SetFID(field.GetString().GetText());
  condition->SetText(text.GetString().GetText());
  condition->SetExpr(operator_name);
  condition->SetDaySpanValue(1);
}

void HDBSearchDraft::AddDateRange(int32_t group, const HValue& field, const HDate& from,
                                  const HDate& to) {
  if (!from.IsValid() || !to.IsValid()) return;
  AddTextCondition(group, field, DBFormatDateText(from), "AE");
  AddTextCondition(group, field, DBFormatDateText(to), "BE");
}

void HDBSearchDraft::AddDateTimeEquals(int32_t group, const HValue& field,
                                       const HDateTime& moment) {
  if (!moment.IsValid()) return;
  AddTextCondition(group, field, DBFormatDateTimeText(moment, /*with_seconds=*/true), "EQ");
}

void HDBSearchDraft::SetFromSearchText(const HString& text) {
  Clear();
  HSearch search;
  search.SetSearchText(text);
  search.ParseSearchText();
  if (search.GetWords().empty()) AddTextCondition(1, {}, search.GetSearchText(), "CO");
  for (const HString& word : search.GetWords()) AddTextCondition(1, {}, word, "CO");
}

void HDBSearchDraft::LoadFromObject(HObject& query) {
  Clear();
  for (int32_t group = 1; group <= HDBQuery::kGroupCount; ++group) {
    SetOR(group, HasFlag(query, HDBQuery::GetOrKey(group)));
    SetFuzzy(group, HasFlag(query, HDBQuery::GetFuzzyKey(group)));
    HObject* conditions = query.GetObject(HDBQuery::GetConditionsKey(group));
    if (!conditions) return;
    for (HObject* stored : ListMembers<HObject>(conditions)) {
      SetFromStored(*AddCondition(group), *stored);
    }
  }
}

void HDBSearchDraft::CopyFrom(const HDBSearchDraft& source) {
  if (&source == this) return;
  Clear();
  for (size_t i = 0; i < groups_.size(); ++i) {
    const Group& original = source.groups_[i];
    if (original.IsEmpty()) continue;
    groups_[i].is_or = original.is_or;
    groups_[i].is_fuzzy = original.is_fuzzy;
    for (const HDBSearchDraftCondition& condition : original.conditions.GetConditions()) {
      SetFromLines(groups_[i].conditions.NewCondition(), ToLines(condition));
    }
  }
}

void HDBSearchDraft::Load(const HString& path) { Parse(ReadDraftFile(path)); }

void HDBSearchDraft::LoadFromKey(const HString& key) { Parse(ReadDraftFileOfKey(key)); }

void HDBSearchDraft::Save(const HString& key) const {
  DraftLines lines;
  for (const Group& group : groups_) {
    if (group.IsEmpty()) continue;
    if (!lines.empty()) lines.emplace_back(kGroupSeparator);
    for (const bool flag : {group.is_or, group.is_fuzzy}) lines.emplace_back(flag ? "1" : "0");
    for (const HDBSearchDraftCondition& condition : group.conditions.GetConditions()) {
      lines.emplace_back();
      std::ranges::copy(ToLines(condition), std::back_inserter(lines));
    }
  }
  WriteDraftFileOfKey(key, lines);
}

HDBSearchDraft::Group* HDBSearchDraft::FindGroup(int32_t group) {
  if (group < 1 || group > HDBQuery::kGroupCount) return nullptr;
  return &groups_[static_cast<size_t>(group - 1)];
}

void HDBSearchDraft::Parse(const DraftLines& lines) {
  Clear();
  std::span<const HString> rest = lines;
  const auto take_line = [&] {
    if (rest.empty()) return HString();
    return std::exchange(rest, rest.subspan(1)).front();
  };
  for (Group& group : groups_) {
    group.is_or = HValue(take_line()).GetLong() != 0;
    group.is_fuzzy = HValue(take_line()).GetLong() != 0;
    while (take_line() != kGroupSeparator) {
      if (rest.size() < kLinesOfCondition) return;
      SetFromLines(group.conditions.NewCondition(), rest.first<kLinesOfCondition>());
      rest = rest.subspan(kLinesOfCondition);
    }
  }
}

void SetConditionsFromDraft(HDBQuery& query, HDBSearchDraft& draft) {
  for (int32_t group = 1; group <= HDBQuery::kGroupCount; ++group) {
    HDBSearchDraftConditions& conditions = *draft.GetGroup(group);
    if (conditions.IsEmpty()) {
      query.RemoveGroup(group);
      continue;
    }
    query.SetOrFlag(group, HasFlag(draft, HDBQuery::GetOrKey(group)));
    query.SetFuzzyFlag(group, HasFlag(draft, HDBQuery::GetFuzzyKey(group)));

    HContainerList& list = query.GetOrCreateConditionList(group);
    while (list.GetCount() > conditions.GetCount()) list.RemoveTail();
    while (list.GetCount() < conditions.GetCount()) query.AddCondition(group);
    HListWalk stored(&list);
    for (const HDBSearchDraftCondition& condition : conditions.GetConditions()) {
      Store(condition, Require(stored.Next()));
    }
  }
}
