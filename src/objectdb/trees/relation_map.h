#pragma once

#include "objectdb/model/relation.h"

// A map that is one side of a relation. It links objects that are stored elsewhere: each gets a
// reference back with its key, which is kept in step and lost with the entry. Removing an entry, or
// the whole map, leaves the objects alone.
template <class Map>
class HRelationMap : public Map, public HRelation {
 public:
  using Map::Map;

  HView GetInterface(HInterfaceKind kind) override {
    if (kind == HInterfaceKind::kRelation) return static_cast<HRelation*>(this);
    return Map::GetInterface(kind);
  }

 protected:
  using Item = typename Map::ItemType;

  bool AcceptNew(HPersist* object, const HValue& key) override { return OnLink(object, key); }
  bool AcceptItem(const Item& item, const HValue& new_key) override {
    return OnKeyChange(this->GetDatabase()->GetObject(item.oid), new_key);
  }
  void OnRemove(const Item& item) override { OnUnlink(this->GetDatabase()->GetObject(item.oid)); }
};
