#include "apps/address/lists/indexes.h"

template class HBTreeMap<HAddressItem>;
template class HBTreeCollection<HAddressItem>;

HAddressStringRelation::HAddressStringRelation(HDatabase* database) : HRelationMap(database) {
  SetReverse(false);
}

HObject* HAddressSignRelation::Seek(const HValue& code) {
  const std::vector<HStringItem> entries = ListKey(code.GetString());
  return entries.empty() ? nullptr : GetItemObject(entries.front());
}
