/*
 * Orders address texts and composite keys by their first difference, and stores a composite item
 * as object id, value count, then values.
 */
#include "objectdb/trees/btree_items.h"

#include <algorithm>
#include <string_view>

int HAddressItem::Compare(const HAddressItem& other) const {
  const std::string_view a = key;
  const std::string_view b = other.key;
  const auto [in_a, in_b] = std::ranges::mismatch(a, b);
  if (in_a == a.end() || in_b == b.end()) return int(in_a != a.end()) - int(in_b != b.end());
  // The bytes differ here, so at most one is a space.
  if (*in_a == ' ' || *in_b == ' ') return *in_a == ' ' ? -1 : 1;
  // Byte 0xE9 counts as -23 and so comes before 'a' (97).
  return static_cast<signed char>(*in_a) < static_cast<signed char>(*in_b) ? -1 : 1;
}

void HDBCompositeIndexItem::Read(HDatabaseBuffer& buffer) {
  constexpr int32_t kSmallestValue = 4;
  oid = buffer.ReadDWord();
  key.resize(static_cast<size_t>(buffer.ReadCount(kSmallestValue)));
  for (HValue& value : key) value.Read(buffer);
}

// Must keep the field order that Read expects.
void HDBCompositeIndexItem::Write(HDatabaseBuffer& buffer) const {
  buffer.WriteDWord(oid);
  buffer.WriteLong(static_cast<int32_t>(key.size()));
  for (const HValue& value : key) value.Write(buffer);
}

int HDBCompositeIndexItem::Compare(const HDBCompositeIndexItem& other) const {
  for (size_t i = 0; i < key.size() && i < other.key.size(); ++i) {
    if (const int order = key[i].Compare(other.key[i])) return order;
  }
  // With all shared values equal, the shorter key comes first: two values against three give -1.
  return static_cast<int>(key.size()) - static_cast<int>(other.key.size());
}
