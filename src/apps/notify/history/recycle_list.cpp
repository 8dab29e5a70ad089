#include "apps/notify/history/recycle_list.h"

#include "apps/notify/storage.h"
#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "foundation/values/named_table.h"
#include "server/named_objects.h"

namespace {

HPersist& RequireEntry(HObject* object, int32_t error) {
  HPersist* entry = AsPersist(object);
  if (!entry) throw HServerException(error);
  return *entry;
}

}  // namespace

void HRecycleList::SetProperty(const char* name, const HValue& value) {
  if (name && IsSameName(name, "Limit")) {
    limit_ = value.GetLong();
  } else {
    HContainerList::SetProperty(name, value);
  }
}

bool HRecycleList::OpenRemovedList(HObject& owner) {
  HPersist* list =
      AsPersist(GetOrCreateObject(&owner, "RemovedList", kAnyView, HContainerList::kClassName));
  const bool is_list = list && IsSameName(list->GetClassName(), HContainerList::kClassName);
  removed_.Set(is_list ? list : nullptr);
  return is_list;
}

bool HRecycleList::RemoveByOID(uint32_t oid) {
  if (!GetRemovedList()) return HContainerList::RemoveByOID(oid);
  HPersist& entry = RequireEntry(GetByOID(oid), kErrorObjectMissing);
  ClearEntry(entry);
  if (!notify::MoveToList(entry, *this, *GetRemovedList())) {
    throw HServerException(kErrorObjectMissing);
  }
  return true;
}

bool HRecycleList::Trim() {
  if (limit_ <= 0 || GetCount() < limit_) return false;
  while (GetCount() >= limit_ && RemoveHead()) continue;
  return true;
}

HPersist& HRecycleList::Acquire(const char* class_name, uint32_t id) {
  if (id != 0 && ContainsOID(id)) {
    HPersist& entry = RequireEntry(GetByOID(id), kErrorCannotMakeObject);
    Reuse(entry, nullptr);
    return entry;
  }
  Trim();
  if (HContainerList* removed = GetRemovedList(); removed && !removed->IsEmpty()) {
    HPersist& entry = RequireEntry(removed->GetTail(), kErrorCannotMakeObject);
    Reuse(entry, removed);
    return entry;
  }
  HPersist* entry = NewObjectLike(class_name, this);
  if (!Add(entry)) throw HServerException(kErrorCannotMakeObject);
  return *entry;
}

void HRecycleList::Reuse(HPersist& entry, HContainerList* source) {
  if (!notify::MoveToList(entry, source ? *source : *this, *this)) {
    throw HServerException(kErrorCannotMakeObject);
  }
  ClearEntry(entry);
}
