#pragma once

#include "apps/objects/folder.h"
#include "objectdb/trees/time_maps.h"

// People's own folders, which hold references to their messages, mails and memos. Each element is
// stored once, in a map by time stamp; a folder reaches its elements through relations by time
// stamp ("Elements", "WhatsNew", "FlaggedMails", "Deletes").

class HMyFolder : public HFolder {
 public:
  static constexpr char kClassName[] = "MyFolder";
  using HFolder::HFolder;
  const char* GetClassName() const override { return kClassName; }
};

// A size in bytes as lists show it: in kilobytes, rounded up, and at least 1; empty for none.
HValue ToKilobytes(const HValue& size);

class HMyFolderElement : public HTarget {
 public:
  static constexpr char kClassName[] = "MyFolderElement";
  using HTarget::HTarget;
  const char* GetClassName() const override { return kClassName; }
  // Also "SizeKB", of its "Size".
  HValue GetProperty(const char* name) override;
};

// All elements of a user.
class HMyFolderMap : public HTimeStampMap {
 public:
  static constexpr char kClassName[] = "MyFolderMap";
  using HTimeStampMap::HTimeStampMap;
  const char* GetClassName() const override { return kClassName; }
};

// The "RowSet" of a folder's relation.
class HMyFolderCollection : public HBTreeCollection<HTimeStampItem> {
 public:
  using HBTreeCollection::HBTreeCollection;

  // "GetOffsetItem" (offset_item.h) answers the time stamp of an element, as a number; the other
  // half is its id.
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};

class HMyFolderRelation : public HTimeStampRelation {
 public:
  static constexpr char kClassName[] = "MyFolderRelation";
  using HTimeStampRelation::HTimeStampRelation;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &rows_; }

 private:
  HMyFolderCollection rows_{*this};
};
