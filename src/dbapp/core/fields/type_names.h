#pragma once

#include <optional>
#include <vector>

#include "dbapp/core/fields/field_type.h"
#include "foundation/values/vector.h"
#include "objectdb/model/object.h"

// The names of field types in the order of their codes, as a list that pages can go through.
class HDBFieldTypeNames : public HObject, public HVector {
 public:
  // All of them, or those that a field of this type may be given.
  explicit HDBFieldTypeNames(std::optional<HDBFieldType> changed_from = std::nullopt);

  HView GetInterface(HInterfaceKind kind) override;
  int32_t GetCount() const override { return static_cast<int32_t>(names_.size()); }
  HValue GetAt(int32_t index) const override;
  bool Contains(const HValue& name) const override;

 private:
  std::vector<HValue> names_;
};
