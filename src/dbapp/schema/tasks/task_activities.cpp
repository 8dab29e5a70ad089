#include "dbapp/schema/tasks/task_activities.h"

#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/tasks/task_root.h"
#include "objectdb/trees/map_walk.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kActivities[] = "Activities";
constexpr char kOfRecord[] = "ActivitiesSubset";
constexpr char kRecord[] = "ActivityRecord";

HTreeSet* FindActivities(HTarget& root) {
  HTarget* task_root = FindTaskRoot(root);
  return task_root ? FindChild<HTreeSet>(*task_root, kActivities) : nullptr;
}

void Relate(HDBRecord& record, const char* name, const char* peer_name, HTarget& activity) {
  HMap* subset =
      AsMap(GetOrCreateRelation(&record, name, kKeyed, peer_name, HDWordRelation::kClassName));
  Require(subset).Add(activity.GetOID(), &activity);
}

}  // namespace

void AddTaskActivity(uint32_t library, uint32_t number, const TaskActivity& told) {
  HTarget& root = GetLibraryRoot(library);
  HTarget* task_root = FindTaskRoot(root);
  if (!task_root) return;
  HDBRecord& record = GetRecord(root, number);
  auto& activity = AddMember<HTarget>(GetOrCreateChild<HTreeSet>(*task_root, kActivities));
  SetDBTimeStamp(activity, "CTime");
  SetDBUserStamp(activity, "UID", "Creator");
  activity.SetPropertyString("Type", told.type);
  Relate(record, kOfRecord, kRecord, activity);
  if (IsSameName(told.type, kStepActivity)) {
    activity.SetPropertyString("PrevUser", told.previous_worker);
    activity.SetPropertyString("PrevStatus", told.previous_status);
    activity.SetPropertyString("CurrUser", told.worker);
    activity.SetPropertyString("CurrStatus", told.status);
    Relate(record, "TaskActivitiesSubset", "TaskActivityRecord", activity);
  }
  if (HTarget* comment = FindRecordComment(root, number, told.comment)) {
    activity.CreateRelation("ActivityComment", comment, "Activity", kOneToOne);
  }
}

void RemoveTaskActivity(HTarget& root, uint32_t activity) {
  if (HTreeSet* activities = FindActivities(root)) activities->RemoveByOID(activity);
}

void RemoveAllTaskActivities(HTarget& root) {
  if (HTarget* task_root = FindTaskRoot(root)) task_root->RemoveObject(kActivities);
}

void dbapp::RemoveActivitiesOfRecord(HTarget& root, HTarget& record) {
  HMapWalk<HDWordItem> activities(dynamic_cast<HDWordMap*>(record.GetRelation(kOfRecord)));
  while (HObject* activity = activities.Next()) RemoveTaskActivity(root, activity->GetOID());
}

HDBActivityRowSet::HDBActivityRowSet(uint32_t library, HTreeSet& activities) {
  SetMap(&activities);
  filter_.SetLibrary(library);
}

bool HDBActivityRowSet::IsVisible(HObject* activity) {
  if (!filter_.IsRestricted()) return true;
  HObject* record = Require(AsTarget(activity)).GetRelation(kRecord);
  return record && filter_.MaySee(record);
}

HDBActivityRowSet* GetActivityRowSet(uint32_t library) {
  HTreeSet* activities = FindActivities(GetLibraryRoot(library, LibraryMode::kAsOpen));
  return activities ? &HDBObjectCreator::Make<HDBActivityRowSet>(library, *activities) : nullptr;
}
