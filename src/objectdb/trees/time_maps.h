/*
 * Declares maps that file objects by time stamp or by date, and their relation forms. Each map
 * supplies the tree code with its node class and a collection that is built into it; the relation
 * forms wrap a map and add the link handling of HRelationMap.
 */
#pragma once

#include "objectdb/trees/btree_collection.h"
#include "objectdb/trees/btree_map.h"
#include "objectdb/trees/relation_map.h"

// Files that include this do not compile these templates again; time_maps.cpp must keep the
// matching definitions.
extern template class HBTreeMap<HTimeStampItem>;
extern template class HBTreeMap<HDateItem>;
extern template class HBTreeCollection<HTimeStampItem>;
extern template class HBTreeCollection<HDateItem>;

// Objects by time stamp, the latest first.
class HTimeStampMap : public HBTreeMap<HTimeStampItem> {
 public:
  static constexpr char kClassName[] = "TimeStampMap";

  explicit HTimeStampMap(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }

 protected:
  // Despite the name it hands out the map's own member, so the result lives no longer than the map
  // and must not be deleted.
  HObject* NewCollection() override { return &collection_; }
  const char* GetNodeClass() const override { return HTimeStampNode::kClassName; }

 private:
  HBTreeCollection<HTimeStampItem> collection_;
};

// The same with at most one object under a time stamp: Add refuses a second one, Seek answers the
// object itself, and RemoveByKey removes it.
class HUniqueTimeStampMap : public HTimeStampMap {
 public:
  static constexpr char kClassName[] = "UniqueTimeStampMap";

  using HTimeStampMap::HTimeStampMap;
  const char* GetClassName() const override { return kClassName; }

 protected:
  // The one difference in behaviour from the base class.
  bool HasUniqueKeys() const override { return true; }
};

// Built on the map without unique keys, so several linked objects may share a time stamp.
class HTimeStampRelation : public HRelationMap<HTimeStampMap> {
 public:
  static constexpr char kClassName[] = "TimeStampRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};

// Objects by date, the latest first.
class HDateMap : public HBTreeMap<HDateItem> {
 public:
  static constexpr char kClassName[] = "DateMap";

  explicit HDateMap(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &collection_; }
  const char* GetNodeClass() const override { return HDateNode::kClassName; }

 private:
  HBTreeCollection<HDateItem> collection_;
};

class HDateRelation : public HRelationMap<HDateMap> {
 public:
  static constexpr char kClassName[] = "DateRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};
