#pragma once

#include "apps/address/lists/card_collections.h"
#include "objectdb/trees/relation_map.h"
#include "objectdb/trees/string_maps.h"

// The indexes of cards. Each is one side of a relation, so a card that is deleted leaves them all.

// Cards by the key of their reading, in the order of HAddressItem. An index with the older header
// is sorted anew before its first use.
class HAddressStringRelation : public HRelationMap<HStringMapLikeMixin<HBTreeMap<HAddressItem>>> {
 public:
  static constexpr char kClassName[] = "AddressStringRelation";

  explicit HAddressStringRelation(HDatabase* database);
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &collection_; }
  const char* GetNodeClass() const override { return HAddressNode::kClassName; }

 private:
  HAddressCollection collection_{*this};
};

// Companies by the key of their name.
class HAddressCompanyRelation : public HRelationMap<HStringMap> {
 public:
  static constexpr char kClassName[] = "AddressCompanyRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &by_beginning_; }

 private:
  HAddressCompanyCollection by_beginning_{*this};
};

// Companies by their code.
class HAddressSignRelation : public HRelationMap<HStringMap> {
 public:
  static constexpr char kClassName[] = "AddressSignRelation";

  using HRelationMap::HRelationMap;
  const char* GetClassName() const override { return kClassName; }
  // The company itself, or null. A number stands for its decimal text.
  HObject* Seek(const HValue& code) override;
};
