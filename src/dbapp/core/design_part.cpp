#include "dbapp/core/design_part.h"

#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "server/input.h"

namespace dbapp {

HTarget& DesignPart::GetOwnRoot() { return Require(GetLibraryRootOf(*this)); }

bool IsPresent(const HObject* part, OnMissingPart on_missing) {
  if (on_missing == OnMissingPart::kRaise) Require(part);
  return part != nullptr;
}

void CheckPartName(HObject& list, const HString& name, int32_t code, uint32_t self) {
  CheckUtf8Text(name);
  CheckUniqueName(list, kPartName, name, code, self);
}

void ReplaceValues(HVector& list, const std::vector<HValue>& values) {
  list.RemoveAll();
  for (const HValue& value : values) list.Add(value);
}

HTarget& StampLibraryRoot(uint32_t library) {
  HTarget& root = GetLibraryRoot(library);
  SetDBTimeStamp(root);
  return root;
}

}  // namespace dbapp
