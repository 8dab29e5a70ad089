#pragma once

#include <optional>
#include <string_view>
#include <vector>

class HObject;

namespace todos {

// The orders of a list, by their keys. Whatever is equal in these stands newest first.
//
//   category   those that are not among the user's by name, then his in his order, then none
//   due        the earliest day first, none last
//   priority   the highest first
//   finish     the latest day first, none last
enum class Order {
  kName,         // category
  kLimit,        // due, priority
  kPriority,     // priority, due
  kEndDate,      // finish, priority
  kEndName,      // category, finish
  kEndPriority,  // priority, finish
};

// By the name that pages use: "name", "limit", "priority", "enddate", "endname", "endpriority".
std::optional<Order> FindOrder(std::string_view name);

void Sort(std::vector<HObject*>& items, Order order);

}  // namespace todos
