/*
 * Collects the names once, when the list is made, and afterwards answers from that stored list,
 * which pages reach through the HVector interface.
 */
#include "dbapp/core/fields/type_names.h"

#include <algorithm>

HDBFieldTypeNames::HDBFieldTypeNames(std::optional<HDBFieldType> changed_from) {
  for (int32_t code = 0; code < dbapp::kFieldTypeCount; ++code) {
    const auto type = static_cast<HDBFieldType>(code);
    // Types that are left out leave no gap, so with `changed_from` a position in the list is not a
    // type code.
    if (!changed_from || dbapp::MayChangeType(*changed_from, type)) {
      names_.push_back(GetFieldTypeName(type));
    }
  }
}

HView HDBFieldTypeNames::GetInterface(HInterfaceKind kind) {
  if (kind == HInterfaceKind::kVector) return static_cast<HVector*>(this);
  return HObject::GetInterface(kind);
}

HValue HDBFieldTypeNames::GetAt(int32_t index) const {
  return index >= 0 && index < GetCount() ? names_[static_cast<size_t>(index)] : HValue();
}

bool HDBFieldTypeNames::Contains(const HValue& name) const {
  return std::ranges::find(names_, name) != names_.end();
}
