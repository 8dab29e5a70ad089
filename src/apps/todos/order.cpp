/*
 * Sorts to-dos by two keys chosen by name, with the object id as the last resort. Sort first
 * copies what the keys need into rows, so that the comparisons read no properties except the id,
 * then writes the objects back in their new order. Each key returns "less" for the row that is to
 * stand first, and "equal" passes the decision to the next key.
 */
#include "apps/todos/order.h"

#include <algorithm>
#include <compare>
#include <tuple>

#include "apps/todos/categories.h"
#include "apps/todos/todo.h"
#include "foundation/values/named_table.h"

namespace todos {
namespace {

// What a to-do is sorted by, read once.
struct Row {
  HObject* item;
  HString category;
  // Among the user's categories; -1 for any other.
  ptrdiff_t category_place;
  HDate due;
  int32_t priority;
  HDate finished;
};

Row MakeRow(HObject* item, const std::vector<HString>& categories) {
  const HString category = item->GetProperty(HToDoItem::kCategory).GetString();
  const auto place = std::ranges::find(categories, category);
  return {item,
          category,
          place == categories.end() ? -1 : place - categories.begin(),
          item->GetProperty(HToDoItem::kLimitDate).GetDate(),
          item->GetProperty(HToDoItem::kPriority).GetLong(),
          item->GetProperty(HToDoItem::kEndDate).GetDate()};
}

// Compares three things in turn: having no category, the place, the name. If the user has "Work"
// and "Home", the order is "Art" (-1), "Work" (0), "Home" (1), then those without one. Only the
// foreign names share a place, so the name decides among them.
std::strong_ordering ByCategory(const Row& a, const Row& b) {
  const auto key = [](const Row& row) {
    return std::tuple(row.category.IsEmpty(), row.category_place, row.category.View());
  };
  return key(a) <=> key(b);
}

std::strong_ordering ByDue(const Row& a, const Row& b) {
  // The sides are swapped so that a valid day comes before a missing one. Two missing days are
  // equal, and the next key decides.
  if (!a.due.IsValid() || !b.due.IsValid()) return b.due.IsValid() <=> a.due.IsValid();
  return a.due <=> b.due;
}

// Swapped sides put the higher number first.
std::strong_ordering ByPriority(const Row& a, const Row& b) { return b.priority <=> a.priority; }

std::strong_ordering ByFinish(const Row& a, const Row& b) {
  if (!a.finished.IsValid() || !b.finished.IsValid()) {
    return b.finished.IsValid() <=> a.finished.IsValid();
  }
  return b.finished <=> a.finished;
}

// No two objects of a list share an id, so this key leaves no ties and the result does not depend
// on the order of the input.
std::strong_ordering ByAge(const Row& a, const Row& b) {
  return b.item->GetOID() <=> a.item->GetOID();
}

using Key = std::strong_ordering (*)(const Row&, const Row&);

struct Keys {
  Order order;
  Key first;
  Key second;
};

constexpr Named<Keys> kOrders[] = {
    {"name", {Order::kName, ByCategory, ByAge}},
    {"limit", {Order::kLimit, ByDue, ByPriority}},
    {"priority", {Order::kPriority, ByPriority, ByDue}},
    {"enddate", {Order::kEndDate, ByFinish, ByPriority}},
    {"endname", {Order::kEndName, ByCategory, ByFinish}},
    {"endpriority", {Order::kEndPriority, ByPriority, ByFinish}},
};

// Relies on a row in kOrders for every Order; the result of the search is used without a check, so
// a new Order needs its row there.
const Keys& GetKeys(Order order) {
  return std::ranges::find(kOrders, order, [](const auto& row) { return row.value.order; })->value;
}

}  // namespace

std::optional<Order> FindOrder(std::string_view name) {
  const Keys* keys = FindNamed(kOrders, name);
  return keys ? std::optional(keys->order) : std::nullopt;
}

void Sort(std::vector<HObject*>& items, Order order) {
  // Read once for the whole sort. When nobody is logged in it is empty, and categories are then
  // ordered by name alone.
  const std::vector<HString> categories = ListCategories();
  std::vector<Row> rows;
  rows.reserve(items.size());
  for (HObject* item : items) rows.push_back(MakeRow(item, categories));

  std::ranges::sort(rows, [&keys = GetKeys(order)](const Row& a, const Row& b) {
    for (const Key key : {keys.first, keys.second, ByAge}) {
      if (const std::strong_ordering result = key(a, b); result != 0) return result < 0;
    }
    // Equal rows must give false, or the comparison would not be a valid order for the sort.
    return false;
  });
  std::ranges::transform(rows, items.begin(), &Row::item);
}

}  // namespace todos
