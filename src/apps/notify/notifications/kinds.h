#pragma once

#include <array>
#include <string_view>

#include "apps/notify/application_table.h"

namespace notify {

// How the notifications of one application are named, filed and told apart.
struct Kind {
  // What its item keys begin with.
  char letter;
  Application application;
  // What pages call it, and what the registry files it under.
  const char* name;
  const char* registry_name;
  // The properties that the numbers of an item key become, in their order. A null is passed over.
  std::array<const char*, 3> key_numbers;
  // The properties that name an item. Several notifications can be about the same one.
  std::array<const char*, 2> item_ids;
};

// Null when there is none. The name ignores case.
const Kind* FindKind(char letter);
const Kind* FindKind(std::string_view name);
const Kind* FindKind(Application application);

}  // namespace notify
