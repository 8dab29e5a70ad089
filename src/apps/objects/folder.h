#pragma once

#include <cstdint>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/target.h"

// A folder in a tree: the base of people's own folders and of the shared ones. Its "Parent" and the
// parent's "Folders" are the two ends of one relation; a folder without a parent is a root. Every
// walk ends, also in a stored tree that holds a loop.
//
// As a collection it is a walk over the open part of its subtree: each child, then what lies below
// that child unless it is closed, then the next child. Folders are loaded as the walk reaches them.
// A folder has one walk at a time.
class HFolder : public HTarget, public HCollection, public HIterator {
 public:
  static constexpr char kClassName[] = "Folder";
  static constexpr char kName[] = "Name";
  static constexpr char kParent[] = "Parent";
  static constexpr char kFolders[] = "Folders";
  static constexpr char kTotalSize[] = "TotalSize";

  using HCollection::Remove;
  using HTarget::HTarget;
  using HTarget::Remove;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  // Pages read "Path", "GetParentname" (the name of the top-level folder, or a root's own),
  // "IsHidden", "TotalSizeMB", and of a walk "Rank" (the depth), "IsOpen" and "Indent" (a no-break
  // space for each level beyond "IndentBase").
  HValue GetProperty(const char* name) override;
  // "Rank", "IsOpen" and "IndentBase" are not stored: a folder is loaded open and at depth 0.
  void SetProperty(const char* name, const HValue& value) override;
  // Also "TopLevel".
  HObject* GetObject(const char* name) override;

  // The names from the top-level folder down to this one, joined by " > ".
  virtual HString GetPath();
  // The highest folder on the way up that still has a parent, at most 51 steps away; null for a
  // root.
  virtual HFolder* GetTopLevel();
  // Whether it lies where users do not browse. Only shared folders can.
  virtual bool IsHidden() { return false; }

  // The name as pages show it.
  HString GetName() { return GetProperty(kName).GetString(); }
  HFolder* GetParent();
  // This folder, its parent and so on up to the root; in a loop, up to the last one not met before.
  std::vector<HFolder*> GetLineage();
  // The ids of the folders directly below, in stored order.
  std::vector<uint32_t> GetChildIds();
  // Puts the folder last among the children of another, away from its present parent.
  // kErrorCannotMakeObject when the link is refused.
  void SetParent(HFolder& parent);

  // The walk enters only folders whose parent's "Rank" is below 50.
  HIterator* GetIterator() override;
  bool HasNext() override;
  HObject* Next() override;

 protected:
  // The names of a part of a lineage, the last one first.
  static HString JoinNames(const std::vector<HFolder*>& lineage);

 private:
  // A folder whose children the walk is going through.
  struct Level {
    uint32_t folder;
    int32_t rank;
    std::vector<uint32_t> children;
    size_t next = 0;
  };

  HFolder* LoadFolder(uint32_t id);
  void Enter(HFolder& folder);
  HString GetIndent() const;
  HValue GetTopLevelName();

  std::vector<Level> levels_;
  // The folder that the walk has reached, and whether Next has answered it.
  uint32_t reached_ = 0;
  bool is_answered_ = false;

  int32_t rank_ = 0;
  int32_t indent_base_ = 0;
  bool is_open_ = true;
};

// The blanks in HTML that move a folder's name in, one for each level. They end at the tenth: trees
// of any depth would fill a page with them.
HString MakeFolderIndent(int32_t level);
