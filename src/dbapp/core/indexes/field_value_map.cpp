/*
 * Copies a record's values and properties at construction, so that its old keys can be read after
 * it changes; what it lacked comes back as an empty HValue.
 */
#include "dbapp/core/indexes/field_value_map.h"

#include <algorithm>

#include "dbapp/core/records/record.h"

FieldValueMap::FieldValueMap(HDBRecord& record)
    : values_(record.GetValues()), properties_(record.GetProperties()) {}

HValue FieldValueMap::GetOldValue(uint32_t field) const {
  const auto old = std::ranges::find(values_, field, &HValueItem::index);
  return old != values_.end() ? old->value : HValue();
}

HValue FieldValueMap::GetOldProperty(std::string_view name) const {
  const HValue* value = properties_.Find(name);
  return value ? *value : HValue();
}
