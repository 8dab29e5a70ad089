#pragma once

#include "objectdb/trees/btree_collection.h"
#include "objectdb/trees/btree_map.h"
#include "objectdb/trees/relation_map.h"

extern template class HBTreeMap<HDWordItem>;
extern template class HBTreeCollection<HDWordItem>;

// Objects under unsigned 32-bit numbers, one for each.
class HDWordMap : public HBTreeMap<HDWordItem> {
 public:
  static constexpr char kClassName[] = "DWordMap";

  explicit HDWordMap(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &collection_; }
  bool HasUniqueKeys() const override { return true; }
  const char* GetNodeClass() const override { return HDWordNode::kClassName; }

 private:
  HBTreeCollection<HDWordItem> collection_;
};

class HDWordRelation : public HRelationMap<HDWordMap> {
 public:
  static constexpr char kClassName[] = "DWordRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};

// Any number of objects under each number. They are stored elsewhere and stay there when their
// entry goes.
class HMultiDWordMap : public HDWordMap {
 public:
  static constexpr char kClassName[] = "MultiDWordMap";

  using HDWordMap::HDWordMap;
  const char* GetClassName() const override { return kClassName; }
  // There is no telling which one is meant: throws HToolsException 1.
  bool RemoveByKey(const HValue& key) override;

 protected:
  bool HasUniqueKeys() const override { return false; }
  bool AcceptNew(HPersist* object, const HValue&) override { return object->GetOID() != 0; }
  void OnRemove(const HDWordItem&) override {}
};

class HMultiDWordRelation : public HRelationMap<HMultiDWordMap> {
 public:
  static constexpr char kClassName[] = "MultiDWordRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};

// A set of objects that it owns, each under its own id. To others it is a collection and no map.
// Its walk needs no "CanIterate".
class HTreeSet : public HDWordMap, public HCollection {
 public:
  static constexpr char kClassName[] = "TreeSet";

  using HDWordMap::HDWordMap;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  int32_t GetCount() override { return count_; }
  bool IsEmpty() override { return count_ == 0; }

  using HDWordMap::Add;
  using HDWordMap::AddLink;
  using HDWordMap::Contains;
  using HDWordMap::Detach;
  using HDWordMap::Remove;
  bool Add(HObject* object) override;
  bool AddLink(HObject* object) override;
  bool RemoveByOID(uint32_t oid) override { return Remove(oid, oid); }
  bool Remove(HObject* object) override;
  void RemoveAll() override { HDWordMap::RemoveAll(); }
  bool Detach(HObject* object) override;
  bool ContainsOID(uint32_t oid) override { return ContainsKey(oid); }
  bool Contains(HObject* object) override;
  HObject* GetByOID(uint32_t oid) override { return GetObject(oid, oid); }

  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

 private:
  // The object's id, if it is stored where the set is; else 0.
  uint32_t GetMemberOID(HObject* object) const;
};

class HRelationSet : public HRelationMap<HTreeSet> {
 public:
  static constexpr char kClassName[] = "RelationSet";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};
