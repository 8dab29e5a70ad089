#pragma once

#include <optional>

#include "objectdb/trees/btree_map.h"

// From which end a map is walked. Keys are times or ids, so the greatest is the newest.
enum class HWalkOrder { kNewestFirst, kOldestFirst };

// A walk of its own over the objects of a map or a tree set: `for (HMapWalk walk(follows); HObject*
// follow = walk.Next();)`. Code that pages call walks maps in this way, because the page may be in
// the middle of the map's own walk, or may have turned it round. The map may change meanwhile. When
// it leaves memory (its store is saved or closed), the walk can only be dropped: Next raises
// HToolsException 1. An object that cannot be loaded is passed over.
template <class Item>
class HMapWalk {
 public:
  // A missing map has no objects.
  explicit HMapWalk(HBTreeMap<Item>* map, HWalkOrder order = HWalkOrder::kNewestFirst)
      : map_(map), backward_(order == HWalkOrder::kNewestFirst) {
    if (map) cursor_.emplace(*map).SeekStart(backward_);
  }

  // The next object; null after the last.
  HObject* Next() {
    while (cursor_ && cursor_->Get()) {
      const Item item = *cursor_->Get();
      cursor_->Move(backward_);
      if (HObject* object = map_->GetItemObject(item)) return object;
    }
    return nullptr;
  }

 private:
  HBTreeMap<Item>* map_;
  bool backward_;
  std::optional<HBTreeCursor<Item>> cursor_;
};
