#pragma once

#include <cstdint>
#include <vector>

#include "apps/objects/access.h"
#include "apps/objects/folder.h"
#include "objectdb/search/search.h"

class HFileList;

// A folder of shared files. Beside its "Name" and "Memo" it holds its live "Files", its "Logs",
// sizes (sizes.h), subscribers (subscriptions.h) and perhaps an "Access" list. The root of a
// group's tree tells the group's id as "GID".
class HSharedFolder : public HFolder {
 public:
  static constexpr char kClassName[] = "SharedFolder";
  static constexpr char kMemo[] = "Memo";
  static constexpr char kGroupId[] = "GID";
  static constexpr char kFiles[] = "Files";

  using HFolder::HFolder;
  const char* GetClassName() const override { return kClassName; }

  // Also "DenyRead" and "DenyFull" for the visitor of this request: 1 or empty. Without a stored
  // "Name" a group's root has the group's, in parentheses when the group has been deleted.
  HValue GetProperty(const char* name) override;
  // Pages search by setting "SearchText", adding to "SearchItems" and asking "HitTest" of an
  // object, or without one of the folder itself: 1 or empty.
  void SetProperty(const char* name, const HValue& value) override;
  HObject* GetObject(const char* name) override;
  HValue CallMethod(const char* name, const HArgs& arguments) override;

  // A root is part of the path when it has a name.
  HString GetPath() override;
  // In a group's tree its root; elsewhere the ancestor directly below the root, however deep the
  // folder lies. Null for the other roots.
  HSharedFolder* GetTopLevel() override;
  // Whether it lies in the tree of the hidden root.
  bool IsHidden() override;

  // The list that governs the folder: that of its top-level folder, or a root's own; for a hidden
  // folder the nearest one on the way up. Null when there is none, and then nothing is denied.
  HAccess* GetAccess();
  // User 0 is the visitor of this request.
  bool IsDenied(AccessLevel level, uint32_t user_id = 0);

  uint32_t GetGroupId() { return GetProperty(kGroupId).GetDWord(); }
  // Its live files; the list is made when it is missing.
  HFileList& GetFiles();
  std::vector<uint32_t> GetFileIds();
  // Whether it has a live file or a subfolder.
  bool HasContents();
  // The ids of all folders below it, open or not, each before its children.
  std::vector<uint32_t> GetDescendantIds();

 private:
  HValue GetDisplayName();

  HSearch search_;
};

namespace cabinet {

// The own list of a folder or a file; null unless it has a child "Access" of that class.
HAccess* FindOwnAccess(HObject& object);

// The group of that id among the deleted ones, or null.
HObject* FindDeletedGroup(uint32_t group_id);

}  // namespace cabinet
