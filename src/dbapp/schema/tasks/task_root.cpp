#include "dbapp/schema/tasks/task_root.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "objectdb/trees/map_walk.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "server/stored.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kStatuses[] = "Statuses";

}  // namespace

HTarget* dbapp::FindTaskRoot(HTarget& root) { return FindChild<HTarget>(root, kTaskRootKey); }

HDBField* dbapp::FindTaskField(HTarget& task_root, const char* name) {
  return dynamic_cast<HDBField*>(task_root.GetRelation(name));
}

std::vector<HTarget*> dbapp::ListTaskStatuses(HTarget& task_root) {
  std::vector<HTarget*> statuses;
  HMapWalk<HStringItem> walk(FindChild<HUniqueStringMap>(task_root, kStatuses));
  while (HObject* status = walk.Next()) {
    statuses.push_back(&Require(AsTarget(status)));
  }
  return statuses;
}

HCollection& dbapp::GetRelatedList(HTarget& owner, const char* name, const char* peer_name) {
  return Require(AsCollection(
      GetOrCreateRelation(&owner, name, kManyToMany, peer_name, HRelationList::kClassName)));
}

HTarget& GetTaskRoot(HTarget& root) { return Require(FindTaskRoot(root)); }

HDBField& GetTaskWorkerField(HTarget& task_root) {
  return Require(FindTaskField(task_root, kWorkerField));
}
HDBField& GetTaskStatusField(HTarget& task_root) {
  return Require(FindTaskField(task_root, kStatusField));
}
HDBField& GetTaskSubjectField(HTarget& task_root) {
  return Require(FindTaskField(task_root, kSubjectField));
}
HDBField* GetTaskStartingField(HTarget& task_root) {
  return FindTaskField(task_root, kStartingField);
}
HDBField* GetTaskDeadlineField(HTarget& task_root) {
  return FindTaskField(task_root, kDeadlineField);
}

HUniqueStringMap& GetTaskStatuses(HTarget& task_root) {
  return GetOrCreateChild<HUniqueStringMap>(task_root, kStatuses);
}

HUniqueStringMap* FindTaskStatuses(uint32_t library) {
  HTarget* task_root = FindTaskRoot(GetLibraryRoot(library, LibraryMode::kAsOpen));
  return task_root ? &GetTaskStatuses(*task_root) : nullptr;
}

HTarget* FindTaskStatus(HUniqueStringMap& statuses, const HValue& name) {
  return AsTarget(statuses.Seek(name.GetString()));
}

HCollection& GetStatusInputFields(HTarget& status) {
  return GetRelatedList(status, kInputFields, "TaskStatuses");
}

HDWordMap& GetTaskUsers(HTarget& task_root) {
  return GetOrCreateChild<HDWordMap>(task_root, "Users");
}

HDWordMap& GetTaskWorkersMap() {
  return GetOrCreateChild<HDWordMap>(GetDBStore(), kTaskWorkersKey);
}

uint32_t FindTaskWorkerId(HTarget& root, HRecord& record) {
  HTarget* task_root = FindTaskRoot(root);
  HDBField* field = task_root ? FindTaskField(*task_root, kWorkerField) : nullptr;
  return field ? HSystemLogic::FindUserIdByName(record.GetValueAt(field->GetOID()).GetString()) : 0;
}

uint32_t GetTaskWorkerOfRecord(uint32_t library, HRecord& record) {
  return FindTaskWorkerId(GetLibraryRoot(library, LibraryMode::kAsOpen), record);
}

uint32_t FindRegisteredWorker(HTarget& task_root, const HValue& name) {
  HObject* offered = GetTaskWorkerField(task_root).GetObject(HDBField::kUsers);
  for (HTarget* user : ListUsersOf(ListIds(offered))) {
    if (user->GetProperty("Name").GetString() == name.GetString()) return user->GetOID();
  }
  return 0;
}
