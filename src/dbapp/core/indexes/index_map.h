// The stored maps that keep the records of a library in the order of a value (sort_order.h). They
// point to records and never own them. Any value is a key, and among equal keys the record that
// came last is listed first. A map of the older layout is sorted anew at its first use.
#pragma once

#include <optional>
#include <vector>

#include "dbapp/core/records/library_row_set.h"
#include "objectdb/model/value_list.h"
#include "objectdb/trees/string_maps.h"

extern template class HBTreeMap<HDBIndexItem>;
extern template class HBTreeMap<HDBCompositeIndexItem>;
extern template class HBTreeCollection<HDBIndexItem>;
extern template class HBTreeCollection<HDBCompositeIndexItem>;
extern template class HDBBaseRowSet<HDBIndexItem>;
extern template class HDBBaseRowSet<HDBCompositeIndexItem>;

namespace dbapp {

// What both kinds of index do alike.
template <class Item>
class RecordIndex : public HStringMapLikeMixin<HBTreeMap<Item>> {
 public:
  using HStringMapLikeMixin<HBTreeMap<Item>>::HStringMapLikeMixin;

 protected:
  bool AcceptNew(HPersist* record, const HValue&) override { return record->GetOID() != 0; }
  bool AcceptItem(const Item&, const HValue&) override { return true; }
  void OnRemove(const Item&) override {}
};

// The pages of an index name their neighbours by record number, not by key: "Next" and "Prev" are
// numbers, and whoever goes on from there sets that record's key as "Head" and its id as "HID".
template <class Item>
class IndexRowSet : public HDBBaseRowSet<Item> {
 public:
  using HDBBaseRowSet<Item>::HDBBaseRowSet;

 protected:
  HValue GetKeyValue(const Item& item) override {
    HObject* record = this->GetItemObject(item);
    return record ? record->GetProperty("RNumber") : HValue();
  }
  bool IsFoundByKeyAlone() override { return false; }
};

}  // namespace dbapp

class HDBIndexRowSet : public dbapp::IndexRowSet<HDBIndexItem> {
 public:
  using IndexRowSet::IndexRowSet;
  // With "Seek" an empty "Head" means the entries without a value, not the first entry.
  void SetProperty(const char* name, const HValue& value) override;
};

// Records by the value of a field, or by one of their times.
class HDBIndexMap : public dbapp::RecordIndex<HDBIndexItem> {
 public:
  static constexpr char kClassName[] = "DBIndexMap";

  using RecordIndex::RecordIndex;
  const char* GetClassName() const override { return kClassName; }

  // Whether more than one record has this value, and whether that is so for any that is not empty.
  bool HasSeveral(const HValue& key);
  bool HasDuplicates();

 protected:
  HObject* NewCollection() override { return &row_set_; }
  const char* GetNodeClass() const override { return HDBIndexNode::kClassName; }
  int CompareItems(const HDBIndexItem& a, const HDBIndexItem& b) const override;

 private:
  HDBIndexRowSet row_set_{*this};
};

// A creator's copy of such an index. A record that is removed from the store leaves it by itself.
class HDBIndexRelation : public HRelationMap<HDBIndexMap> {
 public:
  static constexpr char kClassName[] = "IndexRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }

 protected:
  const char* GetNodeClass() const override { return HDBIndexRelationNode::kClassName; }
};

class HDBCompositeIndexMap;

// The values of several fields as one key. Maps take keys as values, so it travels as a value that
// refers to this object.
class HDBCompositeIndexItemWrap : public HObject {
 public:
  // Takes the record's values for the entries of a sort definition: a number is the id of a field,
  // a text the name of one of the record's own properties.
  void BuildFromRecord(HRecord& record, const HVector& entries);
  HValue AsKey() { return this; }

  std::vector<HValue> values;
};

// An empty "Head" is no key here and always means the first entry, whatever "Seek" says.
class HDBCompositeIndexRowSet : public dbapp::IndexRowSet<HDBCompositeIndexItem> {
 public:
  using IndexRowSet::IndexRowSet;
  // Pages call "SetHead" with a record and the "FIDs" of the sort definition.
  HValue CallMethod(const char* name, const HArgs& args) override;
  void SetHead(HRecord& record, const HVector& entries);

 private:
  HDBCompositeIndexItemWrap head_key_;
};

// Records in the order of a sort definition.
class HDBCompositeIndexMap : public dbapp::RecordIndex<HDBCompositeIndexItem> {
 public:
  static constexpr char kClassName[] = "DBCompositeIndexMap";

  using RecordIndex::RecordIndex;
  const char* GetClassName() const override { return kClassName; }

  // Bind it to the definition's "FIDs" and "Revs". Using it without them is kErrorObjectMissing.
  void SetSortFieldList(HValues& entries);
  void SetSortReverseList(HValues& switches);
  HValues& GetSortFieldList() const { return entries_.Load(GetDatabase()); }

  // The header of an index, then the ids of the two lists.
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 protected:
  HObject* NewCollection() override { return &row_set_; }
  const char* GetNodeClass() const override { return HDBCompositeIndexNode::kClassName; }
  int CompareItems(const HDBCompositeIndexItem& a, const HDBCompositeIndexItem& b) const override;
  void SetItemKey(HDBCompositeIndexItem& item, const HValue& key) const override;
  void RefreshItemKey(HDBCompositeIndexItem& item) const override;

 private:
  struct BoundList : HCollectionItem {
    HValues& Load(HDatabase* database);
  };

  mutable BoundList entries_;
  mutable BoundList switches_;
  HDBCompositeIndexRowSet row_set_{*this};
};

// A creator's copy of such an index.
class HDBCompositeIndexRelation : public HRelationMap<HDBCompositeIndexMap> {
 public:
  static constexpr char kClassName[] = "CompositeIndexRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }

  using HRelationMap::Remove;
  // A record's reference back cannot hold a composite key. Without one, the record is looked for
  // under the values that it has now.
  bool Remove(const HValue& key, uint32_t oid) override;

 protected:
  const char* GetNodeClass() const override { return HDBCompositeIndexRelationNode::kClassName; }
  bool AcceptNew(HPersist* record, const HValue&) override { return OnLink(record, HValue()); }
  bool AcceptItem(const HDBCompositeIndexItem&, const HValue&) override { return true; }
};

// The key under which an index has had a record so far; kNewEntry for one that is not in it yet.
using OldIndexKey = std::optional<HValue>;
inline constexpr std::nullopt_t kNewEntry = std::nullopt;

namespace dbapp {

// Puts the record under its new key, also when it was not found under the old one. kErrorInternal
// when the index refuses it.
void PutIntoIndex(HMap& index, HObject& record, const OldIndexKey& old_key, const HValue& new_key);

}  // namespace dbapp
