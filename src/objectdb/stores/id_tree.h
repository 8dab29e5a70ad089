#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "objectdb/stores/record_heap.h"

// Where a single-file store keeps each object's record: a tree from object id to block, stored in
// the same file. Ids only ever grow, so it is filled at its right edge alone.
class CIDTree {
 public:
  explicit CIDTree(HRecordHeap& heap, int32_t node_size) : heap_(heap), node_size_(node_size) {}

  // Makes the tree of a new file, in its first block.
  void Create();
  // Reads the entrance; nodes follow when they are needed. False for a file without a tree.
  bool Load();
  // Forgets everything that was not saved.
  void Clear();

  uint32_t GetLastId() const { return last_id_; }
  bool IsDirty() const { return dirty_; }

  static constexpr int32_t kAbsent = -1;
  // The position of the record of an id: 0 before it was first written, kAbsent for no such id.
  int32_t Find(uint32_t id);
  void SetPosition(uint32_t id, int32_t position);

  // Enters an id above all others and answers it: the next one for 0. Throws HFileException 1 for
  // one that is not above them.
  uint32_t Insert(uint32_t id = 0);
  bool Remove(uint32_t id);
  // Up to `count` ids that have a record, from `first` on, in order.
  std::vector<uint32_t> List(uint32_t first, size_t count);

  void Save();

 private:
  struct Node;
  struct Entry {
    uint32_t key;   // an object id, or the first id that a child may hold
    int32_t value;  // the position of the record, or of the child
    std::unique_ptr<Node> child;
  };
  struct Node {
    int32_t position = 0;
    bool dirty = false;
    std::vector<Entry> entries;
  };

  std::unique_ptr<Node> LoadNode(int32_t position, bool leaf);
  Node& GetChild(Entry& entry, int32_t level);
  // The leaf entry of an id, or null; marks the leaf when it is about to change.
  Entry* Seek(uint32_t id, bool change);
  bool Append(Node& node, int32_t level, uint32_t id);
  bool RemoveFrom(Node& node, int32_t level, uint32_t id);
  void ListFrom(Node& node, int32_t level, uint32_t first, size_t count,
                std::vector<uint32_t>& ids);
  bool SaveNode(Node& node);

  HRecordHeap& heap_;
  int32_t node_size_;
  int32_t count_ = 0;
  uint32_t last_id_ = 0;
  int32_t level_ = 0;  // of the root; leaves have 0
  std::unique_ptr<Node> root_;
  bool dirty_ = false;
  std::vector<int32_t> freed_;  // records of nodes that are gone
};
