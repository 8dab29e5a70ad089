// The order in which indexes keep values. They are listed from the far end, so that numbers, dates
// and times run from the greatest down and texts from A to Z; empty values stand behind all numbers
// and before all texts.
//
// Between empty values, texts and numbers together the order is circular, and an index that held
// all three would lose entries. So all values of a field must be of one type.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/values/vector.h"

namespace dbapp {
// The collation of every index that this system makes.
inline constexpr int32_t kByteOrder = 2;
}  // namespace dbapp

// Below, equal or above 0. Texts compare by the collation (collation.h), negated; the empty text is
// the empty value.
int CompareSortValues(const HValue& a, const HValue& b, int32_t collation = dbapp::kByteOrder);

// Value by value, each negated where its switch is on, as far as all three lists go.
int CompareCompositeKeys(std::span<const HValue> a, std::span<const HValue> b,
                         const HVector& reversed, int32_t collation = dbapp::kByteOrder);
