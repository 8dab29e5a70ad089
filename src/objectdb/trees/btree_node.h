#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "objectdb/model/persist.h"
#include "objectdb/trees/btree_items.h"

// A node of a stored tree: items in ascending order, and how high above the leaves it stands. A
// node is data; the tree that owns it (btree.h) does everything with it.
template <class Item>
class HBTreeNode : public HPersist {
 public:
  static constexpr size_t kCapacity = 100;

  using HPersist::HPersist;

  bool IsLeaf() const { return level == 0; }
  bool IsFull() const { return items.size() >= kCapacity; }

  // The number of items, the items, the level.
  void ReadBody(HDatabaseBuffer& buffer) override {
    items.resize(static_cast<size_t>(buffer.ReadCount(Item::kMinimumSize)));
    for (Item& item : items) item.Read(buffer);
    level = buffer.ReadLong();
  }
  void WriteBody(HDatabaseBuffer& buffer) const override {
    buffer.WriteLong(static_cast<int32_t>(items.size()));
    for (const Item& item : items) item.Write(buffer);
    buffer.WriteLong(level);
  }

  int32_t level = 0;
  std::vector<Item> items;
};

// A persistent class name as part of a type.
template <size_t Size>
struct HClassName {
  constexpr HClassName(const char (&name)[Size]) {
    for (size_t i = 0; i < Size; ++i) text[i] = name[i];
  }
  char text[Size];
};

// The node classes differ in their items and in the name that they are stored under, and in nothing
// else.
template <class Item, HClassName Name>
class HNamedBTreeNode final : public HBTreeNode<Item> {
 public:
  static constexpr const char* kClassName = Name.text;

  using HBTreeNode<Item>::HBTreeNode;
  const char* GetClassName() const override { return kClassName; }
};

using HDWordNode = HNamedBTreeNode<HDWordItem, "DWordNode">;
using HTimeStampNode = HNamedBTreeNode<HTimeStampItem, "TimeStampNode">;
using HDateNode = HNamedBTreeNode<HDateItem, "DateNode">;
using HStringNode = HNamedBTreeNode<HStringItem, "StringNode">;
using HAddressNode = HNamedBTreeNode<HAddressItem, "AddressNode">;
using HBannerNode = HNamedBTreeNode<HBannerItem, "BannerNode">;
using HDBIndexNode = HNamedBTreeNode<HDBIndexItem, "DBIndexNode">;
using HDBIndexRelationNode = HNamedBTreeNode<HDBIndexItem, "DBIndexRelationNode">;
using HDBCompositeIndexNode = HNamedBTreeNode<HDBCompositeIndexItem, "DBCompositeIndexNode">;
using HDBCompositeIndexRelationNode =
    HNamedBTreeNode<HDBCompositeIndexItem, "DBCompositeIndexRelationNode">;
using HBTreeRecordNode = HNamedBTreeNode<HRecordValueItem, "LargeRecordNode">;
