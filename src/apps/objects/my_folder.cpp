/*
 * Adds answers that are worked out on request: an element's size in kilobytes, and the entry at an
 * offset in a folder's relation, counted in the map's own direction.
 */
#include "apps/objects/my_folder.h"

#include "apps/objects/offset_item.h"
#include "foundation/values/named_table.h"

HValue ToKilobytes(const HValue& size) {
  if (size.IsEmpty()) return HValue();
  // 1024 gives 1023 / 1024 + 1 = 1 and 1025 gives 2; for 0, -1 / 1024 is cut to 0, which leaves 1.
  return static_cast<int32_t>((int64_t{size.GetLong()} - 1) / 1024 + 1);
}

HValue HMyFolderElement::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "SizeKB")) return HTarget::GetProperty(name);
  return ToKilobytes(HTarget::GetProperty("Size"));
}

HValue HMyFolderCollection::CallMethod(const char* name, const HArgs& arguments) {
  if (!name || !IsSameName(name, "GetOffsetItem")) return HValue();
  HBTreeMap<HTimeStampItem>& map = *GetMap();
  return GetOffsetItem(
      map, map.IsReverse() ? HWalkOrder::kNewestFirst : HWalkOrder::kOldestFirst, arguments,
      [](const HTimeStampItem& entry) { return entry.key; },
      [](const HTimeStampItem& entry) { return entry.oid; });
}
