#include "apps/reports/row_sets.h"

#include <algorithm>
#include <optional>

#include "apps/address/card_access.h"
#include "apps/address/cards.h"
#include "apps/comments/comment_thread.h"
#include "apps/reports/form.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_keys.h"
#include "foundation/values/named_table.h"
#include "objectdb/search/page_cutter.h"
#include "objectdb/stores/database.h"

using namespace reports;

namespace {

constexpr int32_t kLastPage = -1;

// A list of a report that searches look through, and the text of its entries.
struct SearchedList {
  std::string_view name;
  const char* text_key;
};
constexpr Named<SearchedList> kSearchedLists[] = {
    {"Company", {kCompanies, kName}},
    {"Member", {kMembers, kName}},
    {"Comment", {comments::kComments, "Contents"}},
};

enum class Cards { kIgnored, kChecked };

// Nothing when the list is missing. Where cards count, a company without one is left out, and a
// closed one gives nothing too.
std::optional<std::vector<HValue>> ListTexts(HObject& report, const SearchedList& list,
                                             Cards cards) {
  if (!AsCollection(report.GetObject(list.name.data()))) return std::nullopt;
  std::vector<HValue> texts;
  for (HObject* entry : ListMembers(report.GetObject(list.name.data()))) {
    if (cards == Cards::kChecked && list.name == kCompanies) {
      HRecord* card = AddressLogic::FindCard(entry->GetProperty(kCompanyId).GetDWord());
      if (!card) continue;
      if (!AddressLogic::MayReadCard(*card)) return std::nullopt;
    }
    texts.push_back(entry->GetProperty(list.text_key));
  }
  return texts;
}

bool HasText(const HValue& value, const HValue& wanted) {
  return ContainsWord(value.GetString(), wanted.GetString());
}

// What the report's list of that name says about the word; nothing leaves it to the property.
std::optional<bool> FindWordInList(HObject& report, const HString& name, const HString& word,
                                   Cards cards) {
  const SearchedList* list = FindNamed(kSearchedLists, name.GetText());
  if (!list) return std::nullopt;
  const auto texts = ListTexts(report, *list, cards);
  if (!texts) return false;
  const auto has_word = [&](const HValue& text) { return HasText(text, word); };
  return std::ranges::any_of(*texts, has_word) ? std::optional(true) : std::nullopt;
}

bool IsReadableReport(HObject* object) {
  auto* report = dynamic_cast<HReport*>(object);
  return report && report->IsReadable();
}

// One text must contain the operand, or none.
bool MeetsInList(HObject& report, const SearchedList& list, const HSearchCondition& condition) {
  const bool wants_one = condition.operation == HSearchCondition::kContains;
  if (!wants_one && condition.operation != HSearchCondition::kContainsNot) return false;
  const auto texts = ListTexts(report, list, Cards::kChecked);
  if (list.name == comments::kComments) {
    // Without an operand the question is whether there are no comments.
    const bool has_none = !texts || texts->empty();
    if (condition.value.IsEmpty()) return has_none == wants_one;
    if (has_none) return !wants_one;
  }
  if (!texts || condition.value.IsEmpty()) return false;
  const auto meets = [&](const HValue& text) { return condition.Match(text); };
  return wants_one ? std::ranges::any_of(*texts, meets) : std::ranges::all_of(*texts, meets);
}

bool Meets(HObject& report, const HSearchCondition& condition) {
  if (condition.field != 0) {
    HRecord* answers = AsRecord(&report);
    return answers && condition.Match(answers->GetValueAt(static_cast<uint32_t>(condition.field)));
  }
  const SearchedList* list = FindNamed(kSearchedLists, condition.name.GetText());
  return list ? MeetsInList(report, *list, condition)
              : condition.Match(report.GetProperty(condition.name.GetText()));
}

// Those without an operator, and those about an item that the form has lost, are left out.
std::vector<HSearchCondition> ReadConditions(HObject& search) {
  std::vector<HSearchCondition> conditions;
  for (HObject* stored : ListMembers(search.GetObject(kConditions))) {
    HSearchCondition condition;
    condition.operation = stored->GetProperty(kConditionOperator).GetLong();
    condition.value = stored->GetProperty(kConditionOperand);
    if (condition.operation == 0) continue;
    const HValue field = stored->GetProperty(kConditionField);
    if (field.GetType() != HValue::kLong) {
      condition.name = field.GetString();
    } else if (HReportLogic::GetFormItems().ContainsOID(field.GetDWord())) {
      condition.field = field.GetLong();
    } else {
      continue;
    }
    conditions.push_back(condition);
  }
  return conditions;
}

}  // namespace

HView HReportCollection::GetInterface(HInterfaceKind kind) {
  return kind == HInterfaceKind::kCollection ? HView(static_cast<HCollection*>(this)) : HView();
}

HValue HReportCollection::GetProperty(const char* name) {
  constexpr Named<HValue HReportCollection::*> kHeads[] = {{"Prev", &HReportCollection::previous_},
                                                           {"Next", &HReportCollection::next_}};
  const auto* head = FindNamed(kHeads, name);
  if (!head) return HValue();
  Fill();
  return this->**head;
}

void HReportCollection::SetProperty(const char* name, const HValue& value) {
  constexpr Named<void (*)(HReportCollection&, const HValue&)> kSetters[] = {
      {"Rows",
       [](HReportCollection& c, const HValue& v) { c.rows_ = v.GetLong(), c.page_.clear(); }},
      {"Head", [](HReportCollection& c, const HValue& v) { c.head_ = v, c.page_.clear(); }},
      {"SearchText", [](HReportCollection& c, const HValue& v) { c.text_ = v.GetString(); }},
      {"SearchAND", [](HReportCollection& c, const HValue& v) { c.match_all_ = v.GetLong() != 0; }},
  };
  if (const auto* set = FindNamed(kSetters, name)) (*set)(*this, value);
  has_found_none_ = false;
}

HObject* HReportCollection::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &items_ : nullptr;
}

bool HReportCollection::SetObject(const char* name, HObject* object) {
  if (!name || !IsSameName(name, "SearchExpr")) return false;
  expression_.Set(object);
  has_found_none_ = false;
  return true;
}

bool HReportCollection::ContainsOID(uint32_t oid) {
  Fill();
  return std::ranges::count(page_, oid) > 0;
}

bool HReportCollection::Contains(HObject* object) {
  return list_.AsNeighbour(object) && ContainsOID(object->GetOID());
}

HIterator* HReportCollection::GetIterator() {
  Fill();
  position_ = 0;
  return this;
}

bool HReportCollection::HasNext() {
  while (position_ < page_.size() && !Load(page_[position_])) ++position_;
  return position_ < page_.size();
}

HObject* HReportCollection::Next() {
  if (!HasNext()) throw HInvalidArgumentException();
  return Load(page_[position_++]);
}

bool HReportCollection::Match(HObject* report) {
  if (!IsReadableReport(report)) return false;
  HObject* expression = expression_.Get();
  return expression ? MatchExpression(*report, *expression) : HSearch::Match(report);
}

bool HReportCollection::MatchProperty(HObject* report, const HString& name, const HString& word) {
  const std::optional<bool> found = FindWordInList(*report, name, word, Cards::kIgnored);
  return found ? *found : HSearch::MatchProperty(report, name, word);
}

HObject* HReportCollection::Load(uint32_t oid) const { return list_.GetDatabase()->GetObject(oid); }

bool HReportCollection::Shows(uint32_t oid) {
  bool is_newly_loaded = false;
  HPersist* report = list_.GetDatabase()->GetObject(oid, &is_newly_loaded);
  if (IsSearching() ? Match(report) : IsReadableReport(report)) return true;
  if (report && is_newly_loaded) report->Unload();
  return false;
}

size_t HReportCollection::StepBack(const std::vector<uint32_t>& oids, size_t place, size_t count) {
  PageCutter<size_t> cutter(count, PageCutter<size_t>::Until::kFull);
  for (size_t at = place; at > 0 && !cutter.IsDone();) {
    if (Shows(oids[--at])) cutter.Take(at);
  }
  return cutter.GetLast().value_or(place);
}

void HReportCollection::Fill() {
  if (!page_.empty() || has_found_none_) return;
  if (IsSearching() ? rows_ < 0 || items_.HasNone() : rows_ == 0) return;
  if (IsSearching()) ParseSearchText();
  const std::vector<uint32_t> oids = list_.GetOIDs();
  // A search without rows gives all that it finds.
  const size_t capacity = rows_ == 0 ? oids.size() : static_cast<size_t>(std::max(rows_, 0));

  size_t start = 0;
  if (head_.GetLong() == kLastPage) {
    start = StepBack(oids, oids.size(), capacity);
  } else if (const auto head = std::ranges::find(oids, head_.GetDWord()); head != oids.end()) {
    start = static_cast<size_t>(head - oids.begin());
  }
  const size_t previous = StepBack(oids, start, capacity);
  previous_ = previous < start ? HValue(oids[previous]) : HValue();

  PageCutter<uint32_t> cutter(capacity);
  for (size_t at = start; at < oids.size() && !cutter.IsDone(); ++at) {
    if (Shows(oids[at])) cutter.Take(oids[at]);
  }
  page_ = cutter.GetPage();
  has_found_none_ = page_.empty();
  next_ = cutter.GetNext() ? HValue(*cutter.GetNext()) : HValue();
}

bool HReportCollection::MatchExpression(HObject& report, HObject& expression) {
  const auto has_field = [&](const HString& name) {
    return HasText(report.GetProperty(name.GetText()), expression.GetProperty(name.GetText()));
  };
  const auto has_answer = [&](uint32_t item_id) {
    HRecord* wanted = AsRecord(&expression);
    return wanted && HasText(AsRecord(&report)->GetValueAt(item_id), wanted->GetValueAt(item_id));
  };
  using std::ranges::all_of, std::ranges::any_of;
  return match_all_ ? all_of(items_.names, has_field) && all_of(items_.indexes, has_answer)
                    : any_of(items_.names, has_field) || any_of(items_.indexes, has_answer);
}

HObject* HReportRelationList::GetObject(const char* name) {
  return name && IsSameName(name, "RowSet") ? &rows_ : nullptr;
}

bool HReportDateCollection::SetObject(const char* name, HObject* search) {
  if (!HBTreeCollection::SetObject(name, search)) return false;
  conditions_.clear();
  if (!search) return true;
  // A search without items finds nothing, and conditions need none.
  if (items_.HasNone()) items_.names.emplace_back(" ");
  conditions_ = ReadConditions(*search);
  match_all_ = search->GetProperty(kAnySuffices).GetLong() == 0;
  return true;
}

bool HReportDateCollection::Match(HObject* report) {
  if (!IsReadableReport(report)) return false;
  if (!expression_.Get()) return HSearch::Match(report);
  const auto is_met = [&](const HSearchCondition& condition) { return Meets(*report, condition); };
  return match_all_ ? !conditions_.empty() && std::ranges::all_of(conditions_, is_met)
                    : std::ranges::any_of(conditions_, is_met);
}

bool HReportDateCollection::Accepts(HObject* report) {
  return IsSearching() ? Match(report) : IsReadableReport(report);
}

bool HReportDateCollection::MayBeHead(HObject* report) { return IsReadableReport(report); }

bool HReportDateCollection::MatchProperty(HObject* report, const HString& name,
                                          const HString& word) {
  const std::optional<bool> found = FindWordInList(*report, name, word, Cards::kChecked);
  return found ? *found : HSearch::MatchProperty(report, name, word);
}
