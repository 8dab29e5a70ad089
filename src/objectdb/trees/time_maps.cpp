#include "objectdb/trees/time_maps.h"

template class HBTreeMap<HTimeStampItem>;
template class HBTreeMap<HDateItem>;
template class HBTreeCollection<HTimeStampItem>;
template class HBTreeCollection<HDateItem>;
