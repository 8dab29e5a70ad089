#include "objectdb/stores/id_tree.h"

#include <algorithm>
#include <span>

#include "foundation/exception.h"

namespace {

constexpr size_t kNodeEntries = 511;
constexpr int32_t kDeepest = 8;  // more ids than there are

struct StoredTree {
  int32_t unused;
  int32_t count;
  uint32_t last_id;
  int32_t root;
  int32_t level;
};

struct StoredEntry {
  uint32_t key;
  int32_t value;
};

struct StoredNode {
  int32_t count = 0;
  int32_t unused = 0;
  StoredEntry entries[kNodeEntries];
  int32_t GetSize() const { return 8 + count * static_cast<int32_t>(sizeof(StoredEntry)); }
};

}  // namespace

void CIDTree::Create() {
  heap_.Allocate(sizeof(StoredTree));
  dirty_ = true;
}

bool CIDTree::Load() {
  Clear();
  if (heap_.GetFirstBlock() <= 0) return false;
  StoredTree tree;
  heap_.Read(heap_.GetFirstBlock(), &tree, sizeof tree);
  if (tree.level < 0 || tree.level > kDeepest) throw HFileException(kFileErrorInvalidFile);
  count_ = tree.count;
  last_id_ = tree.last_id;
  level_ = tree.level;
  if (tree.root > 0) root_ = LoadNode(tree.root, level_ == 0);
  return true;
}

void CIDTree::Clear() {
  root_.reset();
  count_ = 0;
  last_id_ = 0;
  level_ = 0;
  dirty_ = false;
  freed_.clear();
}

std::unique_ptr<CIDTree::Node> CIDTree::LoadNode(int32_t position, bool leaf) {
  StoredNode stored;
  heap_.Read(position, &stored, 8);
  if (stored.count < 0 || stored.count > static_cast<int32_t>(kNodeEntries))
    throw HFileException(kFileErrorInvalidFile);
  heap_.Read(position, &stored, stored.GetSize());
  auto node = std::make_unique<Node>();
  node->position = position;
  for (const StoredEntry& entry : std::span(stored.entries, stored.count)) {
    if (!leaf && entry.value <= 0) throw HFileException(kFileErrorInvalidFile);
    node->entries.push_back({entry.key, entry.value, nullptr});
  }
  return node;
}

CIDTree::Node& CIDTree::GetChild(Entry& entry, int32_t level) {
  if (!entry.child) entry.child = LoadNode(entry.value, level == 1);
  return *entry.child;
}

CIDTree::Entry* CIDTree::Seek(uint32_t id, bool change) {
  Node* node = root_.get();
  for (int32_t level = level_; node; --level) {
    auto after = std::ranges::upper_bound(node->entries, id, {}, &Entry::key);
    if (after == node->entries.begin()) return nullptr;
    Entry& entry = *--after;
    if (level > 0) {
      node = &GetChild(entry, level);
      continue;
    }
    if (entry.key != id) return nullptr;
    if (change) node->dirty = dirty_ = true;
    return &entry;
  }
  return nullptr;
}

int32_t CIDTree::Find(uint32_t id) {
  const Entry* entry = Seek(id, false);
  return entry ? entry->value : kAbsent;
}

void CIDTree::SetPosition(uint32_t id, int32_t position) {
  if (Entry* entry = Seek(id, true)) entry->value = position;
}

uint32_t CIDTree::Insert(uint32_t id) {
  if (id == 0) id = last_id_ + 1;
  if (id <= last_id_) throw HFileException(kFileErrorGeneric);
  if (!root_) root_ = std::make_unique<Node>();
  if (!Append(*root_, level_, id)) {
    auto higher = std::make_unique<Node>();
    higher->dirty = true;
    const int32_t position = root_->position;
    higher->entries.push_back({1, position, std::move(root_)});
    root_ = std::move(higher);
    Append(*root_, ++level_, id);
  }
  last_id_ = id;
  ++count_;
  dirty_ = true;
  return id;
}

bool CIDTree::Append(Node& node, int32_t level, uint32_t id) {
  if (level > 0 && !node.entries.empty() &&
      Append(GetChild(node.entries.back(), level), level - 1, id))
    return true;
  if (node.entries.size() >= kNodeEntries) return false;
  node.dirty = true;
  if (level == 0) {
    node.entries.push_back({id, 0, nullptr});
    return true;
  }
  node.entries.push_back({last_id_ + 1, 0, std::make_unique<Node>()});
  return Append(*node.entries.back().child, level - 1, id);
}

bool CIDTree::Remove(uint32_t id) {
  if (!root_ || !RemoveFrom(*root_, level_, id)) return false;
  --count_;
  dirty_ = true;
  return true;
}

bool CIDTree::RemoveFrom(Node& node, int32_t level, uint32_t id) {
  auto entry = std::ranges::upper_bound(node.entries, id, {}, &Entry::key);
  if (entry == node.entries.begin()) return false;
  --entry;
  if (level == 0) {
    if (entry->key != id) return false;
  } else {
    Node& child = GetChild(*entry, level);
    if (!RemoveFrom(child, level - 1, id)) return false;
    if (!child.entries.empty()) return true;
    if (child.position > 0) freed_.push_back(child.position);
  }
  node.entries.erase(entry);
  node.dirty = true;
  return true;
}

std::vector<uint32_t> CIDTree::List(uint32_t first, size_t count) {
  std::vector<uint32_t> ids;
  if (root_) ListFrom(*root_, level_, first, count, ids);
  return ids;
}

void CIDTree::ListFrom(Node& node, int32_t level, uint32_t first, size_t count,
                       std::vector<uint32_t>& ids) {
  auto entry = std::ranges::upper_bound(node.entries, first, {}, &Entry::key);
  if (entry != node.entries.begin()) --entry;
  for (; entry != node.entries.end() && ids.size() < count; ++entry) {
    if (level > 0)
      ListFrom(GetChild(*entry, level), level - 1, first, count, ids);
    else if (entry->key >= first && entry->value > 0)
      ids.push_back(entry->key);
  }
}

void CIDTree::Save() {
  if (!dirty_) return;
  if (root_) SaveNode(*root_);
  const StoredTree tree = {0, count_, last_id_, root_ ? root_->position : 0, level_};
  heap_.Write(heap_.GetFirstBlock(), &tree, sizeof tree);
  for (int32_t position : freed_) heap_.Free(position);
  freed_.clear();
  dirty_ = false;
}

// Writes the changed nodes, children first, since a new child's position belongs into its parent.
// Answers whether the node itself has moved.
bool CIDTree::SaveNode(Node& node) {
  for (Entry& entry : node.entries) {
    if (!entry.child || !SaveNode(*entry.child)) continue;
    entry.value = entry.child->position;
    node.dirty = true;
  }
  if (!node.dirty) return false;
  const bool is_new = node.position == 0;
  if (is_new) node.position = heap_.Allocate(node_size_);
  StoredNode stored;
  for (const Entry& entry : node.entries) stored.entries[stored.count++] = {entry.key, entry.value};
  heap_.Write(node.position, &stored, stored.GetSize());
  node.dirty = false;
  return is_new;
}
