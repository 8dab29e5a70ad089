// The tree of folders in which libraries are filed. It lies in the store "DB".
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "objectdb/model/collection.h"
#include "objectdb/model/target.h"

class HDBDatabase;

// A folder keeps "Name", "Memo" and "MemoHtml", perhaps an "Access" that hides it, and the relation
// "Databases" to its libraries.
//
// As a collection it lists the tree below it, depth first, as far as the folders are open and at
// most eleven levels deep.
class HDBFolder : public HTarget, public HCollection, public HIterator {
 public:
  static constexpr char kClassName[] = "DBFolder";
  static constexpr char kParent[] = "Parent";    // relation; the root folder has none
  static constexpr char kFolders[] = "Folders";  // relation: the sub-folders

  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  HView GetInterface(HInterfaceKind kind) override;

  // Pages also read "Path", "Indent" and "DenyRead", and read and set "Rank" (the depth in a
  // listing) and "IsOpen", which last for the request.
  HValue GetProperty(const char* name) override;
  void SetProperty(const char* name, const HValue& value) override;

  HDBFolder* GetParent();
  std::vector<HDBFolder*> ListSubfolders();
  // Deleted ones too.
  std::vector<HDBDatabase*> ListLibraries();

  // The root folder always is; another one unless its list is invalid or denies the visitor one of
  // the four rights.
  bool IsVisible();
  // Whether listings expand it for the visitor.
  bool IsOpenFor();
  void SetOpen(bool is_open) { is_open_ = is_open; }
  // The names from below the root down to its own, with " > " between them.
  HString GetPath();
  // A blank for each level of its depth.
  HString GetIndent() const;

  HIterator* GetIterator() override;
  bool HasNext() override;
  // kErrorObjectMissing past the end.
  HObject* Next() override;

  using HCollection::Remove;
  using HTarget::Remove;

 private:
  struct Pending {
    uint32_t id;
    int32_t rank;
  };

  void Expand(HDBFolder& folder);

  int32_t rank_ = 0;
  std::optional<bool> is_open_;
  // Of the listing: what is still to come, the next one last, and what has just come. That is
  // expanded only when the listing goes on, since whoever gets it may still open it.
  std::vector<Pending> pending_;
  uint32_t unexpanded_ = 0;
};

// A folder and all below it, parents first, without what the visitor may not read and all below
// that.
class HDBFolderIterator : public HIterator {
 public:
  explicit HDBFolderIterator(HDBFolder& start) { Collect(start); }

  bool HasNext() override { return position_ < ids_.size(); }
  // kErrorObjectMissing past the end, and for a folder that is gone.
  HDBFolder* Next() override;

 private:
  void Collect(HDBFolder& folder);

  std::vector<uint32_t> ids_;
  size_t position_ = 0;
};

// Made when it is missing.
HDBFolder& GetRootFolder();
// kErrorObjectMissing for an unknown id.
HDBFolder& GetFolder(uint32_t folder);

// Whether a library that is not deleted lies in the folder itself.
bool HasLiveLibrary(HDBFolder& folder);
// Whether the id is the folder's, or that of one below it.
bool IsInFolderTree(uint32_t id, HDBFolder& folder);

namespace dbapp {

// The catalogue's list of all folders, made when it is missing.
HObject& GetAllFolders();
// 0 means the root folder here.
HDBFolder& GetFolderOrRoot(uint32_t folder);
// Whether the folder has no list, or a valid one that grants the visitor all four rights.
bool IsFolderFullyOpen(HDBFolder& folder);

}  // namespace dbapp
