#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/values/items.h"
#include "objectdb/model/named_members.h"

class HDBRecord;

// What a record was before a change, so that the indexes find it again. Whoever changes a record
// does it by a dbapp::RecordUpdate, which keeps one.
class FieldValueMap {
 public:
  explicit FieldValueMap(HDBRecord& record);

  HValue GetOldValue(uint32_t field) const;
  HValue GetOldProperty(std::string_view name) const;

 private:
  std::vector<HValueItem> values_;
  HNamedMembers<HValue> properties_;
};
