/*
 * Replaces or adds values by name, and looks up numeric keys as decimal names.
 */
#include "foundation/values/properties.h"

#include <utility>

void HProperties::SetValue(const HString& name, HValue value) {
  FindOrAdd(name)->value = std::move(value);
}

HValue HProperties::GetValueByNumber(uint32_t number) const {
  return GetValue(HString::Formatted("%lu", number).View());
}
