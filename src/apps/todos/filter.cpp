/*
 * Holds the conditions that both to-do lists share. Set fills them by name from page values, and
 * the Accepts methods test them one group at a time, so that each list can decide which date it
 * passes in.
 */
#include "apps/todos/filter.h"

#include "apps/todos/todo.h"
#include "foundation/values/named_table.h"

namespace todos {

bool Filter::Set(const char* name, const HValue& value) {
  static constexpr Named<void (*)(Filter&, const HValue&)> kSetters[] = {
      {"Category", [](Filter& f, const HValue& v) { f.category_ = v.GetString(); }},
      {"SearchPriority", [](Filter& f, const HValue& v) { f.priority_ = v.GetLong(); }},
      {"SearchSetDate", [](Filter& f, const HValue& v) { f.first_day_ = v.GetDate(); }},
      {"SearchEndDate", [](Filter& f, const HValue& v) { f.last_day_ = v.GetDate(); }},
  };
  const auto* set = FindNamed(kSetters, name);
  if (set) (*set)(*this, value);
  // Tells the caller whether the name was taken, so that it can hand other names to its base
  // class.
  return set != nullptr;
}

bool Filter::AcceptsCategoryAndPriority(HObject& item) const {
  return (category_.IsEmpty() || item.GetProperty(HToDoItem::kCategory).GetString() == category_) &&
         (priority_ == kAnyPriority ||
          item.GetProperty(HToDoItem::kPriority).GetLong() == priority_);
}

// Both ends count: 1 May to 7 May accepts 7 May. If the first day is after the last, no day
// passes.
bool Filter::AcceptsDay(const HDate& day) const {
  return !HasDays() || (day.IsValid() && first_day_ <= day && day <= last_day_);
}

}  // namespace todos
