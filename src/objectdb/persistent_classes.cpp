/*
 * Hands the database's stored classes to the class registry, as type lists grouped into four
 * calls.
 */
#include "objectdb/admitted_senders.h"
#include "objectdb/class_registry.h"
#include "objectdb/container_list.h"
#include "objectdb/large_record.h"
#include "objectdb/number_maps.h"
#include "objectdb/record.h"
#include "objectdb/relation.h"
#include "objectdb/string_maps.h"
#include "objectdb/target.h"
#include "objectdb/time_maps.h"
#include "objectdb/value_list.h"

void RegisterObjectDatabaseClasses() {
  // The C++ name is not the class name that objects report: HTarget answers "Object", HValues
  // "Items" and HRelationList "Relation". A new class joins one of these lists, together with the
  // header that declares it.
  RegisterClasses<HTarget, HValues, HRecord, HContainerList, HRelationList>();
  RegisterClasses<HDBMailRecordAdmitted, HDBMailRecordAdmittedList>();
  RegisterClasses<HDWordMap, HDWordRelation, HTreeSet, HRelationSet, HTimeStampMap,
                  HTimeStampRelation, HDateMap, HDateRelation, HStringMap, HUniqueStringMap,
                  HUniqueStringRelation, HBTreeRecord>();
  RegisterClasses<HDWordNode, HTimeStampNode, HDateNode, HStringNode, HAddressNode, HBannerNode,
                  HDBIndexNode, HDBIndexRelationNode, HDBCompositeIndexNode,
                  HDBCompositeIndexRelationNode, HBTreeRecordNode>();
}
