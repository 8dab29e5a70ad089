/*
 * Turns a change that a record has already undergone into task history. RecordTaskChange compares
 * the values that SaveTaskValues took before the edit with those the record holds now, and writes
 * at most one activity. A worker's own move also renews his list of handled records. So a caller
 * that edits must call SaveTaskValues first, then change the record, then pass the result in.
 */
#include "dbapp/values/tasks/task_changes.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/tasks/task_activities.h"
#include "dbapp/schema/tasks/task_root.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

constexpr char kHandledRecords[] = "HandleRecords";  // of a user's entry
constexpr char kHandlers[] = "HandleUsers";          // of a record
constexpr int32_t kMaxHandledRecords = 100;

// A field that was never filled in has no value, and one that was sent blank an empty text.
bool IsSameText(const HValue& a, const HValue& b) { return a.GetString() == b.GetString(); }

TaskActivity DescribeStep(const TaskValues& now, const TaskValues& previous, uint32_t comment) {
  return {.type = kStepActivity,
          .comment = comment,
          .previous_worker = previous.worker.GetString(),
          .previous_status = previous.status.GetString(),
          .worker = now.worker.GetString(),
          .status = now.status.GetString()};
}

void NoteAsHandled(HTarget& task_root, HDBRecord& record) {
  auto& visitor = GetOrCreateEntry<HTarget>(GetTaskUsers(task_root), GetVisitorId());
  HCollection& handled = GetRelatedList(visitor, kHandledRecords, kHandlers);
  GetRelatedList(record, kHandlers, kHandledRecords);
  // Taking the record out first keeps it from standing in the list twice, and from costing another
  // one its place. With 100 entries, this record among them, 99 remain, no tail is dropped, and
  // AddHead makes it 100 again.
  handled.Remove(&record);
  if (handled.GetCount() >= kMaxHandledRecords) handled.RemoveTail();
  handled.AddHead(&record);
}

// A status that is not found counts as not working, so a task with an unknown status never has
// anyone told.
bool HasWorkerAtWork(HTarget& task_root, const TaskValues& task) {
  HTarget* status = FindTaskStatus(GetTaskStatuses(task_root), task.status);
  return status && HasFlag(*status, kStatusIsWorking) &&
         FindRegisteredWorker(task_root, task.worker) != 0;
}

}  // namespace

TaskValues SaveTaskValues(uint32_t library, HDBRecord& record) {
  HTarget* task_root = FindTaskRoot(GetLibraryRoot(library));
  if (!task_root) return {};
  // The deadline field is optional and may be null, whereas the worker and status fields are used
  // without a check.
  HDBField* deadline = GetTaskDeadlineField(*task_root);
  return {.worker = record.GetValueAt(GetTaskWorkerField(*task_root).GetOID()),
          .status = record.GetValueAt(GetTaskStatusField(*task_root).GetOID()),
          .deadline = deadline ? record.GetValueAt(deadline->GetOID()) : HValue()};
}

bool RecordTaskChange(uint32_t library, uint32_t number, TaskHandler handler, uint32_t comment,
                      const TaskValues* before) {
  HTarget& root = GetLibraryRoot(library);
  HTarget* task_root = FindTaskRoot(root);
  if (!task_root) return false;
  HDBRecord& record = GetRecord(root, number);
  const TaskValues now = SaveTaskValues(library, record);
  // A null `before` makes both flags true, and the short circuit keeps it from being dereferenced.
  const bool has_new_worker = !before || !IsSameText(before->worker, now.worker);
  const bool has_moved = has_new_worker || !IsSameText(before->status, now.status);
  const bool is_by_worker = handler == TaskHandler::kWorker;

  // A new record without worker and status has moved by the flags, but there is no step to show.
  // Its comment, if any, is then written as a plain comment activity.
  if (has_moved && !(now.worker.IsEmpty() && now.status.IsEmpty())) {
    // Only a worker's own step names where the task came from. After any other change the previous
    // worker and status stay empty in the history.
    const TaskValues previous = is_by_worker && before ? *before : TaskValues();
    AddTaskActivity(library, number, DescribeStep(now, previous, comment));
  } else if (comment != 0) {
    AddTaskActivity(library, number, {.type = kCommentActivity, .comment = comment});
  }
  if (has_moved && is_by_worker) NoteAsHandled(*task_root, record);
  return has_new_worker && HasWorkerAtWork(*task_root, now);
}

bool RecordTaskAdded(uint32_t library, uint32_t record, uint32_t comment) {
  return RecordTaskChange(library, record, TaskHandler::kOther, comment, nullptr);
}
