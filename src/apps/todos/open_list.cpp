/*
 * Chooses, sorts and walks the to-dos that a page asks for. SetProperty only stores the
 * conditions; the work is done in Choose, which runs anew for each "GetCount" and each iterator.
 * It filters in stored order, applies the row limit, sorts, and then skips to the position, and
 * GetIterator reverses what is left.
 */
#include "apps/todos/open_list.h"

#include <algorithm>

#include "apps/todos/todo.h"
#include "foundation/values/named_table.h"
#include "objectdb/stores/database.h"
#include "server/stored.h"

HValue HToDoRelation::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "GetCount")) return HValue();
  return static_cast<int32_t>(Choose().size());
}

void HToDoRelation::SetProperty(const char* name, const HValue& value) {
  using List = HToDoRelation;
  static constexpr Named<void (*)(List&, const HValue&)> kSetters[] = {
      {"Sort",
       [](List& l, const HValue& v) { l.order_ = todos::FindOrder(v.View()).value_or(l.order_); }},
      {"SearchText",
       [](List& l, const HValue& v) {
         // The text must be set before it is parsed, as parsing takes no argument of its own.
         l.search_.SetSearchText(v.GetString());
         l.search_.ParseSearchText();
       }},
      {"SetDate", [](List& l, const HValue& v) { l.due_day_ = v.GetDate(); }},
      {"Condition", [](List& l, const HValue& v) { l.has_condition_ = v.GetLong() != 0; }},
      {"Finish", [](List& l, const HValue& v) { l.wants_finished_ = v.GetLong() != 0; }},
      {"Position", [](List& l, const HValue& v) { l.position_ = v.GetLong(); }},
      {"EnableRows", [](List& l, const HValue& v) { l.has_row_limit_ = v.GetLong() != 0; }},
      {"Rows", [](List& l, const HValue& v) { l.rows_ = v.GetLong(); }},
  };
  if (const auto* set = FindNamed(kSetters, name)) return (*set)(*this, value);
  // The names of this list come first, then those of the filter; the base class gets the rest.
  if (!filter_.Set(name, value)) HRelationList::SetProperty(name, value);
}

HObject* HToDoRelation::GetObject(const char* name) {
  return name && IsSameName(name, "SearchItems") ? &search_.GetSearchItems() : nullptr;
}

HIterator* HToDoRelation::GetIterator() {
  const std::vector<HObject*> chosen = Choose();
  std::vector<uint32_t> ids(chosen.size());
  std::ranges::transform(chosen, ids.begin(), &HObject::GetOID);
  // Reversing comes after the position has been applied. With five to-dos and "Position" 2, the
  // walk gives the fifth, fourth and third, not the third, second and first.
  if (IsReverse()) std::ranges::reverse(ids);
  return StartWalk(ids);
}

// A to-do without a name is never shown. One without a due day drops out as soon as "SetDate" or
// the days of the filter are valid. The search runs last, only on those that passed everything
// else.
bool HToDoRelation::Accepts(HObject& item) {
  const HDate due = item.GetProperty(HToDoItem::kLimitDate).GetDate();
  const bool is_finished = HasValue(item, HToDoItem::kFinish);
  return HasValue(item, HToDoItem::kName) && (!has_condition_ || is_finished == wants_finished_) &&
         (!due_day_.IsValid() || due == due_day_) && filter_.AcceptsDay(due) &&
         filter_.AcceptsCategoryAndPriority(item) &&
         (search_.GetSearchText().IsEmpty() || search_.Match(&item));
}

std::vector<HObject*> HToDoRelation::Choose() {
  std::vector<HObject*> chosen;
  for (const uint32_t id : GetOIDs()) {
    HObject* item = GetDatabase()->GetObject(id);
    if (item && Accepts(*item)) chosen.push_back(item);
    // Counts accepted to-dos in stored order, so with "Rows" 20 the first 20 accepted are sorted,
    // not the 20 that would sort first. Zero or less means no limit.
    if (has_row_limit_ && rows_ > 0 && std::ssize(chosen) == rows_) break;
  }
  todos::Sort(chosen, order_);
  if (has_condition_) {
    // The position counts only together with "Condition". The clamp keeps the erase within the
    // list: 7 of 5 leaves nothing, and a negative one skips nothing.
    const auto skipped = std::clamp<ptrdiff_t>(position_, 0, std::ssize(chosen));
    chosen.erase(chosen.begin(), chosen.begin() + skipped);
  }
  return chosen;
}
