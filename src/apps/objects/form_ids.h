#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/values/properties.h"

// Every value that a form has under that name, as an id; 0 is left out.
inline std::vector<uint32_t> ListFormIds(const HProperties& form, std::string_view name) {
  std::vector<uint32_t> ids;
  for (const HProperty& field : form) {
    if (IsSameName(field.name.View(), name) && field.value.GetDWord()) {
      ids.push_back(field.value.GetDWord());
    }
  }
  return ids;
}
