// The history of a library's tasks. An activity is a plain object in the task root's set
// "Activities" with "CTime", "UID", "Creator" and "Type"; for the type "Task" also "PrevUser",
// "PrevStatus", "CurrUser" and "CurrStatus". It is related to its record ("ActivityRecord") and to
// its comment ("ActivityComment"). The record lists its own as "ActivitiesSubset", and those of the
// type "Task" as "TaskActivitiesSubset".
#pragma once

#include <cstdint>

#include "dbapp/core/created_objects.h"
#include "dbapp/core/records/library_row_set.h"
#include "objectdb/trees/number_maps.h"

namespace dbapp {
// The types: worker or status have changed, or there is only a comment.
inline constexpr char kStepActivity[] = "Task";
inline constexpr char kCommentActivity[] = "Comment";
}  // namespace dbapp

struct TaskActivity {
  HString type;
  // The object id of the comment that came with it, or 0.
  uint32_t comment = 0;
  HString previous_worker = {};
  HString previous_status = {};
  HString worker = {};
  HString status = {};
};

// By the visitor, now. Nothing without process management; kErrorObjectMissing for an unknown
// record.
void AddTaskActivity(uint32_t library, uint32_t record, const TaskActivity& activity);
void RemoveTaskActivity(HTarget& root, uint32_t activity);
void RemoveAllTaskActivities(HTarget& root);

namespace dbapp {
void RemoveActivitiesOfRecord(HTarget& root, HTarget& record);
}  // namespace dbapp

// Pages of all activities. Whoever is limited to queries sees those of the records that he finds.
class HDBActivityRowSet : public HBTreeCollection<HDWordItem>, public HDBObjectCreator {
 public:
  HDBActivityRowSet(uint32_t library, HTreeSet& activities);

  bool IsVisible(HObject* activity);

 protected:
  bool IsFiltered() override { return filter_.IsRestricted() || HBTreeCollection::IsFiltered(); }
  bool Accepts(HObject* activity) override {
    return IsVisible(activity) && HBTreeCollection::Accepts(activity);
  }

 private:
  HDBRecordFilter filter_;
};

// A new one that lives until the page ends; null for a library without activities.
HDBActivityRowSet* GetActivityRowSet(uint32_t library);
