#pragma once

#include <cstddef>
#include <iterator>
#include <string_view>
#include <type_traits>

// What a class answers by name stands in one table beside the members that answer:
//
//   constexpr Named<HToDoCommand::Method> HToDoCommand::kMethods[] = {
//       {"Entry", &HToDoCommand::Entry},
//       {"Finish", &HToDoCommand::Finish},
//   };
//   if (auto* method = FindNamed(kMethods, name)) return (this->**method)(args);
template <typename T>
struct Named {
  std::string_view name;
  T value;
};

// Whether two names are the same. Only ASCII letters ignore their case.
constexpr bool IsSameName(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return false;
  for (size_t i = 0; i < a.size(); ++i) {
    if (a[i] == b[i]) continue;
    const char folded = static_cast<char>(a[i] | 0x20);
    if (folded != (b[i] | 0x20) || folded < 'a' || folded > 'z') return false;
  }
  return true;
}

// The value that stands beside the name, or null; also for a null name. The table is an array or
// any other range of Named.
template <typename Table, typename Name>
constexpr auto FindNamed(const Table& table, const Name& name)
    -> decltype(&std::begin(table)->value) {
  std::string_view wanted;
  if constexpr (std::is_pointer_v<Name>) {
    if (!name) return nullptr;
    wanted = static_cast<const char*>(name);
  } else {
    wanted = name;
  }
  for (const auto& row : table) {
    if (IsSameName(row.name, wanted)) return &row.value;
  }
  return nullptr;
}
