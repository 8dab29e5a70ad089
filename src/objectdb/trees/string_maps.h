#pragma once

#include "foundation/text/collation.h"
#include "objectdb/trees/btree_collection.h"
#include "objectdb/trees/btree_map.h"
#include "objectdb/trees/relation_map.h"

// Gives a map text keys that are brought into a normalisation form, and an order of texts; both are
// codes of collation.h and stored with the map. `Map` is the map without them.
template <class Map>
class HStringMapLikeMixin : public Map {
 public:
  using Map::Map;

  int32_t GetNormalizationForm() const { return normalization_form_; }
  int32_t GetCollationLevel() const { return collation_level_; }
  // For a map without entries.
  void SetNormalizationForm(int32_t form) { normalization_form_ = form, this->SetModified(); }
  void SetCollationLevel(int32_t level) { collation_level_ = level, this->SetModified(); }

  // The count and the root alone, as older maps have them, or the header of today: 1 and 0xFFFE,
  // the root, the count, the normalisation form and the collation level.
  void ReadBody(HDatabaseBuffer& buffer) override;
  void WriteBody(HDatabaseBuffer& buffer) const override;

 protected:
  void NormalizeKey(HValue& key) const override;
  // An older map was ordered in a way that nobody knows any more: it is rebuilt before its first
  // use.
  bool LoadRoot() override;

 private:
  static constexpr int32_t kOldOrder = 1;
  static constexpr int32_t kByteOrder = 2;

  int32_t normalization_form_ = 1;
  int32_t collation_level_ = kByteOrder;
};

template <class Map>
void HStringMapLikeMixin<Map>::ReadBody(HDatabaseBuffer& buffer) {
  constexpr uint32_t kMarker = 0xFFFE;
  const uint32_t first = buffer.ReadDWord();
  this->root_oid_ = buffer.ReadDWord();
  if (first >> 16 == kMarker) {
    this->count_ = buffer.ReadLong();
    normalization_form_ = buffer.ReadShort();
    collation_level_ = buffer.ReadShort();
  } else {
    this->count_ = static_cast<int32_t>(first);
    collation_level_ = kOldOrder;
  }
}

template <class Map>
void HStringMapLikeMixin<Map>::WriteBody(HDatabaseBuffer& buffer) const {
  buffer.WriteShort(1);
  buffer.WriteShort(0xFFFE);
  buffer.WriteDWord(this->root_oid_);
  buffer.WriteLong(this->count_);
  buffer.WriteShort(static_cast<uint16_t>(normalization_form_));
  buffer.WriteShort(static_cast<uint16_t>(collation_level_));
}

template <class Map>
void HStringMapLikeMixin<Map>::NormalizeKey(HValue& key) const {
  if (normalization_form_ == 1 || key.GetType() != HValue::kString) return;
  HString text = key.GetString();
  NormalizeUtf8(text, normalization_form_);
  key = text;
}

template <class Map>
bool HStringMapLikeMixin<Map>::LoadRoot() {
  if (collation_level_ == kOldOrder) {
    SetCollationLevel(kByteOrder);
    this->Rebuild();
  }
  return Map::LoadRoot();
}

extern template class HBTreeMap<HStringItem>;
extern template class HBTreeCollection<HStringItem>;
extern template class HStringMapLikeMixin<HBTreeMap<HStringItem>>;

// Objects by text, from the least on.
class HStringMap : public HStringMapLikeMixin<HBTreeMap<HStringItem>> {
 public:
  static constexpr char kClassName[] = "StringMap";

  explicit HStringMap(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &collection_; }
  int CompareItems(const HStringItem& a, const HStringItem& b) const override;
  const char* GetNodeClass() const override { return HStringNode::kClassName; }

 private:
  HBTreeCollection<HStringItem> collection_;
};

// One object for each text.
class HUniqueStringMap : public HStringMap {
 public:
  static constexpr char kClassName[] = "UniqueStringMap";

  using HStringMap::HStringMap;
  const char* GetClassName() const override { return kClassName; }
  // A number stands for its decimal text.
  HObject* Seek(const HValue& key) override;

 protected:
  bool HasUniqueKeys() const override { return true; }
};

class HUniqueStringRelation : public HRelationMap<HUniqueStringMap> {
 public:
  static constexpr char kClassName[] = "UniqueStringRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
};
