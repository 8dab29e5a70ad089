/*
 * Sets up the task root of a library: which fields carry a task, which statuses and workers there
 * are, what a working status suggests next, and whether the library is finished. ConfigureTask has
 * to come first, because the setters reach the worker and status fields through the relations that
 * it makes. Who works in a library is kept twice, as a list of ids on the worker field and as
 * relations between the library's entry and a map of workers. SetTaskWorkers writes both, and
 * SetTaskFinished makes the relations anew from the ids. Statuses refer to each other by name, so
 * taking one away means clearing its name elsewhere too.
 */
#include "dbapp/schema/tasks/task_settings.h"

#include <algorithm>

#include "dbapp/core/access/access_list.h"
#include "dbapp/core/errors.h"
#include "dbapp/core/fields/field.h"
#include "dbapp/core/library.h"
#include "dbapp/core/names.h"
#include "dbapp/schema/fields/field_changes.h"
#include "dbapp/schema/tasks/task_root.h"
#include "foundation/text/text_checks.h"
#include "foundation/text/text_functions.h"
#include "objectdb/trees/number_maps.h"
#include "objectdb/trees/string_maps.h"
#include "server/arguments.h"
#include "server/server.h"
#include "server/stored.h"
#include "system/system_logic.h"

using namespace dbapp;

namespace {

constexpr char kHasTask[] = "Task";  // of the catalogue's entry
constexpr char kFinishTime[] = "FinishTime";
constexpr char kDefault[] = "Default";

// The two ends of the relation between a worker and his libraries.
struct WorkerLinks {
  // The name of the worker's end, a list of libraries.
  const char* libraries;
  // The name of the end at the library's entry, a list of workers.
  const char* workers;
};
constexpr WorkerLinks kOpenLinks = {kLibrariesKey, "Workers"};
// Finished libraries have a relation of their own, so they do not count towards the limit in
// AddWorkerDatabase.
constexpr WorkerLinks kFinishedLinks = {"FinishDatabases", "FinishWorkers"};

// An id of 0 makes no relation. As ConfigureTask has removed the old ones by then, a date that is
// given as 0 ends up unlinked.
void LinkTaskField(HTarget& root, const char* name, uint32_t id, HDBFieldType type) {
  if (id == 0) return;
  HDBField& field = GetField(root, id);
  if (field.GetTypeCode() != type) throw HServerException(kErrorObjectMissing);
  GetTaskRoot(root).CreateRelation(name, &field, HDBField::kTaskRoot, kOneToOne);
}

void AddInputField(HTarget& status, HDBField& field) {
  // The returned list is not used; the call is made for its effect on the field's end of the
  // relation.
  GetRelatedList(field, "TaskStatuses", kInputFields);
  GetStatusInputFields(status).Add(&field);
}

// A status that exists already and keeps its kind is left untouched, so saving the same lists
// again does not cost it its flow.
void PutStatus(HTarget& task_root, const HValue& name, bool is_working) {
  HUniqueStringMap& statuses = GetTaskStatuses(task_root);
  // This must be asked before the entry is created, since afterwards the name would be found in
  // either case.
  const bool is_new = !FindTaskStatus(statuses, name);
  HTarget& status = GetOrCreateEntry<HTarget>(statuses, name);
  if (!is_new && HasFlag(status, kStatusIsWorking) == is_working) return;
  status.SetProperty("Name", name);
  status.SetPropertyDWord(kStatusIsWorking, is_working);
  status.RemoveProperty(kNextStatus);
  status.RemoveProperty(kNextWorker);
  status.RemoveRelation(kInputFields);
  // A new working status starts with the two input fields that SetTaskStatusFlow insists on.
  if (is_new && is_working) {
    AddInputField(status, GetTaskStatusField(task_root));
    AddInputField(status, GetTaskWorkerField(task_root));
  }
}

void PutStatuses(HTarget& task_root, const HString& lines, bool is_working) {
  if (IsBlankText(lines)) throw HServerException(kErrorBlankText);
  HArgs names;
  SetListFromLines(names, lines);
  for (int32_t i = 0; i < names.GetCount(); ++i) PutStatus(task_root, names[i], is_working);
}

void RemoveStatus(HTarget& task_root, const HString& name) {
  // Clears a property only where it holds the removed name, so other defaults and next statuses
  // stay.
  const auto forget = [&name](HObject& holder, const char* key) {
    if (holder.GetProperty(key).GetString() == name) holder.RemoveProperty(key);
  };
  GetTaskStatuses(task_root).RemoveByKey(name);
  forget(GetTaskStatusField(task_root), kDefault);
  for (HTarget* status : ListTaskStatuses(task_root)) forget(*status, kNextStatus);
}

// The result is a vector of its own. RefreshTaskWorkers depends on that, because SetTaskWorkers
// empties the stored list before it adds the ids again.
std::vector<uint32_t> ListWorkerIds(HTarget& task_root) {
  return ListIds(GetTaskWorkerField(task_root).GetObject(HDBField::kUsers));
}

// Removes both relations whatever the present state is, so none is left over when a library is
// finished or reopened.
void UnlinkWorkers(HDBDatabase& entry) {
  entry.RemoveRelation(kOpenLinks.workers);
  entry.RemoveRelation(kFinishedLinks.workers);
}

void LinkWorkers(uint32_t library, std::span<const uint32_t> ids) {
  UnlinkWorkers(GetLibrary(library));
  for (const uint32_t id : ids) {
    // An id that is no longer a user or group gets no link, and the others are still entered.
    if (IsUserOrGroup(id)) AddWorkerDatabase(library, id);
  }
}

// The default worker is stored as an id, but the next worker of a status as a name, which has to
// be looked up before it can be compared.
void DropSuggestionsOfOthers(HTarget& task_root, const std::vector<HTarget*>& workers) {
  const auto is_worker = [&](uint32_t id) {
    return std::ranges::find(workers, id, &HTarget::GetOID) != workers.end();
  };
  HDBField& field = GetTaskWorkerField(task_root);
  if (!is_worker(field.GetProperty(kDefault).GetDWord())) field.RemoveProperty(kDefault);
  for (HTarget* status : ListTaskStatuses(task_root)) {
    const uint32_t next =
        HSystemLogic::FindUserIdByName(status->GetProperty(kNextWorker).GetString());
    // A name for which the lookup gives 0 is left as it is.
    if (next != 0 && !is_worker(next)) status->RemoveProperty(kNextWorker);
  }
}

}  // namespace

void ConfigureTask(uint32_t library, const TaskFields& fields, ExistingTask existing) {
  HTarget& root = GetLibraryRoot(library);
  // With kKeep, a task root that is there ends the call before the ids are looked at, so even
  // zeros raise no error then.
  if (existing == ExistingTask::kKeep && FindTaskRoot(root)) return;
  if (fields.worker == 0 || fields.status == 0 || fields.subject == 0) {
    throw HServerException(kErrorBlankText);
  }
  // A field has one link only, so all go first: the two dates may be changing places.
  auto& task_root = GetOrCreateChild<HTarget>(root, kTaskRootKey);
  for (const char* name :
       {kWorkerField, kStatusField, kSubjectField, kStartingField, kDeadlineField}) {
    task_root.RemoveRelation(name);
  }
  LinkTaskField(root, kWorkerField, fields.worker, HDBFieldType::kUser);
  LinkTaskField(root, kStatusField, fields.status, HDBFieldType::kSelect);
  LinkTaskField(root, kSubjectField, fields.subject, HDBFieldType::kString);
  LinkTaskField(root, kStartingField, fields.starting, HDBFieldType::kDate);
  LinkTaskField(root, kDeadlineField, fields.deadline, HDBFieldType::kDate);
  SetFlag(GetLibrary(library), kHasTask, true);
  SetDBTimeStamp(root);
}

// Takes back what was written in two places: the task root in the library, and the flag and worker
// links at its entry in the catalogue. Without a task root nothing is changed or stamped.
void RemoveTask(uint32_t library) {
  HTarget& root = GetLibraryRoot(library);
  if (!root.RemoveObject(kTaskRootKey)) return;
  HDBDatabase& entry = GetLibrary(library);
  entry.RemoveProperty(kHasTask);
  UnlinkWorkers(entry);
  SetDBTimeStamp(root);
}

uint32_t AddTaskField(uint32_t library, std::string_view type_name, const HString& name) {
  HDBField& field = CreateLibraryField(library, GetFieldTypeCode(type_name));
  HDBFields& fields = GetOrCreateFields(GetLibraryRoot(library));
  // The field exists before its name is chosen, which is why its own id goes into the search for a
  // clash.
  SetFieldName(fields, field, FindFreeName(name, [&](const HString& each) {
                 return FindCollectionItemByName(&fields, each, "Name", field.GetOID()) != nullptr;
               }));
  return field.GetOID();
}

// Adds and changes statuses first, then removes those that are not in the new options. With "Open"
// and "Closed" stored, the lists "Open" and "Done" keep the first, add "Done" and remove "Closed".
// A name in both lists ends up as done, because the second call changes its kind.
void SetTaskStatuses(uint32_t library, const HString& working, const HString& done) {
  HTarget& root = GetLibraryRoot(library);
  HTarget& task_root = GetTaskRoot(root);
  auto& options = GetOrCreateChild<HValues>(GetTaskStatusField(task_root), HDBField::kOptions);
  PutStatuses(task_root, working, true);
  PutStatuses(task_root, done, false);
  // The line break keeps the last working status apart from the first done one; "Open" and "Done"
  // would otherwise run together as "OpenDone".
  SetListFromLines(options, working + "\n" + done);
  for (HTarget* status : ListTaskStatuses(task_root)) {
    // A copy, because RemoveStatus still compares with the name after the entry has left the map.
    const HString name = status->GetProperty("Name").GetString();
    if (!options.Contains(name)) RemoveStatus(task_root, name);
  }
  SetDBTimeStamp(root);
}

void SetTaskStatusesFromRequest(uint32_t library) {
  const HCGIArgs& arguments = HCGIArgs::GetInstance();
  SetTaskStatuses(library, arguments.GetValue("StatusWorking").GetString(),
                  arguments.GetValue("StatusDone").GetString());
}

void SetTaskDefaultStatus(uint32_t library, const HString& name) {
  HTarget& root = GetLibraryRoot(library);
  HDBField& field = GetTaskStatusField(GetTaskRoot(root));
  // An empty name skips the test and is stored, which leaves the field without a default status.
  if (!name.IsEmpty() && !GetOrCreateChild<HValues>(field, HDBField::kOptions).Contains(name)) {
    throw HQXException(kErrorDefaultIsNoOption);
  }
  field.SetProperty(kDefault, name);
  SetDBTimeStamp(root);
}

void SetTaskDefaultWorker(uint32_t library, const HValue& user) {
  HTarget& root = GetLibraryRoot(library);
  HDBField& field = GetTaskWorkerField(GetTaskRoot(root));
  field.SetProperty(kDefault, user);
  SetDBTimeStamp(root);
  SetDBTimeStamp(field);
}

void SetTaskStatusFlow(uint32_t library, const HString& name, const TaskFlow& flow) {
  HTarget& root = GetLibraryRoot(library);
  HTarget& task_root = GetTaskRoot(root);
  HTarget& status = Require(FindTaskStatus(GetTaskStatuses(task_root), name));
  // A done status returns here, before the input fields are tested, so its flow raises no error
  // for missing ones.
  if (!HasFlag(status, kStatusIsWorking)) return;
  // Tested before the first write, so a refused flow leaves the stored one as it was.
  for (HDBField* needed : {&GetTaskStatusField(task_root), &GetTaskWorkerField(task_root)}) {
    if (std::ranges::count(flow.input_fields, needed->GetOID()) == 0) {
      throw HQXException(kErrorTaskInputFieldsMissing);
    }
  }
  status.SetPropertyString(kNextStatus, flow.next_status);
  status.SetPropertyString(kNextWorker, flow.next_worker);
  // The new input fields replace the old list and are not merged into it.
  GetStatusInputFields(status).RemoveAll();
  for (const uint32_t field : flow.input_fields) AddInputField(status, GetField(root, field));
  SetDBTimeStamp(root);
}

void SetTaskNotifyOptions(uint32_t library, const TaskNotifyOptions& options) {
  HTarget& task_root = GetTaskRoot(GetLibraryRoot(library));
  task_root.SetPropertyDWord("NotifyWorkerNoValue", options.notify_worker_without_value);
  task_root.SetPropertyDWord("HideFlowRow", options.hide_flow_row);
}

void SetTaskWorkers(uint32_t library, std::span<const uint32_t> ids) {
  HTarget& root = GetLibraryRoot(library);
  HTarget& task_root = GetTaskRoot(root);
  HDBField& field = GetTaskWorkerField(task_root);
  // The links come first, so the error for too many libraries is thrown before the offered ids
  // change.
  LinkWorkers(library, ids);
  auto& offered = GetOrCreateChild<HValues>(field, HDBField::kUsers);
  offered.RemoveAll();
  for (const uint32_t id : ids) offered.Add(id);
  // The ids may be those of groups, while suggestions name users, so the comparison is made with
  // the users behind the ids.
  DropSuggestionsOfOthers(task_root, ListUsersOf(ids));
  SetDBTimeStamp(root);
  SetDBTimeStamp(field);
}

void SetTaskWorkersFromRequest(uint32_t library) {
  HDWordArray ids;
  CollectArgIDs("UID", HCGIArgs::GetInstance(), ids);
  SetTaskWorkers(library, std::vector<uint32_t>(ids.begin(), ids.end()));
}

// The finish time decides which of the two relations is used, so it has to be up to date before
// this call.
void AddWorkerDatabase(uint32_t library, uint32_t id) {
  const bool is_open = GetTaskRoot(GetLibraryRoot(library)).GetProperty(kFinishTime).IsEmpty();
  const WorkerLinks& links = is_open ? kOpenLinks : kFinishedLinks;
  HTarget& worker = GetOrCreateEntry<HTarget>(GetTaskWorkersMap(), id);
  worker.SetPropertyDWord("UID", id);
  HCollection& libraries = GetRelatedList(worker, links.libraries, links.workers);
  // A library that is listed already returns before the limit is tested, so entering it again
  // cannot fail at a full list.
  if (libraries.ContainsOID(library)) return;
  // With a limit of 20, a worker with 19 open libraries gets one more, and with 20 the next is
  // refused. A finished library is entered without this test.
  if (is_open &&
      libraries.GetCount() >= GetCurrentGeneralServer().GetLimit("DivuzizodTaskDatabaseCount")) {
    throw HQXException(kErrorTooManyTaskLibraries);
  }
  HDBDatabase& entry = GetLibrary(library);
  GetRelatedList(entry, links.workers, links.libraries);
  libraries.Add(&entry);
}

void RefreshTaskWorkers(uint32_t library) {
  HTarget* task_root = FindTaskRoot(GetLibraryRoot(library));
  if (!task_root) return;
  SetFlag(GetLibrary(library), kHasTask, true);
  SetTaskWorkers(library, ListWorkerIds(*task_root));
}

void ResetTaskWorkers(uint32_t library) {
  if (!FindTaskRoot(GetLibraryRoot(library))) return;
  SetFlag(GetLibrary(library), kHasTask, true);
  // The empty list removes the worker links, empties the offered ids and drops the default worker,
  // as nobody counts as a worker any longer.
  SetTaskWorkers(library, {});
}

void SetTaskFinished(uint32_t library, bool is_finished) {
  HTarget& root = GetLibraryRoot(library);
  HTarget* task_root = FindTaskRoot(root);
  if (!task_root) return;
  // Must be stored before LinkWorkers, because AddWorkerDatabase reads it to choose the relation.
  // Reopening puts the library back among the open ones, so it can fail with
  // kErrorTooManyTaskLibraries.
  task_root->SetProperty(kFinishTime, is_finished ? GetRequestStamp() : HValue());
  LinkWorkers(library, ListWorkerIds(*task_root));
  SetDBTimeStamp(root);
}

void ClearTaskHandledRecords(HTarget& root) {
  if (HTarget* task_root = FindTaskRoot(root)) task_root->RemoveObject("Users");
}
