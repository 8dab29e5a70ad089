#include "objectdb/class_registry.h"
#include "objectdb/container_list.h"
#include "objectdb/record.h"
#include "objectdb/relation.h"
#include "objectdb/target.h"
#include "objectdb/value_list.h"

void RegisterObjectDatabaseClasses() {
  RegisterClasses<HTarget, HValues, HRecord, HContainerList, HRelationList>();
}
