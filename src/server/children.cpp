#include "server/children.h"

#include "objectdb/model/container_list.h"
#include "objectdb/model/value_list.h"

HTarget& GetChildObject(HObject& parent, const char* name) {
  return *AsTarget(GetOrCreateObject(&parent, name, HInterfaceKind::kTarget, HTarget::kClassName));
}

HCollection& GetChildList(HObject& parent, const char* name) {
  return *AsCollection(
      GetOrCreateObject(&parent, name, HInterfaceKind::kCollection, HContainerList::kClassName));
}

HVector& GetChildValues(HObject& parent, const char* name) {
  return *AsVector(GetOrCreateObject(&parent, name, HInterfaceKind::kVector, HValues::kClassName));
}
