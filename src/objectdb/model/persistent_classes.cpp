/*
 * Registers the persistent classes of the object database in three groups: first the targets,
 * records and lists, then the maps, sets, relations and the tree record, and last the node
 * classes. The names they are registered for belong to the stored format, so a renamed class no
 * longer matches records already written.
 */
#include "objectdb/model/class_registry.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/record.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/large_record.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "objectdb/trees/time_maps.h"

void RegisterObjectDatabaseClasses() {
  RegisterClasses<HTarget, HValues, HRecord, HContainerList, HRelationList>();
  RegisterClasses<HDWordMap, HDWordRelation, HTreeSet, HRelationSet, HTimeStampMap,
                  HUniqueTimeStampMap, HTimeStampRelation, HDateMap, HDateRelation, HStringMap,
                  HUniqueStringMap, HUniqueStringRelation, HBTreeRecord>();
  RegisterClasses<HDWordNode, HTimeStampNode, HDateNode, HStringNode, HAddressNode, HBannerNode,
                  HDBIndexNode, HDBIndexRelationNode, HDBCompositeIndexNode,
                  HDBCompositeIndexRelationNode, HBTreeRecordNode>();
}
