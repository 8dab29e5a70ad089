#pragma once

#include <cstdint>
#include <map>

#include "foundation/values/value.h"
#include "objectdb/model/named_members.h"

class HDBRecord;
class HTarget;

// What a record was before a change, so that the indexes of sort definitions find it again.
// Whoever changes a record's values or its own properties goes this way:
//
//   FieldValueMap before(record);
//   before.InsertIfAbsent(field, record.GetValueAt(field));  // then change that value
//   before.ApplyToCompositeIndexes(root, record);
class FieldValueMap {
 public:
  FieldValueMap() = default;
  explicit FieldValueMap(HDBRecord& record) { Reset(record); }

  // Begins a change: forgets all values, and keeps the record's own properties as they are now.
  void Reset(HDBRecord& record);
  // The first value that is told for a field counts.
  void InsertIfAbsent(uint32_t field, const HValue& value) { values_.try_emplace(field, value); }
  // Moves the record wherever the change has moved it in the order of a sort definition.
  void ApplyToCompositeIndexes(HTarget& root, HDBRecord& record) const;

  // For a field that was not told, the value that the record has now.
  HValue GetOldValue(HDBRecord& record, uint32_t field) const;
  HValue GetOldProperty(std::string_view name) const;

 private:
  std::map<uint32_t, HValue> values_;
  HNamedMembers<HValue> properties_;
};
