/*
 * Moves a task on by one edit and answers how many tasks a user has. ProcessTaskRecord reads the
 * task's values as they are before the edit, derives from them the fields to take and the role of
 * the visitor, and hands both to the record editor. The remaining functions pass their arguments
 * on to page-wide instances.
 */
#include "dbapp/values/tasks/task_steps.h"

#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/records/records.h"
#include "dbapp/schema/tasks/task_root.h"
#include "dbapp/values/comments/comment_editor.h"
#include "dbapp/values/editing/form_record_editor.h"
#include "server/stored.h"

using namespace dbapp;

namespace {

std::vector<uint32_t> ListFieldsOfStep(HTarget& task_root, const HValue& status_name) {
  HTarget* status = FindTaskStatus(GetTaskStatuses(task_root), status_name);
  // Without a known status there is no list of input fields to go by, so the two fields that can
  // put the task back on its way are asked for.
  if (!status) {
    return {GetTaskStatusField(task_root).GetOID(), GetTaskWorkerField(task_root).GetOID()};
  }
  std::vector<uint32_t> ids;
  for (HListWalk fields(&GetStatusInputFields(*status)); HObject* field = fields.Next();) {
    ids.push_back(field->GetOID());
  }
  return ids;
}

// The worker is matched by the visitor's name as text, not by an id. A visitor without a user
// entry is never the worker.
TaskHandler GetHandler(const HValue& worker) {
  HTarget* visitor = FindUser(GetVisitorId());
  const bool is_worker = visitor && visitor->GetProperty("Name").GetString() == worker.GetString();
  return is_worker ? TaskHandler::kWorker : TaskHandler::kOther;
}

}  // namespace

void ProcessTaskRecord(uint32_t library, uint32_t number, const HString& comment) {
  HTarget& root = GetLibraryRoot(library);
  HTarget* task_root = FindTaskRoot(root);
  if (!task_root) return;
  // This must come before the edit, which may change the very status and worker that decide the
  // step.
  const TaskValues task = SaveTaskValues(library, GetRecord(root, number));
  const RecordEdit step = {.fields = ListFieldsOfStep(*task_root, task.status),
                           .handler = GetHandler(task.worker),
                           .comment = AddCommentOfChange(library, number, comment)};
  HDBZeltoRecordEditor(library).EditRecord(number, step);
}

// The one instance is switched to this user, so a reference kept from an earlier call shows the
// new user as well.
HDBTaskDatabases& GetUserTaskDatabases(uint32_t user) {
  HDBTaskDatabases& libraries = HDBTaskDatabases::GetInstance();
  libraries.SetUser(user);
  return libraries;
}

int32_t GetUserTaskCount(uint32_t library, uint32_t user, HDBTaskCounter::Which which) {
  return HDBTaskCounter::GetInstance().GetTaskCount(library, user, which);
}

int32_t GetUserTaskCountByDate(uint32_t library, uint32_t user, const HDate& date) {
  return HDBTaskCounter::GetInstance().GetTaskCountByDate(library, user, date);
}
