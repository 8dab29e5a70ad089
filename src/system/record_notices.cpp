#include "foundation/error_codes.h"
#include "foundation/exception.h"
#include "objectdb/model/collection.h"
#include "objectdb/model/container_list.h"
#include "objectdb/model/relation.h"
#include "objectdb/model/target.h"
#include "server/named_objects.h"
#include "system/personal_logic.h"

// All notices belong to one list. Each is linked to its library, or to the pool of those that are
// free: notices come and go too often to be made anew each time.

namespace {

HObject* GetApplications() {
  return GetOrCreateObject(&HPersonalLogic::GetPersonalRoot(), "DB", HInterfaceKind::kTarget,
                           HTarget::kClassName);
}

HCollection& GetPool() {
  return *AsCollection(GetOrCreateRelation(GetApplications(), "RecordNoticesPool", kOneToMany,
                                           "Pool", HRelationList::kClassName));
}

HObject* TakeNotice() {
  HCollection& pool = GetPool();
  if (HObject* notice = pool.GetHead()) return pool.Remove(notice) ? notice : nullptr;
  HObject* all = GetOrCreateObject(GetApplications(), "RecordNoticesAll",
                                   HInterfaceKind::kCollection, HContainerList::kClassName);
  HPersist* notice = NewObjectLike(HTarget::kClassName, all);
  return AsCollection(all)->Add(notice) ? notice : nullptr;
}

}  // namespace

HCollection& HPersonalLogic::GetRecordNotices(uint32_t library) {
  return *AsCollection(GetOrCreateRelation(&GetDatabaseSettings(library), "RecordNotices",
                                           kOneToMany, "Parent", HRelationList::kClassName));
}

HTarget* HPersonalLogic::FindRecordNotice(uint32_t library, uint32_t record) {
  for (HListWalk notices(&GetRecordNotices(library)); HObject* notice = notices.Next();) {
    const HValue number = notice->GetProperty("RNumber");
    if (!number.IsEmpty() && number.GetDWord() == record) return AsTarget(notice);
  }
  return nullptr;
}

HTarget& HPersonalLogic::NewRecordNotice(uint32_t library) {
  HTarget* notice = AsTarget(TakeNotice());
  if (!notice || !GetRecordNotices(library).Add(notice))
    throw HServerException(kErrorObjectMissing);
  return *notice;
}

void HPersonalLogic::RemoveRecordNotice(uint32_t library, uint32_t record) {
  HTarget* notice = FindRecordNotice(library, record);
  if (!notice) return;
  notice->RemoveAllProperties();
  notice->RemoveAllObjects();
  GetRecordNotices(library).Remove(notice);
  GetPool().Add(notice);
}
