#include "dbapp/schema/indexes/field_value_map.h"

#include "dbapp/schema/indexes/sort_definitions.h"
#include "dbapp/schema/records/record.h"

void FieldValueMap::Reset(HDBRecord& record) {
  values_.clear();
  properties_ = record.GetProperties();
}

void FieldValueMap::ApplyToCompositeIndexes(HTarget& root, HDBRecord& record) const {
  UpdateCompositeIndexes(root, record, this);
}

HValue FieldValueMap::GetOldValue(HDBRecord& record, uint32_t field) const {
  const auto old = values_.find(field);
  return old != values_.end() ? old->second : record.GetValueAt(field);
}

HValue FieldValueMap::GetOldProperty(std::string_view name) const {
  const HValue* value = properties_.Find(name);
  return value ? *value : HValue();
}
