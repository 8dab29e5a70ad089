/*
 * Decides the order of index entries, for single values and for composite keys, where the first
 * value that differs settles the result.
 */
#include "dbapp/core/indexes/sort_order.h"

#include <algorithm>

#include "foundation/text/collation.h"

namespace {

bool IsTextOrNothing(const HValue& value) {
  return value.GetType() == HValue::kString || value.GetType() == HValue::kNone;
}

// Also for the least number there is, with which a collator reports its failure.
int Negate(int order) { return order < 0 ? 1 : order > 0 ? -1 : 0; }

}  // namespace

int CompareSortValues(const HValue& a, const HValue& b, int32_t collation) {
  if (IsTextOrNothing(a) && IsTextOrNothing(b)) {
    const int order = CompareCollated(a.GetString(), b.View(), collation);
    // The least number has no positive counterpart, so it is passed on as it is instead of being
    // negated.
    return order == INT32_MIN ? order : -order;
  }
  // Any empty value is replaced by kEmptyValue, so an empty text and no value at all compare alike
  // with a number.
  return (a.IsEmpty() ? kEmptyValue : a).Compare(b.IsEmpty() ? kEmptyValue : b);
}

int CompareCompositeKeys(std::span<const HValue> a, std::span<const HValue> b,
                         const HVector& reversed, int32_t collation) {
  const size_t count = std::min({a.size(), b.size(), static_cast<size_t>(reversed.GetCount())});
  for (size_t i = 0; i < count; ++i) {
    if (const int order = CompareSortValues(a[i], b[i], collation)) {
      // With switches 0 and 1, keys that agree in the first value and give -1 in the second yield
      // 1.
      return reversed.GetAt(static_cast<int32_t>(i)).GetLong() != 0 ? Negate(order) : order;
    }
  }
  return 0;
}
