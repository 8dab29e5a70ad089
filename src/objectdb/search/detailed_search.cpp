#include "objectdb/search/detailed_search.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "foundation/exception.h"
#include "foundation/page_state.h"
#include "foundation/text/text_checks.h"
#include "foundation/values/flag.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/map.h"
#include "objectdb/model/record.h"

namespace {

using Operator = HSearchCondition::Operator;

bool IsName(const char* name, std::string_view wanted) { return name && IsSameName(name, wanted); }

// The number that the text begins with.
int32_t ReadNumber(std::string_view text) { return HValue(text).GetLong(); }

// Three numbers with a separator between them; the third may be missing where that is allowed.
bool SplitNumbers(std::string_view text, char separator, bool needs_third, int32_t (&numbers)[3]) {
  const size_t first = text.find(separator);
  if (first == 0 || first == text.npos) return false;
  const size_t second = text.find(separator, first + 1);
  if (second == first + 1 || (second == text.npos && needs_third)) return false;
  numbers[0] = ReadNumber(text.substr(0, first));
  numbers[1] = ReadNumber(text.substr(first + 1, second - first - 1));
  numbers[2] = second != text.npos ? ReadNumber(text.substr(second + 1)) : 0;
  // Dates and times keep their fields in a byte or two.
  return std::ranges::all_of(numbers, [](int32_t n) { return n >= 0 && n <= 9999; }) &&
         numbers[1] < 100 && numbers[2] < 100;
}

std::optional<HDate> ParseDate(std::string_view text) {
  int32_t numbers[3];
  if (!SplitNumbers(text, '/', true, numbers)) return std::nullopt;
  const HDate date(numbers[0], numbers[1], numbers[2]);
  return date.IsValid() ? std::optional(date) : std::nullopt;
}

std::optional<HTime> ParseTime(std::string_view text) {
  int32_t numbers[3];
  if (!SplitNumbers(text, ':', false, numbers) || numbers[0] > 24) return std::nullopt;
  const HTime time(numbers[0], numbers[1], numbers[2]);
  return time.IsValid() ? std::optional(time) : std::nullopt;
}

// A date, a blank and a time, as a time stamp.
HValue ParseDateTime(std::string_view text) {
  const size_t blank = text.find(' ');
  if (blank == text.npos) return HValue();
  const auto date = ParseDate(text.substr(0, blank));
  const auto time = ParseTime(text.substr(blank + 1));
  int32_t time_stamp = 0;
  if (!date || !time || !HTimeStamp::SetDateTime(time_stamp, HDateTime(*date, *time))) {
    return HValue();
  }
  return HValue::TimeStamp(time_stamp);
}

HValue ParseMoment(std::string_view text, bool with_time) {
  HValue moment = with_time ? ParseDateTime(text) : HValue();
  if (moment.GetType() != HValue::kNone) return moment;
  const auto date = ParseDate(text);
  return date ? HValue(*date) : HValue();
}

// What the operator compares a property of that name with; nothing when the text is no such thing.
HValue PrepareText(const HString& name, int32_t expr, const HValue& text) {
  if (expr == Operator::kIsSet || expr == Operator::kIsNotSet) return text;
  if (expr >= Operator::kGreater) {
    const HValue number = ParseNumericValue(text);
    const bool is_number = number.GetType() == HValue::kLong || number.GetType() == HValue::kDouble;
    return is_number ? number : HValue();
  }
  if (expr >= Operator::kEquals) {
    // A condition that is saved again has its moment already.
    if (text.GetType() == HValue::kDate || text.GetType() == HValue::kTimeStamp) return text;
    const bool has_time = name.FindNoCase("Time") >= 0;
    if (has_time || name.FindNoCase("Date") >= 0) return ParseMoment(text.GetString(), has_time);
  }
  return text.GetString();
}

// Maps are walked only when they were told that somebody will.
HIterator* StartWalk(HMap& map) {
  if (HObject* object = dynamic_cast<HObject*>(&map)) object->SetProperty("CanIterate", 1);
  return map.GetIterator();
}

// Whether the condition is met where there is nothing to look at, or nothing is looked for.
bool JudgeNothing(bool is_missing, const HDetailedSearchCondition& condition) {
  const bool is_nothing_sought = is_missing && condition.GetText().IsEmpty();
  return condition.GetExpr() == (is_nothing_sought ? Operator::kContains : Operator::kContainsNot);
}

// Asks for one judgement after the other until they decide; nothing is answered after the last.
template <class Judge>
bool JudgeEach(const HDetailedSearchCondition& condition, Judge judge_next) {
  const bool decides = condition.GetExpr() == Operator::kContains;
  while (const std::optional<bool> is_met = judge_next()) {
    if (*is_met == decides) return decides;
  }
  return !decides;
}

}  // namespace

HValue HDetailedSearchCondition::GetProperty(const char* name) {
  if (IsName(name, "IID")) return iid_;
  if (IsName(name, "Text")) return text_;
  if (IsName(name, "Expr")) return expr_;
  return HValue();
}

void HDetailedSearchCondition::SetProperty(const char* name, const HValue& value) {
  if (IsName(name, "IID")) iid_ = value;
  if (IsName(name, "Text")) text_ = value;
  if (IsName(name, "Expr")) expr_ = value.GetLong();
}

HValue HDetailedSearchCondition::CallMethod(const char* name, const HArgs& args) {
  bool is_done = false;
  if (IsName(name, "Set") && args.GetCount() >= 3) is_done = Set(args[0], args[1], args[2]);
  if (HObject* object = args[0].GetObject()) {
    if (IsName(name, "Load")) is_done = Load(object);
    if (IsName(name, "Save")) is_done = Save(object);
  }
  return TrueOrEmpty(is_done);
}

bool HDetailedSearchCondition::Set(const HValue& iid, const HValue& text, const HValue& expr) {
  const int32_t code = expr.GetLong();
  if (code < Operator::kContains || code > Operator::kIsNotSet) return false;
  expr_ = code;
  iid_ = iid;
  text_ = PrepareText(iid.GetString(), code, text);
  return text_.GetType() != HValue::kNone || code >= Operator::kIsSet;
}

bool HDetailedSearchCondition::Load(HObject* object) {
  const int32_t code = object->GetProperty("Expr").GetLong();
  if (code < 0 || code > Operator::kIsNotSet) return false;
  iid_ = object->GetProperty("IID");
  text_ = object->GetProperty("Text");
  expr_ = code;
  return true;
}

bool HDetailedSearchCondition::Save(HObject* object) const {
  HDetailedSearchCondition prepared;
  const bool is_valid = prepared.Set(iid_, text_, expr_);
  object->SetProperty("IID", prepared.iid_);
  object->SetProperty("Text", prepared.text_);
  object->SetPropertyLong("Expr", prepared.expr_);
  return is_valid;
}

void HDetailedSearchCondition::CopyFrom(const HDetailedSearchCondition& other) {
  iid_ = other.iid_;
  text_ = other.text_;
  expr_ = other.expr_;
}

bool HDetailedSearchCondition::JudgeValue(const HValue& value) const {
  HSearchCondition condition;
  condition.operation = expr_;
  condition.value = text_;
  return condition.Match(value);
}

HView HDetailedSearchConditionColl::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this))
                                             : HObject::GetInterface(kind);
}

bool HDetailedSearchConditionColl::Add(HObject* object) {
  if (!object) return false;
  conditions_.emplace_back().Load(object);
  return true;
}

void HDetailedSearchConditionColl::AddCopy(const HDetailedSearchCondition& condition) {
  conditions_.emplace_back().CopyFrom(condition);
}

void HDetailedSearchConditionColl::RemoveAll() {
  conditions_.clear();
  position_ = 0;
}

HIterator* HDetailedSearchConditionColl::GetIterator() {
  position_ = 0;
  return this;
}

HObject* HDetailedSearchConditionColl::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return &conditions_[position_++];
}

HDetailedSearchQuery& HDetailedSearchQuery::GetInstance() {
  return GetPageState<HDetailedSearchQuery>();
}

HValue HDetailedSearchQuery::GetProperty(const char* name) {
  return properties_.GetValue(name ? name : "");
}

void HDetailedSearchQuery::SetProperty(const char* name, const HValue& value) {
  if (value.IsEmpty()) return RemoveProperty(name);
  if (value.GetType() != HValue::kObject) properties_.SetValue(name, value);
}

void HDetailedSearchQuery::RemoveProperty(const char* name) {
  HProperties::Position position = nullptr;
  if (properties_.Find(name ? name : "", &position)) properties_.RemoveAt(position);
}

HObject* HDetailedSearchQuery::GetObject(const char* name) {
  return IsName(name, "Conditions") ? &conditions_ : nullptr;
}

void HDetailedJudgeLogic::SetConditionsSource(HObject* source) {
  source_.Set(source);
  LoadConditions(source);
}

void HDetailedJudgeLogic::LoadMissingConditions() {
  if (conditions_.empty()) LoadConditions(source_.Get());
}

void HDetailedJudgeLogic::LoadConditions(HObject* source) {
  conditions_.clear();
  HObject* stored = source ? source->GetObject("Conditions") : nullptr;
  if (!stored) return;
  const auto load = [this](HObject* object) {
    if (!conditions_.emplace_back().Load(object)) conditions_.pop_back();
  };
  if (HCollection* collection = AsCollection(stored)) {
    HListWalk walk(collection);
    while (HObject* object = walk.Next()) load(object);
  } else if (HMap* map = AsMap(stored)) {
    for (HIterator* walk = StartWalk(*map); walk->HasNext();) load(walk->Next());
  } else {
    load(stored);
  }
}

bool HDetailedJudgeLogic::AddCondition(const HValue& iid, const HValue& text, const HValue& expr) {
  if (conditions_.emplace_back().Set(iid, text, expr)) return true;
  conditions_.clear();
  return false;
}

bool HDetailedJudgeLogic::LoadFromArgs(int32_t count, const HProperties& args) {
  match_all_ = args.GetValue("OR").GetLong() == 0;
  conditions_.clear();
  for (int32_t i = 0; i < count; ++i) {
    const auto get = [&](const char* name) {
      return args.GetValue(HString::Formatted("%s%ld", name, i));
    };
    if (!AddCondition(get("IID"), get("Text"), get("Expr"))) return false;
  }
  return true;
}

bool HDetailedJudgeLogic::JudgeConditions(HObject* object) {
  const auto is_met = [&](const auto& condition) { return JudgeCondition(object, condition); };
  if (conditions_.empty()) return false;
  return match_all_ ? std::ranges::all_of(conditions_, is_met)
                    : std::ranges::any_of(conditions_, is_met);
}

bool HDetailedJudgeLogic::JudgeCondition(HObject* object, const HDetailedSearchCondition& condition,
                                         bool members) {
  const HValue& iid = condition.GetIID();
  if (iid.IsEmpty()) return false;
  if (members) {
    if (HCollection* collection = AsCollection(object))
      return JudgeCollection(collection, condition);
    HMap* map = AsMap(object);
    return map && JudgeMap(map, condition);
  }
  if (iid.GetType() == HValue::kLong) {
    if (!AsRecord(object)) return false;
    const HValue value = GetItemValue(object, iid.GetDWord());
    return !value.IsEmpty() && condition.JudgeValue(value);
  }
  const HString name = iid.GetString();
  const HValue value = GetPropertyValue(object, name);
  if (value.IsEmpty()) {
    const HVector* own = AsVector(object);
    const HVector* vector = own ? own : AsVector(object->GetObject(name));
    if (vector) return JudgeVector(vector, condition);
  }
  return condition.JudgeValue(value);
}

bool HDetailedJudgeLogic::JudgeVector(const HVector* values,
                                      const HDetailedSearchCondition& condition) {
  const bool is_missing = !values || values->IsEmpty();
  if (is_missing || condition.GetText().IsEmpty()) return JudgeNothing(is_missing, condition);
  return JudgeEach(condition, [&, i = 0]() mutable -> std::optional<bool> {
    if (i == values->GetCount()) return std::nullopt;
    return condition.JudgeValue(values->GetAt(i++));
  });
}

bool HDetailedJudgeLogic::JudgeCollection(HCollection* collection,
                                          const HDetailedSearchCondition& condition) {
  if (!collection || condition.GetText().IsEmpty()) return JudgeNothing(!collection, condition);
  return JudgeEach(condition, [&, walk = HListWalk(collection)]() mutable -> std::optional<bool> {
    HObject* member = walk.Next();
    return member ? std::optional(JudgeCondition(member, condition)) : std::nullopt;
  });
}

bool HDetailedJudgeLogic::JudgeMap(HMap* map, const HDetailedSearchCondition& condition) {
  if (!map || condition.GetText().IsEmpty()) return JudgeNothing(!map, condition);
  return JudgeEach(condition, [&, walk = StartWalk(*map)]() -> std::optional<bool> {
    return walk->HasNext() ? std::optional(JudgeCondition(walk->Next(), condition)) : std::nullopt;
  });
}

HValue HDetailedJudgeLogic::GetItemValue(HObject* object, uint32_t index) {
  HRecord* record = AsRecord(object);
  return record ? record->GetValueAt(index) : HValue();
}

HValue HDetailedJudgeLogic::GetPropertyValue(HObject* object, const HString& name) {
  return object->GetProperty(name);
}

void HDetailedSearch::ParseSearchText() {
  HSearch::ParseSearchText();
  LoadMissingConditions();
}

bool HDetailedSearch::Match(HObject* object) {
  return HasConditionsSource() ? JudgeConditions(object) : HSearch::Match(object);
}
