/*
 * Compiles the tree templates for time stamps and dates once, and ties each map to its own
 * collection.
 */
#include "objectdb/trees/time_maps.h"

template class HBTreeMap<HTimeStampItem>;
template class HBTreeMap<HDateItem>;
template class HBTreeCollection<HTimeStampItem>;
template class HBTreeCollection<HDateItem>;

HTimeStampMap::HTimeStampMap(HDatabase* database) : HBTreeMap(database), collection_(*this) {}

HDateMap::HDateMap(HDatabase* database) : HBTreeMap(database), collection_(*this) {}
