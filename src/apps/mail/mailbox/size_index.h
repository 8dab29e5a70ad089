#pragma once

#include "objectdb/trees/number_maps.h"

// The "RowSet" of a size index.
class HMailDWordCollection : public HBTreeCollection<HDWordItem> {
 public:
  using HBTreeCollection::HBTreeCollection;

  // "GetOffsetItem" (apps/objects/offset_item.h) answers the id of an element, from the smallest
  // up; the other half is its size.
  HValue CallMethod(const char* name, const HArgs& arguments) override;
};

// The elements of a folder by their "Size". A folder gets its "SizeIndex" when it is first sorted
// by size, and keeps it up from then on.
class HMailDWordRelation : public HMultiDWordRelation {
 public:
  static constexpr char kClassName[] = "MailDWordRelation";

  using HMultiDWordRelation::HMultiDWordRelation;
  const char* GetClassName() const override { return kClassName; }

 protected:
  HObject* NewCollection() override { return &rows_; }

 private:
  HMailDWordCollection rows_{*this};
};

namespace mail {

// The element's end of that relation.
inline constexpr char kSizeFolder[] = "SFolder";

// Null when the folder has none yet.
HMailDWordRelation* FindSizeIndex(HTarget& folder);

}  // namespace mail

// kErrorInternal where the index refuses a change.
namespace HMailLogic {

// The folder's index, built when it has none.
HMailDWordRelation& GetSizeIndex(HTarget& folder);
// The same for a folder as a request names it (ResolveFolderID).
void BuildSizeIndex(const HValue& folder);

// Both do nothing in a folder without an index.
void AddSizeKey(HTarget& folder, HObject& element, uint32_t size);
void UpdateSizeKey(HTarget& folder, HObject& element, uint32_t old_size, uint32_t new_size);

}  // namespace HMailLogic
