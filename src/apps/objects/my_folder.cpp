#include "apps/objects/my_folder.h"

#include "foundation/values/named_table.h"
#include "foundation/values/vector.h"
#include "server/arguments.h"

HValue ToKilobytes(const HValue& size) {
  if (size.IsEmpty()) return HValue();
  return static_cast<int32_t>((int64_t{size.GetLong()} - 1) / 1024 + 1);
}

HValue HMyFolderElement::GetProperty(const char* name) {
  if (!name || !IsSameName(name, "SizeKB")) return HTarget::GetProperty(name);
  return ToKilobytes(HTarget::GetProperty("Size"));
}

HValue HMyFolderCollection::CallMethod(const char* name, const HArgs& arguments) {
  return name && IsSameName(name, "GetOffsetItem") ? GetOffsetItem(arguments) : HValue();
}

HValue HMyFolderCollection::GetOffsetItem(const HArgs& arguments) {
  HBTreeMap<HTimeStampItem>& map = *GetMap();
  int32_t offset = arguments[0].GetLong();
  if (arguments.IsEmpty() || offset < 0 || map.GetEntryCount() == 0) return HValue();

  HBTreeCursor<HTimeStampItem> cursor(map);
  cursor.SeekStart(map.IsReverse());
  for (; offset > 0 && cursor.Get(); --offset) cursor.Move(map.IsReverse());
  const HTimeStampItem* entry = cursor.Get();
  if (arguments.GetCount() > 1) {
    HCGIArgs::GetInstance().SetValue(arguments[1].GetString(),
                                     entry ? HValue(entry->oid) : HValue());
  }
  return entry ? entry->GetKey().GetLong() : 0;
}
