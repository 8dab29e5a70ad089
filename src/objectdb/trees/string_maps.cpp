/*
 * Compiles the text-keyed tree templates in one place and sets the map's direction and order.
 */
#include "objectdb/trees/string_maps.h"

template class HBTreeMap<HStringItem>;
template class HBTreeCollection<HStringItem>;
template class HStringMapLikeMixin<HBTreeMap<HStringItem>>;

HStringMap::HStringMap(HDatabase* database) : HStringMapLikeMixin(database), collection_(*this) {
  SetReverse(false);
}

int HStringMap::CompareItems(const HStringItem& a, const HStringItem& b) const {
  return CompareCollated(a.key, b.key, GetCollationLevel());
}

HObject* HUniqueStringMap::Seek(const HValue& key) {
  // The number 42 is sought as the text "42"; other keys pass unchanged.
  return HStringMap::Seek(key.GetType() == HValue::kLong ? HValue(key.GetString()) : key);
}
