#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/exception.h"
#include "objectdb/stores/database.h"
#include "objectdb/trees/btree_node.h"

template <class Item>
class HBTreeCursor;

// The engine of every stored tree: items in the order of their keys, spread over nodes of at most
// 100, of which only those on the way are ever loaded. Items with equal keys keep the order in
// which they came.
//
// Maps and large records derive from it: they say how keys are ordered, in whose store the nodes
// live, and keep the count and the root's id in their own record. Nothing here holds a pointer to a
// node between two calls, so nodes may be unloaded at any time. A node that is missing or does not
// fit raises HToolsException 1.
template <class Item>
class HBTree {
 public:
  using ItemType = Item;
  using Node = HBTreeNode<Item>;

  // A place in the tree: the items, from the root down to a leaf, that lead to an entry.
  struct Step {
    uint32_t node;
    size_t index;
    bool operator==(const Step&) const = default;
  };
  using Path = std::vector<Step>;

  HBTree() = default;
  HBTree(const HBTree&) = delete;
  HBTree& operator=(const HBTree&) = delete;
  virtual ~HBTree() {
    for (HBTreeCursor<Item>* cursor = cursors_; cursor; cursor = cursor->next_) {
      cursor->tree_ = nullptr;
    }
  }

  int32_t GetEntryCount() const { return count_; }

 protected:
  friend class HBTreeCursor<Item>;

  // The stored object that is written with the tree's count and root.
  virtual HPersist& GetOwner() = 0;
  // The persistent class of the nodes.
  virtual const char* GetNodeClass() const = 0;
  // Called before anything looks into the tree. False when it has no node.
  virtual bool LoadRoot() { return root_oid_ != 0; }

  // Below, equal or above 0 as `a` stands before, beside or behind `b`.
  virtual int CompareItems(const Item& a, const Item& b) const = 0;
  // The same for an item of the tree and a key that is sought. A tree without exact keys answers 0;
  // its entries are then found by their object alone.
  virtual int CompareKey(const Item& item, const Item& key) const {
    return CompareItems(item, key);
  }
  // What a parent keeps of a child: its id, and a key that stands behind none of the child's.
  virtual Item MakeSeparator(const Node& child) const {
    Item separator;
    separator.oid = child.GetOID();
    separator.key = child.items.front().key;
    return separator;
  }
  // Makes a separator cover an item that came in below it. True when that changed it.
  virtual bool LowerSeparator(Item& separator, const Item& item) const {
    if (CompareItems(item, separator) >= 0) return false;
    separator.key = item.key;
    return true;
  }

  // Each level stands below its parent's, so that a damaged store cannot send a walk in circles.
  Node& LoadNode(uint32_t oid, int32_t below = std::numeric_limits<int32_t>::max()) {
    Node* node = dynamic_cast<Node*>(GetOwner().GetDatabase()->GetObject(oid));
    const bool fits = node && node->level >= 0 && node->level < below;
    if (!fits || node->items.size() > Node::kCapacity) throw HToolsException(1);
    return *node;
  }

  // Puts the item behind every one that does not stand behind it. The count is the caller's.
  void InsertItem(const Item& item) {
    if (!LoadRoot()) SetRoot(NewNode(0));
    ++version_;
    Node& root = LoadNode(root_oid_);
    if (root.items.empty()) root.level = 0;
    if (Node* sibling = InsertBelow(root, item)) {
      Node& top = NewNode(root.level + 1);
      top.items = {MakeSeparator(root), MakeSeparator(*sibling)};
      SetRoot(top);
    }
  }

  // Changes what an entry keeps beside its key. False when there is none of exactly that key.
  template <class Change>
  bool ChangeItem(const Item& key, const Change& change) {
    HBTreeCursor<Item> cursor(*this);
    if (!cursor.Find(key, 0)) return false;
    Node& leaf = LoadNode(cursor.path_.back().node);
    change(leaf.items[cursor.path_.back().index]);
    leaf.SetModified();
    return true;
  }
  // The entry of exactly that key, and of that object when one is named. Of several without a named
  // object it is the last one.
  std::optional<Item> FindItem(const Item& key, uint32_t oid) {
    HBTreeCursor<Item> cursor(*this);
    return FindObject(cursor, key, oid) ? std::optional(*cursor.Get()) : std::nullopt;
  }
  // Takes that entry out and answers it. The count is the caller's.
  std::optional<Item> TakeItem(const Item& key, uint32_t oid) {
    HBTreeCursor<Item> cursor(*this);
    if (!FindObject(cursor, key, oid)) return std::nullopt;
    const Item item = *cursor.Get();
    Erase(std::exchange(cursor.path_, {}));
    return item;
  }

  // Takes out the entry at the end of the path. Nodes are never merged, but one that becomes empty
  // goes, the root excepted.
  void Erase(const Path& path) {
    for (HBTreeCursor<Item>* cursor = cursors_; cursor; cursor = cursor->next_) {
      cursor->Leave(path.back());
    }
    ++version_;
    for (size_t depth = path.size(); depth-- > 0;) {
      Node& node = LoadNode(path[depth].node);
      const auto at = node.items.begin() + static_cast<std::ptrdiff_t>(path[depth].index);
      if (depth + 1 < path.size()) {
        Node& child = LoadNode(path[depth + 1].node);
        if (!child.items.empty()) {
          if (CompareItems(*at, child.items.front()) >= 0) return;
          *at = MakeSeparator(child);
          node.SetModified();
          continue;
        }
        child.Remove();
      }
      node.items.erase(at);
      node.SetModified();
    }
  }

  // Deletes all nodes and answers the entries that they held, in order. The count is the caller's.
  std::vector<Item> TakeAllItems() {
    std::vector<Item> items;
    for (HBTreeCursor<Item>* cursor = cursors_; cursor; cursor = cursor->next_) {
      cursor->path_.clear();
    }
    if (root_oid_ != 0) {
      CollectAndRemove(LoadNode(root_oid_), items);
      root_oid_ = 0;
      GetOwner().SetModified();
    }
    ++version_;
    return items;
  }

  int32_t count_ = 0;
  uint32_t root_oid_ = 0;
  // Whether cursors unload the nodes that they leave behind.
  bool can_deactivate_ = false;

 private:
  // Looks among equal keys from both ends at once: who changes or removes many objects of one key
  // goes from the oldest on or from the latest, and would pass all others each time.
  bool FindObject(HBTreeCursor<Item>& cursor, const Item& key, uint32_t oid) {
    if (!cursor.Find(key, 0)) return false;
    if (oid == 0 || cursor.item_.oid == oid) return true;
    HBTreeCursor<Item> other(*this);
    other.Seek(key, 0, false);
    while (cursor.path_ != other.path_) {
      if (other.item_.oid == oid) {
        cursor.path_ = other.path_;
        cursor.item_ = other.item_;
        return true;
      }
      other.Advance();
      if (cursor.path_ == other.path_) break;
      cursor.Advance();
      if (cursor.item_.oid == oid) return true;
    }
    return false;
  }

  Node& NewNode(int32_t level) {
    Node* node = dynamic_cast<Node*>(GetOwner().GetDatabase()->CreateObject(GetNodeClass()));
    if (!node || !node->MakePersistent()) throw HToolsException(1);
    node->level = level;
    return *node;
  }

  void SetRoot(const Node& root) {
    root_oid_ = root.GetOID();
    GetOwner().SetModified();
  }

  // The first item that does not stand before the key, or the first that stands behind it.
  size_t LowerBound(const Node& node, const Item& key) const {
    const auto before = [&](const Item& item) { return CompareKey(item, key) < 0; };
    return IndexOf(node, std::ranges::partition_point(node.items, before));
  }
  size_t UpperBound(const Node& node, const Item& key) const {
    const auto not_behind = [&](const Item& item) { return CompareKey(item, key) <= 0; };
    return IndexOf(node, std::ranges::partition_point(node.items, not_behind));
  }
  // Where a new item goes.
  size_t PlaceFor(const Node& node, const Item& item) const {
    const auto not_behind = [&](const Item& other) { return CompareItems(other, item) <= 0; };
    return IndexOf(node, std::ranges::partition_point(node.items, not_behind));
  }
  static size_t IndexOf(const Node& node, typename std::vector<Item>::const_iterator at) {
    return static_cast<size_t>(at - node.items.begin());
  }

  // Answers the new node that took over the second half when there was no room; the caller enters
  // it beside this one.
  Node* InsertBelow(Node& node, const Item& item) {
    if (node.IsLeaf()) return InsertHere(node, PlaceFor(node, item), item);

    const size_t index = std::max<size_t>(PlaceFor(node, item), 1) - 1;
    Node& child = LoadNode(node.items[index].oid, node.level);
    Node* sibling = InsertBelow(child, item);
    if (!sibling) {
      if (LowerSeparator(node.items[index], item)) node.SetModified();
      return nullptr;
    }
    node.items[index] = MakeSeparator(child);
    return InsertHere(node, index + 1, MakeSeparator(*sibling));
  }

  Node* InsertHere(Node& node, size_t index, const Item& item) {
    node.SetModified();
    if (!node.IsFull()) {
      node.items.insert(node.items.begin() + static_cast<std::ptrdiff_t>(index), item);
      return nullptr;
    }
    constexpr size_t kHalf = Node::kCapacity / 2;
    const auto middle = node.items.begin() + kHalf;
    Node& sibling = NewNode(node.level);
    sibling.items.assign(std::make_move_iterator(middle),
                         std::make_move_iterator(node.items.end()));
    node.items.erase(middle, node.items.end());
    if (index <= kHalf) {
      InsertHere(node, index, item);
    } else {
      InsertHere(sibling, index - kHalf, item);
    }
    return &sibling;
  }

  void CollectAndRemove(Node& node, std::vector<Item>& items) {
    if (node.IsLeaf()) {
      std::ranges::move(node.items, std::back_inserter(items));
    } else {
      for (const Item& child : node.items) {
        CollectAndRemove(LoadNode(child.oid, node.level), items);
      }
    }
    node.Remove();
  }

  // Counts the changes that may move entries, so that cursors notice them.
  uint32_t version_ = 0;
  HBTreeCursor<Item>* cursors_ = nullptr;
};

// A place in a tree: on an entry, or nowhere. The tree may change meanwhile: the cursor stays on
// its entry, and goes on to the next one when that is taken out.
//
// A cursor may outlive its tree, as it does when the store is saved or closed. To go on with it
// then raises HToolsException 1, so that half a walk is never taken for a whole one.
template <class Item>
class HBTreeCursor {
 public:
  using Tree = HBTree<Item>;

  explicit HBTreeCursor(Tree& tree) : tree_(&tree), next_(tree.cursors_) { tree.cursors_ = this; }
  HBTreeCursor(const HBTreeCursor&) = delete;
  HBTreeCursor& operator=(const HBTreeCursor&) = delete;
  ~HBTreeCursor() {
    if (!tree_) return;
    HBTreeCursor** link = &tree_->cursors_;
    while (*link != this) link = &(*link)->next_;
    *link = next_;
  }

  // To the first entry of that direction: the least key, or backward the greatest. This one and the
  // next two answer whether the cursor rests on an entry now.
  bool SeekStart(bool backward) {
    Reset(backward);
    if (!tree_->LoadRoot()) return false;
    EnterNode(tree_->root_oid_, std::numeric_limits<int32_t>::max());
    return !path_.empty();
  }

  // To the first entry in that direction that is not before the key. When an object is named,
  // entries of the same key that belong to others are passed over.
  bool Seek(const Item& key, uint32_t oid, bool backward) {
    Reset(backward);
    if (!tree_->LoadRoot()) return false;
    Descend(key);
    while (oid != 0 && !path_.empty() && item_.oid != oid && tree_->CompareKey(item_, key) == 0) {
      Advance();
    }
    return !path_.empty();
  }

  // To the entry of exactly this key, and of this object when one is named; of several, to the last
  // one.
  bool Find(const Item& key, uint32_t oid) {
    if (Seek(key, oid, true) && tree_->CompareKey(item_, key) != 0) path_.clear();
    return !path_.empty();
  }

  // The entry under the cursor, or null. It is a copy that stays until the cursor moves.
  const Item* Get() {
    if (path_.empty()) return nullptr;
    if (version_ != GetTreeVersion()) Return();
    if (is_passed_) {
      is_passed_ = false;
      Advance();
    }
    return path_.empty() ? nullptr : &item_;
  }

  // On to the neighbour in that direction. Its node is loaded only when somebody asks for it.
  void Move(bool backward) {
    if (!Get()) return;
    backward_ = backward;
    is_passed_ = true;
  }

 private:
  friend Tree;

  uint32_t GetTreeVersion() const {
    if (!tree_) throw HToolsException(1);
    return tree_->version_;
  }

  void Reset(bool backward) {
    path_.clear();
    version_ = GetTreeVersion();
    backward_ = backward;
    is_passed_ = false;
  }

  // To the nearest entry that is not before the key, seen in the cursor's direction.
  void Descend(const Item& key) {
    uint32_t oid = tree_->root_oid_;
    for (int32_t below = std::numeric_limits<int32_t>::max();;) {
      const auto& node = tree_->LoadNode(oid, below);
      if (node.items.empty()) return Advance();
      const size_t bound = backward_ ? tree_->UpperBound(node, key) : tree_->LowerBound(node, key);
      const size_t last_before = std::max<size_t>(bound, 1) - 1;
      if (node.IsLeaf()) {
        const bool is_here = backward_ ? bound > 0 : bound < node.items.size();
        Rest(node, backward_ || !is_here ? last_before : bound);
        return is_here ? void() : Advance();
      }
      path_.push_back({oid, last_before});
      oid = node.items[last_before].oid;
      below = node.level;
    }
  }

  // To the neighbouring entry in the cursor's direction; nowhere when there is none.
  void Advance() {
    while (!path_.empty()) {
      typename Tree::Step& step = path_.back();
      auto& node = tree_->LoadNode(step.node);
      if (backward_ ? step.index > 0 : step.index + 1 < node.items.size()) {
        step.index += backward_ ? size_t(-1) : size_t(1);
        if (node.IsLeaf()) {
          item_ = node.items[step.index];
          return;
        }
        if (EnterNode(node.items[step.index].oid, node.level)) return;
      } else {
        path_.pop_back();
        if (tree_->can_deactivate_ && !path_.empty()) node.Unload();
      }
    }
  }

  // To the first entry below a node, seen in the cursor's direction; false when there is none.
  bool EnterNode(uint32_t oid, int32_t below) {
    for (;;) {
      const auto& node = tree_->LoadNode(oid, below);
      if (node.items.empty()) {
        Advance();
        return !path_.empty();
      }
      const size_t index = backward_ ? node.items.size() - 1 : 0;
      if (node.IsLeaf()) {
        Rest(node, index);
        return true;
      }
      path_.push_back({oid, index});
      oid = node.items[index].oid;
      below = node.level;
    }
  }

  void Rest(const typename Tree::Node& leaf, size_t index) {
    path_.push_back({leaf.GetOID(), index});
    item_ = leaf.items[index];
  }

  // Back to the same entry after the tree has changed. Coming from the far side finds the last of
  // several that are the same in key and object, so that no walk meets them for ever.
  void Return() {
    const Item item = item_;
    const bool is_passed = is_passed_;
    const bool backward = backward_;
    if (!Seek(item, item.oid, !backward) || tree_->CompareKey(item_, item) != 0) path_.clear();
    is_passed_ = is_passed;
    backward_ = backward;
  }

  // Makes way for an entry that is about to be taken out.
  void Leave(const typename Tree::Step& place) {
    if (!path_.empty() && version_ != tree_->version_) Return();
    if (path_.empty() || path_.back() != place) return;
    is_passed_ = false;
    Advance();
  }

  // Null once the tree has left memory.
  Tree* tree_;
  HBTreeCursor* next_;
  typename Tree::Path path_;
  Item item_;
  uint32_t version_ = 0;
  bool backward_ = false;
  // Whether the cursor has left its entry and only the way to the next one is still to be done.
  bool is_passed_ = false;
};
